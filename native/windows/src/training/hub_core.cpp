/*
 * Sets the hub up and runs its step for each frame, in which results from other threads reach the
 * program. Those threads leave answers, a notice and a dirty mark in the shared state; the frame
 * takes them out under the mutex and acts on them after letting it go. A change of rider renews
 * what belongs to an account and starts a sync if one is signed in. Rides from earlier versions
 * get their owner when the hub is attached.
 */
#include <algorithm>
#include <cmath>
#include <utility>

#include "app/rider_file.h"
#include "backend/account.h"
#include "backend/training_log_link.h"
#include "platform/clock.h"
#include "pv/base/dates.h"
#include "pv/rides/merge.h"
#include "pv/rides/places.h"
#include "pv/rides/store.h"
#include "rider/rider.h"
#include "training/hub_shared.h"
#include "training/hub_state.h"
#include "training/ride_sync.h"
#include "training/training_hub.h"

namespace pvw {
namespace {

constexpr const char* libraryFile = "training-sync.json";

}  // namespace

TrainingHub::TrainingHub(Rider& whose)
    : shared(std::make_shared<HubShared>()),
      rider(whose),
      settings(whose.settings()),
      state_(std::make_unique<HubState>()) {}
TrainingHub::~TrainingHub() = default;

void TrainingHub::attach(HubHost host, const std::string& folder, bool diagnostics) {
  HubState& state = *state_;
  state.host = std::move(host);
  // These three get a stand-by when the host has none, so they can be called without a test.
  // Others, such as answer, rideStore and trainingLog, may stay empty and are tested where they
  // are used.
  if (!state.host.seconds) state.host.seconds = platform::nowSeconds;
  if (!state.host.wallMs) state.host.wallMs = [] { return static_cast<double>(platform::nowMs()); };
  if (!state.host.dialogOwner)
    state.host.dialogOwner = [] { return platform::DialogOwner{{}, [] { return true; }}; };
  state.folder = folder;
  state.attached = true;
  shared->userId = rider.id();

  {
    const std::lock_guard lock(shared->mutex);
    shared->library = pv::RideLibrary::load(pv::joinPath(folder, libraryFile));
  }
  state.importer.open(folder, [this] { markRidesForReload(); });
  // Needs the library and the importer loaded above, and goes before reloadRides so that the list
  // is read with the owners already marked.
  nameOwners();
  reloadRides();
  ready = true;
  diagnosticsAvailable = diagnostics;
  loadAnalytics();
  rebuildRideRows();
  if (rider.signedIn()) startRideSync();
}

std::int32_t TrainingHub::today() const {
  return pv::dayNumber(static_cast<std::int64_t>(state_->host.wallMs()));
}

bool TrainingHub::canPost() const {
  const HubHost& host = state_->host;
  return rider.hasAccountService() && host.post && !host.offline && !sampleMode;
}

void TrainingHub::frame() {
  // Outside an action there is no request, and a late done() or refuse() must not answer the
  // previous one.
  state_->request = 0;
  if (sampleMode) return updateImportView();
  HubState& state = *state_;
  if (!state.attached) return;

  std::vector<std::pair<RequestNumber, Outcome>> answers;
  {
    const std::lock_guard lock(shared->mutex);
    // Swapped out under the lock and told after it, so the host's callback never runs with the
    // mutex held.
    answers.swap(shared->answers);
  }
  for (auto& [request, outcome] : answers)
    if (state.host.answer) state.host.answer(request, std::move(outcome));
  takeShared();
  rideDetailStep();
  tickAccountSync();

  bool ridesChanged = false;
  std::string notice;
  {
    const std::lock_guard lock(shared->mutex);
    // Read and cleared in one step under the lock: a ride that arrives during the reload sets it
    // again, and the next frame reloads once more.
    ridesChanged = std::exchange(shared->dirty, false);
    notice.swap(shared->syncNotice);
  }
  if (ridesChanged) {
    // The rows are built from the list, so the list comes first.
    reloadRides();
    rebuildRideRows();
  }
  if (!notice.empty() && state.host.onNotice) state.host.onNotice(notice);
  updateImportView();
  writeFetchedFit();
}

void TrainingHub::forgetRider() {
  {
    const std::lock_guard lock(shared->mutex);
    // From here on, profile results that were asked for under the former id are dropped by
    // storeForUser.
    shared->userId = rider.id();
    if (rider.signedIn()) shared->library.bindAccount(rider.id());
    // Refusals, and what is known of the rides in the cloud, belong to the account before.
    shared->refusedRides.clear();
    shared->cloudRidesKnown = false;
    shared->dirty = true;
  }
  nameOwners();
  if (rider.signedIn()) startRideSync();
}

void TrainingHub::refreshAccount() {
  if (!canPost()) return;
  rider.readProfile();
  startRideSync();
}

void TrainingHub::takeShared() {
  // The log gets copies, so whoever reads them needs no lock. The caller must not hold the mutex.
  const std::lock_guard lock(shared->mutex);
  log.statusText = shared->statusText;
  log.statusIsError = shared->statusIsError;
  log.statusBusy = shared->statusBusy;
}

// Earlier versions noted that an account has a ride, but not whose. It is the one that the library names.
void TrainingHub::nameOwners() {
  HubState& state = *state_;
  std::string owner;
  std::set<std::string> known;
  bool migrated = true;
  {
    const std::lock_guard lock(shared->mutex);
    const pv::RideLibrary& library = shared->library;
    owner = library.account;
    migrated = library.migrated;
    // A ride counts as the account's if it is in its rows or was sent to it; the set removes those
    // that are in both.
    for (const auto& [id, row] : library.rowsById) known.insert(id);
    for (const auto& [id, digest] : library.sent) known.insert(id);
  }
  // Without a named account there is nobody to give the rides to.
  if (owner.empty()) return;
  state.importer.markTaken(known, owner);
  if (pv::RideStore* rides = state.host.rideStore) {
    for (const pv::Json& ride : rides->list())
      if (pv::accountHasRide(ride) && pv::rideOwner(ride).empty())
        (void)rides->markTaken(pv::jsonStringOr(ride["id"], ""), owner);  // else the next start does it
  }
  if (!state.host.trainingLog) return;
  state.host.trainingLog->nameOwner(owner);
  // What follows happens once per library: hidden rides become deletions there, and the mark set
  // with them keeps it from being repeated.
  if (migrated) return;
  {
    const std::lock_guard lock(shared->mutex);
    for (const std::string& id : pv::hiddenRideIds(state.host.trainingLog->hiddenIds()))
      shared->library.markDeletedHere(id);
    shared->library.migrated = true;
  }
  // Saved before the log forgets its hidden ids; the other way round, a stop in between would lose
  // them.
  saveRideLibrary(*shared);
  state.host.trainingLog->forgetHidden();
}

void TrainingHub::reloadRides() {
  if (state_->host.rideStore) log.localRides = state_->host.rideStore->list();
}

void TrainingHub::markRidesForReload() {
  const std::lock_guard lock(shared->mutex);
  // Only leaves a mark, since the importer may call at any time; the next frame reads the rides.
  shared->dirty = true;
}

// The program's window offers dropped files by itself; this is where the hub's own kinds will be taken.
void TrainingHub::acceptDroppedFiles() {}

}  // namespace pvw
