/*
 * Shapes the land beside the road from points taken along it, then lets it meet the far land and
 * turns it into meshes. The constructor finds the blocks within reach, gives their corners heights
 * and roughens steep slopes. The later steps build on each other: keepBelow clears the asphalt,
 * join blends the outer heights into the horizon, grow adds cover and tree heights, and addMeshes
 * reads the result. Blocks are worked on in parallel, so reading neighbours' heights is kept apart
 * from changing them.
 */
#include "road_ground.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "cell_surface.h"
#include "pv/base/parallel.h"
#include "pv/route/route_line.h"
#include "pv/stage/mesh_builder.h"
#include "pv/stage/scene.h"
#include "ribbon_look.h"
#include "road_horizon.h"
#include "road_rows.h"
#include "value_noise.h"

namespace pv {

namespace {

// Has to stay 64: blockOf shifts by 6, and cornerIndex needs a power of two for its mask.
constexpr int blockCells = 64;
constexpr float placeEveryM = 10;

// The shift rounds down where a division would round towards zero: corner -1 belongs to block -1,
// and cornerIndex makes it 63 there, the last of its row or column.
int blockOf(int corner) {
  return corner >> 6;
}

std::size_t cornerIndex(int i, int j) {
  return static_cast<std::size_t>((j & (blockCells - 1)) * blockCells + (i & (blockCells - 1)));
}

struct CellRange {
  int first = 0, last = 0;
};
CellRange reachAround(float position, const RibbonLook& look) {
  const int reach = static_cast<int>(std::ceil(look.reach / look.cell));
  const int cell = static_cast<int>(std::floor(position / look.cell));
  return {cell - reach, cell + reach + 1};
}

// The road's height as one corner of the ground sees it. Where the road comes by more than once, the lowest
// pass counts: the mean of all would bury it.
class RoadHeight {
 public:
  // Places must come in rising order, since a pass is known by its consecutive numbers: within 20
  // m, places 4, 5, 6 and then 40 make two passes. Points farther off count in the general mean
  // alone.
  void add(float height, float squaredDistance, int place) {
    constexpr float passM = 20;
    constexpr int samePass = 1;  // places
    // Its power decides how the land climbs from one leg of a hairpin to the next: with 2 there is a wall between them.
    const float weight = 1 / ((squaredDistance + 25) * std::sqrt(squaredDistance + 25));
    weight_ += weight;
    height_ += height * weight;
    nearest_ = std::min(nearest_, squaredDistance);
    if (squaredDistance > passM * passM) return;
    if (place - lastPlace_ > samePass) endPass();
    lastPlace_ = place;
    passWeight_ += weight;
    passHeight_ += height * weight;
  }

  bool known() const { return weight_ > 0; }
  float nearest() const { return std::sqrt(nearest_); }
  // Closes the pass still open, then compares the passes with the general mean, which decides
  // alone where no point came within 20 m. Needs known(), or it would divide zero by zero.
  float lowest() {
    endPass();
    return std::min(lowest_, height_ / weight_);
  }

 private:
  void endPass() {
    if (passWeight_ > 0) lowest_ = std::min(lowest_, passHeight_ / passWeight_);
    passWeight_ = passHeight_ = 0;
  }

  static constexpr float far = std::numeric_limits<float>::max();
  float weight_ = 0, height_ = 0, nearest_ = far;
  float passWeight_ = 0, passHeight_ = 0, lowest_ = far;
  int lastPlace_ = 0;
};

}  // namespace

RoadGround::RoadGround(const RouteLine& line, const RibbonLook& look, const ValueNoise& noise) : look_(look) {
  std::vector<float3> road;
  for (float distance = 0; distance <= line.length(); distance += placeEveryM) {
    road.push_back(line.pointAt(distance));
  }
  // A loop goes on where it closes. Ended there, its lower end alone would draw the land down.
  constexpr float closesWithin = 24;
  constexpr int onwards = 3;
  // Loops of 60 m or less are left as they are. Otherwise the points at 22, 32 and 42 m are added
  // again, numbered on from the end, so that RoadHeight sees one pass running over the join.
  if (line.length() > 2 * onwards * placeEveryM &&
      length(line.pointAt(line.length()) - line.pointAt(0)) < closesWithin) {
    for (int i = 1; i <= onwards; ++i)
      road.push_back(line.pointAt(closesWithin / 2 + placeEveryM * static_cast<float>(i)));
  }
  findBlocks(road);
  parallelFor(blockCount(), [&](int i) { shape(blocks_[static_cast<std::size_t>(i)], road, noise); });
  // Waits until the blocks have their heights, because slopes at a block's edge are read from its
  // neighbours.
  roughen(noise);
}

// Steep land is broken: ribs, gullies and ledges in place of one smooth face.
void RoadGround::roughen(const ValueNoise& noise) {
  // Changes are gathered first and added afterwards: normalAt reads neighbouring heights, so
  // changing them at once would make the result depend on which block ran first.
  constexpr float deepM = 16;
  std::vector<std::vector<float>> rough(blocks_.size());
  parallelFor(blockCount(), [&](int at) {
    Block& block = blocks_[static_cast<std::size_t>(at)];
    std::vector<float>& changes = rough[static_cast<std::size_t>(at)];
    forEachCorner(block, [&](const Corner& corner, int i, int j) {
      const float x = static_cast<float>(i) * look_.cell, z = static_cast<float>(j) * look_.cell;
      // A normal with a y of 0.92, a slope of about 23 degrees, still stays smooth; at 0.70, about
      // 45 degrees, the ribs have their full strength.
      const float steep = 1 - smoothstep01((normalAt(i, j, corner).y - 0.70f) / 0.22f);
      const float rib = 0.6f * noise.value(x / 31, z / 31) + 0.4f * noise.value(x / 14 + 5, z / 14) - 0.5f;
      changes.push_back(deepM * rib * steep * smoothstep01((corner.fromRoad - 16) / 24));
    });
  });
  for (std::size_t at = 0; at < blocks_.size(); ++at) {
    // forEachCorner visits the corners in the same order as above, so the changes can be read off
    // one after another.
    const float* change = rough[at].data();
    forEachCorner(blocks_[at], [&](Corner& corner, int, int) { corner.height += *change++; });
  }
}

// A block comes into being when the first place reaches it. Going along the road in order leaves
// each block's places rising, as RoadHeight::add needs them.
void RoadGround::findBlocks(const std::vector<float3>& road) {
  for (std::size_t place = 0; place < road.size(); ++place) {
    const CellRange across = reachAround(road[place].x, look_), down = reachAround(road[place].z, look_);
    for (int x = blockOf(across.first); x <= blockOf(across.last); ++x) {
      for (int z = blockOf(down.first); z <= blockOf(down.last); ++z) {
        const auto [entry, isNew] = index_.try_emplace({x, z}, blocks_.size());
        if (isNew) blocks_.push_back({x, z, {}, {}});
        blocks_[entry->second].places.push_back(static_cast<int>(place));
      }
    }
  }
}

void RoadGround::shape(Block& block, const std::vector<float3>& places, const ValueNoise& noise) const {
  const int firstI = block.x * blockCells, firstJ = block.z * blockCells;
  std::vector<RoadHeight> heights(blockCells * blockCells);
  for (const int place : block.places) {
    const float3 point = places[static_cast<std::size_t>(place)];
    const CellRange across = reachAround(point.x, look_), down = reachAround(point.z, look_);
    for (int j = std::max(down.first, firstJ); j <= std::min(down.last, firstJ + blockCells - 1); ++j) {
      for (int i = std::max(across.first, firstI); i <= std::min(across.last, firstI + blockCells - 1); ++i) {
        const float dx = static_cast<float>(i) * look_.cell - point.x;
        const float dz = static_cast<float>(j) * look_.cell - point.z;
        const float squared = dx * dx + dz * dz;
        // The range is a square but the reach is a circle. Corners outside the circles of all
        // places get no height and keep fromRoad at -1, which means no ground.
        if (squared <= look_.reach * look_.reach) heights[cornerIndex(i, j)].add(point.y, squared, place);
      }
    }
  }

  block.corners.resize(heights.size());
  for (int j = firstJ; j < firstJ + blockCells; ++j) {
    for (int i = firstI; i < firstI + blockCells; ++i) {
      RoadHeight& road = heights[cornerIndex(i, j)];
      if (!road.known()) continue;
      const float x = static_cast<float>(i) * look_.cell, z = static_cast<float>(j) * look_.cell;
      const float away = road.nearest();
      // The ground lies 0.45 m under the road up to 6 m away, and the dip has run out at 22 m.
      const float sunk = (1 - smoothstep01((away - 6) / 16)) * 0.45f;
      const float bumps = (noise.value(x / 55, z / 55) - 0.5f) * smoothstep01((away - 14) / 80) * 0.16f;
      const float hills = (noise.layered(x / 210, z / 210) - 0.42f) * smoothstep01((away - 14) / 136);
      Corner& corner = block.corners[cornerIndex(i, j)];
      corner.fromRoad = away;
      corner.height = road.lowest() - sunk + (bumps + hills) * look_.roll;
    }
  }
}

// The -1 for missing ground reads as lying lower, so a test for more than 0 passes over it.
float RoadGround::heightAbove(float3 point) const {
  const auto place = at(point.x, point.z);
  return place ? place->height - point.y : -1;
}

// Lowers the four corners of the cell by the same depth, so the surface comes down by that much
// wherever in the cell the point lies.
void RoadGround::sink(float3 point, float depth) {
  const int i = static_cast<int>(std::floor(point.x / look_.cell));
  const int j = static_cast<int>(std::floor(point.z / look_.cell));
  for (const auto& [column, row] : {std::pair(i, j), {i + 1, j}, {i, j + 1}, {i + 1, j + 1}}) {
    const auto entry = index_.find({blockOf(column), blockOf(row)});
    if (entry != index_.end()) blocks_[entry->second].corners[cornerIndex(column, row)].height -= depth;
  }
}

// The search is parallel and reads without changing; the sinking runs alone, in road order.
// Heights only fall here, so a row found clear stays clear, while a buried one is measured again
// because an earlier sink may have freed it.
void RoadGround::keepBelow(const RoadRows& rows) {
  constexpr float clearance = 0.1f, edge = 0.5f;
  constexpr int band = 1024;
  const auto forEachBuried = [&](int row, auto&& use) {
    const RoadPlace& place = rows[row].place;
    for (const float across : {-1.0f, 0.0f, 1.0f}) {
      const float3 point =
          place.point + place.side * (across * (look_.roadHalfWidth + edge)) - float3{0, clearance, 0};
      if (const float above = heightAbove(point); above > 0) use(point, above);
    }
  };
  std::vector<std::vector<int>> buried(static_cast<std::size_t>((rows.count() + band - 1) / band));
  parallelFor(static_cast<int>(buried.size()), [&](int at) {
    for (int row = at * band; row < std::min((at + 1) * band, rows.count()); ++row) {
      bool any = false;
      forEachBuried(row, [&](float3, float) { any = true; });
      if (any) buried[static_cast<std::size_t>(at)].push_back(row);
    }
  });
  for (const std::vector<int>& some : buried) {
    for (const int row : some) {
      forEachBuried(row, [&](float3 point, float above) { sink(point, above); });
    }
  }
}

// 0 near the road, 1 where the ground ends.
float RoadGround::shareOfHorizon(const Corner& corner) const {
  // With a reach of 330 the blend starts 190 m from the road, is half done at 253 and complete at
  // 316, so that the last 14 m follow the horizon alone.
  constexpr float from = 140, to = 14;  // metres before the end
  return smoothstep01((corner.fromRoad - (look_.reach - from)) / (from - to));
}

template <typename Use>
void RoadGround::forEachCorner(Block& block, Use use) const {
  // Hands out corner numbers that count over the whole land: in block x = 1, k = 130 is the third
  // corner of the third row, with i = 66.
  for (std::size_t k = 0; k < block.corners.size(); ++k) {
    if (block.corners[k].fromRoad < 0) continue;
    use(block.corners[k], block.x * blockCells + static_cast<int>(k % blockCells),
        block.z * blockCells + static_cast<int>(k / blockCells));
  }
}

// The horizon is lowered for the whole ground before the blend below reads it. This first part is
// not parallel, because corners of different blocks can lower the same horizon corner.
void RoadGround::join(RoadHorizon& horizon) {
  for (Block& block : blocks_) {
    forEachCorner(block, [&](const Corner& corner, int i, int j) {
      horizon.keepBelow(
          {static_cast<float>(i) * look_.cell, corner.height, static_cast<float>(j) * look_.cell});
    });
  }
  parallelFor(blockCount(), [&](int at) {
    forEachCorner(blocks_[static_cast<std::size_t>(at)], [&](Corner& corner, int i, int j) {
      const float share = shareOfHorizon(corner);
      const float x = static_cast<float>(i) * look_.cell, z = static_cast<float>(j) * look_.cell;
      if (share > 0) corner.height = mix(corner.height, horizon.at(x, z).height, share);
    });
  });
}

// Cover is chosen from bare heights and slopes, so the trees are added to the heights in a loop of
// their own at the end. The horizon needs its cover before this, as it is blended in here.
void RoadGround::grow(const LandCover& cover, const RoadHorizon& horizon) {
  parallelFor(blockCount(), [&](int at) {
    forEachCorner(blocks_[static_cast<std::size_t>(at)], [&](Corner& corner, int i, int j) {
      const float x = static_cast<float>(i) * look_.cell, z = static_cast<float>(j) * look_.cell;
      corner.cover = cover.at({{x, corner.height, z}, corner.fromRoad, normalAt(i, j, corner).y});
      if (const float share = shareOfHorizon(corner); share > 0)
        corner.cover = corner.cover * (1 - share * share) + horizon.at(x, z).cover * (share * share);
      // Trees shrink to nothing towards the end, where the horizon has none either, so the two
      // surfaces still meet.
      corner.cover.trees *= 1 - shareOfHorizon(corner);
    });
  });
  for (Block& block : blocks_)
    for (Corner& corner : block.corners) corner.height += corner.cover.trees;
}

const RoadGround::Corner* RoadGround::find(int i, int j) const {
  const auto entry = index_.find({blockOf(i), blockOf(j)});
  if (entry == index_.end()) return nullptr;
  const Corner& corner = blocks_[entry->second].corners[cornerIndex(i, j)];
  return corner.fromRoad >= 0 ? &corner : nullptr;
}

std::optional<RoadGround::Place> RoadGround::at(float x, float z) const {
  const float i = std::floor(x / look_.cell), j = std::floor(z / look_.cell);
  const OnCell place(x / look_.cell - i, z / look_.cell - j);
  bool whole = true;
  const auto blend = [&](auto valueOf) {
    return place.blend([&](int row, int column) {
      const Corner* corner = find(static_cast<int>(i) + column, static_cast<int>(j) + row);
      // One missing corner makes the whole answer none; the empty corner just lets the blend run
      // through.
      whole &= corner != nullptr;
      return valueOf(corner ? *corner : Corner());
    });
  };
  const Place result = {blend([](const Corner& corner) { return corner.height; }),
                        blend([](const Corner& corner) { return corner.fromRoad; }),
                        blend([](const Corner& corner) { return corner.cover; })};
  return whole ? std::optional(result) : std::nullopt;
}

float3 RoadGround::normalAt(int i, int j, const Corner& corner) const {
  const auto heightAt = [&](int besideI, int besideJ) {
    const Corner* beside = find(besideI, besideJ);
    return beside ? beside->height : corner.height;
  };
  // The slope is taken over two cells: with cells of 12, a left neighbour 3 m above the right one
  // gives (3, 24, 0), which leans to the lower side. A missing neighbour counts as level with the
  // corner itself.
  return normalize(
      {heightAt(i - 1, j) - heightAt(i + 1, j), 2 * look_.cell, heightAt(i, j - 1) - heightAt(i, j + 1)});
}

// One row and column more than the block has corners, so that it meets its neighbours.
TileMesh RoadGround::meshOf(const Block& block, const RoadHorizon& horizon) const {
  constexpr int side = blockCells + 1;
  constexpr std::uint32_t missing = ~0u;
  const int firstI = block.x * blockCells, firstJ = block.z * blockCells;
  MeshBuilder mesh;
  std::vector<std::uint32_t> vertices(side * side, missing);
  for (int row = 0; row < side; ++row) {
    for (int column = 0; column < side; ++column) {
      const int i = firstI + column, j = firstJ + row;
      const Corner* corner = find(i, j);
      if (!corner) continue;
      const auto at = static_cast<std::size_t>(row * side + column);
      const float3 place = {static_cast<float>(i) * look_.cell, corner->height,
                            static_cast<float>(j) * look_.cell};
      float3 normal = normalAt(i, j, *corner);
      if (const float share = shareOfHorizon(*corner); share > 0)
        normal = normalize(mix(normal, horizon.at(place.x, place.z).normal, share * share));
      vertices[at] = mesh.add(place, normal, vertexColour(corner->cover.colour));
      mesh.splat.push_back(corner->cover.splat());
      if (row == 0 || column == 0) continue;
      const std::uint32_t a = vertices[at - side - 1], b = vertices[at - side], c = vertices[at - 1];
      // A cell with a missing corner is left open, so the ground ends in steps of whole cells.
      if (a == missing || b == missing || c == missing) continue;
      mesh.triangle(a, c, b);
      mesh.triangle(b, c, vertices[at]);
    }
  }
  const float half = blockCells / 2 * look_.cell;
  // The radius has to take in the block's corners: with cells of 12, half a side is 384 m, the way
  // to a corner 543 m and the radius 545 m.
  const CullRecord cull = {true, static_cast<float>(firstI) * look_.cell + half,
                           static_cast<float>(firstJ) * look_.cell + half, half * 1.42f};
  return mesh.finish("ground", {}, cull).value_or(TileMesh());
}

void RoadGround::addMeshes(SceneData& scene, const RoadHorizon& horizon) const {
  std::vector<TileMesh> meshes(blocks_.size());
  // Meshes are built into slots of their own and handed over in block order, so the scene does not
  // depend on thread timing.
  parallelFor(blockCount(), [&](int i) {
    meshes[static_cast<std::size_t>(i)] = meshOf(blocks_[static_cast<std::size_t>(i)], horizon);
  });
  for (TileMesh& mesh : meshes) {
    if (mesh.vertexCount > 0) scene.ribbonTiles.push_back(std::move(mesh));
  }
}

}  // namespace pv
