/*
 * Cuts the land into squares and turns them into triangle meshes. The constructor lays out 1024 m
 * tiles, divides each like a quadtree by its distance to detail, then marks the corners of all
 * squares in one grid. Only after that can ringOf find the finer neighbours of a square; drawing
 * and height() both rely on it, so that they work with the same triangles. write() gathers a
 * tile's squares into its own mesh or into 256 m ribbon meshes near the road, then packs them one
 * after another. Preset and land are kept as references and must outlive the object.
 */
#include "worldgen/ground_mesh.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <unordered_map>
#include <vector>

#include "pv/base/parallel.h"
#include "worldgen/carving.h"
#include "worldgen/cover.h"

namespace worldgen {
namespace {
constexpr int tileSize = 1024, ribbonSize = 256, smallest = 2;
constexpr int ribbonsAcross = tileSize / ribbonSize;
constexpr float ribbonReach = 300;

// How large a square of the ground may be at a distance from the road.
int largestSquare(float distance) {
  // The first match wins, so the reaches must rise. A distance of 30 m passes 9 and 22 and stops
  // at 60, which gives squares of 8 m; a negative one, from a square that reaches over the detail,
  // gives the smallest.
  constexpr std::pair<float, int> steps[] = {{9, smallest}, {22, 4}, {60, 8}, {280, 16}, {950, 32}};
  for (const auto& [reach, size] : steps) {
    if (distance < reach) return size;
  }
  return 64;
}

// The order in which a tile is divided, as a number: the bits of x and z in turn.
std::uint32_t orderOf(int x, int z) {
  // Ten bits cover the offsets 0 to 1023 inside a tile. x takes the even places and z the odd
  // ones, so x = 2, z = 1 gives 4 + 2 = 6.
  std::uint32_t order = 0;
  for (int bit = 0; bit < 10; ++bit) {
    order |= static_cast<std::uint32_t>((x >> bit & 1) << (2 * bit) | (z >> bit & 1) << (2 * bit + 1));
  }
  return order;
}

void addColour(std::vector<std::uint8_t>& out, std::initializer_list<float> shares) {
  for (const float v : shares) out.push_back(static_cast<std::uint8_t>(pv::clamp01(v) * 255 + 0.5f));
}
}  // namespace

// One mesh in the making, with what is kept of every vertex.
struct GroundMesh::Mesh {
  int x = 0, z = 0, size = 0;  // of the square that uv runs over
  std::vector<float> positions, normals;
  std::vector<std::uint16_t> uvs;
  std::vector<std::uint8_t> colours, splat, macro;
  int macroSize = 0;  // pixels a side
  std::vector<std::uint32_t> indices;
  std::unordered_map<std::uint64_t, std::uint32_t> vertexAt;

  void write(const std::string& name, tools::PackWriter& pack) const {
    pack.add(name + "/position", positions);
    pack.add(name + "/normal", normals);
    pack.add(name + "/uv", uvs);
    pack.add(name + "/color", colours);
    pack.add(name + "/splat", splat);
    // The highest index is one less than the number of vertices, so 65536 of them still fit 16
    // bits.
    if (vertexAt.size() <= 65536) {
      pack.add(name + "/index", std::vector<std::uint16_t>(indices.begin(), indices.end()));
    } else {
      pack.add(name + "/index", indices);
    }
    if (macro.empty()) return;
    tools::SectionOptions picture;
    picture.entry = pv::Json::object().set("width", macroSize).set("height", macroSize);
    pack.add(name + "/macro", macro, picture);
  }
};

GroundMesh::GroundMesh(const Preset& preset, const Land& land) : preset_(preset), land_(land) {
  const Extent extent = extentOf(preset.road);
  // Rounds down and not towards zero, so that -100 falls in tile -1 and not in tile 0.
  const auto tile = [](double v) { return static_cast<int>(std::floor(v / tileSize)); };
  x0_ = tile(extent.left - preset.farLand) * tileSize, z0_ = tile(extent.top - preset.farLand) * tileSize;
  tilesAcross_ = tile(extent.right + preset.farLand) - x0_ / tileSize + 1;
  tilesDown_ = tile(extent.bottom + preset.farLand) - z0_ / tileSize + 1;
  for (int j = 0; j < tilesDown_; ++j) {
    for (int i = 0; i < tilesAcross_; ++i) {
      const Square s = {x0_ + i * tileSize, z0_ + j * tileSize, tileSize};
      // Without the corners of the rectangle, which nobody sees.
      const bool kept =
          land.roadDistance(s.x + tileSize / 2, s.z + tileSize / 2) < preset.farLand + tileSize / 2;
      tileAt_.push_back(kept ? static_cast<int>(tiles_.size()) : -1);
      if (kept) tiles_.push_back(s);
    }
  }
  squares_.resize(tiles_.size());
  pv::parallelFor(static_cast<int>(tiles_.size()), [&](int t) {
    divide(tiles_[static_cast<std::size_t>(t)], squares_[static_cast<std::size_t>(t)]);
  });
  // Runs after all tiles are divided, since a square may have finer neighbours across a tile's
  // border, and on one thread, since neighbouring bits of a vector<bool> share memory.
  markCorners();
}

void GroundMesh::divide(const Square& s, std::vector<Square>& out) const {
  const int half = s.size / 2;
  if (s.size > smallest) {
    // The distance of the centre less half the side stands for that of the near edge. A 64 m
    // square 100 m away counts as 68 m, where 16 m is the limit, and is divided again. As
    // largestSquare never exceeds 64, no tile stays whole.
    const float distance = land_.detailDistance(s.x + half, s.z + half) - static_cast<float>(half);
    if (s.size > largestSquare(distance)) {
      // The order of the parts, x before z, is that of orderOf; squareAt searches the list by it,
      // so both must change together.
      for (const int part : {0, 1, 2, 3}) divide({s.x + part % 2 * half, s.z + part / 2 * half, half}, out);
      return;
    }
  }
  out.push_back(s);
}

void GroundMesh::markCorners() {
  const std::size_t across = static_cast<std::size_t>(tilesAcross_) * tileSize / 2 + 1;
  corners_.resize(across * (static_cast<std::size_t>(tilesDown_) * tileSize / 2 + 1));
  for (const auto& list : squares_) {
    for (const Square& s : list) {
      for (const int x : {s.x, s.x + s.size}) {
        for (const int z : {s.z, s.z + s.size}) {
          corners_[static_cast<std::size_t>((z - z0_) / 2) * across +
                   static_cast<std::size_t>((x - x0_) / 2)] = true;
        }
      }
    }
  }
}

// x and z must lie inside the tiles' rectangle and an even number of metres from x0_ and z0_; an
// odd one would be rounded onto another corner's entry.
bool GroundMesh::isCorner(int x, int z) const {
  const std::size_t across = static_cast<std::size_t>(tilesAcross_) * tileSize / 2 + 1;
  return corners_[static_cast<std::size_t>((z - z0_) / 2) * across + static_cast<std::size_t>((x - x0_) / 2)];
}

// The corners of finer neighbours along an edge, from its start up to, but not including, its end.
void GroundMesh::addEdge(std::vector<Corner>& ring, int x0, int z0, int x1, int z1) const {
  const int size = std::abs(x1 - x0) + std::abs(z1 - z0);
  const int x = (x0 + x1) / 2, z = (z0 + z1) / 2;
  // Finer squares beyond the edge come from halving, so they have a corner at its middle; without
  // one there the edge stays whole. With corners at 8 and 12 of a 16 m edge the ring gets 0, 8 and
  // 12.
  if (size <= smallest || !isCorner(x, z)) {
    ring.emplace_back(x0, z0);
    return;
  }
  addEdge(ring, x0, z0, x, z);
  addEdge(ring, x, z, x1, z1);
}

// Counter-clockwise from above. Four corners: two triangles; more: a fan around the middle.
std::vector<GroundMesh::Corner> GroundMesh::ringOf(const Square& s) const {
  std::vector<Corner> ring;
  addEdge(ring, s.x, s.z, s.x, s.z + s.size);
  addEdge(ring, s.x, s.z + s.size, s.x + s.size, s.z + s.size);
  addEdge(ring, s.x + s.size, s.z + s.size, s.x + s.size, s.z);
  addEdge(ring, s.x + s.size, s.z, s.x, s.z);
  return ring;
}

const GroundMesh::Square* GroundMesh::squareAt(double x, double z) const {
  const int i = static_cast<int>(std::floor((x - x0_) / tileSize)),
            j = static_cast<int>(std::floor((z - z0_) / tileSize));
  if (i < 0 || j < 0 || i >= tilesAcross_ || j >= tilesDown_) return nullptr;
  const int tile = tileAt_[static_cast<std::size_t>(j * tilesAcross_ + i)];
  if (tile < 0) return nullptr;
  const Square& home = tiles_[static_cast<std::size_t>(tile)];
  const auto& list = squares_[static_cast<std::size_t>(tile)];
  const std::uint32_t wanted = orderOf(static_cast<int>(x - home.x), static_cast<int>(z - home.z));
  // The list is sorted by orderOf, and a square covers all orders from its own up to the next
  // one's. For 64 m squares starting at 0, 4096 and 8192 the point (70, 10) has 4252 and lies in
  // the second.
  const auto after = std::upper_bound(
      list.begin(), list.end(), wanted,
      [&](std::uint32_t order, const Square& s) { return order < orderOf(s.x - home.x, s.z - home.z); });
  // The first square begins at the tile's corner with order 0, so there is always one before.
  return &*std::prev(after);
}

// Rebuilds the triangles of one square from the land's heights and reads the plane of the one that
// holds the point. The result is without preset_.lift, which addVertex adds to the packed
// positions.
float GroundMesh::height(double x, double z) const {
  const Square* s = squareAt(x, z);
  if (!s) return land_.height(x, z);
  const std::vector<Corner> ring = ringOf(*s);
  std::vector<float> heights;
  for (const Corner& c : ring) heights.push_back(land_.height(c.first, c.second));
  const double middleX = s->x + s->size / 2, middleZ = s->z + s->size / 2;
  const bool fan = ring.size() > 4;
  const float middle = fan ? land_.height(middleX, middleZ) : 0;
  // Must be the same choice of diagonal as in addSquare, or the answer would belong to other
  // triangles than the drawn ones.
  const std::size_t first = std::abs(heights[0] - heights[2]) <= std::abs(heights[1] - heights[3]) ? 0 : 1;
  // The triangle that holds the point, and the height of its plane there.
  for (std::size_t i = 0; i < (fan ? ring.size() : 2); ++i) {
    // Without a fan the triangles are first, first + 1, first + 2 and first, first + 2, first + 3;
    // with one, the middle and each pair of neighbours on the ring.
    const std::size_t b = fan ? i : (first + 1 + i) % 4, c = (b + 1) % ring.size();
    const double ax = fan ? middleX : ring[first].first, az = fan ? middleZ : ring[first].second;
    const double bx = ring[b].first - ax, bz = ring[b].second - az, cx = ring[c].first - ax,
                 cz = ring[c].second - az;
    const double area = bx * cz - cx * bz, px = x - ax, pz = z - az;
    const double u = (px * cz - cx * pz) / area, v = (bx * pz - px * bz) / area;
    // u and v are the point's shares of b and c. The small tolerance keeps a point on a shared
    // edge from falling between two triangles.
    if (u < -1e-6 || v < -1e-6 || u + v > 1 + 1e-6) continue;
    const double a = fan ? middle : heights[first];
    return static_cast<float>(a + (heights[b] - a) * u + (heights[c] - a) * v);
  }
  return land_.height(x, z);
}

std::uint32_t GroundMesh::addVertex(Mesh& mesh, int x, int z, int size) const {
  // Each half passes through 32 unsigned bits, or the sign of a negative z would overwrite x.
  const std::uint64_t key =
      static_cast<std::uint64_t>(static_cast<std::uint32_t>(x)) << 32 | static_cast<std::uint32_t>(z);
  const auto [place, added] =
      mesh.vertexAt.try_emplace(key, static_cast<std::uint32_t>(mesh.vertexAt.size()));
  // The number is the count of vertices before this one, which is also its place in the arrays. A
  // vertex that is there already keeps the normal of the square that asked for it first.
  if (!added) return place->second;
  const Ground ground = land_.at(x, z);
  const pv::float3 normal = land_.normal(x, z, std::max(1.0, size * 0.5));
  const Cover cover =
      coverAt(land_, x, z, ground, std::hypot(normal.x, normal.z) / normal.y, land_.wood(x, z));
  const pv::float3 colour = vertexColour(cover);
  mesh.positions.insert(mesh.positions.end(), {static_cast<float>(x + preset_.shift),
                                               ground.height + static_cast<float>(preset_.lift),
                                               static_cast<float>(z + preset_.shift)});
  mesh.normals.insert(mesh.normals.end(), {normal.x, normal.y, normal.z});
  // Runs from 0 to 65535 across the mesh's square: 512 m into a tile is 32767.5, rounded to 32768.
  // A vertex outside the square would not fit.
  for (const int way : {x - mesh.x, z - mesh.z}) {
    mesh.uvs.push_back(static_cast<std::uint16_t>(std::lround(65535.0 * way / mesh.size)));
  }
  addColour(mesh.colours, {colour.x, colour.y, colour.z});
  addColour(mesh.splat, {cover.shares[0], cover.shares[1], cover.shares[2], cover.shares[3]});
  return place->second;
}

void GroundMesh::addSquare(Mesh& mesh, const Square& s) const {
  std::vector<std::uint32_t> around;
  for (const auto& [x, z] : ringOf(s)) around.push_back(addVertex(mesh, x, z, s.size));
  if (around.size() == 4) {
    // The diagonal that bends less.
    const auto high = [&](std::size_t i) { return mesh.positions[around[i] * 3 + 1]; };
    const std::size_t k = std::abs(high(0) - high(2)) <= std::abs(high(1) - high(3)) ? 0 : 1;
    // With k = 1 the triangles are 1, 2, 3 and 1, 3, 0.
    for (const std::size_t i : {k, k + 1, k + 2, k, k + 2, k + 3}) mesh.indices.push_back(around[i % 4]);
    return;
  }
  const std::uint32_t middle = addVertex(mesh, s.x + s.size / 2, s.z + s.size / 2, s.size);
  for (std::size_t i = 0; i < around.size(); ++i) {
    mesh.indices.insert(mesh.indices.end(), {middle, around[i], around[(i + 1) % around.size()]});
  }
}

// The land's normals in world axes, finer than a far square's vertices, with what water has carved; the fourth number is
// high on ribs and low in gullies.
void GroundMesh::addMacro(Mesh& mesh) const {
  const bool far = land_.roadDistance(mesh.x + tileSize / 2, mesh.z + tileSize / 2) > 4500;
  constexpr int border = 3;  // a slope is looked up over some cells
  // The border feeds the slopes and one more cell on each side the normals: 128 + 6 + 2 = 136
  // cells of 8 m.
  const int size = far ? 64 : 128, side = size + 2 * border + 2;
  const double cell = static_cast<double>(mesh.size) / size;
  const auto place = [&](int i, int corner) { return corner + (i - border - 0.5) * cell; };
  std::vector<float> heights;
  for (int j = 0; j < side; ++j) {
    for (int i = 0; i < side; ++i) heights.push_back(land_.height(place(i, mesh.x), place(j, mesh.z)));
  }
  const auto index = [&](int i, int j) { return static_cast<std::size_t>(j * side + i); };
  std::vector<float> carved = heights, reliefs(heights.size(), 0.5f);
  const auto wide = static_cast<float>(2 * border * cell);
  // Slopes come from the uncarved heights, over six cells or 48 m where a cell is 8 m, so the
  // carving of one cell does not depend on that of its neighbours. The range is one cell wider
  // than the picture, because the normals below read a carved neighbour on each side.
  for (int j = border; j < side - border; ++j) {
    for (int i = border; i < side - border; ++i) {
      const pv::float2 slope = {(heights[index(i + border, j)] - heights[index(i - border, j)]) / wide,
                                (heights[index(i, j + border)] - heights[index(i, j - border)]) / wide};
      const Carving carving = carvingAt(place(i, mesh.x), place(j, mesh.z), slope, 4 * cell, land_.seed());
      carved[index(i, j)] += carving.height, reliefs[index(i, j)] = carving.relief;
    }
  }
  const auto width = static_cast<float>(2 * cell);
  mesh.macroSize = size;
  for (int j = border + 1; j <= border + size; ++j) {
    for (int i = border + 1; i <= border + size; ++i) {
      const pv::float3 n = pv::normalize({(carved[index(i - 1, j)] - carved[index(i + 1, j)]) / width, 1,
                                          (carved[index(i, j - 1)] - carved[index(i, j + 1)]) / width});
      addColour(mesh.macro, {n.x * 0.5f + 0.5f, n.y * 0.5f + 0.5f, n.z * 0.5f + 0.5f, reliefs[index(i, j)]});
    }
  }
}

// A tile's own mesh first, then those of its squares along the road; some are empty.
std::vector<GroundMesh::Mesh> GroundMesh::meshesOf(std::size_t t) const {
  const Square& tile = tiles_[t];
  std::vector<Mesh> meshes(1 + ribbonsAcross * ribbonsAcross);
  std::vector<bool> ribbon(meshes.size());
  meshes[0].x = tile.x, meshes[0].z = tile.z, meshes[0].size = tileSize;
  for (std::size_t i = 1; i < meshes.size(); ++i) {
    const int part = static_cast<int>(i) - 1;
    Mesh& mesh = meshes[i];
    mesh.x = tile.x + part % ribbonsAcross * ribbonSize, mesh.z = tile.z + part / ribbonsAcross * ribbonSize;
    mesh.size = ribbonSize;
    ribbon[i] = land_.roadDistance(mesh.x + ribbonSize / 2, mesh.z + ribbonSize / 2) < ribbonReach;
  }
  for (const Square& s : squares_[t]) {
    // A square is at most 64 m wide and aligned to its size, so it lies in just one ribbon square.
    // An offset of x = 304, z = 520 gives 2 * 4 + 1 = 9, thus mesh 10.
    const int part = (s.z - tile.z) / ribbonSize * ribbonsAcross + (s.x - tile.x) / ribbonSize;
    const auto i = static_cast<std::size_t>(part) + 1;
    addSquare(meshes[ribbon[i] ? i : 0], s);
  }
  if (!meshes[0].indices.empty()) addMacro(meshes[0]);
  return meshes;
}

std::size_t GroundMesh::write(tools::PackWriter& pack) const {
  std::vector<std::vector<Mesh>> meshes(tiles_.size());
  pv::parallelFor(static_cast<int>(tiles_.size()), [&](int t) {
    meshes[static_cast<std::size_t>(t)] = meshesOf(static_cast<std::size_t>(t));
  });
  std::size_t triangles = 0;
  int ribbonCount = 0;
  pv::Json backdrop = pv::Json::array(), ribbons = pv::Json::array();
  // Packed on one thread in the order of the tiles, so the numbers of the ribbons do not depend on
  // which tile was finished first.
  for (const auto& list : meshes) {
    for (const Mesh& mesh : list) {
      if (mesh.indices.empty()) continue;
      triangles += mesh.indices.size() / 3;
      if (mesh.size == tileSize) {
        // Keys tell the place, so that neighbouring worlds of one land name their common squares alike.
        const std::string key = std::to_string(mesh.x / tileSize) + "_" + std::to_string(mesh.z / tileSize);
        mesh.write("bt/" + key, pack);
        backdrop.push(pv::Json::object().set("key", key));
      } else {
        mesh.write("rb/" + std::to_string(ribbonCount), pack);
        ribbons.push(pv::Json::object().set("i", ribbonCount++));
      }
    }
  }
  pack.meta().set("backdropTiles", backdrop).set("ribbonChunks", ribbons);
  return triangles;
}

}  // namespace worldgen
