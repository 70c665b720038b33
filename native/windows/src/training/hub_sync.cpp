/*
 * Times the exchange with the account and prepares each run on the main thread: startRideSync
 * copies the settings and a write stamp into a job and posts it. tickAccountSync first takes in
 * settings that an earlier run left in shared->pendingTraining, then starts a run once the pause
 * since lastSyncStart is over. Other functions bring a run forward by moving lastSyncStart back.
 * What a run and the hub both touch lies in shared and is used under its mutex.
 */
#include <utility>

#include "backend/account.h"
#include "backend/training_log_link.h"
#include "pv/base/file.h"
#include "pv/rides/store.h"
#include "rider/rider.h"
#include "training/hub_shared.h"
#include "training/hub_state.h"
#include "training/ride_sync.h"
#include "training/training_hub.h"

// When the rides and training settings are exchanged with the account. The exchange itself: ride_sync.cpp.
namespace pvw {
namespace {

constexpr double usualPause = 600, pauseAfterChange = 5, shortestPause = 60;  // seconds

bool within(const std::optional<double>& value, double low, double high) {
  return value && *value >= low && *value <= high;
}

}  // namespace

void TrainingHub::startRideSync() {
  HubState& state = *state_;
  if (!canPost() || !state.attached || !rider.signedIn()) return;
  {
    const std::lock_guard lock(shared->mutex);
    // Tested and set under one lock, so two runs never overlap. The run clears the flag when it
    // ends.
    if (std::exchange(shared->syncRunning, true)) return;
    // Rides count as loading only until the account's rides have been read once.
    shared->cloudRidesLoading = !shared->cloudRidesKnown;
    shared->dirty = true;
  }
  state.lastSyncStart = state.host.seconds();
  RideSyncJob job = {.account = &rider.account(),
                     .shared = shared,
                     .imports = &state.importer,
                     .rides = state.host.rideStore};
  // The run calls these two itself, so the log is read then and not here. They hold a bare
  // pointer: the log must outlive the run.
  if (TrainingLogLink* trainingLog = state.host.trainingLog) {
    job.trainingLogRides = [trainingLog] { return trainingLog->importedRides(); };
    job.hiddenRides = [trainingLog] { return trainingLog->hiddenIds(); };
  }
  job.training = pv::Json::object()
                     .set("maxHr", settings.maxHr)
                     .set("restHr", settings.restHr)
                     .set("planStart", settings.planStart)
                     .set("at", settings.trainingAt);
  job.stamp = rider.nextWriteStamp();
  state.host.post([job = std::move(job)] { runRideSync(job); });
}

void TrainingHub::tickAccountSync() {
  pv::Json training;
  {
    const std::lock_guard lock(shared->mutex);
    // The swap leaves an empty value behind, so the same settings are taken in once.
    std::swap(training, shared->pendingTraining);
  }
  if (training) takeTrainingSettings(training);

  HubState& state = *state_;
  if (!rider.signedIn() || !canPost()) return;
  const std::string rides = std::to_string(state.importer.status().rideCount);
  const double since = state.host.seconds() - state.lastSyncStart;
  // With 12 rides at the last run and 13 now, 5 seconds since its start are enough; with 12 still,
  // it takes more than 600.
  if (since <= (rides == state.syncedRides ? usualPause : pauseAfterChange)) return;
  state.syncedRides = rides;
  startRideSync();
}

// Another device has changed them later than this one.
void TrainingHub::takeTrainingSettings(const pv::Json& training) {
  constexpr std::size_t longestPlan = 2000;
  const std::optional<double> maxHr = training["maxHr"].asNumber(), restHr = training["restHr"].asNumber();
  rider.change([&](RiderSettings& changed) {
    // 0 is let through beside 120 to 230. A missing value or one such as 240 leaves the setting as
    // it is.
    if (maxHr == 0.0 || within(maxHr, 120, 230)) changed.maxHr = *maxHr;
    if (within(restHr, 30, 100)) changed.restHr = *restHr;
    // A text that is too long empties the plan instead of being cut short.
    if (const std::optional<std::string> plan = training["planStart"].asString())
      changed.planStart = plan->size() > longestPlan ? "" : *plan;
    // With the account's own time taken over, the next run finds both sides equal and sends
    // nothing back.
    changed.trainingAt = training["at"].asNumber().value_or(changed.trainingAt);
  });
  buildPlanRows();
  markRidesForReload();
}

void TrainingHub::requestEarlySync() {
  HubState& state = *state_;
  if (!state.attached) return;
  const double now = state.host.seconds();
  // At 1000 s with the last start at 900, the start becomes 399: 601 seconds have then passed and
  // the next tick runs. Within 60 seconds of a start nothing is moved.
  if (now - state.lastSyncStart > shortestPause) state.lastSyncStart = now - usualPause - 1;
}

void TrainingHub::markRidesDeleted(const std::vector<std::string>& rideIds) {
  {
    const std::lock_guard lock(shared->mutex);
    for (const std::string& id : rideIds) shared->library.markDeletedHere(id);
    shared->dirty = true;
  }
  // This takes shared->mutex itself, so the lock above must be gone by now.
  saveRideLibrary(*shared);
  if (state_->attached) state_->lastSyncStart = state_->host.seconds() - usualPause;  // soon
}

void TrainingHub::forgetAccountRides() {
  {
    const std::lock_guard lock(shared->mutex);
    pv::RideLibrary& library = shared->library;
    (void)pv::removeFile(library.path);
    library = pv::RideLibrary::load(library.path);
    shared->cloudRides.clear();
    shared->syncMessage.clear();
    shared->dirty = true;
  }
  // Outside the lock, because the importer calls its onChange from here.
  state_->importer.removeAll();
}

void TrainingHub::refreshTrainingLog(double now) {
  HubState& state = *state_;
  if (!state.host.trainingLog || !canPost() || !rider.signedIn() || now < state.nextTrainingLogRefresh) return;
  state.nextTrainingLogRefresh = now + usualPause;
  state.host.post([trainingLog = state.host.trainingLog] { trainingLog->refreshIfStale(); });
}

void TrainingHub::stampTrainingSettings() {
  // In wall-clock milliseconds. The sync compares this time with the account's to decide whose
  // settings win.
  rider.change([&](RiderSettings& changed) { changed.trainingAt = state_->host.wallMs(); });
}

}  // namespace pvw
