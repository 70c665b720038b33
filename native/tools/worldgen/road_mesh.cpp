#include "worldgen/road_mesh.h"

#include <algorithm>
#include <string>
#include <vector>

#include "worldgen/features/cobbles.h"
#include "worldgen/road_strip.h"

namespace worldgen {
namespace {
constexpr std::size_t chunk = 1000;  // points of the road
constexpr float vergeEdge = 5.6f, vergeDrop = 0.55f;

// Where the chunk that begins at a point ends. Cobbles have a chunk of their own, since the verge beside them
// is another one.
std::size_t chunkEnd(const Preset& preset, std::size_t from) {
  const std::size_t last = preset.road.points.size() - 1;
  for (const std::size_t border : {preset.cobblesAt, cobblesEnd(preset)}) {
    if (from < border && border < last && border - from <= chunk) return border;
  }
  return last - from < chunk + chunk / 2 ? last : from + chunk;  // no tiny chunk at the end
}
}  // namespace

std::size_t addRoad(const Preset& preset, tools::PackWriter& pack) {
  const std::size_t last = preset.road.points.size() - 1;
  std::size_t triangles = 0;
  pv::Json chunks = pv::Json::array();
  int number = 0;
  for (std::size_t from = 0; from < last; from = chunkEnd(preset, from), ++number) {
    const std::vector<RoadRow> rows = rowsBetween(preset, from, chunkEnd(preset, from));
    const std::string name = "rd/" + std::to_string(number);
    const bool cobbled = preset.cobblesAt > 0 && from == preset.cobblesAt;
    if (cobbled) triangles += addCobbles(rows, name, pack);
    RoadStrip asphalt, verge;
    for (std::size_t i = 0; i < rows.size(); ++i) {
      const RoadRow& row = rows[i];
      // Under cobbles the asphalt makes room; at both ends they meet without a step.
      const double down = cobbled && i > 0 && i + 1 < rows.size() ? cobbleDepth : 0;
      asphalt.add(row.beside(-roadHalfWidth, down), row, 0);
      asphalt.add(row.beside(roadHalfWidth, down), row, 1);
      verge.add(row.beside(-vergeEdge, vergeDrop), row, 0);
      verge.add(row.beside(-roadHalfWidth, 0), row, 1);
      verge.add(row.beside(roadHalfWidth, 0), row, 1);
      verge.add(row.beside(vergeEdge, vergeDrop), row, 0);
    }
    for (std::size_t row = 0; row + 1 < rows.size(); ++row) {
      asphalt.quad(row * 2, 2);
      verge.quad(row * 4, 4);
      verge.quad(row * 4 + 2, 4);
    }
    asphalt.write(name + "/road", pack);
    verge.write(name + "/shoulder", pack);
    chunks.push(pv::Json::object().set("i", number));
    triangles += (asphalt.indices.size() + verge.indices.size()) / 3;
  }
  pack.meta().set("roadChunks", chunks);
  return triangles;
}

}  // namespace worldgen
