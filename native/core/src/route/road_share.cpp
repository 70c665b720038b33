#include "pv/route/road_share.h"

#include "pv/base/file.h"
#include "pv/base/format.h"
#include "pv/social/share.h"
#include "pv/world/files.h"

namespace pv {
namespace {

// A file of its own: workers write it while the rider renames the road in its summary.
std::string recordPath(const std::string& routes, std::string_view road) {
  const std::string folder = roadFolder(routes, road);
  return folder.empty() ? "" : joinPath(folder, "share.json");
}

ShareRecord readRecord(const Json& members) {
  return {jsonStringOr(members["shareId"], ""), jsonStringOr(members["sharedBy"], ""),
          members["uploaded"].asBool().value_or(false), jsonStringOr(members["rider"], "")};
}

}  // namespace

ShareRecord readShareRecord(const std::string& routes, std::string_view road) {
  const std::string path = recordPath(routes, road);
  if (path.empty()) return {};
  const ShareRecord record = readRecord(readJsonFile(path));
  // Some roads have it in their summary.
  return record.shareId.empty() ? readRecord(loadRouteSummary(routes, road)) : record;
}

bool writeShareRecord(const std::string& routes, std::string_view road, const ShareRecord& record) {
  const std::string path = recordPath(routes, road);
  if (path.empty()) return false;
  Json members = Json::object().set("shareId", record.shareId).set("uploaded", record.uploaded);
  if (!record.sharedBy.empty()) members.set("sharedBy", record.sharedBy);
  if (!record.rider.empty()) members.set("rider", record.rider);
  return writeJsonAtomically(path, members);
}

Json roadCreation(const Json& summary, bool imperial) {
  const std::string line = distanceText(summary["totalDistance"].asNumber().value_or(0), imperial, 1) + " · ↑ " +
                           heightText(summary["elevationGain"].asNumber().value_or(0), imperial);
  return routeShareBody(summary, jsonStringOr(summary["name"], "My route"), line);
}

RouteImportResult keepSharedRoad(const std::string& routes, std::string_view gpx, const ShareRecord& from,
                                 double now) {
  const std::string rider = from.sharedBy.empty() ? "a rider" : from.sharedBy;
  RouteImportResult kept = importRoute(routes, gpx, "Road from " + rider, now);
  if (!kept.ok || kept.wasHere) return kept;
  if (writeShareRecord(routes, kept.id, {from.shareId, rider, true})) return kept;
  (void)deleteRoute(routes, kept.id);  // it would pass for the rider's own
  return {false, "", "The road could not be kept on this PC.", {}};
}

}  // namespace pv
