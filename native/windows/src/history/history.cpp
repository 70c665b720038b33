#include "history/history.h"

#include <cmath>
#include <utility>

#include "history/history_shared.h"
#include "history/history_state.h"
#include "history/ride_sync.h"
#include "history/training_log_link.h"
#include "platform/clock.h"
#include "pv/base/dates.h"
#include "pv/rides/merge.h"
#include "pv/rides/places.h"
#include "pv/rides/store.h"
#include "rider/account.h"
#include "rider/rider.h"
#include "toolbox/rider_file.h"
#include "ui/ui.h"
#include "workouts/workouts.h"

namespace pvw {
namespace {

constexpr const char* libraryFile = "training-sync.json";

}  // namespace

History::History(Rider& whose)
    : shared(std::make_shared<HistoryShared>()),
      settings(whose.settings()),
      rider_(whose),
      state_(std::make_unique<HistoryState>()) {}
History::~History() = default;

void History::open(const Setup& setup) {
  HistoryState& state = *state_;
  state.ui = &setup.ui;
  state.dialogs = &setup.dialogs;
  state.worker = &setup.worker;
  state.rides = &setup.rides;
  state.trainingLog = &setup.trainingLog;
  state.folder = setup.folder;
  state.offline = setup.offline;
  shared->userId = rider_.id();

  {
    const std::lock_guard lock(shared->mutex);
    shared->libraryPath = pv::joinPath(setup.folder, libraryFile);
    shared->library = pv::RideLibrary::read(readRiderFileAt(shared->libraryPath));
  }
  state.importer.open(setup.folder, [this] { markRidesForReload(); });
  ready = true;
  diagnosticsAvailable = setup.diagnosticsAvailable;
  if (!setup.readsBehind) return takeRides();
  log.cloudRidesLoading = true;  // what the pages say meanwhile
  // The store remembers what it has read.
  state.reader.post([rides = state.rides] { (void)rides->list(); },
                    [this](const auto& read) {
                      if (read) takeRides();  // else the program ends
                    });
}

// Only now is anything exchanged with the account: a ride that isn't listed yet is no deleted one. Who needs the list
// before it has been read waits for it here.
void History::takeRides() {
  if (!ready || sampleMode || std::exchange(state_->opened, true)) return;
  nameOwners();
  reloadRides();
  loadAnalytics();
  rebuildRideRows();
  if (rider_.signedIn()) startRideSync();
}

std::int32_t History::today() const {
  return pv::dayNumber(sampleMode ? sampleClockMs : platform::nowMs());
}

bool History::canPost() const {
  return rider_.hasAccountService() && !state_->offline && !sampleMode;
}

void History::frame(bool mayAskAgain) {
  state_->request = 0;
  if (sampleMode) return updateImportView();
  HistoryState& state = *state_;
  state.reader.deliver();
  if (!state.opened) return;

  forgetGoneRides();
  tickAccountSync(mayAskAgain);

  // Another device may have changed them.
  bool ridesChanged = state.maxHr != settings.maxHr || state.restHr != settings.restHr;
  std::string notice;
  {
    const std::lock_guard lock(shared->mutex);
    ridesChanged |= std::exchange(shared->dirty, false);
    notice.swap(shared->syncNotice);
  }
  if (ridesChanged) {
    reloadRides();
    rebuildRideRows();
  }
  startAnalysis(mayAskAgain);
  if (!notice.empty()) state.ui->tell(notice);
  updateImportView();
}

void History::forgetRider() {
  {
    const std::lock_guard lock(shared->mutex);
    shared->userId = rider_.id();
    if (rider_.signedIn()) shared->library.bindAccount(rider_.id());
    shared->refusedRides.clear();
    shared->refusedCharts.clear();
    shared->refusedDeletions.clear();
    shared->cloudRidesKnown = false;
    shared->dirty = true;
  }
  if (!state_->opened) return;  // its first reading is for whoever is there then
  nameOwners();
  if (rider_.signedIn()) startRideSync();
}

void History::refreshAccount() {
  if (!canPost()) return;
  rider_.readProfile();
  startRideSync();
}

// Earlier versions noted that an account has a ride, but not whose. It is the one that the library names.
void History::nameOwners() {
  HistoryState& state = *state_;
  std::string owner;
  std::set<std::string> known;
  bool migrated = true;
  {
    const std::lock_guard lock(shared->mutex);
    const pv::RideLibrary& library = shared->library;
    owner = library.account;
    migrated = library.migrated;
    for (const auto& [id, row] : library.rowsById) known.insert(id);
    for (const auto& [id, digest] : library.sent) known.insert(id);
  }
  if (owner.empty()) return;
  state.importer.markTaken(known, owner);
  for (const pv::Json& ride : state.rides->list())
    if (pv::accountHasRide(ride) && pv::rideOwner(ride).empty())
      (void)state.rides->markTaken(pv::jsonStringOr(ride["id"], ""), owner);  // else the next start does it
  state.trainingLog->nameOwner(owner);
  const std::optional<std::vector<std::string>> hidden = state.trainingLog->hiddenIds();
  if (migrated || !hidden) return;
  {
    const std::lock_guard lock(shared->mutex);
    for (const std::string& id : pv::hiddenRideIds(*hidden)) shared->library.markDeletedHere(id);
    shared->library.migrated = true;
  }
  saveRideLibrary(*shared);
  state.trainingLog->forgetHidden();
}

void History::reloadRides() {
  log.localRides = state_->rides->list();
}

void History::markRidesForReload() {
  const std::lock_guard lock(shared->mutex);
  shared->dirty = true;
}

}  // namespace pvw
