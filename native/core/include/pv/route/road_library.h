#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "pv/base/json.h"
#include "pv/route/gpx_import.h"
#include "pv/route/terrain_tiles.h"

// The rider's own roads on this PC: a folder for each in the routes folder, named by the road's id, with the
// GPX file as it came and a summary. A summary is the route document with what the rider added to it. Files
// are replaced whole, so any thread may read; nothing here locks.
namespace pv {

// "" unless the id is a GPX road's. Ids come from outside, so every function below goes through here.
std::string roadFolder(const std::string& routes, std::string_view id);
std::string roadGpxPath(const std::string& routes, std::string_view id);

std::vector<Json> listRouteSummaries(const std::string& routes);        // newest first
Json loadRouteSummary(const std::string& routes, std::string_view id);  // null when there is none
// Sets one member of the summary.
[[nodiscard]] bool storeRouteSummaryValue(const std::string& routes, std::string_view id,
                                          std::string_view key, const Json& value);
// As the rider typed it: without blanks around it, at most 80 characters. An empty name is refused.
[[nodiscard]] bool renameRoute(const std::string& routes, std::string_view id, std::string_view name);
// Whether the folder is gone; files that are not the library's stay, and the folder with them.
[[nodiscard]] bool deleteRoute(const std::string& routes, std::string_view id);

// None when the GPX file cannot be read. Throws GpxError when it is no road any more.
std::optional<ImportedRoute> loadRouteForRide(const std::string& routes, std::string_view id);

// What a road is called whose file has no name for it: "Old_road.gpx" is "Old road".
std::string roadNameOfFile(const std::string& path);

struct RouteImportResult {
  bool ok = false;
  std::string id;
  std::string error;     // for the rider, when not ok
  Json summary;          // as it was kept
  bool wasHere = false;  // the same road had been kept before
};
// Keeps the road of a GPX file. The same road again keeps its name and what else the rider has for it. now:
// seconds since 1970.
RouteImportResult importRouteFile(const std::string& routes, const std::string& path, double now);
// name: for a road that has none in the GPX.
RouteImportResult importRoute(const std::string& routes, std::string_view gpx, const std::string& name,
                              double now);

// Whether a summary was made by an older import, whose climbs are not the ones that are ridden now.
bool isOutdatedSummary(const Json& summary);
// Makes the summary of a kept road again, as if its file came in today. Whether it could be saved; a file
// that is no road any more keeps the summary it has.
[[nodiscard]] bool renewRouteSummary(const std::string& routes, std::string_view id);

// Gives a kept road whose file has no heights those of the terrain model. Answers its new summary. Throws
// GpxError with a text for the rider, and leaves the road as it was.
Json fillRouteElevation(const std::string& routes, std::string_view id, const TerrainTileFetcher& tileAt);

}  // namespace pv
