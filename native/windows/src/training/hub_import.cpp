/*
 * Connects the ride importer with the import sheet and the ride library. Commands from the sheet
 * start, stop or clear an import, and its state is copied to the view, where the sheet finds it.
 * The importer keeps its own rides, so a removal has to be noted in the library too, and a renewed
 * import has to take such notes back. The library is read and changed under the shared mutex and
 * saved after it is released.
 */
#include <algorithm>
#include <functional>

#include "platform/dialogs.h"
#include "rider/rider.h"
#include "training/hub_shared.h"
#include "training/hub_state.h"
#include "training/ride_sync.h"
#include "training/training_hub.h"

namespace pvw {
namespace {

std::vector<std::string> chooseRideFiles(const platform::DialogOwner& owner) {
  return platform::openFiles(
      owner, "Import ride history",
      {{"Ride history (Strava / Garmin export, FIT, GPX, TCX)", {"*.zip", "*.fit", "*.gpx", "*.tcx", "*.gz"}},
       {"Strava or Garmin export (.zip)", {"*.zip"}},
       {"All files", {"*.*"}}},
      platform::Choose::many);
}

}  // namespace

bool TrainingHub::startRideImport(const std::vector<std::string>& paths) {
  // An empty list, as from a dialog that was closed without a choice, leaves the last message as
  // it is.
  if (paths.empty() || !state_->attached) return false;
  importView.message.clear();
  // The rider's power and heart rates are handed over as they are now, together with the rides
  // already logged.
  switch (state_->importer.start(paths, {rider.ftpW(), maxHrUsed(), settings.restHr}, state_->loggedRides)) {
    case ImportStart::Started:
      return true;
    case ImportStart::Failed:
      importView.message = "The import could not be started.";
      return false;
    default:
      importView.message = "An import is already running: it can be cancelled on this sheet.";
      return false;
  }
}

void TrainingHub::handleImportCommand(const std::string& command) {
  RideImporter& importer = state_->importer;
  // Cancel and reset also work in sample mode; the commands after the test below would touch real
  // files and rides.
  if (command == "import-cancel") importer.cancel();
  if (command == "import-reset") {
    importer.dismiss();
    importView.message.clear();
  }
  if (sampleMode) return;
  if (command == "import-choose") startRideImport(chooseRideFiles(state_->host.dialogOwner()));
  if (command == "import-remove-all") {
    // The ids are collected before removeAll, after which the importer can no longer name them.
    std::vector<std::string> ids;
    for (const pv::Json& ride : importer.rides()) ids.push_back(pv::jsonStringOr(ride["id"], ""));
    {
      const std::lock_guard lock(shared->mutex);
      // Adds the rides that the library's rows mark as imported. One that the importer has too is
      // then listed twice.
      for (const auto& [id, ride] : shared->library.rowsById)
        if (ride["_imp"]) ids.push_back(id);
    }
    importer.removeAll();
    forgetMetrics(ids);
    markRidesDeleted(ids);
    requestEarlySync();
  }
}

// Who imports a ride that he removed once wants it back.
void TrainingHub::listImportedAgain() {
  const std::vector<std::string> ids = state_->importer.takeNewIds();
  std::size_t hidden = 0;
  {
    const std::lock_guard lock(shared->mutex);
    pv::RideLibrary& library = shared->library;
    // erase tells how many entries went, so an id with both a tombstone and a pending delete adds
    // 2, and one with neither adds 0.
    for (const std::string& id : ids) hidden += library.tombstones.erase(id) + library.deletes.erase(id);
  }
  // Written only if a mark was really taken back.
  if (hidden) saveRideLibrary(*shared);
}

void TrainingHub::updateImportView() {
  const ImportStatus status = state_->importer.status();
  const pv::rideimport::ImportSummary& result = status.result;
  ImportView& view = importView;
  view.state = status.state;
  view.filesDone = status.progress.done;
  view.filesTotal = status.progress.total;
  view.ridesSoFar = status.progress.imported;
  view.file = status.progress.file;
  view.imported = result.imported;
  view.alreadyInLog = result.duplicates;
  view.failureCount = result.failureCount;
  // A cancelled import has read only what was done by then: 3 of 10 files gives 3.
  view.filesRead = result.cancelled ? status.progress.done : result.files;
  view.seconds = result.seconds;
  view.cancelled = result.cancelled;
  view.leftOutReasons.assign(result.reasons.begin(), result.reasons.end());
  // Most frequent reason first; equal counts keep the order they came in. Counts of 2, 5 and 2
  // become 5, 2, 2 with a total of 9.
  std::ranges::stable_sort(view.leftOutReasons, std::greater(),
                           [](const auto& reason) { return reason.second; });
  // The view lives on from call to call, so the sum has to start anew.
  view.leftOutTotal = 0;
  for (const auto& [reason, count] : view.leftOutReasons) view.leftOutTotal += count;
  view.failures = result.failures;
  view.notes = result.notes;
  view.rideCount = static_cast<std::int32_t>(status.rideCount);
  view.bytesOnDisk = static_cast<double>(status.bytesOnDisk);
}

}  // namespace pvw
