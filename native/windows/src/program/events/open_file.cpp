#include "program/events/open_file.h"

#include <cmath>
#include <filesystem>
#include <system_error>

#include "platform/clock.h"
#include "program/app.h"
#include "pv/base/file.h"
#include "pv/base/file_kind.h"
#include "pv/route/road_library.h"
#include "ui/header.h"
#include "ui/ui_numbers.h"

namespace pvw {

void importGpx(App& app, const std::string& path) {
  if (app.roads.nothingKept) return;
  const double start = platform::nowSeconds();
  const pv::RouteImportResult result =
      pv::importRouteFile(routesFolder(), path, static_cast<double>(platform::nowMs()) / 1000);
  if (!result.ok) {
    app.log.event("gpx-refused", pv::Json::object().set("why", result.error));
    return app.ui.tell(pv::fileName(path) + " was not added. " + result.error);
  }
  const pv::Json& road = result.summary;
  app.log.event("gpx-imported",
                pv::Json::object()
                    .set("route", result.id)
                    .set("km", std::floor(road["totalDistance"].asNumber().value_or(0) / 1000))
                    .set("gainM", std::round(road["elevationGain"].asNumber().value_or(0)))
                    .set("elevation", road["elevation"])
                    .set("climbs", road["climbs"].size())
                    .set("ms", std::round((platform::nowSeconds() - start) * 1000)));
  app.roads.reload();
  const std::int32_t added = app.roads.find(result.id);
  if (app.ui.mayInterrupt()) return app.ui.open(Page::Road, result.id);
  if (const RouteEntry* entry = app.roads.at(added))
    app.ui.tell(entry->name + " is one of your roads now." +
                (app.run.phase == Phase::riding ? " You find it there after this ride." : ""));
}

namespace {

void importRides(App& app, const std::vector<std::string>& paths) {
  History& history = app.services.history;
  if (!history.ready || paths.empty()) return;
  history.startRideImport(paths);
  if (!app.run.uiOn || app.run.phase != Phase::home || app.ui.topSheet() == Sheet::ImportHistory) return;
  if (app.ui.mayInterrupt() && app.ui.page != Page::TrainingLog) switchTab(app.ui, Tab::Train);
  app.ui.openSheet(Sheet::ImportHistory);
}

// A pipe would hold the program until somebody writes into it.
bool canBeRead(const std::string& path) {
  std::error_code unknown;
  const auto type = std::filesystem::status(path, unknown).type();
  return type == std::filesystem::file_type::regular || type == std::filesystem::file_type::not_found;
}

void openFile(App& app, const std::string& path, const std::string& kind) {
  app.log.event("file-open", pv::Json::object().set("kind", kind.empty() ? "unknown" : kind));
  if (kind == "gpx") return importGpx(app, path);
  if (kind == "workout") {
    app.services.workouts.openWorkoutFile(path);
    return;
  }
  app.ui.tell("Pelvantir cannot open " + pv::fileName(path) +
              ": it is not a GPX route, a workout (ZWO, ERG, MRC) or a recorded ride.");
}

}  // namespace

void openFiles(App& app, const std::vector<std::string>& paths) {
  std::vector<std::string> rides;
  for (const std::string& path : paths) {
    if (!canBeRead(path)) {
      app.ui.tell(pv::fileName(path) + " is not a file that can be opened.");
      continue;
    }
    const std::string kind = pv::sniffFileKind(path);
    kind == "rides" ? rides.push_back(path) : openFile(app, path, kind);
  }
  importRides(app, rides);
}

}  // namespace pvw
