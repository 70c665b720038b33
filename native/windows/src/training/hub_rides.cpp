/*
 * Builds the ride list from this PC's rides, the account, the importer and the training log. The
 * sources are gathered into one set of lists, merged, and turned into rows that say where each
 * ride is kept. Calendar and analysis follow once the rows are complete. What jobs have loaded is
 * copied under the mutex, and the rest works without it.
 */
#include <algorithm>
#include <map>

#include "backend/training_log_link.h"
#include "pv/base/file.h"
#include "pv/rides/account_form.h"
#include "pv/rides/merge.h"
#include "pv/rides/store.h"
#include "rider/rider.h"
#include "training/hub_shared.h"
#include "training/hub_state.h"
#include "training/training_hub.h"

// The rider's log: every place that knows rides, as one list.
namespace pvw {
namespace {

std::string idOf(const pv::Json& ride) {
  return pv::jsonStringOr(ride["id"], "");
}

using RidesById = std::map<std::string, const pv::Json*>;
// Holds pointers into the given rides, so the list must outlive the map unchanged. When an id
// comes twice, the first ride stays.
RidesById byId(const std::vector<pv::Json>& rides) {
  RidesById out;
  for (const pv::Json& ride : rides) out.emplace(idOf(ride), &ride);
  return out;
}

bool isSynced(const pv::Json& ride) {
  return ride["synced"].asBool().value_or(false);
}

std::string listStatus(bool signedIn, bool loading, const std::string& error) {
  if (!signedIn)
    return "Rides saved on this PC. Sign in to keep them in your account and see the ones from your other "
           "devices.";
  if (loading) return "Loading your account’s rides…";
  return error.empty() ? "" : "Your account’s rides could not be loaded: " + error;
}

}  // namespace

void TrainingHub::rebuildRideRows() {
  HubState& state = *state_;
  // Everything derived from the last list is emptied first, so rides that have gone leave nothing
  // behind.
  state.metrics.rows.clear();
  state.metrics.queue.clear();
  state.loggedRides.clear();

  pv::RideLists lists;
  lists.localRides = log.localRides;
  std::string error;
  {
    const std::lock_guard lock(shared->mutex);
    const pv::RideLibrary& library = shared->library;
    // The library may still belong to another account, so its rows count only when its owner is
    // the user signed in now.
    const bool ownRides = rider.signedIn() && !shared->userId.empty() && library.account == shared->userId;
    if (!sampleMode) shared->cloudRides = ownRides ? library.rows() : std::vector<pv::Json>();
    lists.accountRows = shared->cloudRides;
    lists.hidden = library.tombstones;
    log.cloudRidesLoading = shared->cloudRidesLoading;
    error = shared->cloudRidesError;
  }
  for (const pv::Json& ride : log.localRides) {
    const std::string uploaded = pv::jsonStringOr(ride["intervals"]["id"], "");
    // Tells the merge which activities were uploaded from here, as the training log can hand the
    // same rides back.
    if (!uploaded.empty()) lists.uploadedActivityIds.insert(uploaded);
  }
  if (!sampleMode) {
    lists.importedRides = state.importer.rides();
    if (state.host.trainingLog) lists.trainingLogRides = state.host.trainingLog->importedRides();
  }

  // Both maps point into these lists, which therefore stay unchanged until the loop below is
  // through.
  const RidesById local = byId(lists.localRides), inAccount = byId(lists.accountRows);
  log.mergedRides = pv::mergeRideLists(lists);
  // Lets a holder of older results see that the merged list has been replaced.
  ++log.mergedGeneration;
  log.rideRows.clear();
  for (const pv::Json& ride : log.mergedRides) {
    RideRow row = buildRideRow(ride);
    const pv::RideSource source = pv::rideSourceKind(ride);
    const auto accountEntry = inAccount.find(row.id);
    if (source == pv::RideSource::trainingLog) {
      row.fromTrainingLog = true;
      row.trainingLogStatus = trainingLogName;
    } else if (source == pv::RideSource::import) {
      row.imported = true;
      row.importOrigin = importSourceLabel(pv::jsonStringOr(ride["_imp"], ""));
    } else {
      row.onThisPc = local.contains(row.id);
      row.inAccount = accountEntry != inAccount.end();
      // Being in the account is proof enough, even when the ride's own mark is not set yet.
      row.synced = row.inAccount || isSynced(ride);
      row.fileInAccount = row.inAccount && hasAccountFile(*accountEntry->second);
      row.fileOnThisPc =
          row.onThisPc && state.host.rideStore && pv::isFile(state.host.rideStore->fitPath(row.id));
    }
    fillMetrics(row, ride);
    // The account may hold measured ones where this PC has none.
    if (row.onThisPc && row.inAccount && (!row.hasMetrics || row.metricsEstimated))
      fillMetrics(row, *accountEntry->second);
    if (!row.imported) state.loggedRides.push_back(ride);
    log.rideRows.push_back(std::move(row));
  }
  // A ride without the mark counts as not synced.
  log.unsyncedCount = static_cast<std::int32_t>(std::ranges::count_if(log.localRides, std::not_fn(isSynced)));
  log.rideListStatus = listStatus(rider.signedIn(), log.cloudRidesLoading, error);
  buildCalendar();
  startAnalysis();
  // Closes the open detail when its ride is no longer among the rebuilt rows, so the screen does
  // not show a deleted ride.
  if (!log.detail.rideId.empty() && !state.metrics.rows.contains(log.detail.rideId)) log.detail = {};
}

}  // namespace pvw
