/*
 * Deletes, exports and shows single rides, and reports each outcome through the shared status
 * text. A deletion checks first whether it is possible, removes the copy on this PC, then marks
 * the ride as deleted and asks for a reload. An export uses the file on this PC if there is one.
 * Otherwise a job fetches it and leaves the bytes in the shared state, where writeFetchedFit picks
 * them up and opens the save dialog.
 */
#include <algorithm>

#include "backend/account.h"
#include "platform/clock.h"
#include "platform/desktop.h"
#include "platform/dialogs.h"
#include "pv/base/file.h"
#include "pv/base/number.h"
#include "pv/base/text.h"
#include "pv/rides/store.h"
#include "rider/rider.h"
#include "training/hub_shared.h"
#include "training/hub_state.h"
#include "training/training_hub.h"

// What the rider does to one ride of the log.
namespace pvw {
namespace {

constexpr const char* otherDevices = " Your other devices remove it when they next sync.";

// The pointer leads into the given list and is good only until that list changes. Null when no
// ride has the id.
const pv::Json* findRide(const std::vector<pv::Json>& rides, const std::string& id) {
  const auto found =
      std::ranges::find(rides, id, [](const pv::Json& ride) { return pv::jsonStringOr(ride["id"], ""); });
  return found == rides.end() ? nullptr : &*found;
}

// Parts are padded with zeros, so a start at 7:05 ends the name in "0705" and names sort by time.
// A ride without a usable start time is just "ride".
std::string exportNameOf(const pv::Json& ride) {
  const double startedAt = ride["started_at"].asNumber().value_or(0);
  const auto time = startedAt > 0 ? platform::toLocalTime(pv::toInt64(startedAt)) : std::nullopt;
  if (!time) return "ride";
  return pv::formatString("pelvantir-%04d-%02d-%02d-%02d%02d", time->year, time->month, time->day, time->hour,
                          time->minute);
}

}  // namespace

// Jobs write the same three fields, so they are set together under the mutex and a reader that
// holds it sees no mixture of two messages.
void TrainingHub::setRideStatus(const std::string& text, bool isError, bool busy) {
  const std::lock_guard lock(shared->mutex);
  shared->statusText = text;
  shared->statusIsError = isError;
  shared->statusBusy = busy;
}

// False when the copy on this PC is still there.
bool TrainingHub::removeCopy(const RideRow& ride) {
  // Imported rides belong to the importer, the others to the ride store. A removal that fails
  // still counts as done when the store can't load the ride any more, and so does having no store.
  if (ride.imported) return state_->importer.remove(ride.id, rider.id());
  pv::RideStore* store = state_->host.rideStore;
  return !store || store->remove(ride.id) || !store->load(ride.id);
}

void TrainingHub::deleteRide(const std::string& rideId, RideDeletion how) {
  const auto found = std::ranges::find(log.rideRows, rideId, &RideRow::id);
  if (sampleMode || found == log.rideRows.end()) return;
  // A copy, so that nothing below depends on the row list staying as it is.
  const RideRow ride = *found;
  const bool deletesInAccount = how == RideDeletion::account || how == RideDeletion::everywhere;
  // Checked before anything is removed, so that a refusal leaves the ride whole.
  if (deletesInAccount && !rider.signedIn())
    return setRideStatus("Sign in to delete it from your account.", true);

  const bool keepsCopy =
      how == RideDeletion::account || how == RideDeletion::trainingLog || !ride.places.onThisPc;
  // Also true when there was no copy to remove or it is meant to stay, so false means only that a
  // removal failed.
  const bool copyGone = keepsCopy || removeCopy(ride);
  // With the account involved the deletion goes on in spite of the failed copy, and the message at
  // the end tells of both halves.
  if (!copyGone && !deletesInAccount)
    return setRideStatus("The ride could not be deleted from this PC.", true);
  // Deleting from this PC alone leaves no mark, so an entry in the account stays in the list.
  if (how != RideDeletion::thisPc) {
    // The training log's copy of the ride goes with it.
    std::vector<std::string> ids = {rideId};
    if (const pv::Json* local = findRide(log.localRides, rideId)) {
      const std::string uploaded = pv::jsonStringOr((*local)["intervals"]["id"], "");
      // The uploaded copy goes by another id, made of this prefix and the activity's id: "42"
      // becomes "icu-42". Without it that copy would not be marked.
      if (!uploaded.empty()) ids.push_back("icu-" + uploaded);
    }
    markRidesDeleted(ids, ride.places.owner);
    forgetMetrics(ids);
  }
  markRidesForReload();
  switch (how) {
    case RideDeletion::thisPc:
    case RideDeletion::forGood:
      return setRideStatus("The ride was deleted from this PC.", false);
    case RideDeletion::account:
      return setRideStatus("The ride was deleted from your account." + std::string(otherDevices), false);
    case RideDeletion::everywhere:
      if (!copyGone)
        return setRideStatus(
            "The ride was deleted from your account. Its copy on this PC could not be deleted.", true);
      return setRideStatus(
          "The ride was deleted from this PC and from your account." + std::string(otherDevices), false);
    case RideDeletion::trainingLog:
      return setRideStatus("The ride was removed from your training log on every device. It is still on " +
                               std::string(trainingLogName) + ".",
                           false);
    case RideDeletion::imported:
      return setRideStatus("The ride was removed from your training log on every device.", false);
  }
}

void TrainingHub::saveFitAs(const std::string& name, const pv::Bytes& fit) {
  const platform::Chosen chosen = platform::saveFile(state_->host.dialogOwner(), "Save the ride",
                                                     {{"FIT activity file", {"*.fit"}}}, "fit", name);
  if (chosen.noDialog) return setRideStatus(platform::noDialogText, true);
  // Closing the dialog is the rider's choice and leaves the status as it is.
  if (chosen.paths.empty()) return;
  const std::string& path = chosen.paths.front();
  const bool written = pv::writeFileAtomically(path, fit.data(), fit.size());
  setRideStatus(written ? "Saved " + path : "The file could not be written to " + path + ".", !written);
}

void TrainingHub::exportRideFit(const std::string& rideId) {
  const HubHost& host = state_->host;
  const pv::Json* ride = findRide(log.mergedRides, rideId);
  if (!ride || sampleMode) return;
  const std::string name = exportNameOf(*ride);
  const std::optional<pv::Bytes> local = host.rideStore ? host.rideStore->loadFit(rideId) : std::nullopt;
  // An empty file counts as none, and the export goes on to the account.
  if (local && !local->empty()) return saveFitAs(name, *local);
  // Asked before the general check, so that a rider who is signed in but offline reads about the
  // network and is not told to sign in.
  if (rider.signedIn() && host.offline)
    return setRideStatus("No connection. Check the network and try again.", true);
  if (!canPost() || !rider.signedIn())
    return setRideStatus("This ride has no file on this PC. Sign in to get it from your account.", true);

  setRideStatus("Getting the FIT file from your account…", false, true);
  // The job opens no dialog. It clears the busy mark on success and failure alike, and sets bytes
  // and name together under one lock.
  host.post([client = &rider.account(), to = shared, rideId, name] {
    AccountError error;
    std::optional<pv::Bytes> fit = client->getActivityFit(rideId, error);
    const std::lock_guard lock(to->mutex);
    to->statusBusy = false;
    to->statusIsError = !fit;
    to->statusText = fit                     ? ""
                     : error.message.empty() ? "This ride's file could not be fetched."
                                             : error.message;
    if (!fit) return;
    to->exportBytes = std::move(*fit);
    to->exportName = name;
  });
}

void TrainingHub::writeFetchedFit() {
  pv::Bytes fit;
  std::string name;
  {
    const std::lock_guard lock(shared->mutex);
    // Swapping empties the shared fields, so a fetched file is offered once.
    fit.swap(shared->exportBytes);
    name.swap(shared->exportName);
  }
  // The lock is gone by now: setRideStatus takes the same mutex, and an open dialog would hold up
  // the jobs that need it.
  if (!fit.empty()) saveFitAs(name, fit);
}

void TrainingHub::showRideFile(const std::string& rideId) {
  const pv::RideStore* store = state_->host.rideStore;
  // The id becomes part of a path, so it must pass the check first.
  if (!store || sampleMode || !pv::isValidRideId(rideId)) return;
  const std::string fit = store->fitPath(rideId);
  // A ride without a FIT file is shown by its JSON file instead.
  if (!platform::showInFolder(pv::isFile(fit) ? fit : store->jsonPath(rideId)))
    setRideStatus("No file manager answered. The ride is in " + pv::parentFolder(fit), true);
}

}  // namespace pvw
