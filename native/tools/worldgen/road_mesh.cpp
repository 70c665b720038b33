#include "worldgen/road_mesh.h"

#include <algorithm>
#include <string>
#include <vector>

namespace worldgen {
namespace {
constexpr std::size_t chunk = 1000, rowStep = 2;  // points of the road
constexpr float vergeEdge = 5.6f, vergeDrop = 0.55f, metresPerV = 8;

struct Strip {
  std::vector<float> positions, normals, uvs;
  std::vector<std::uint16_t> indices;

  void add(pv::double3 p, pv::double3 normal, float u, float v) {
    positions.insert(positions.end(),
                     {static_cast<float>(p.x), static_cast<float>(p.y), static_cast<float>(p.z)});
    normals.insert(normals.end(), {static_cast<float>(normal.x), static_cast<float>(normal.y),
                                   static_cast<float>(normal.z)});
    uvs.insert(uvs.end(), {u, v});
  }
  // Two vertices of one row and two of the next, left and right of travel.
  void quad(std::size_t left, std::size_t perRow) {
    const auto a = static_cast<std::uint16_t>(left), b = static_cast<std::uint16_t>(left + 1);
    const auto c = static_cast<std::uint16_t>(left + perRow),
               d = static_cast<std::uint16_t>(left + perRow + 1);
    indices.insert(indices.end(), {a, b, c, c, b, d});
  }
  void write(const std::string& name, tools::PackWriter& pack) const {
    pack.add(name + "/position", positions);
    pack.add(name + "/normal", normals);
    pack.add(name + "/uv", uvs);
    pack.add(name + "/index", indices);
  }
};
}  // namespace

std::size_t addRoad(const Preset& preset, tools::PackWriter& pack) {
  const Road& road = preset.road;
  const std::size_t last = road.points.size() - 1;
  std::size_t triangles = 0;
  pv::Json chunks = pv::Json::array();
  int number = 0;
  for (std::size_t from = 0; from + 1 < last; from += chunk, ++number) {
    const std::size_t to = last - from < chunk + chunk / 2 ? last : from + chunk;  // no tiny chunk at the end
    Strip asphalt, verge;
    for (std::size_t i = from;; i = std::min(i + rowStep, to)) {
      const pv::double3 p = {road.points[i].x + preset.shift, road.points[i].y + preset.lift,
                             road.points[i].z + preset.shift};
      const pv::double2 t = road.direction(i);
      const std::size_t before = i > 0 ? i - 1 : 0, after = std::min(i + 1, last);
      const double slope = (road.points[after].y - road.points[before].y) /
                           (static_cast<double>(after - before) * road.step());
      const pv::float3 up =
          pv::normalize({static_cast<float>(-slope * t.x), 1, static_cast<float>(-slope * t.y)});
      const pv::double3 normal = {up.x, up.y, up.z};
      const float v = static_cast<float>(i) / metresPerV;
      // Metres to the right of the middle line.
      const auto beside = [&](double right, double down) {
        return pv::double3{p.x - t.y * right, p.y - down, p.z + t.x * right};
      };
      asphalt.add(beside(-roadHalfWidth, 0), normal, 0, v);
      asphalt.add(beside(roadHalfWidth, 0), normal, 1, v);
      verge.add(beside(-vergeEdge, vergeDrop), normal, 0, v);
      verge.add(beside(-roadHalfWidth, 0), normal, 1, v);
      verge.add(beside(roadHalfWidth, 0), normal, 1, v);
      verge.add(beside(vergeEdge, vergeDrop), normal, 0, v);
      if (i == to) break;
    }
    const std::size_t rows = asphalt.positions.size() / 6;
    for (std::size_t row = 0; row + 1 < rows; ++row) {
      asphalt.quad(row * 2, 2);
      verge.quad(row * 4, 4);
      verge.quad(row * 4 + 2, 4);
    }
    const std::string name = "rd/" + std::to_string(number);
    asphalt.write(name + "/road", pack);
    verge.write(name + "/shoulder", pack);
    chunks.push(pv::Json::object().set("i", number));
    triangles += (asphalt.indices.size() + verge.indices.size()) / 3;
    if (to == last) break;
  }
  pack.meta().set("roadChunks", chunks);
  return triangles;
}

}  // namespace worldgen
