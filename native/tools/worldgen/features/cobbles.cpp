#include "worldgen/features/cobbles.h"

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
  for (const RoadRow& row : rows) {
    for (const Across& place : across) {
      strip.add(row.beside(place.right, 0), row, place.right / metresPerV);
      surf.push_back(place.surf);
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

pv::Json cobbledSurfaces(const Preset& preset) {
  const std::vector<double> distances = preset.road.distances();
  pv::Json range = pv::Json::object().set("kind", "cobble");
  range.set("from", distances.at(preset.cobblesAt)).set("to", distances.at(cobblesEnd(preset)));
  pv::Json surfaces = pv::Json::array();
  surfaces.push(range);
  return surfaces;
}

}  // namespace worldgen
