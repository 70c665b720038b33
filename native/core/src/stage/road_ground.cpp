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
#include "value_noise.h"

namespace pv {

namespace {

constexpr int blockCells = 64;
constexpr float placeEveryM = 10;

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
  void add(float height, float squaredDistance, int place) {
    constexpr float passM = 20;
    constexpr int samePass = 1;  // places
    const float weight = 1 / ((squaredDistance + 25) * (squaredDistance + 25));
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
  findBlocks(road);
  parallelFor(blockCount(), [&](int i) { shape(blocks_[static_cast<std::size_t>(i)], road, noise); });
}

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
      const float sunk = (1 - smoothstep01((away - 6) / 16)) * 0.45f;
      const float bumps = (noise.value(x / 55, z / 55) - 0.5f) * smoothstep01((away - 30) / 170) * 0.18f;
      const float hills = (noise.layered(x / 210, z / 210) - 0.42f) * smoothstep01((away - 14) / 136);
      const float dry = smoothstep01((noise.layered(x / 140 + 31, z / 140 + 17) - 0.35f) / 0.35f);
      Corner& corner = block.corners[cornerIndex(i, j)];
      corner.fromRoad = away;
      corner.height = road.lowest() - sunk + (bumps + hills) * look_.roll;
      corner.colour = mix(look_.ground, look_.groundDry, dry) * (noise.value(x / 30, z / 30) * 0.2f + 0.9f);
    }
  }
}

// 0 near the road, 1 where the ground ends.
float RoadGround::shareOfHorizon(const Corner& corner) const {
  constexpr float from = 140, to = 14;  // metres before the end
  return smoothstep01((corner.fromRoad - (look_.reach - from)) / (from - to));
}

void RoadGround::join(RoadHorizon& horizon) {
  const auto forEachCorner = [&](Block& block, auto&& use) {
    for (std::size_t k = 0; k < block.corners.size(); ++k) {
      if (block.corners[k].fromRoad < 0) continue;
      const int i = block.x * blockCells + static_cast<int>(k % blockCells);
      const int j = block.z * blockCells + static_cast<int>(k / blockCells);
      use(block.corners[k], static_cast<float>(i) * look_.cell, static_cast<float>(j) * look_.cell);
    }
  };
  for (Block& block : blocks_) {
    forEachCorner(block, [&](const Corner& corner, float x, float z) {
      horizon.keepBelow({x, corner.height, z});
    });
  }
  parallelFor(blockCount(), [&](int i) {
    forEachCorner(blocks_[static_cast<std::size_t>(i)], [&](Corner& corner, float x, float z) {
      const float share = shareOfHorizon(corner);
      if (share > 0) corner.height = mix(corner.height, horizon.at(x, z).height, share);
    });
  });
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
      whole &= corner != nullptr;
      return valueOf(corner ? *corner : Corner());
    });
  };
  const Place result = {blend([](const Corner& corner) { return corner.height; }),
                        blend([](const Corner& corner) { return corner.colour; })};
  return whole ? std::optional(result) : std::nullopt;
}

float3 RoadGround::normalAt(int i, int j, const Corner& corner) const {
  const auto heightAt = [&](int besideI, int besideJ) {
    const Corner* beside = find(besideI, besideJ);
    return beside ? beside->height : corner.height;
  };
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
      float3 normal = normalAt(i, j, *corner), colour = corner->colour;
      if (const float share = shareOfHorizon(*corner); share > 0) {
        const RoadHorizon::Place beyond = horizon.at(place.x, place.z);
        normal = normalize(mix(normal, beyond.normal, share * share));
        colour = mix(colour, beyond.colour, share * share);
      }
      vertices[at] = mesh.add(place, normal, vertexColour(colour));
      if (row == 0 || column == 0) continue;
      const std::uint32_t a = vertices[at - side - 1], b = vertices[at - side], c = vertices[at - 1];
      if (a == missing || b == missing || c == missing) continue;
      mesh.triangle(a, c, b);
      mesh.triangle(b, c, vertices[at]);
    }
  }
  const float half = blockCells / 2 * look_.cell;
  const CullRecord cull = {true, static_cast<float>(firstI) * look_.cell + half,
                           static_cast<float>(firstJ) * look_.cell + half, half * 1.42f};
  return mesh.finish("ground", {}, cull).value_or(TileMesh());
}

void RoadGround::addMeshes(SceneData& scene, const RoadHorizon& horizon) const {
  std::vector<TileMesh> meshes(blocks_.size());
  parallelFor(blockCount(), [&](int i) {
    meshes[static_cast<std::size_t>(i)] = meshOf(blocks_[static_cast<std::size_t>(i)], horizon);
  });
  for (TileMesh& mesh : meshes) {
    if (mesh.vertexCount > 0) scene.ribbonTiles.push_back(std::move(mesh));
  }
}

}  // namespace pv
