#include "pv/edits/ground_index.h"

#include <algorithm>
#include <cmath>

#include "pv/stage/triangles.h"

namespace pv {
namespace {

constexpr double mostCells = 3'000'000;
constexpr std::int64_t mostCellsOfOne = 4096;  // a triangle over more of them is no ground to stand on

struct CellRange {
  int firstColumn, lastColumn, firstRow, lastRow;

  std::int64_t count() const { return std::int64_t(lastColumn - firstColumn + 1) * (lastRow - firstRow + 1); }
};

template <typename Triangle, typename Mesh>
void collect(std::vector<Triangle>& triangles, const Mesh& mesh) {
  if (mesh.positions.bytes / sizeof(float3) < mesh.vertexCount) return;
  const auto corner = [&](std::uint32_t i) {
    const float3 p = readAt<float3>(mesh.positions, i);
    return decltype(Triangle::a){p.x, p.y, p.z};
  };
  forEachTriangle(mesh, [&](std::uint32_t a, std::uint32_t b, std::uint32_t c) {
    triangles.push_back({corner(a), corner(b), corner(c)});
  });
}

}  // namespace

GroundIndex::GroundIndex(const SceneData& stage) {
  std::vector<Triangle> near, far;
  for (const TileMesh& mesh : stage.ribbonTiles) collect(near, mesh);
  for (const RoadMesh& mesh : stage.roadMeshes) collect(near, mesh);
  for (const RoadMesh& mesh : stage.shoulderMeshes) collect(near, mesh);
  for (const TileMesh& mesh : stage.backdropTiles) collect(far, mesh);
  addLevel(levels_, std::move(near), 12);
  addLevel(levels_, std::move(far), 96);
}

void GroundIndex::addLevel(std::vector<Level>& levels, std::vector<Triangle> triangles, float cell) {
  if (triangles.empty()) return;
  Level level;
  float maxX = level.minX = triangles[0].a.x, maxZ = level.minZ = triangles[0].a.z;
  for (const Triangle& t : triangles) {
    for (const Corner& c : {t.a, t.b, t.c}) {
      level.minX = std::min(level.minX, c.x);
      level.minZ = std::min(level.minZ, c.z);
      maxX = std::max(maxX, c.x);
      maxZ = std::max(maxZ, c.z);
    }
  }
  const float width = maxX - level.minX, depth = maxZ - level.minZ;
  if (!std::isfinite(width) || !std::isfinite(depth)) return;
  while ((double(width) / cell + 1) * (double(depth) / cell + 1) > mostCells) cell *= 1.5f;
  level.cell = cell;
  level.columns = static_cast<int>(width / cell) + 1;
  level.rows = static_cast<int>(depth / cell) + 1;

  const auto cellsOf = [&](const Triangle& t) {
    const auto [left, right] = std::minmax({t.a.x, t.b.x, t.c.x});
    const auto [top, bottom] = std::minmax({t.a.z, t.b.z, t.c.z});
    const auto column = [&](float x) {
      return std::clamp(static_cast<int>((x - level.minX) / cell), 0, level.columns - 1);
    };
    const auto row = [&](float z) {
      return std::clamp(static_cast<int>((z - level.minZ) / cell), 0, level.rows - 1);
    };
    return CellRange{column(left), column(right), row(top), row(bottom)};
  };
  const auto forEachCell = [&](auto use) {
    for (std::size_t i = 0; i < triangles.size(); ++i) {
      const CellRange range = cellsOf(triangles[i]);
      if (range.count() > mostCellsOfOne) continue;
      for (int row = range.firstRow; row <= range.lastRow; ++row) {
        for (int column = range.firstColumn; column <= range.lastColumn; ++column) {
          use(static_cast<std::size_t>(row) * level.columns + column, static_cast<std::uint32_t>(i));
        }
      }
    }
  };
  level.starts.resize(static_cast<std::size_t>(level.columns) * level.rows + 1);
  forEachCell([&](std::size_t place, std::uint32_t) { ++level.starts[place + 1]; });
  for (std::size_t i = 1; i < level.starts.size(); ++i) level.starts[i] += level.starts[i - 1];
  level.triangles.resize(level.starts.back());
  std::vector<std::uint32_t> next(level.starts.begin(), level.starts.end() - 1);
  forEachCell([&](std::size_t place, std::uint32_t triangle) { level.triangles[next[place]++] = triangle; });
  level.all = std::move(triangles);
  levels.push_back(std::move(level));
}

std::optional<float> GroundIndex::Level::heightAt(float x, float z) const {
  constexpr float edge = -1e-4f;  // a point on the line between two triangles is on both
  const float column = std::floor((x - minX) / cell), row = std::floor((z - minZ) / cell);
  if (!(column >= 0 && column < static_cast<float>(columns) && row >= 0 && row < static_cast<float>(rows)))
    return {};
  const std::size_t place = static_cast<std::size_t>(row) * columns + static_cast<std::size_t>(column);
  std::optional<float> highest;
  for (std::uint32_t i = starts[place]; i < starts[place + 1]; ++i) {
    const auto& [a, b, c] = all[triangles[i]];
    const float area = (a.z - c.z) * (c.x - b.x) + (a.x - c.x) * (b.z - c.z);
    if (std::abs(area) < 1e-9f) continue;
    const float ofA = ((z - c.z) * (c.x - b.x) + (x - c.x) * (b.z - c.z)) / area;
    const float ofB = ((x - c.x) * (c.z - a.z) + (z - c.z) * (a.x - c.x)) / area;
    const float ofC = 1 - ofA - ofB;
    if (ofA < edge || ofB < edge || ofC < edge) continue;
    const float height = ofA * a.y + ofB * b.y + ofC * c.y;
    if (!highest || height > *highest) highest = height;
  }
  return highest;
}

std::optional<float> GroundIndex::heightAt(float x, float z) const {
  for (const Level& level : levels_) {
    if (const auto height = level.heightAt(x, z)) return height;
  }
  return {};
}

std::size_t GroundIndex::triangleCount() const {
  std::size_t count = 0;
  for (const Level& level : levels_) count += level.all.size();
  return count;
}

}  // namespace pv
