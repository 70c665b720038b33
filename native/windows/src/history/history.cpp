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

void History::open(HistoryHost host, const std::string& folder, bool diagnostics) {
  HistoryState& state = *state_;
  state.host = std::move(host);
  if (!state.host.seconds) state.host.seconds = platform::nowSeconds;
  if (!state.host.wallMs) state.host.wallMs = [] { return static_cast<double>(platform::nowMs()); };
  if (!state.host.dialogOwner)
    state.host.dialogOwner = [] { return platform::DialogOwner{{}, [] { return true; }}; };
  state.folder = folder;
  shared->userId = rider_.id();

  {
    const std::lock_guard lock(shared->mutex);
    shared->libraryPath = pv::joinPath(folder, libraryFile);
    shared->library = pv::RideLibrary::read(readRiderFileAt(shared->libraryPath));
  }
  state.importer.open(folder, [this] { markRidesForReload(); });
  ready = true;
  diagnosticsAvailable = diagnostics;
  if (!state.host.readsBehind) return readLog();
  log.cloudRidesLoading = true;  // what the pages say meanwhile
  state.reader.post([reading = firstReading()] { return reading(); },
                    [this](std::optional<LogReading> read) {
                      if (read) takeLog(std::move(*read));  // else the program ends
                    });
}

std::int32_t History::today() const {
  return pv::dayNumber(static_cast<std::int64_t>(state_->host.wallMs()));
}

bool History::canPost() const {
  const HistoryHost& host = state_->host;
  return rider_.hasAccountService() && host.worker && !host.offline && !sampleMode;
}

void History::frame() {
  state_->request = 0;
  if (sampleMode) return updateImportView();
  HistoryState& state = *state_;
  state.reader.deliver();
  if (!state.opened) return;

  forgetGoneRides();
  tickAccountSync();

  // Another device may have changed them.
  bool ridesChanged = state.maxHr != settings.maxHr || state.restHr != settings.restHr;
  std::string notice;
  {
    const std::lock_guard lock(shared->mutex);
    ridesChanged |= std::exchange(shared->dirty, false);
    notice.swap(shared->syncNotice);
  }
  if (ridesChanged) state.listWanted = true;
  renewList();
  startAnalysis();
  if (!notice.empty() && state.host.onNotice) state.host.onNotice(notice);
  updateImportView();
}

void History::forgetRider() {
  {
    const std::lock_guard lock(shared->mutex);
    shared->userId = rider_.id();
    if (rider_.signedIn()) shared->library.bindAccount(rider_.id());
    shared->refusedRides.clear();
    shared->refusedCharts.clear();
    shared->cloudRidesKnown = false;
    shared->dirty = true;
  }
  if (!state_->opened) return;  // its first reading is for whoever is there then
  nameOwners(*shared, state_->importer, state_->host.rideStore, state_->host.trainingLog);
  if (rider_.signedIn()) startRideSync();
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
