#include <utility>

#include "history/history.h"
#include "history/history_shared.h"
#include "history/history_state.h"
#include "history/ride_sync.h"
#include "history/training_log_link.h"
#include "platform/clock.h"
#include "pv/rides/places.h"
#include "pv/rides/store.h"
#include "rider/account.h"
#include "rider/rider.h"
#include "toolbox/due.h"

// When the rides are exchanged with the account. The exchange itself: ride_sync.cpp.
namespace pvw {
namespace {

constexpr double pauseAfterChange = 5, shortestPause = 60;  // seconds

}  // namespace

void History::startRideSync() {
  HistoryState& state = *state_;
  if (!canPost() || !state.opened || !rider_.signedIn()) return;
  if (state.ridesDue.running()) return state.ridesDue.want();
  state.ridesDue.began();
  state.syncedRides = ridesFromElsewhere();
  markRidesForReload();
  const RideSyncJob job = {.account = &rider_.account(),
                           .shared = shared,
                           .imports = &state.importer,
                           .rides = state.rides,
                           .trainingLog = state.trainingLog,
                           .afterSave = std::exchange(state.rideWasSaved, false),
                           .othersWait = [worker = state.worker] { return worker->someoneWaits(); }};
  const auto run = [job] { return runRideSync(job); };
  const auto then = [this](const std::optional<TurnEnd>& end) { endRideSync(end); };
  job.afterSave ? state.worker->post(run, then) : state.worker->postBehind(run, then);
}

// None: somebody else has signed in meanwhile.
void History::endRideSync(const std::optional<TurnEnd>& end) {
  HistoryState& state = *state_;
  state.syncedAt = platform::nowSeconds();
  end ? state.ridesDue.ended(state.syncedAt, *end) : state.ridesDue.cancelled(state.syncedAt);
  markRidesForReload();
}

void History::tickAccountSync(bool mayAskAgain) {
  HistoryState& state = *state_;
  if (!rider_.signedIn() || !canPost() || state.ridesDue.running()) return;
  if (state.rideWasSaved) return startRideSync();
  if (!mayAskAgain) return;

  const double now = platform::nowSeconds();
  const bool changed = ridesFromElsewhere() != state.syncedRides && now - state.syncedAt > pauseAfterChange;
  if (changed || state.ridesDue.now(now)) startRideSync();
}

std::string History::ridesFromElsewhere() const {
  return std::to_string(state_->importer.status().rideCount) + "/" +
         std::to_string(state_->trainingLog->state().importedCount);
}

void History::sendSavedRide() {
  state_->rideWasSaved = true;
  const std::lock_guard lock(shared->mutex);
  shared->refusedRides.clear();
}

void History::requestEarlySync() {
  HistoryState& state = *state_;
  if (state.opened && platform::nowSeconds() - state.syncedAt > shortestPause) state.ridesDue.want();
}

void History::markRidesDeleted(const std::vector<std::string>& rideIds, const std::string& owner) {
  {
    const std::lock_guard lock(shared->mutex);
    const std::string& whose = owner.empty() ? shared->userId : owner;
    for (const std::string& id : rideIds) shared->library.markDeletedFor(whose, id);
    shared->dirty = true;
  }
  saveRideLibrary(*shared);
  state_->ridesDue.want();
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
  state.importer.removeWhere(owner, [&](const pv::Json& ride) { return pv::rideOwner(ride) == owner; });
  state.rides->removeAllOf(owner);
  state.trainingLog->clearImported(owner);
}

}  // namespace pvw
