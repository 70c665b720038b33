#include "pv/route/road_library.h"

#include <algorithm>
#include <cmath>
#include <exception>

#include "pv/base/file.h"
#include "pv/base/text.h"
#include "pv/route/gpx_document.h"
#include "pv/route/gpx_reader.h"
#include "pv/world/files.h"
#include "pv/world/world_id.h"

namespace pv {

namespace {

constexpr const char* summaryFile = "summary.json";
constexpr const char* terrainFile = "terrain.json";  // a height for each point of a file without its own
constexpr const char* fallbackName = "My route";
constexpr std::size_t nameCharacters = 80;

// By which import a summary was made. To be raised when the same file comes out differently.
constexpr const char* importKey = "import";
constexpr int thisImport = 4;

std::string_view textOf(const Bytes& bytes) {
  return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

std::vector<double> terrainHeights(const std::string& folder) {
  const Json stored = readJsonFile(joinPath(folder, terrainFile));
  std::vector<double> heights;
  for (const Json& item : stored.items()) {
    heights.push_back(item.asNumber().value_or(0));
  }
  return heights;
}

// What an import must not take away from a road that is already here.
void keepSummaryKeys(const Json& older, Json& summary) {
  if (const Json name = older["name"]; name.type() == Json::String) summary.set("name", name);
  if (const auto importedAt = older["importedAt"].asNumber()) summary.set("importedAt", *importedAt);
  for (const char* key : {"shareId", "sharedBy", "uploaded"}) {
    if (older[key]) summary.set(key, older[key]);
  }
}

Json summaryOf(const ImportedRoute& route, const Json& older) {
  Json summary = routeDocument(route).set(importKey, thisImport);
  keepSummaryKeys(older, summary);
  return summary;
}

// With heights of the terrain model, where these were read for it.
ImportedRoute importKept(const std::string& routes, std::string_view gpx, const std::string& name) {
  ImportedRoute route = importGpxRoute(gpx, name);
  if (route.elevation != ElevationSource::none) return route;
  const auto heights = terrainHeights(roadFolder(routes, route.id));
  if (heights.size() != static_cast<std::size_t>(route.pointCount)) return route;
  return importGpxRoute(gpx, name, heights);
}

RouteImportResult keepRoute(const std::string& routes, std::string_view gpx, const std::string& name,
                            double now) {
  const ImportedRoute route = importKept(routes, gpx, name);
  const std::string summaryPath = joinPath(roadFolder(routes, route.id), summaryFile);
  const bool isNew = !isFile(summaryPath);
  Json summary = summaryOf(route, readJsonFile(summaryPath));
  if (!summary["importedAt"]) summary.set("importedAt", std::floor(now));

  if (writeFileAtomically(roadGpxPath(routes, route.id), gpx.data(), gpx.size()) &&
      writeJsonAtomically(summaryPath, summary)) {
    return {true, route.id, "", summary, !isNew};
  }
  if (isNew) (void)deleteRoute(routes, route.id);  // half a road is never seen, only in the way
  return {false, "", "The route could not be saved in " + routes + ".", {}};
}

}  // namespace

std::string roadFolder(const std::string& routes, std::string_view id) {
  return isGpxWorldId(id) ? joinPath(routes, id) : "";
}

std::string roadGpxPath(const std::string& routes, std::string_view id) {
  const std::string folder = roadFolder(routes, id);
  return folder.empty() ? "" : joinPath(folder, "route.gpx");
}

std::vector<Json> listRouteSummaries(const std::string& routes) {
  std::vector<Json> summaries;
  for (const FolderEntry& entry : listFolder(routes)) {
    Json summary = loadRouteSummary(routes, entry.name);
    if (summary["id"].asString() == entry.name) summaries.push_back(std::move(summary));
  }
  const auto importedAt = [](const Json& summary) { return summary["importedAt"].asNumber().value_or(0); };
  std::stable_sort(summaries.begin(), summaries.end(),
                   [&](const Json& a, const Json& b) { return importedAt(a) > importedAt(b); });
  return summaries;
}

Json loadRouteSummary(const std::string& routes, std::string_view id) {
  const std::string folder = roadFolder(routes, id);
  Json summary = folder.empty() ? Json() : readJsonFile(joinPath(folder, summaryFile));
  if (summary.type() == Json::Object) return summary;
  // A damaged one costs the road's new name, not the road: this one is outdated, and made anew from the file.
  return isFile(roadGpxPath(routes, id)) ? Json::object().set("id", std::string(id)) : Json();
}

bool storeRouteSummaryValue(const std::string& routes, std::string_view id, std::string_view key,
                            const Json& value) {
  Json summary = loadRouteSummary(routes, id);
  if (!summary) return false;
  summary.set(key, value);
  return writeJsonAtomically(joinPath(roadFolder(routes, id), summaryFile), summary);
}

bool renameRoute(const std::string& routes, std::string_view id, std::string_view name) {
  const std::string kept = truncateCodePoints(trimText(name), nameCharacters);
  return !kept.empty() && storeRouteSummaryValue(routes, id, "name", kept);
}

bool deleteRoute(const std::string& routes, std::string_view id) {
  const std::string folder = roadFolder(routes, id);
  if (folder.empty()) return false;
  const auto isOurs = [](std::string_view name) {
    constexpr std::string_view ours[] = {"route.gpx", summaryFile, terrainFile, "share.json"};
    return name.starts_with(".unfinished-") ||
           std::find(std::begin(ours), std::end(ours), name) != std::end(ours);
  };
  for (const FolderEntry& entry : listFolder(folder)) {
    if (!entry.folder && isOurs(entry.name)) (void)removeFile(joinPath(folder, entry.name));
  }
  return removeEmptyFolder(folder);
}

std::optional<ImportedRoute> loadRouteForRide(const std::string& routes, std::string_view id) {
  Bytes gpx;
  const std::string path = roadGpxPath(routes, id);
  if (path.empty() || !readFile(path, gpx)) return std::nullopt;
  const std::string name = jsonStringOr(loadRouteSummary(routes, id)["name"], fallbackName);
  return importGpxRoute(textOf(gpx), name, terrainHeights(roadFolder(routes, id)));
}

std::string roadNameOfFile(const std::string& path) {
  constexpr std::size_t extension = 4;
  std::string name = fileName(path);
  if (name.size() > extension) name.resize(name.size() - extension);
  std::replace(name.begin(), name.end(), '_', ' ');
  return name.empty() ? fallbackName : validUtf8(name);
}

RouteImportResult importRouteFile(const std::string& routes, const std::string& path, double now) {
  const std::int64_t size = fileSize(path);
  if (size > static_cast<std::int64_t>(largestGpxBytes)) {
    return {false, "", gpxSizeRefusal(static_cast<std::uint64_t>(size)), {}};
  }
  Bytes gpx;
  if (!readFileLimited(path, largestGpxBytes, gpx)) return {false, "", "This file could not be opened.", {}};
  return importRoute(routes, textOf(gpx), roadNameOfFile(path), now);
}

RouteImportResult importRoute(const std::string& routes, std::string_view gpx, const std::string& name,
                              double now) {
  try {
    return keepRoute(routes, gpx, name, now);
  } catch (const GpxError& error) {
    return {false, "", error.what(), {}};
  } catch (const std::exception& error) {
    return {false, "", std::string("The route could not be saved: ") + error.what(), {}};
  }
}

bool isOutdatedSummary(const Json& summary) {
  return summary[importKey].asNumber().value_or(1) < thisImport;
}

bool renewRouteSummary(const std::string& routes, std::string_view id) {
  Bytes gpx;
  const std::string path = roadGpxPath(routes, id);
  if (path.empty() || !readFile(path, gpx)) return false;
  try {
    const ImportedRoute route = importKept(routes, textOf(gpx), fallbackName);
    // Read last: the rider may rename the road meanwhile.
    const Json older = loadRouteSummary(routes, id);
    return route.id == id && older &&
           writeJsonAtomically(joinPath(roadFolder(routes, id), summaryFile), summaryOf(route, older));
  } catch (const GpxError&) {
    return storeRouteSummaryValue(routes, id, importKey, thisImport);
  }
}

Json fillRouteElevation(const std::string& routes, std::string_view id, const TerrainTileFetcher& tileAt) {
  constexpr std::size_t mostTiles = 600;  // 150 MB while the heights are read
  Bytes gpx;
  const std::string path = roadGpxPath(routes, id);
  if (path.empty() || !readFile(path, gpx)) throw GpxError("The route's file is missing.");
  const std::vector<double2> places = readGpxPoints(textOf(gpx));
  const std::vector<TerrainTileKey> keys = terrainTileKeys(places);
  if (keys.size() > mostTiles) {
    throw GpxError(
        formatString("The route crosses %zu terrain tiles (the limit is %zu).", keys.size(), mostTiles));
  }
  for (const TerrainTileKey& key : keys) {
    if (!tileAt(key)) throw GpxError("A terrain tile could not be read (" + terrainTileName(key) + ").");
  }

  std::vector<double> heights = sampleTerrainHeights(places, tileAt);
  Json stored = Json::array();
  for (double& height : heights) {
    height = std::round(height * 10) / 10;  // as every later load reads them
    stored.push(height);
  }
  const ImportedRoute route = importGpxRoute(textOf(gpx), fallbackName, heights);
  if (route.elevation != ElevationSource::terrain) throw GpxError("The file has elevation; nothing to fill.");
  // Read last: the rider may rename or delete the road meanwhile.
  const Json older = loadRouteSummary(routes, id);
  if (!older) throw GpxError("The route's file is missing.");
  const Json summary = summaryOf(route, older);
  const std::string folder = roadFolder(routes, id);
  if (!writeJsonAtomically(joinPath(folder, terrainFile), stored) ||
      !writeJsonAtomically(joinPath(folder, summaryFile), summary)) {
    throw GpxError("The heights could not be saved.");
  }
  return summary;
}

}  // namespace pv
