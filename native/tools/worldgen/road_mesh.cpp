#include "worldgen/road_mesh.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <vector>

#include "worldgen/features/cobbles.h"
#include "worldgen/features/stream.h"
#include "worldgen/road_strip.h"

namespace worldgen {
namespace {
constexpr std::size_t chunk = 1000;  // points of the road
// The verge from the road outwards, on both sides.
struct VergeLine {
  float beside, drop, u;
};
constexpr VergeLine besideAsphalt[] = {{roadHalfWidth, 0, 1}, {5.6f, 0.55f, 0}};
// Below a frame that is wider than its asphalt the verge begins where that may end.
constexpr VergeLine besidePainted[] = {{2.8f, 0.03f, 1}, {paintedHalfWidth, 0.07f, 0.90f}, {6.2f, 0.52f, 0}};

// Metres beyond the end of a bridge's footway, which lies in place of the verge: less than 0 on it.
float beyondBridge(const Preset& preset, const RoadRow& row) {
  if (preset.streamAt == 0) return 1e6f;
  const double away = std::abs(row.v * metresPerV - static_cast<double>(preset.streamAt));
  return static_cast<float>(away) - bridgeHalfSpan - 1.1f;
}

// Both sides of one row, the left one first, each from left to right.
template <std::size_t lines>
void addVerge(const Preset& preset, const VergeLine (&verge)[lines], const std::vector<RoadRow>& rows,
              RoadStrip& out) {
  for (std::size_t i = 0; i < rows.size(); ++i) {
    // The footway leads onto level ground.
    const float falls = pv::mix(0.12f, 1.0f, pv::smoothstep01((beyondBridge(preset, rows[i]) - 1) / 9));
    for (std::size_t k = lines; k-- > 0;)
      out.add(rows[i].beside(-verge[k].beside, falls * verge[k].drop), rows[i], verge[k].u);
    for (const VergeLine& line : verge)
      out.add(rows[i].beside(line.beside, falls * line.drop), rows[i], line.u);
    if (i + 1 == rows.size()) return;
    if (std::max(beyondBridge(preset, rows[i]), beyondBridge(preset, rows[i + 1])) < 0) continue;
    for (std::size_t k = 0; k + 1 < 2 * lines; ++k) {
      if (k + 1 != lines) out.quad(i * 2 * lines + k, 2 * lines);
    }
  }
}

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
  const float halfWidth = preset.painted ? paintedHalfWidth : roadHalfWidth;
  std::size_t triangles = 0;
  pv::Json chunks = pv::Json::array();
  const auto addChunk = [&](const std::vector<RoadRow>& rows, bool cobbled, bool ridden) {
    if (rows.empty()) return;
    const std::string name = "rd/" + std::to_string(chunks.size());
    if (cobbled) triangles += addCobbles(rows, name, pack);
    RoadStrip asphalt, verge;
    for (std::size_t i = 0; i < rows.size(); ++i) {
      const RoadRow& row = rows[i];
      // Under cobbles the asphalt makes room; at both ends they meet without a step.
      const double down = cobbled && i > 0 && i + 1 < rows.size() ? cobbleDepth : 0;
      asphalt.add(row.beside(-halfWidth, down), row, 0);
      asphalt.add(row.beside(halfWidth, down), row, 1);
      if (i + 1 < rows.size()) asphalt.quad(i * 2, 2);
    }
    if (preset.painted) {
      addVerge(preset, besidePainted, rows, verge);
    } else {
      addVerge(preset, besideAsphalt, rows, verge);
    }
    asphalt.write(name + "/road", pack);
    verge.write(name + "/shoulder", pack);
    pv::Json chunk = pv::Json::object().set("i", chunks.size());
    if (!ridden) chunk.set("beyond", true);
    chunks.push(chunk);
    triangles += (asphalt.indices.size() + verge.indices.size()) / 3;
  };
  const LeadingOn beyond = rowsBeyond(preset);
  addChunk(beyond.start, false, false);
  for (std::size_t from = 0; from < last; from = chunkEnd(preset, from)) {
    addChunk(rowsBetween(preset, from, chunkEnd(preset, from)),
             preset.cobblesAt > 0 && from == preset.cobblesAt, true);
  }
  addChunk(beyond.finish, false, false);
  pack.meta().set("roadChunks", chunks);
  return triangles;
}

}  // namespace worldgen
