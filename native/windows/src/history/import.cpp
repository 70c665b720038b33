#include <algorithm>
#include <functional>

#include "history/history.h"
#include "history/history_shared.h"
#include "history/history_state.h"
#include "platform/dialogs.h"
#include "pv/rides/places.h"
#include "rider/rider.h"

namespace pvw {
namespace {

platform::Chosen chooseRideFiles(const platform::DialogOwner& owner) {
  return platform::openFiles(
      owner, "Import ride history",
      {{"Ride history (Strava / Garmin export, FIT, GPX, TCX)", {"*.zip", "*.fit", "*.gpx", "*.tcx", "*.gz"}},
       {"Strava or Garmin export (.zip)", {"*.zip"}},
       {"All files", {"*.*"}}},
      platform::Choose::many);
}

}  // namespace

bool History::startRideImport(const std::vector<std::string>& paths) {
  if (!paths.empty()) readLog();
  if (paths.empty() || !state_->opened) return false;
  importView.message.clear();
  ImportRider importing = {rider_.ftpKnown() ? rider_.ftpW() : 0, maxHrUsed(), settings.restHr};
  {
    const std::lock_guard lock(shared->mutex);
    importing.userId = shared->userId;
    importing.deletedIds = shared->library.tombstones;
    importing.ftpMark = ftpMark();
  }
  state_->importFor = importing.userId;
  const ImportStart start = state_->importer.start(paths, importing, log.mergedRides);
  if (start == ImportStart::Failed) importView.message = "The import could not be started.";
  return start == ImportStart::Started;
}

void History::chooseImport() {
  if (sampleMode) return;
  const platform::Chosen chosen = chooseRideFiles(*state_->dialogs);
  if (chosen.noDialog) importView.message = platform::noDialogButDropText;
  startRideImport(chosen.paths);
}

void History::dismissImport() {
  state_->importer.dismiss();
  importView.message.clear();
}

// Signed out all riders' rides are listed: what their accounts have stays there.
void History::removeAllImported() {
  if (sampleMode) return;
  std::vector<std::string> ids;
  for (const pv::Json& ride : state_->importer.rides(rider_.id()))
    if (rider_.signedIn() || pv::rideOwner(ride).empty()) ids.push_back(pv::rideId(ride));
  if (rider_.signedIn()) {
    const std::lock_guard lock(shared->mutex);
    for (const auto& [id, ride] : shared->library.rowsById)
      if (ride["_imp"]) ids.push_back(id);
  }
  state_->importer.removeAll(rider_.id());
  forgetMetrics(ids);
  markRidesDeleted(ids);
}

void History::askToStop() {
  state_->reader.askToStop();
  state_->importer.askToStop();
}
bool History::joinUntil(double nowSeconds) {
  const bool read = state_->reader.joinUntil(nowSeconds);
  return state_->importer.joinUntil(nowSeconds) && read;
}

void History::updateImportView() {
  const ImportStatus status = state_->importer.status();
  const pv::rideimport::ImportSummary& result = status.result;
  ImportView& view = importView;
  const bool anothers = !state_->importFor.empty() && state_->importFor != rider_.id();
  view.state = anothers ? ImportState::Idle : status.state;  // it goes on, and its figures are his
  view.filesDone = status.progress.done;
  view.filesTotal = status.progress.total;
  view.ridesSoFar = status.progress.imported;
  view.file = status.progress.file;
  view.imported = result.imported;
  view.alreadyInLog = result.duplicates;
  view.failureCount = result.failureCount;
  view.filesRead = result.cancelled ? status.progress.done : result.files;
  view.seconds = result.seconds;
  view.cancelled = result.cancelled;
  view.leftOutReasons.assign(result.reasons.begin(), result.reasons.end());
  std::ranges::stable_sort(view.leftOutReasons, std::greater(),
                           [](const auto& reason) { return reason.second; });
  view.leftOutTotal = 0;
  for (const auto& [reason, count] : view.leftOutReasons) view.leftOutTotal += count;
  view.failures = result.failures;
  view.notes = result.notes;
  view.rideCount = sampleMode ? static_cast<std::int32_t>(status.rideCount) : state_->importedRides;
  view.bytesOnDisk = static_cast<double>(status.bytesOnDisk);
}

}  // namespace pvw
