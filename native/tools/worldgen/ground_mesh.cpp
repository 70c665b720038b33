#include "worldgen/ground_mesh.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <unordered_map>
#include <vector>

#include "pv/base/parallel.h"
#include "worldgen/cover.h"

namespace worldgen {
namespace {
constexpr int tileSize = 1024, ribbonSize = 256, largest = 64, smallest = 2;
constexpr float ribbonReach = 300;
constexpr int macroSize = 64;

struct Square {
  int x, z, size;
};

// The corners of all squares: one bit for every even metre.
class Corners {
 public:
  Corners(int x0, int z0, int x1, int z1)
      : x0_(x0), z0_(z0), across_((x1 - x0) / 2 + 1), set_(static_cast<std::size_t>(across_) *
                                                           static_cast<std::size_t>((z1 - z0) / 2 + 1)) {}
  void add(int x, int z) { set_[index(x, z)] = true; }
  bool has(int x, int z) const { return set_[index(x, z)]; }

 private:
  std::size_t index(int x, int z) const {
    return static_cast<std::size_t>((z - z0_) / 2) * static_cast<std::size_t>(across_) +
           static_cast<std::size_t>((x - x0_) / 2);
  }
  int x0_, z0_, across_;
  std::vector<bool> set_;
};

// One mesh in the making, with what is kept of every vertex.
struct Mesh {
  std::string name;
  int x = 0, z = 0, size = 0;  // of the square that uv runs over
  std::vector<float> positions, normals;
  std::vector<std::uint16_t> uvs;
  std::vector<std::uint8_t> colours, splat;
  std::vector<std::uint32_t> indices;
  std::vector<std::uint8_t> macro;
  std::unordered_map<std::uint64_t, std::uint32_t> vertexAt;
};

struct Maker {
  const Preset& preset;
  const Land& land;
  const Corners& corners;

  std::uint32_t vertex(Mesh& mesh, int x, int z, int cell) const {
    const std::uint64_t key = static_cast<std::uint64_t>(static_cast<std::uint32_t>(x)) << 32 |
                              static_cast<std::uint32_t>(z);
    const auto [place, added] = mesh.vertexAt.try_emplace(key, static_cast<std::uint32_t>(mesh.vertexAt.size()));
    if (!added) return place->second;
    const Ground ground = land.at(x, z);
    const double reach = std::max(1.0, cell * 0.5);
    const pv::float3 normal = land.normal(x, z, reach);
    const float steepness = std::hypot(normal.x, normal.z) / normal.y;
    const Cover cover = coverAt(land, x, z, ground, steepness, land.wood(x, z));
    const pv::float3 colour = vertexColour(cover);
    mesh.positions.insert(mesh.positions.end(), {static_cast<float>(x + preset.shift),
                                                 ground.height + static_cast<float>(preset.lift),
                                                 static_cast<float>(z + preset.shift)});
    mesh.normals.insert(mesh.normals.end(), {normal.x, normal.y, normal.z});
    for (const int way : {x - mesh.x, z - mesh.z}) {
      mesh.uvs.push_back(static_cast<std::uint16_t>(std::lround(65535.0 * way / mesh.size)));
    }
    for (const float c : {colour.x, colour.y, colour.z}) {
      mesh.colours.push_back(static_cast<std::uint8_t>(pv::clamp01(c) * 255 + 0.5f));
    }
    for (const float share : cover.shares) {
      mesh.splat.push_back(static_cast<std::uint8_t>(pv::clamp01(share) * 255 + 0.5f));
    }
    return place->second;
  }

  // The corners of finer neighbours along an edge, from its start up to, but not including, its end.
  void addEdge(std::vector<std::pair<int, int>>& ring, int x0, int z0, int x1, int z1) const {
    const int size = std::abs(x1 - x0) + std::abs(z1 - z0);
    const int x = (x0 + x1) / 2, z = (z0 + z1) / 2;
    if (size <= smallest || !corners.has(x, z)) {
      ring.emplace_back(x0, z0);
      return;
    }
    addEdge(ring, x0, z0, x, z);
    addEdge(ring, x, z, x1, z1);
  }

  void addSquare(Mesh& mesh, const Square& s) const {
    std::vector<std::pair<int, int>> ring;  // counter-clockwise from above
    addEdge(ring, s.x, s.z, s.x, s.z + s.size);
    addEdge(ring, s.x, s.z + s.size, s.x + s.size, s.z + s.size);
    addEdge(ring, s.x + s.size, s.z + s.size, s.x + s.size, s.z);
    addEdge(ring, s.x + s.size, s.z, s.x, s.z);
    std::vector<std::uint32_t> around;
    for (const auto& [x, z] : ring) around.push_back(vertex(mesh, x, z, s.size));
    if (around.size() == 4) {
      // The diagonal that bends less.
      const auto high = [&](std::size_t i) { return mesh.positions[around[i] * 3 + 1]; };
      const std::size_t k = std::abs(high(0) - high(2)) <= std::abs(high(1) - high(3)) ? 0 : 1;
      for (const std::size_t i : {k, k + 1, k + 2, k, k + 2, k + 3}) mesh.indices.push_back(around[i % 4]);
      return;
    }
    const std::uint32_t middle = vertex(mesh, s.x + s.size / 2, s.z + s.size / 2, s.size);
    for (std::size_t i = 0; i < around.size(); ++i) {
      mesh.indices.insert(mesh.indices.end(), {middle, around[i], around[(i + 1) % around.size()]});
    }
  }

  // The land's normals in world axes, finer than a far tile's vertices.
  void addMacro(Mesh& mesh) const {
    constexpr int side = macroSize + 2;
    const double cell = static_cast<double>(mesh.size) / macroSize;
    std::vector<float> heights;
    for (int j = 0; j < side; ++j) {
      for (int i = 0; i < side; ++i) heights.push_back(land.height(mesh.x + (i - 0.5) * cell, mesh.z + (j - 0.5) * cell));
    }
    for (int j = 1; j <= macroSize; ++j) {
      for (int i = 1; i <= macroSize; ++i) {
        const auto at = [&](int a, int b) { return heights[static_cast<std::size_t>(b * side + a)]; };
        const auto width = static_cast<float>(2 * cell);
        const pv::float3 n = pv::normalize({(at(i - 1, j) - at(i + 1, j)) / width, 1, (at(i, j - 1) - at(i, j + 1)) / width});
        for (const float v : {n.x, n.y, n.z}) {
          mesh.macro.push_back(static_cast<std::uint8_t>((v * 0.5f + 0.5f) * 255 + 0.5f));
        }
        mesh.macro.push_back(255);
      }
    }
  }
};

// Halves a square until it is fine enough for its distance to the road.
void divide(const Land& land, const Square& s, std::vector<Square>& out) {
  const double half = s.size * 0.5;
  const float distance = s.size > smallest ? std::max(0.0f, land.roadDistance(s.x + half, s.z + half) -
                                                                static_cast<float>(half))
                                           : 0;
  const float wanted = std::clamp(0.2f * distance, static_cast<float>(smallest), static_cast<float>(largest));
  if (static_cast<float>(s.size) <= wanted) {
    out.push_back(s);
    return;
  }
  const int h = s.size / 2;
  for (const Square& part : {Square{s.x, s.z, h}, Square{s.x + h, s.z, h}, Square{s.x, s.z + h, h},
                             Square{s.x + h, s.z + h, h}}) {
    divide(land, part, out);
  }
}

void addMesh(const Mesh& mesh, tools::PackWriter& pack) {
  pack.add(mesh.name + "/position", mesh.positions);
  pack.add(mesh.name + "/normal", mesh.normals);
  pack.add(mesh.name + "/uv", mesh.uvs);
  pack.add(mesh.name + "/color", mesh.colours);
  pack.add(mesh.name + "/splat", mesh.splat);
  if (mesh.vertexAt.size() <= 65536) {
    pack.add(mesh.name + "/index", std::vector<std::uint16_t>(mesh.indices.begin(), mesh.indices.end()));
  } else {
    pack.add(mesh.name + "/index", mesh.indices);
  }
  if (mesh.macro.empty()) return;
  tools::SectionOptions size;
  size.entry = pv::Json::object().set("width", macroSize).set("height", macroSize);
  pack.add(mesh.name + "/macro", mesh.macro, size);
}

std::vector<Square> tilesAround(const Preset& preset, const Land& land) {
  double x0 = 1e9, x1 = -1e9, z0 = 1e9, z1 = -1e9;
  for (const pv::double3& p : preset.road.points) {
    x0 = std::min(x0, p.x), x1 = std::max(x1, p.x);
    z0 = std::min(z0, p.z), z1 = std::max(z1, p.z);
  }
  const auto tile = [](double v) { return static_cast<int>(std::floor(v / tileSize)); };
  std::vector<Square> tiles;
  for (int j = tile(z0 - preset.farLand); j <= tile(z1 + preset.farLand); ++j) {
    for (int i = tile(x0 - preset.farLand); i <= tile(x1 + preset.farLand); ++i) {
      const Square s = {i * tileSize, j * tileSize, tileSize};
      // Without the corners of the rectangle, which nobody sees.
      if (land.roadDistance(s.x + tileSize / 2, s.z + tileSize / 2) < preset.farLand + tileSize / 2) tiles.push_back(s);
    }
  }
  return tiles;
}
}  // namespace

std::size_t addGround(const Preset& preset, const Land& land, tools::PackWriter& pack) {
  const std::vector<Square> tiles = tilesAround(preset, land);
  std::vector<std::vector<Square>> squares(tiles.size());
  pv::parallelFor(static_cast<int>(tiles.size()), [&](int t) {
    divide(land, tiles[static_cast<std::size_t>(t)], squares[static_cast<std::size_t>(t)]);
  });
  int x0 = tiles[0].x, z0 = tiles[0].z, x1 = x0, z1 = z0;
  for (const Square& t : tiles) {
    x0 = std::min(x0, t.x), x1 = std::max(x1, t.x + tileSize);
    z0 = std::min(z0, t.z), z1 = std::max(z1, t.z + tileSize);
  }
  Corners corners(x0, z0, x1, z1);
  for (const auto& list : squares) {
    for (const Square& s : list) {
      corners.add(s.x, s.z), corners.add(s.x + s.size, s.z);
      corners.add(s.x, s.z + s.size), corners.add(s.x + s.size, s.z + s.size);
    }
  }

  // Each tile answers its own mesh and those of its squares along the road.
  const Maker maker = {preset, land, corners};
  std::vector<std::vector<Mesh>> meshes(tiles.size());
  pv::parallelFor(static_cast<int>(tiles.size()), [&](int t) {
    const Square& tile = tiles[static_cast<std::size_t>(t)];
    constexpr int parts = tileSize / ribbonSize;
    std::vector<Mesh> own(1 + parts * parts);
    std::vector<bool> ribbon(own.size());
    own[0].x = tile.x, own[0].z = tile.z, own[0].size = tileSize;
    for (int part = 0; part < parts * parts; ++part) {
      Mesh& mesh = own[static_cast<std::size_t>(part) + 1];
      mesh.x = tile.x + part % parts * ribbonSize, mesh.z = tile.z + part / parts * ribbonSize, mesh.size = ribbonSize;
      ribbon[static_cast<std::size_t>(part) + 1] =
          land.roadDistance(mesh.x + ribbonSize / 2, mesh.z + ribbonSize / 2) < ribbonReach;
    }
    for (const Square& s : squares[static_cast<std::size_t>(t)]) {
      const auto part = static_cast<std::size_t>((s.z - tile.z) / ribbonSize * parts + (s.x - tile.x) / ribbonSize) + 1;
      maker.addSquare(own[ribbon[part] ? part : 0], s);
    }
    if (!own[0].indices.empty()) maker.addMacro(own[0]);
    meshes[static_cast<std::size_t>(t)] = std::move(own);
  });

  std::size_t triangles = 0;
  int ribbonCount = 0;
  pv::Json backdrop = pv::Json::array(), ribbons = pv::Json::array();
  for (auto& list : meshes) {
    for (Mesh& mesh : list) {
      if (mesh.indices.empty()) continue;
      triangles += mesh.indices.size() / 3;
      if (mesh.size == tileSize) {
        // Keys tell the place, so that neighbouring worlds of one land name their common squares alike.
        const std::string key = std::to_string(mesh.x / tileSize) + "_" + std::to_string(mesh.z / tileSize);
        mesh.name = "bt/" + key;
        backdrop.push(pv::Json::object().set("key", key));
      } else {
        mesh.name = "rb/" + std::to_string(ribbonCount);
        ribbons.push(pv::Json::object().set("i", ribbonCount++));
      }
      addMesh(mesh, pack);
    }
  }
  pack.meta().set("backdropTiles", backdrop).set("ribbonChunks", ribbons);
  return triangles;
}

}  // namespace worldgen
