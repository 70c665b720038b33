#include "worldgen/features/cobbles.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <iterator>

#include "worldgen/road_mesh.h"

namespace worldgen {
namespace {
constexpr std::size_t sector = 300;  // points of the road

struct SettRow {
  RoadRow row;
  float stretch = 1;   // how long its stones lie across the road
  float least = 0;     // of what is packed between them
  bool joined = true;  // to the row before
};

RoadRow between(const RoadRow& a, const RoadRow& b, double share) {
  const auto mixed = [&](pv::double3 p, pv::double3 q) {
    return pv::double3{p.x + (q.x - p.x) * share, p.y + (q.y - p.y) * share, p.z + (q.z - p.z) * share};
  };
  return {mixed(a.middle, b.middle), mixed(a.normal, b.normal), a.along,
          pv::mix(a.v, b.v, static_cast<float>(share))};
}

// A row of long stones across the road holds the setts at both ends.
std::vector<SettRow> withBorders(const std::vector<RoadRow>& rows) {
  constexpr float stretch = 4, earth = 0.17f;
  constexpr double share = 0.17;  // of the 2 m between two rows
  const std::size_t last = rows.size() - 1;
  const RoadRow first = between(rows[0], rows[1], share), final = between(rows[last], rows[last - 1], share);
  std::vector<SettRow> out = {{rows[0], stretch, earth, false}, {first, stretch}, {first, 1, 0, false}};
  for (std::size_t i = 1; i < last; ++i) out.push_back({rows[i]});
  out.insert(out.end(), {{final}, {final, stretch, 0, false}, {rows[last], stretch, earth}});
  return out;
}
}  // namespace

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
  const std::vector<SettRow> setts = withBorders(rows);
  for (std::size_t i = 0; i < setts.size(); ++i) {
    const auto& [row, stretch, least, joined] = setts[i];
    for (const Across& place : across) {
      strip.add(row.beside(place.right, 0), row, place.right / metresPerV / stretch);
      surf.push_back(std::max(place.surf, least));
    }
    for (std::size_t k = 0; joined && k + 1 < perRow; ++k) strip.quad((i - 1) * perRow + k, perRow);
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
