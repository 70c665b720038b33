#include "history/history.h"

#include <utility>

#include "history/history_shared.h"
#include "history/history_state.h"
#include "history/ride_sync.h"
#include "history/training_log_link.h"
#include "platform/clock.h"
#include "pv/base/dates.h"
#include "pv/rides/merge.h"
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
  if (!setup.readsBehind) return readLog();
  state.readsBehind = true;
  log.cloudRidesLoading = true;  // what the pages say meanwhile
  state.reader.post([reading = firstReading()] { return reading(); },
                    [this](std::optional<LogReading> read) {
                      if (read) takeLog(std::move(*read));  // else the program ends
                    });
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

  // Another device may have changed the numbers. And the calendar ends today.
  bool ridesChanged = state.today != today() || state.maxHr != settings.maxHr ||
                      state.restHr != settings.restHr || state.ftpKnown != rider_.ftpChosen();
  std::string notice;
  {
    const std::lock_guard lock(shared->mutex);
    ridesChanged |= std::exchange(shared->dirty, false);
    notice.swap(shared->syncNotice);
  }
  if (ridesChanged) state.listWanted = true;
  renewList();
  startAnalysis(mayAskAgain);
  if (!notice.empty()) state.ui->tell(notice);
  updateImportView();
}

void History::forgetRider() {
  std::string left;  // who was here
  {
    const std::lock_guard lock(shared->mutex);
    left = std::exchange(shared->userId, rider_.id());
    if (rider_.signedIn()) shared->library.bindAccount(rider_.id());
    shared->forgetRefusals();
    shared->sentRides.clear();  // one may have been measured anew as he left
    shared->cloudRidesKnown = false;
    shared->dirty = true;
  }
  if (!left.empty() && left != rider_.id()) dismissImport();       // what it has brought was for him
  if (state_->importFor.empty()) state_->importFor = rider_.id();  // whoever comes first gets it
  if (!state_->opened) return;  // its first reading is for whoever is there then
  nameOwners(*shared, state_->importer, *state_->rides, *state_->trainingLog);
  if (!rider_.signedIn()) return;
  // Before anything that he may ask for: he may be gone again, and somebody else there, when the exchange begins.
  state_->worker->post([about = shared, imports = &state_->importer, rides = state_->rides,
                        rider = rider_.id()] { giveNobodysRides(*about, *imports, *rides, rider); });
  startRideSync();
}

void History::refreshAccount() {
  if (!canPost()) return;
  rider_.readProfile();
  startRideSync();
}

void History::markRidesForReload() {
  const std::lock_guard lock(shared->mutex);
  shared->dirty = true;
}

}  // namespace pvw
