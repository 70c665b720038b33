#include "worldgen/features/cobbles.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <iterator>

#include "worldgen/road_mesh.h"

namespace worldgen {
namespace {
constexpr std::size_t sector = 300;  // points of the road
}

std::size_t cobblesEnd(const Preset& preset) {
  return preset.cobblesAt > 0 ? preset.cobblesAt + sector : 0;
}

std::size_t addCobbles(const std::vector<RoadRow>& rows, const std::string& chunk, tools::PackWriter& pack) {
  struct Across {
    float right, surf;  // surf: 0 on the setts to 1 at the verge
  };
  constexpr float edge = roadHalfWidth - 0.7f;
  constexpr Across across[] = {
      {-roadHalfWidth, 1}, {-edge, 0.14f}, {0, 0}, {edge, 0.14f}, {roadHalfWidth, 1}};
  constexpr std::size_t perRow = std::size(across);
  RoadStrip strip;
  std::vector<float> surf;
  for (std::size_t row = 0; row < rows.size(); ++row) {
    // Earth gathers where the asphalt breaks off.
    const float least = row == 0 || row + 1 == rows.size() ? 0.27f : 0;
    for (const Across& place : across) {
      strip.add(rows[row].beside(place.right, 0), rows[row], place.right / metresPerV);
      surf.push_back(std::max(place.surf, least));
    }
  }
  for (std::size_t row = 0; row + 1 < rows.size(); ++row) {
    for (std::size_t i = 0; i + 1 < perRow; ++i) strip.quad(row * perRow + i, perRow);
  }
  std::printf("  cobbles from %.0f m on\n", static_cast<double>(rows[0].v * metresPerV));
  strip.write(chunk + "/cobble", pack);
  pack.add(chunk + "/cobble/surf", surf);
  return strip.indices.size() / 3;
}

pv::Json cobbledSurfaces(const Preset& preset, const pv::Json& traversals) {
  pv::Json surfaces = pv::Json::array();
  const auto add = [&](double from, double to) {
    surfaces.push(pv::Json::object().set("kind", "cobble").set("from", from).set("to", to));
  };
  const std::size_t begin = preset.cobblesAt, end = cobblesEnd(preset);
  if (!traversals) {
    const std::vector<double> distances = preset.road.distances();
    add(distances.at(begin), distances.at(end));
    return surfaces;
  }
  // Such a road counts in metres on the map.
  const double from = static_cast<double>(begin) * preset.road.step(),
               to = static_cast<double>(end) * preset.road.step();
  for (const pv::Json& pass : traversals["traversals"].items()) {
    const auto number = [&](const char* key) { return pass[key].asNumber().value_or(0); };
    const double start = number("routeD0"), first = number("s0");
    add(start + std::abs((number("direction") > 0 ? from : to) - first),
        start + std::abs((number("direction") > 0 ? to : from) - first));
  }
  return surfaces;
}

}  // namespace worldgen
