#include "pv/route/package_road.h"

#include <cstring>

#include "pv/world/pack.h"

namespace pv {

std::optional<PhysicalRoad> loadPhysicalRoad(const Pack& pack, const Json& document) {
  const Json roads = pack.meta.get("physicalRoads");
  if (roads.type() != Json::Object) return std::nullopt;
  auto traversals = parseTraversals(document.get("physical"));
  const PackSection* path = pack.find(jsonStringOr(roads.get("path"), "path/centre"));
  if (!traversals || !path || path->type != "f64" || path->count < 6) return std::nullopt;

  PhysicalRoad road{std::move(*traversals), {}, path->entry.get("step").asNumber().value_or(1)};
  road.points.resize(static_cast<std::size_t>(path->count) / 3);
  static_assert(sizeof(double3) == 3 * sizeof(double));
  std::memcpy(road.points.data(), path->data, road.points.size() * sizeof(double3));
  return road;
}

std::vector<float3> roadMeshCentre(const Pack& pack) {
  std::vector<float3> points;
  for (const Json& chunk : pack.meta.get("roadChunks").items()) {
    const auto number = chunk.get("i").asInt();
    if (!number || chunk.get("beyond").asBool().value_or(false)) continue;  // nobody rides beyond the ends
    const std::string prefix = "rd/" + std::to_string(*number);
    auto positions = pack.floatsColumn(prefix, "road/position");
    const auto uvs = pack.floatsColumn(prefix, "road/uv");
    if (!positions || !uvs || !pack.find(prefix + "/road/normal")) continue;
    const auto cobble = pack.floatsColumn(prefix, "cobble/position");
    const auto cobbleUvs = pack.floatsColumn(prefix, "cobble/uv");
    if (cobble && cobbleUvs) levelRibbonToCobble(*positions, *uvs, *cobble, *cobbleUvs);
    appendRibbonCentre(*positions, *uvs, points);
  }
  return points;
}

PackageRoad buildPackageRoad(const Pack& pack, const Json& document, PhysicalRoads physicalRoads,
                             std::vector<float3> roadCentre) {
  PackageRoad road;
  if (physicalRoads == PhysicalRoads::use) {
    if (auto physical = loadPhysicalRoad(pack, document)) {
      road.origin = snapOrigin(physical->points[0].x, physical->points[0].z);
      road.line = roadCentreLine(physical->points, physical->step, physical->traversals.totalDistance,
                                 physical->traversals.turnarounds, road.origin);
      road.traversals = std::move(physical->traversals);
      return road;
    }
    if (pack.meta.get("physicalRoads"))
      road.notes.push_back("the physical road is incomplete and was left out");
  }

  const bool hasMeshes = pack.meta.get("roadChunks").size() > 0;
  road.origin = originForRoute(roadCentre, document);
  for (float3& point : roadCentre) point = point - road.origin;
  road.line = routeLineFromDocument(std::move(roadCentre), document, road.origin);
  if (hasMeshes && road.line.kind == "route") {
    road.notes.push_back(
        "the route document's points are ridden: the road's meshes are not as long as it says, or their "
        "vertices "
        "do not come in pairs with u 0 and u 1");
  }
  return road;
}

}  // namespace pv
