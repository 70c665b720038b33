/*
 * Sorts paths by their content and sends each to the part of the program that takes it. openFiles
 * deals with routes and workouts at once, path by path, but gathers recorded rides, also from
 * folders, and hands them to importRides at the end. A path of no known kind, or one that is no
 * file, ends in a notice.
 */
#include "program/events/open_file.h"

#include <filesystem>
#include <system_error>

#include "program/app.h"
#include "pv/base/file.h"
#include "pv/base/file_kind.h"
#include "ui/header.h"
#include "ui/ui_numbers.h"

namespace pvw {

namespace {

void importRides(App& app, const std::vector<std::string>& paths) {
  History& history = app.services.history;
  if (!history.ready || paths.empty()) return;
  history.startRideImport(paths);
  // The import has begun by now and goes on either way; only its sheet is held back.
  if (!app.run.uiOn || app.run.phase != Phase::home || app.ui.topSheet() == Sheet::ImportHistory) return;
  if (app.ui.mayInterrupt() && app.ui.page != Page::TrainingLog) switchTab(app.ui, Page::TrainingLog);
  app.ui.openSheet(Sheet::ImportHistory);
}

// A pipe would hold the program until somebody writes into it.
bool canBeRead(const std::string& path) {
  // A missing path passes as well, so it goes on to sniffFileKind instead of getting the notice
  // for pipes and devices.
  std::error_code unknown;
  const auto type = std::filesystem::status(path, unknown).type();
  return type == std::filesystem::file_type::regular || type == std::filesystem::file_type::not_found;
}

// A folder is an export that somebody has unpacked: its tracks were ridden, and what else lies there is no concern.
void addRidesIn(const std::string& folder, std::vector<std::string>& rides, int depth = 0) {
  constexpr int deepest = 2;
  for (const pv::FolderEntry& entry : pv::listFolder(folder)) {
    const std::string path = pv::joinPath(folder, entry.name);
    if (entry.name.starts_with('.')) continue;
    // Tracks are found up to two folders below the one given. The bound also ends a loop of linked
    // folders.
    if (entry.folder && depth < deepest) addRidesIn(path, rides, depth + 1);
    const std::string kind = entry.folder ? "" : pv::sniffFileKind(path);
    // A GPX in a folder counts as a ride, while one named directly is imported as a road.
    if (kind == "rides" || kind == "gpx") rides.push_back(path);
  }
}

void openFile(App& app, const std::string& path, const std::string& kind) {
  app.log.event("file-open", pv::Json::object().set("kind", kind.empty() ? "unknown" : kind));
  if (kind == "gpx") return app.roadActions.import(path);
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
    const std::size_t before = rides.size();
    if (pv::isFolder(path)) addRidesIn(path, rides);
    // A folder that gave rides is done. One without any falls through to canBeRead, which refuses
    // folders, so the rider gets a notice.
    if (rides.size() > before) continue;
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
