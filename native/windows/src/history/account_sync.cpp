#include <utility>

#include "history/history.h"
#include "history/history_shared.h"
#include "history/history_state.h"
#include "history/ride_sync.h"
#include "history/training_log_link.h"
#include "pv/base/file.h"
#include "pv/rides/places.h"
#include "pv/rides/store.h"
#include "rider/account.h"
#include "rider/rider.h"
#include "toolbox/due.h"

// When the rides and training settings are exchanged with the account. The exchange itself: ride_sync.cpp.
namespace pvw {
namespace {

constexpr double pauseAfterChange = 5, shortestPause = 60;  // seconds

bool within(const std::optional<double>& value, double low, double high) {
  return value && *value >= low && *value <= high;
}

}  // namespace

void History::startRideSync() {
  HistoryState& state = *state_;
  if (!canPost() || !state.opened || !rider_.signedIn()) return;
  {
    const std::lock_guard lock(shared->mutex);
    if (std::exchange(shared->syncRunning, true)) {
      state.syncWanted = true;
      return;
    }
    shared->cloudRidesLoading = !shared->cloudRidesKnown;
    shared->dirty = true;
  }
  state.lastSync = state.host.seconds();
  state.syncWanted = false;
  RideSyncJob job = {.account = &rider_.account(),
                     .shared = shared,
                     .imports = &state.importer,
                     .rides = state.host.rideStore,
                     .trainingLog = state.host.trainingLog};
  job.training = pv::Json::object()
                     .set("maxHr", settings.maxHr)
                     .set("restHr", settings.restHr)
                     .set("planStart", settings.planStart)
                     .set("at", settings.trainingAt);
  job.stamp = rider_.nextWriteStamp();
  job.afterSave = std::exchange(state.rideWasSaved, false);
  state.host.post([job = std::move(job)] { runRideSync(job); }, {});
}

void History::tickAccountSync() {
  pv::Json training;
  int lost = 0;
  bool running = false, goesOn = false;
  {
    const std::lock_guard lock(shared->mutex);
    std::swap(training, shared->pendingTraining);
    lost = shared->syncsLost;
    running = shared->syncRunning;
    goesOn = shared->syncGoesOn;
  }
  if (training) takeTrainingSettings(training);

  HistoryState& state = *state_;
  if (!rider_.signedIn() || !canPost()) return;
  const double now = state.host.seconds();
  if (running) {
    state.lastSync = now;
    return;
  }
  if (state.rideWasSaved) return startRideSync();
  if (state.host.mayAskAgain && !state.host.mayAskAgain()) return;

  const int fetched = state.host.trainingLog ? state.host.trainingLog->state().importedCount : 0;
  const std::string rides = std::to_string(state.importer.status().rideCount) + "/" + std::to_string(fetched);
  const double since = now - state.lastSync;
  const bool changed = rides != state.syncedRides && since > pauseAfterChange && lost == 0;
  if (!state.syncWanted && !goesOn && !changed && !ridesPause.isOver(since, lost)) return;
  state.syncedRides = rides;
  startRideSync();
}

void History::sendSavedRide() {
  state_->rideWasSaved = true;
  const std::lock_guard lock(shared->mutex);
  shared->refusedRides.clear();
}

// Another device has changed them later than this one.
void History::takeTrainingSettings(const pv::Json& training) {
  constexpr std::size_t longestPlan = 2000;
  const std::optional<double> maxHr = training["maxHr"].asNumber(), restHr = training["restHr"].asNumber();
  rider_.change([&](RiderSettings& changed) {
    if (maxHr == 0.0 || within(maxHr, 120, 230)) changed.maxHr = *maxHr;
    if (within(restHr, 30, 100)) changed.restHr = *restHr;
    if (const std::optional<std::string> plan = training["planStart"].asString())
      changed.planStart = plan->size() > longestPlan ? "" : *plan;
    changed.trainingAt = training["at"].asNumber().value_or(changed.trainingAt);
  });
  markRidesForReload();
}

void History::requestEarlySync() {
  HistoryState& state = *state_;
  if (state.opened && state.host.seconds() - state.lastSync > shortestPause) state.syncWanted = true;
}

void History::markRidesDeleted(const std::vector<std::string>& rideIds, const std::string& owner) {
  {
    const std::lock_guard lock(shared->mutex);
    const std::string& whose = owner.empty() ? shared->userId : owner;
    if (whose.empty()) return;  // no account knows them
    for (const std::string& id : rideIds) shared->library.markDeletedFor(whose, id);
    shared->dirty = true;
  }
  saveRideLibrary(*shared);
  state_->syncWanted = true;
}

void History::forgetAccountRides(const std::string& owner) {
  {
    const std::lock_guard lock(shared->mutex);
    pv::RideLibrary& library = shared->library;
    if (library.account == owner) library.bindAccount("");
    library.otherDeletes.erase(owner);
    shared->syncMessage.clear();
    shared->dirty = true;
  }
  saveRideLibrary(*shared);
  HistoryState& state = *state_;
  for (const pv::Json& ride : state.importer.rides())
    if (pv::rideOwner(ride) == owner) state.importer.remove(pv::jsonStringOr(ride["id"], ""), owner);
  if (state.host.rideStore) state.host.rideStore->removeAllOf(owner);
  if (state.host.trainingLog) state.host.trainingLog->clearImported(owner);
}

}  // namespace pvw
