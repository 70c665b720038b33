#include "history/history.h"
#include "history/history_shared.h"
#include "history/history_state.h"
#include "history/ride_list.h"
#include "history/ride_sync.h"
#include "history/training_log_link.h"
#include "pv/rides/merge.h"
#include "pv/rides/places.h"
#include "pv/rides/store.h"
#include "rider/rider.h"

// When the rider's log is read and made anew. What it is made of: ride_list.cpp.
namespace pvw {
namespace {

std::string othersText(std::size_t count) {
  return count == 1 ? "1 ride on this PC belongs to another account."
                    : std::to_string(count) + " rides on this PC belong to another account.";
}

std::string listStatus(const Rider& rider, bool loading, const std::string& syncMessage) {
  if (!rider.hasAccountService()) return "Rides saved on this PC.";
  if (!rider.signedIn())
    return "Rides saved on this PC. Sign in to keep them in your account and see the ones from your other "
           "devices.";
  return loading ? "Loading your account’s rides…" : syncMessage;
}

}  // namespace

// Earlier versions noted that an account has a ride, but not whose. It is the one that the library names.
void nameOwners(HistoryShared& shared, RideImporter& importer, pv::RideStore& rides,
                TrainingLogLink& trainingLog) {
  std::string owner;
  std::set<std::string> known;
  bool migrated = true;
  {
    const std::lock_guard lock(shared.mutex);
    const pv::RideLibrary& library = shared.library;
    owner = library.account;
    migrated = library.migrated;
    for (const auto& [id, row] : library.rowsById) known.insert(id);
    for (const auto& [id, digest] : library.sent) known.insert(id);
  }
  if (owner.empty()) return;
  // Later versions' are compared with what the account has first: its names and its load stay.
  for (const pv::Json& ride : importer.rides())
    if (ride[importedAt]) known.erase(pv::rideId(ride));
  importer.markTaken(known, owner);
  for (const pv::Json& ride : rides.list())
    if (pv::accountHasRide(ride) && pv::rideOwner(ride).empty())
      (void)rides.markTaken(pv::rideId(ride), owner);  // else the next start does it
  trainingLog.nameOwner(owner);
  const std::optional<std::vector<std::string>> hidden = trainingLog.hiddenIds();
  if (migrated || !hidden) return;
  {
    const std::lock_guard lock(shared.mutex);
    for (const std::string& id : pv::hiddenRideIds(*hidden)) shared.library.markDeletedHere(id);
    shared.library.migrated = true;
  }
  saveRideLibrary(shared);
  trainingLog.forgetHidden();
}

// Everything that the start needs of the rides' files. Years of them take the better part of a second: for a worker.
std::function<LogReading()> History::firstReading() {
  const HistoryState& state = *state_;
  return [sources = listSources(), folder = state.folder, importer = &state_->importer, rides = state.rides,
          trainingLog = state.trainingLog]() mutable {
    nameOwners(*sources.shared, *importer, *rides, *trainingLog);
    // The last run may have ended before it did this.
    if (sources.signedIn) giveNobodysRides(*sources.shared, *importer, *rides, sources.rider);
    sources.metrics = readFileMetrics(folder);
    MadeRideList made = makeRideList(sources);
    return LogReading{std::move(sources.metrics), std::move(made)};
  };
}

// Who needs the list before it has been read waits for it here.
void History::readLog() {
  if (ready && !sampleMode && !state_->opened) takeLog(firstReading()());
}

// Only now is anything exchanged with the account: a ride that isn't listed yet is no deleted one.
void History::takeLog(LogReading read) {
  if (sampleMode || std::exchange(state_->opened, true)) return;
  state_->metrics.files = std::move(read.metrics);
  takeList(std::move(read.made));
  if (state_->listedFor != rider_.id())
    forgetRider();  // somebody has signed in meanwhile
  else if (rider_.signedIn())
    startRideSync();
}

RideListSources History::listSources() {
  HistoryState& state = *state_;
  state.ftpKnown = rider_.ftpChosen();
  state.today = today();
  state.maxHr = settings.maxHr;
  state.restHr = settings.restHr;
  RideListSources sources = {.shared = shared,
                             .store = nullptr,
                             .importer = nullptr,
                             .trainingLog = nullptr,
                             .given = {},
                             .rider = rider_.id(),
                             .numbersOf = rider_.lastId(),
                             .signedIn = rider_.signedIn(),
                             .ftpKnown = state.ftpKnown,
                             .ftpW = rider_.ftpW(),
                             .maxHr = settings.maxHr,
                             .restHr = settings.restHr,
                             .today = state.today,
                             .metrics = state.metrics.files};
  if (sampleMode) {
    sources.given = log.localRides;
  } else {
    sources.store = state.rides;
    sources.importer = &state.importer;
    sources.trainingLog = state.trainingLog;
  }
  return sources;
}

// The pages show the old list until the new one is there, but never another rider's.
void History::renewList() {
  HistoryState& state = *state_;
  const bool othersList = state.listedFor != rider_.id();
  if (!state.listWanted && !othersList) return;
  if (!state.readsBehind || othersList) {
    state.listWanted = false;
    return takeList(makeRideList(listSources()));
  }
  if (std::exchange(state.listBegun, true)) return;
  state.listWanted = false;
  state.reader.post([sources = listSources()] { return makeRideList(sources); },
                    [this](std::optional<MadeRideList> made) {
                      state_->listBegun = false;
                      if (made && made->rider == rider_.id()) takeList(std::move(*made));
                    });
}

void History::takeList(MadeRideList made) {
  HistoryState& state = *state_;
  made.log.mergedGeneration = log.mergedGeneration + 1;
  made.log.detail = std::move(log.detail);
  made.log.analysisBusy = log.analysisBusy;
  log = std::move(made.log);
  state.listedFor = made.rider;
  state.importedRides = made.importedRides;
  RideMetricsShelf& shelves = state.metrics;
  shelves.rows = std::move(made.metrics);
  shelves.queue = std::move(made.unread);
  for (const MadeRideList::File& file : shelves.queue)
    if (shelves.asked.insert(file.rideId).second) shelves.due.want();

  std::string syncMessage;
  {
    const std::lock_guard lock(shared->mutex);
    log.cloudRidesMissing = rider_.signedIn() && !shared->cloudRidesKnown && !shared->library.whole;
    log.cloudRidesLoading = state.ridesDue.running() && !shared->cloudRidesKnown;
    syncMessage = shared->syncMessage;
  }
  log.rideListStatus = listStatus(rider_, log.cloudRidesLoading, syncMessage);
  if (made.ridesOfOthers > 0)
    log.rideListStatus =
        othersText(made.ridesOfOthers) + (log.rideListStatus.empty() ? "" : " ") + log.rideListStatus;
  if (!log.detail.rideId.empty() && !shelves.rows.contains(log.detail.rideId)) log.detail = {};
  findRecentBests();
}

}  // namespace pvw
