#include "worldgen/road_strip.h"

#include <algorithm>

namespace worldgen {

namespace {

// begins: the ridden road's point where this one begins.
std::vector<RoadRow> rowsOf(const Preset& preset, const Road& road, double begins, std::size_t from,
                            std::size_t to) {
  constexpr std::size_t rowStep = 2;  // points of the road
  const std::size_t last = road.points.size() - 1;
  std::vector<RoadRow> rows;
  for (std::size_t i = from;; i = std::min(i + rowStep, to)) {
    const pv::double3 p = road.points[i];
    const pv::double2 t = road.direction(i);
    const std::size_t before = i > 0 ? i - 1 : 0, after = std::min(i + 1, last);
    const double slope =
        (road.points[after].y - road.points[before].y) / (static_cast<double>(after - before) * road.step());
    const pv::float3 up =
        pv::normalize({static_cast<float>(-slope * t.x), 1, static_cast<float>(-slope * t.y)});
    rows.push_back({{p.x + preset.shift, p.y + preset.lift, p.z + preset.shift},
                    {up.x, up.y, up.z},
                    t,
                    static_cast<float>(begins + static_cast<double>(i)) / metresPerV});
    if (i == to) return rows;
  }
}

}  // namespace

std::vector<RoadRow> rowsBetween(const Preset& preset, std::size_t from, std::size_t to) {
  return rowsOf(preset, preset.road, 0, from, to);
}

LeadingOn rowsBeyond(const Preset& preset) {
  const RoadsBeyond roads = roadsBeyond(preset);
  LeadingOn rows;
  const auto all = [&](const Road& road, double begins) {
    return rowsOf(preset, road, begins, 0, road.points.size() - 1);
  };
  if (roads.start) rows.start = all(*roads.start, 1 - static_cast<double>(roads.start->points.size()));
  if (roads.finish) rows.finish = all(*roads.finish, static_cast<double>(preset.road.points.size() - 1));
  return rows;
}

void RoadStrip::add(pv::double3 p, const RoadRow& row, float u) {
  const auto append = [](std::vector<float>& to, pv::double3 value) {
    to.insert(to.end(),
              {static_cast<float>(value.x), static_cast<float>(value.y), static_cast<float>(value.z)});
  };
  append(positions, p);
  append(normals, row.normal);
  uvs.insert(uvs.end(), {u, row.v});
}

void RoadStrip::quad(std::size_t left, std::size_t perRow) {
  const auto a = static_cast<std::uint16_t>(left), b = static_cast<std::uint16_t>(left + 1);
  const auto c = static_cast<std::uint16_t>(left + perRow), d = static_cast<std::uint16_t>(left + perRow + 1);
  indices.insert(indices.end(), {a, b, c, c, b, d});
}

void RoadStrip::write(const std::string& name, tools::PackWriter& pack) const {
  pack.add(name + "/position", positions);
  pack.add(name + "/normal", normals);
  pack.add(name + "/uv", uvs);
  pack.add(name + "/index", indices);
}

}  // namespace worldgen
