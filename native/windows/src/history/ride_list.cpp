#include <algorithm>
#include <map>

#include "history/history.h"
#include "history/history_shared.h"
#include "history/history_state.h"
#include "history/training_log_link.h"
#include "pv/base/file.h"
#include "pv/rides/account_form.h"
#include "pv/rides/merge.h"
#include "pv/rides/places.h"
#include "pv/rides/store.h"
#include "rider/rider.h"

// The rider's log: every place that knows rides, as one list.
namespace pvw {
namespace {

std::string idOf(const pv::Json& ride) {
  return pv::jsonStringOr(ride["id"], "");
}

using RidesById = std::map<std::string, const pv::Json*>;
RidesById byId(const std::vector<pv::Json>& rides) {
  RidesById out;
  for (const pv::Json& ride : rides) out.emplace(idOf(ride), &ride);
  return out;
}

// Takes the rides of other riders out of the list, and answers how many there were.
std::size_t leaveOutOthers(std::vector<pv::Json>& rides, const std::string& rider) {
  return std::erase_if(rides, [&](const pv::Json& ride) { return !pv::isRideFor(rider, ride); });
}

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

void History::rebuildRideRows() {
  HistoryState& state = *state_;
  state.metrics.rows.clear();
  state.metrics.queue.clear();
  state.maxHr = settings.maxHr;
  state.restHr = settings.restHr;

  pv::RideLists lists;
  lists.localRides = log.localRides;
  std::string syncMessage;
  const std::string& whose = rider_.id();
  {
    const std::lock_guard lock(shared->mutex);
    const pv::RideLibrary& library = shared->library;
    if (!whose.empty() && library.account == whose) lists.accountRows = library.rows();
    lists.hidden = library.tombstones;
    for (const auto& [owner, ids] : library.otherDeletes) lists.hidden.insert(ids.begin(), ids.end());
    log.cloudRidesLoading = state.ridesDue.running() && !shared->cloudRidesKnown;
    syncMessage = shared->syncMessage;
  }
  if (!sampleMode) {
    lists.importedRides = state.importer.rides();
    lists.trainingLogRides = state.trainingLog->importedRides();
  }
  const std::size_t others = leaveOutOthers(lists.localRides, whose) +
                             leaveOutOthers(lists.importedRides, whose) +
                             leaveOutOthers(lists.trainingLogRides, whose);
  state.importedRides = static_cast<std::int32_t>(lists.importedRides.size());
  for (const pv::Json& ride : lists.localRides) {
    const std::string uploaded = pv::jsonStringOr(ride["intervals"]["id"], "");
    if (!uploaded.empty()) lists.uploadedActivityIds.insert(uploaded);
  }

  log.mergedRides = pv::mergeRideLists(lists);
  ++log.mergedGeneration;
  listRows(lists);
  log.unsyncedCount =
      static_cast<std::int32_t>(std::ranges::count_if(lists.localRides, std::not_fn(pv::accountHasRide)));
  log.rideListStatus = listStatus(rider_, log.cloudRidesLoading, syncMessage);
  if (others > 0)
    log.rideListStatus = othersText(others) + (log.rideListStatus.empty() ? "" : " ") + log.rideListStatus;
  buildCalendar();
  if (!log.detail.rideId.empty() && !state.metrics.rows.contains(log.detail.rideId)) log.detail = {};
}

void History::listRows(const pv::RideLists& lists) {
  const RidesById local = byId(lists.localRides), imported = byId(lists.importedRides),
                  inAccount = byId(lists.accountRows);
  const auto recordOf = [](const RidesById& rides, const std::string& id) {
    const auto found = rides.find(id);
    return found == rides.end() ? pv::Json() : *found->second;
  };
  log.rideRows.clear();
  for (const pv::Json& ride : log.mergedRides) {
    RideRow row = buildRideRow(ride);
    const pv::RideSource source = pv::rideSourceKind(ride);
    row.fromTrainingLog = source == pv::RideSource::trainingLog;
    row.imported = source == pv::RideSource::import;
    {
      const std::lock_guard lock(shared->mutex);
      row.places = pv::ridePlaces(shared->library, row.id, recordOf(row.imported ? imported : local, row.id));
      const auto refused = shared->refusedRides.find(row.id);
      if (refused != shared->refusedRides.end()) row.refusal = refused->second;
    }
    const pv::Json accountEntry = recordOf(inAccount, row.id);
    if (row.fromTrainingLog) {
      row.trainingLogStatus = trainingLogName;
    } else if (row.imported) {
      row.importOrigin = importSourceLabel(pv::jsonStringOr(ride["_imp"], ""));
    } else {
      row.fileInAccount = accountEntry && hasAccountFile(accountEntry);
      row.fileOnThisPc = !sampleMode && row.places.onThisPc && pv::isFile(state_->rides->fitPath(row.id));
    }
    fillMetrics(row, ride);
    // The account may hold measured ones where this PC has none.
    if (row.places.onThisPc && accountEntry && (!row.hasMetrics || row.metricsEstimated))
      fillMetrics(row, accountEntry);
    log.rideRows.push_back(std::move(row));
  }
}

}  // namespace pvw
