/*
 * Plants rows of upright tree pictures along the edges of woods, on wooded slopes and between
 * fields near a road. addWoodRows collects the square blocks within reach and builds them in
 * parallel. A Block samples the land at the corners of a grid, trace marks where a condition
 * changes between two corners, join turns these marks into lines, and add sets a strip of pictures
 * along each line. Neighbouring blocks sample their common border at the same places, so a row
 * that leaves one goes on in the next.
 */
#include "wood_rows.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>
#include <set>
#include <utility>
#include <vector>

#include "land_cover.h"
#include "land_pictures.h"
#include "pv/base/parallel.h"
#include "pv/route/route_line.h"
#include "pv/stage/mesh_builder.h"
#include "pv/stage/scene.h"
#include "repeating_noise.h"
#include "road_ground.h"
#include "road_horizon.h"
#include "upright_pictures.h"
#include "value_noise.h"

namespace pv {

namespace {

// A block is 12 * 64 = 768 m wide.
constexpr float cellM = 12, reachM = 900;
// One corner more than cells, so that the far border belongs to the block too.
constexpr int cells = 64, corners = cells + 1;
constexpr float blockM = cellM * cells;
constexpr int columnsAcross = 12;  // in the width of the picture
// About 5.33 m of a row for each column of the picture.
constexpr float columnM = 64.0f / columnsAcross;

// What the grid knows of the land at one place. Conditions compare two of these to find out
// whether a line runs between them.
struct Corner {
  float ground = 0;  // its height, without trees
  float wood = 0;    // above 0 inside, more the farther in
  float hedges = 0;  // share of land that has some
  Field field;
};

// Where a line crosses the grid: on the way from one corner to the next one, to the right or down.
using Crossings = std::vector<std::optional<float>>;
using Line = std::vector<float2>;  // metres

std::size_t cornerAt(int i, int j) {
  return static_cast<std::size_t>(j * corners + i);
}

// Joins the crossings around each cell to lines.
std::vector<Line> join(const Crossings& right, const Crossings& down, float2 from) {
  // A crossing as a link of a chain. It lies on an edge shared by at most two cells, and a cell
  // links it at most once, so two neighbours are enough. -1 stands for none.
  struct Joint {
    std::array<int, 2> next = {-1, -1};
    bool seen = false;
  };
  // Crossings to the right have the numbers below half, those downwards the ones from half on.
  // With 65 * 65 = 4225 corners, the one down from corner 10 is joint 4235.
  const int half = corners * corners;
  std::vector<Joint> joints(static_cast<std::size_t>(2 * half));
  const auto at = [&](int joint) -> Joint& { return joints[static_cast<std::size_t>(joint)]; };
  const auto link = [&](int a, int b) {
    for (const auto& [one, other] : {std::pair(a, b), std::pair(b, a)}) {
      std::array<int, 2>& next = at(one).next;
      (next[0] < 0 ? next[0] : next[1]) = other;
    }
  };
  for (int j = 0; j < cells; ++j) {
    for (int i = 0; i < cells; ++i) {
      std::vector<int> around;
      // The edges are visited around the cell: top, right, bottom, left. The pairing below depends
      // on this order.
      for (const auto& [column, row, isDown] :
           {std::tuple(i, j, false), {i + 1, j, true}, {i, j + 1, false}, {i, j, true}}) {
        const std::size_t corner = cornerAt(column, row);
        if ((isDown ? down : right)[corner]) around.push_back(static_cast<int>(corner) + (isDown ? half : 0));
      }
      // Two crossings make one piece of line. Four make two pieces, top to right and bottom to
      // left, which don't cut each other. An odd one stays without a partner in this cell.
      for (std::size_t k = 0; k + 1 < around.size(); k += 2) link(around[k], around[k + 1]);
    }
  }

  const auto place = [&](int joint) -> float2 {
    const bool isDown = joint >= half;
    const auto corner = static_cast<std::size_t>(joint % half);
    const float share = *(isDown ? down : right)[corner];
    const float i = static_cast<float>(joint % half % corners),
                j = static_cast<float>(joint % half / corners);
    // A crossing to the right of corner (2, 3) with a share of 0.25 lies 27 m across and 36 m down
    // from the block's own corner.
    return from + float2{i + (isDown ? 0 : share), j + (isDown ? share : 0)} * cellM;
  };
  std::vector<Line> lines;
  // Open lines go first, each from one of its ends. The walk runs one way only, so a start in the
  // middle would cut a line in two. What is still unseen afterwards belongs to loops.
  for (const bool loops : {false, true}) {
    for (int first = 0; first < 2 * half; ++first) {
      // Skips joints already used, crossings without a link and, in the first pass, joints with
      // two neighbours.
      if (at(first).seen || at(first).next[0] < 0 || (!loops && at(first).next[1] >= 0)) continue;
      Line line;
      for (int here = first; here >= 0;) {
        at(here).seen = true;
        line.push_back(place(here));
        const std::array<int, 2>& next = at(here).next;
        const auto open = [&](int joint) { return joint >= 0 && !at(joint).seen; };
        here = open(next[0]) ? next[0] : open(next[1]) ? next[1] : -1;
      }
      // A loop repeats its first point, and add tells by this that it is closed.
      if (loops) line.push_back(line.front());
      lines.push_back(std::move(line));
    }
  }
  return lines;
}

// Equally far apart, and without the corners of the grid.
Line columnsOf(const Line& line) {
  Line soft = line;
  // Each pass moves a point halfway towards the middle of its two neighbours. The ends don't move,
  // so that lines still meet at the borders.
  for (int pass = 0; pass < 5; ++pass) {
    // Read from a copy, or a point would be mixed with a neighbour already moved in the same pass.
    Line last = soft;
    for (std::size_t i = 1; i + 1 < soft.size(); ++i)
      soft[i] = last[i] * 0.5f + (last[i - 1] + last[i + 1]) * 0.25f;
  }
  Line columns = {soft.front()};
  // Metres to go until the next column, carried from piece to piece. On a first piece of 12 m
  // columns stand at 5.33 and 10.67, and the next one comes 4 m into the piece after it.
  float left = columnM;
  for (std::size_t i = 0; i + 1 < soft.size(); ++i) {
    const float2 way = soft[i + 1] - soft[i];
    const float size = std::hypot(way.x, way.y);
    float at = left;
    // As at starts above 0, a piece without length doesn't get here, and the division is by more
    // than 0.
    for (; at <= size; at += columnM) columns.push_back(soft[i] + way * (at / size));
    left = at - size;
  }
  // The end gets a column of its own if the last one is more than half a step away; otherwise the
  // last one moves there. A line shorter than half a step shrinks to a single point, from which
  // add makes no row.
  if (left < columnM / 2) columns.push_back(soft.back());
  columns.back() = soft.back();  // rows meet at their ends, and at the borders of blocks
  return columns;
}

// One square of the grid and the mesh of its rows. The references must outlive it, and build is
// meant for one call, as it finishes the mesh that the other methods fill.
class Block {
 public:
  Block(int x, int z, const RoadGround& ground, const RoadHorizon& horizon, const LandCover& cover,
        const ValueNoise& noise)
      : from_{static_cast<float>(x) * blockM, static_cast<float>(z) * blockM},
        ground_(ground),
        horizon_(horizon),
        cover_(cover),
        noise_(noise),
        corners_(static_cast<std::size_t>(corners * corners)) {
    // Done up front, because trace and groundAt read the corners only.
    for (int j = 0; j < corners; ++j)
      for (int i = 0; i < corners; ++i)
        corners_[cornerAt(i, j)] = look(from_ + float2{static_cast<float>(i), static_cast<float>(j)} * cellM);
  }

  std::optional<TileMesh> build() {
    // One row at the very edge of the wood and a second one farther in.
    for (const float within : {0.0f, 0.10f}) {
      const auto isBetween = [&](const Corner& a, const Corner& b) {
        return (a.wood > within) != (b.wood > within);
      };
      const auto share = [&](const Corner& a, const Corner& b) {
        // Where the wood reaches the limit if it changes evenly: from 0.3 to -0.1 with a limit of
        // 0 that is 0.3 / 0.4 = 0.75 of the way. The two can't be equal here, since isBetween
        // found them on different sides.
        return (a.wood - within) / (a.wood - b.wood);
      };
      for (const Line& line : trace(isBetween, share)) addWood(line, within);
    }
    // On a slope one looks into the wood from above or below: there rows run along it, one over the other.
    constexpr float climbM = 8;
    const auto storey = [](const Corner& corner) { return std::floor(corner.ground / climbM); };
    const auto isHigher = [&](const Corner& a, const Corner& b) {
      // Both corners have to lie well inside, so that these rows keep away from the edge of the
      // wood.
      return std::min(a.wood, b.wood) > 0.03f && storey(a) != storey(b);
    };
    const auto climbed = [&](const Corner& a, const Corner& b) {
      // The height sought is the floor of the upper storey: between 14 m and 18 m it is 16 m, half
      // of the way. An edge has room for one crossing, so a climb over several storeys gets the
      // highest floor alone.
      return (std::max(storey(a), storey(b)) * climbM - a.ground) / (b.ground - a.ground);
    };
    // The 0.2 is no limit here. It shifts the noise in addWood, so that these rows get other
    // heights than those at the edge.
    for (const Line& line : trace(isHigher, climbed)) addWood(line, 0.2f);
    const auto isBorder = [](const Corner& a, const Corner& b) {
      constexpr float hedged = 0.6f;
      // Hedges stand between two different fields, outside the wood, and where both sides have
      // enough of them.
      if (a.field.kind == b.field.kind || std::max(a.wood, b.wood) > 0 || std::min(a.hedges, b.hedges) < 0.5f)
        return false;
      // Sorted, so that the same two fields give the same chance from either side. The hedge then
      // stands along their whole border or not at all.
      const auto [low, high] = std::minmax(a.field.kind, b.field.kind);
      return chance(static_cast<int>(low * 65535), static_cast<int>(high * 65535)) < hedged;
    };
    const auto share = [](const Corner& a, const Corner& b) {
      // The small amounts prevent a division by zero: if both corners lie right on the border, the
      // crossing is in the middle. Distances of 3 and 1 give 3.01 / 4.02, about 0.75.
      return (a.field.toBorder + 0.01f) / (a.field.toBorder + b.field.toBorder + 0.02f);
    };
    for (const Line& line : trace(isBorder, share)) addHedge(line);
    const float half = blockM / 2;
    // The factor is just above the square root of 2, so a circle around the middle reaches the
    // corners of the block.
    return mesh_.finish("wood", {}, {true, from_.x + half, from_.y + half, half * 1.42f});
  }

 private:
  Corner look(float2 at) const {
    Corner corner;
    corner.field = fieldAt(at.x, at.y);
    Cover cover;
    // The ground along the road goes first, and the horizon answers where it has nothing.
    if (const auto near = ground_.at(at.x, at.y)) {
      cover = near->cover;
      // The heights include the trees, but rows have to stand on the bare land.
      corner.ground = near->height - cover.trees;
      // No hedges within 18 m of the road.
      corner.hedges = near->fromRoad > 18 ? cover.fields : 0;
    } else {
      const RoadHorizon::Place far = horizon_.at(at.x, at.y);
      cover = far.cover;
      corner.ground = far.height - cover.trees;
      corner.hedges = cover.fields;
    }
    // Each place has a rank that the share of wood must exceed: a share of 0.6 against a rank of
    // 0.4 gives 0.2, inside. Land without wood gets -1, so that it is outside whatever its rank.
    corner.wood = cover.wood > 0 ? cover.wood - woodRank(at.x, at.y) : -1;
    return corner;
  }

  // isBetween decides whether a line passes between two neighbouring corners, and share tells how
  // far from the first one, 0 to 1. share is asked only after isBetween agreed, so it may rely on
  // that to avoid a division by zero.
  template <typename IsBetween, typename Share>
  std::vector<Line> trace(IsBetween isBetween, Share share) const {
    Crossings right(corners_.size()), down(corners_.size());
    for (int j = 0; j < corners; ++j) {
      for (int i = 0; i < corners; ++i) {
        const Corner& here = corners_[cornerAt(i, j)];
        const auto cross = [&](int besideI, int besideJ, Crossings& crossings) {
          // The last column has no neighbour to the right and the last row none below.
          if (besideI >= corners || besideJ >= corners) return;
          const Corner& beside = corners_[cornerAt(besideI, besideJ)];
          if (isBetween(here, beside)) crossings[cornerAt(i, j)] = clamp01(share(here, beside));
        };
        cross(i + 1, j, right);
        cross(i, j + 1, down);
      }
    }
    return join(right, down, from_);
  }

  float groundAt(float2 at) const {
    const float2 cell = (at - from_) * (1 / cellM);
    // Held within the grid, because bent rows and single trees may reach over the border. Such
    // places continue the slope of the outermost cell.
    const int i = std::clamp(static_cast<int>(cell.x), 0, cells - 1),
              j = std::clamp(static_cast<int>(cell.y), 0, cells - 1);
    const float across = cell.x - static_cast<float>(i), down = cell.y - static_cast<float>(j);
    const auto height = [&](int column, int row) { return corners_[cornerAt(i + column, j + row)].ground; };
    return mix(mix(height(0, 0), height(1, 0), across), mix(height(0, 1), height(1, 1), across), down);
  }

  void addWood(const Line& line, float within) {
    const float2 first = line.front();
    // The start of the line decides for the whole row, so the picture doesn't change along it.
    const float high = cover_.conifers({first.x, groundAt(first), first.y});
    const WoodBand band = high > 0.66f   ? WoodBand::conifer
                          : high > 0.33f ? WoodBand::mixed
                                         : WoodBand::broadleaf;
    const float tallest = band == WoodBand::broadleaf ? 17.0f : 21.0f;
    add(line, band, [&](float2 at) {
      // Broadleaf rows are between 12.2 m and 19.9 m high, the others between 15.1 m and 24.6 m.
      // The limit shifts the noise, so rows one behind the other don't rise and fall together.
      return tallest * (0.72f + 0.45f * noise_.value(at.x / 45, at.y / 45 + 100 * within));
    });
  }

  void addHedge(const Line& line) {
    // Some borders carry trees.
    if (noise_.value(line.front().x / 170 + 3, line.front().y / 170) > 0.68f) return addWood(line, 0);
    // Between 2.6 m and 7.1 m high.
    add(line, WoodBand::hedge,
        [&](float2 at) { return 2.6f + 4.5f * noise_.value(at.x / 38, at.y / 38 + 7); });
  }

  // Crowns stand out here and back there: from along the row one sees them too.
  Line bent(const Line& columns) const {
    constexpr float bendM = 4.5f;
    Line places = columns;
    // The ends stay in place, or rows would part at the borders of blocks. Others move up to 2.25
    // m to either side.
    for (std::size_t i = 1; i + 1 < places.size(); ++i) {
      const float2 way = columns[i + 1] - columns[i - 1], at = columns[i];
      const float out = bendM * (noise_.value(at.x / 7, at.y / 7) - 0.5f);
      // Directions come from the unbent columns, so one bend doesn't add to the next. The lower
      // bound of 1 rules out a division by zero.
      places[i] = at + float2{way.y, -way.x} * (out / std::max(std::hypot(way.x, way.y), 1.0f));
    }
    return places;
  }

  // heightAt: of the trees at a place. Rows begin and end low.
  template <typename HeightAt>
  void add(const Line& line, WoodBand band, HeightAt heightAt) {
    // The foot goes this far into the ground, as the land may dip between two columns.
    constexpr float sunkM = 0.7f;
    const Line places = bent(columnsOf(line));
    const bool closed = line.front() == line.back();
    const auto goesOn = [&](float2 end) {
      const float2 at = end - from_;
      // An end within 1 cm of the border goes on in the next block, and a loop has no ends.
      // Neither may be treated as the end of a row.
      return closed || std::min({at.x, at.y, blockM - at.x, blockM - at.y}) < 0.01f;
    };
    const std::size_t last = places.size() - 1;
    const bool goesOnBefore = goesOn(line.front()), goesOnAfter = goesOn(line.back());
    const auto [foot, top] = endsOf(band);
    const int start = static_cast<int>(columnsAcross * noise_.value(line.front().x, line.front().y));
    const auto column = [&](std::size_t i, float2 aside, int number) {
      // Columns to the nearest true end of the row; an end that goes on doesn't count.
      const std::size_t fromEnd = std::min(goesOnBefore ? last : i, goesOnAfter ? last : last - i);
      const float2 at = places[i];
      // The outermost column has 0.55 of the height, the next one 0.8, and from the third on it is
      // full.
      const float tall = heightAt(at) * std::min(0.55f + 0.25f * static_cast<float>(fromEnd), 1.0f);
      const float3 point = {at.x, groundAt(at) - sunkM, at.y};
      const std::uint32_t first = mesh_.add(point, {aside.x, 0, aside.y}, {});
      // The top follows its foot directly, so its index is one higher, and the texture places
      // below are added in the same order. Adding sunkM again keeps the height measured from the
      // ground.
      mesh_.add(point + float3{0, tall + sunkM, 0}, {aside.x, 0, aside.y}, {});
      const float u = static_cast<float>(number) / columnsAcross;
      for (const float v : {foot, top})
        mesh_.uvs.push_back({static_cast<std::uint16_t>(65535 * u), static_cast<std::uint16_t>(65535 * v)});
      return first;
    };
    for (std::size_t i = 0; i + 1 < places.size(); ++i) {
      const float2 way = places[i + 1] - places[i];
      const float size = std::hypot(way.x, way.y);
      // A piece this short has no reliable direction. The division below needs a length.
      if (size < 0.1f) continue;
      const float2 aside = float2{way.y, -way.x} * (1 / size);
      // A row starts at a column of the picture that depends on its place, so that rows don't all
      // look alike.
      const int number = (start + static_cast<int>(i)) % columnsAcross;
      // Each piece has four vertices of its own, as normals change from piece to piece. number + 1
      // isn't wrapped: after column 11 comes 12, the right edge of the picture, where 0 would
      // squeeze the whole picture backwards into one piece.
      const std::uint32_t here = column(i, aside, number), next = column(i + 1, aside, number + 1);
      mesh_.triangle(here, here + 1, next);
      mesh_.triangle(next, here + 1, next + 1);
      // Every fifth column gets a tree across the row, which would vanish when seen from its end.
      if (i % 5 == 1) addTree(places[i], aside, band, heightAt(places[i]));
      if (band == WoodBand::hedge) {
        // Hedges also get higher trees along the row, and skip the trees at the ends.
        if (i % 4 == 2) addTree(places[i], way * (1 / size), band, 1.7f * heightAt(places[i]));
        continue;
      }
      // Where a row ends it would end in half a tree.
      if (i == 0 && !goesOnBefore)
        addTree(places[i] + aside * 0.5f, way * (1 / size), band, heightAt(places[i]));
      // Set half a metre aside, so that it doesn't lie in the same plane as the row.
      if (i + 1 == last && !goesOnAfter)
        addTree(places[last] + aside * 0.5f, way * (1 / size), band, heightAt(places[last]));
    }
  }

  // A single tree. Those that stand across a row are seen by who looks along it.
  void addTree(float2 at, float2 across, WoodBand band, float tall) {
    const float half =
        2.0f / loneTrees * tall;  // as wide as its picture: a band is four times as wide as high
    // In a mixed row the place decides, so both kinds turn up along it.
    const bool conifer =
        band == WoodBand::conifer || (band == WoodBand::mixed && noise_.value(at.x / 9, at.y / 9) > 0.5f);
    const auto [foot, top] = endsOf(conifer ? WoodBand::loneConifer : WoodBand::loneBroadleaf);
    // The remainder matters when the noise is 1, which would point past the last tree.
    const int number = static_cast<int>(loneTrees * noise_.value(at.x / 5, at.y / 5 + 9)) % loneTrees;
    const std::uint32_t first = mesh_.vertexCount();
    const float ground = groundAt(at) - 0.4f;
    // Adds foot and top of one side, then of the other. The triangles below count on this order.
    for (const int side : {0, 1}) {
      const float2 place = at + across * (half * static_cast<float>(2 * side - 1));
      const float u = static_cast<float>(number + side) / loneTrees;
      for (const bool up : {false, true}) {
        mesh_.add({place.x, ground + (up ? tall : 0), place.y}, {across.y, 0, -across.x}, {});
        mesh_.uvs.push_back(
            {static_cast<std::uint16_t>(65535 * u), static_cast<std::uint16_t>(65535 * (up ? top : foot))});
      }
    }
    mesh_.triangle(first, first + 1, first + 2);
    mesh_.triangle(first + 2, first + 1, first + 3);
  }

  float2 from_;
  const RoadGround& ground_;
  const RoadHorizon& horizon_;
  const LandCover& cover_;
  const ValueNoise& noise_;
  std::vector<Corner> corners_;
  MeshBuilder mesh_;
};

}  // namespace

void addWoodRows(SceneData& scene, const RouteLine& road, const RoadGround& ground,
                 const RoadHorizon& horizon, const LandCover& cover, const ValueNoise& noise) {
  constexpr float everyM = 100;
  // Points along the road share most of their blocks; the set keeps one of each, in a fixed order.
  std::set<std::pair<int, int>> near;
  // Rounded down and not towards zero, so that -10 m falls into block -1.
  const auto blockOf = [](float place) { return static_cast<int>(std::floor(place / blockM)); };
  for (float distance = 0; distance <= road.length(); distance += everyM) {
    const float3 point = road.pointAt(distance);
    // For a point at x = 100 the reach goes from -800 to 1000, which are the blocks -2 to 1.
    for (int x = blockOf(point.x - reachM); x <= blockOf(point.x + reachM); ++x)
      for (int z = blockOf(point.z - reachM); z <= blockOf(point.z + reachM); ++z) near.insert({x, z});
  }
  const std::vector<std::pair<int, int>> blocks(near.begin(), near.end());
  std::vector<std::optional<TileMesh>> meshes(blocks.size());
  // Each task writes to its own place in a list that already has its full size, so no lock is
  // needed for it.
  parallelFor(static_cast<int>(blocks.size()), [&](int at) {
    const auto& [x, z] = blocks[static_cast<std::size_t>(at)];
    meshes[static_cast<std::size_t>(at)] = Block(x, z, ground, horizon, cover, noise).build();
  });
  for (auto& mesh : meshes) {
    // Added here and not in the tasks, so the order of the tiles doesn't depend on which one ends
    // first.
    if (mesh) scene.ribbonTiles.push_back(std::move(*mesh));
  }
}

}  // namespace pv
