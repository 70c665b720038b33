/*
 * Keeps the rider's connection to the outside training service and sends finished rides there
 * through the communities server. open comes first, as it sets what the other methods work with.
 * connect and disconnect both end in finish, which takes over the server's answer through apply;
 * after a new key, connect also uploads and imports. uploadPending works through the rides that
 * ridesToSend picks and writes the outcome into each ride's record, which decides whether it is
 * picked again. The state is shared under mutex_, and requests run without it.
 */
#include "history/training_log_link.h"

#include <algorithm>

#include "history/ride_rows.h"
#include "platform/clock.h"
#include "platform/secret.h"
#include "pv/base/text.h"
#include "pv/rides/merge.h"
#include "pv/rides/places.h"
#include "pv/rides/store.h"
#include "rider/account.h"
#include "toolbox/rider_file.h"
#include "toolbox/turn.h"

namespace pvw {
namespace {

constexpr double dayMs = 86400e3;

}  // namespace

void TrainingLogLink::open(const Place& place, AccountClient* account, pv::RideStore* rides,
                           std::function<void()> onRides) {
  // These members are set without the lock, so open must be done before other threads use the
  // link.
  place_ = place;
  account_ = account;
  rides_ = rides;
  onRides_ = std::move(onRides);
  if (!place_.folder.empty()) loadFiles();
}

void TrainingLogLink::loadFiles() {
  // The files are read before the lock is taken, so nobody who wants the state waits for the disk.
  const pv::Json hidden = readRiderFileAt(file(hiddenFile)), kept = readRiderFileAt(file(importedFile));
  // Remembered apart from the contents, so that hiddenIds can tell a file that can't be read from
  // one that lists nothing.
  const bool hiddenKnown = readRiderText(file(hiddenFile)).state != RiderFile::State::unreadable;
  const pv::Json activities = hidden["icu"], own = hidden["pelvantir"], rides = kept["rides"];
  const std::lock_guard lock(mutex_);
  hiddenKnown_ = hiddenKnown;
  for (const pv::Json& id : activities.items()) hiddenActivities_.insert(pv::jsonStringOr(id, ""));
  for (const pv::Json& id : own.items()) hiddenRides_.insert(pv::jsonStringOr(id, ""));
  // Entries that aren't strings were put in as “” above; this takes them out again.
  hiddenActivities_.erase("");
  hiddenRides_.erase("");
  for (const pv::Json& ride : rides.items()) {
    if (ride["id"].asString()) imported_.push_back(ride);
  }
  importedAt_ = kept["importedAt"].asNumber().value_or(0);
  // A time in the future would keep the list from going stale until the clock had caught up with
  // it.
  if (importedAt_ > platform::wallMs()) importedAt_ = 0;  // the clock was set back
  state_.importedCount = static_cast<int>(imported_.size());
}

// --- the connection ---

bool TrainingLogLink::mayAsk() const {
  return account_ && account_->isSignedIn();
}

std::string TrainingLogLink::rider() const {
  const std::optional<AccountUser> user = mayAsk() ? account_->currentUser() : std::nullopt;
  return user ? user->id : "";
}

// Callers must have checked mayAsk, since account_ is used without a test, and must not hold the
// mutex, since this blocks.
SocialResult TrainingLogLink::ask(const std::string& method, const std::string& path, const pv::Json& body) {
  return SocialClient(place_.server, place_.stop).requestJson(method, path, body, account_->sessionToken());
}

TrainingLogState TrainingLogLink::state() const {
  const std::lock_guard lock(mutex_);
  return state_;
}

// Only finish ends the busy state, so this must be followed by connect or disconnect.
void TrainingLogLink::setBusy() {
  const std::lock_guard lock(mutex_);
  state_.busy = true;
  state_.message.clear();
}

// The imported rides stay in memory, so their count stays too. With known false again, the next
// knownState asks the service afresh.
void TrainingLogLink::forget() {
  const std::lock_guard lock(mutex_);
  const int count = state_.importedCount;
  state_ = {};
  state_.importedCount = count;
}

// Sends nothing. The times are set back from now, so statusLine reads “last upload 2 days ago”
// whenever the picture is taken.
void TrainingLogLink::showSample(bool connected) {
  const std::lock_guard lock(mutex_);
  state_ = {};
  state_.known = true;
  state_.connected = connected;
  if (!connected) return;
  state_.connectedAt = platform::wallMs() - 9 * dayMs;
  state_.lastUploadAt = platform::wallMs() - 2 * dayMs;
  state_.lastStatus = "ok";
}

// An answer without the link's object changes nothing, not even known. Otherwise a field that is
// missing falls back to its default, while busy, the messages and the import's fields are left
// alone.
void TrainingLogLink::apply(const pv::Json& answer) {
  const pv::Json link = answer["intervals"];
  if (link.type() != pv::Json::Object) return;
  const std::lock_guard lock(mutex_);
  state_.known = true;
  state_.connected = link["connected"].asBool().value_or(false);
  state_.connectedAt = link["connectedAt"].asNumber().value_or(0);
  state_.lastUploadAt = link["lastUploadAt"].asNumber().value_or(0);
  state_.lastStatus = pv::jsonStringOr(link["lastStatus"], "");
  state_.lastError = pv::jsonStringOr(link["lastError"], "");
}

void TrainingLogLink::refreshState() {
  if (!mayAsk()) return;
  const SocialResult result = ask("GET", "/integrations");
  if (result.ok()) apply(result.body);
}

// Asks only until the service has told once. If that request fails, the state is still unknown and
// connected stays false, which stops the callers.
TrainingLogState TrainingLogLink::knownState() {
  if (!state().known) refreshState();
  return state();
}

// apply locks the mutex itself, so it has to run before the lock below.
void TrainingLogLink::finish(const SocialResult& result, const char* success) {
  if (result.ok()) apply(result.body);
  const std::lock_guard lock(mutex_);
  state_.busy = false;
  state_.message = result.ok() ? success : result.message;
  state_.messageIsError = !result.ok();
}

void TrainingLogLink::connect(std::string key) {
  SocialResult result;
  result.message = "Sign in first.";
  if (mayAsk()) {
    std::string trimmed = pv::trimText(key);
    result = ask("PUT", integration, pv::Json::object().set("key", trimmed));
    platform::wipe(trimmed);
  }
  platform::wipe(key);
  finish(result, "Connected. Rides with a power meter or trainer are sent when you save them.");
  if (!result.ok()) return;
  refusedRides_.clear();         // it may have been the key before that wasn't taken
  constexpr double seconds = 5;  // the next exchange sends the rest
  Turn turn(seconds);
  uploadPending(turn);
  // Everything is fetched, since a new key may open another log, for which the time of the last
  // import means nothing.
  importActivities(true);
}

void TrainingLogLink::disconnect() {
  SocialResult result;
  result.message = "Sign in first.";
  if (mayAsk()) result = ask("DELETE", integration);
  finish(result, "Disconnected.");
  // Without an owner the imported rides of all riders go, but only once the service has confirmed.
  if (result.ok()) clearImported();
}

// A failure with a reason goes before the age of the last upload. Days are spans of 24 hours, not
// calendar days: 30 hours make 1.25 and read “yesterday”, 60 hours make 2.5 and read “2 days ago”.
std::string TrainingLogLink::statusLine() const {
  const TrainingLogState now = state();
  if (!now.connected) return "";
  if (now.lastStatus == "failed" && !now.lastError.empty())
    return "Connected · last upload failed — " + now.lastError;
  if (now.lastUploadAt <= 0) return "Connected · no ride uploaded yet";
  const double days = (platform::wallMs() - now.lastUploadAt) / dayMs;
  const std::string age = days < 1   ? "today"
                          : days < 2 ? "yesterday"
                                     : std::to_string(static_cast<int>(days)) + " days ago";
  return "Connected · last upload " + age;
}

// --- rides from here ---

// Measured ones that ended after the rider connected, or shortly before.
std::vector<pv::Json> TrainingLogLink::ridesToSend(const std::string& owner, double connectedAt) const {
  std::vector<pv::Json> rides = rides_->list();
  std::erase_if(rides, [&](const pv::Json& ride) {
    const std::string id = pv::rideId(ride), status = pv::jsonStringOr(ride["intervals"]["status"], "");
    // In milliseconds like connectedAt; the duration is in seconds.
    const double end =
        ride["started_at"].asNumber().value_or(0) + 1000 * ride["duration_s"].asNumber().value_or(0);
    // A ride marked “failed” isn't dropped here, so it gets another try. The day's grace means
    // that for a rider who connected on Wednesday at noon, a ride that ended on Tuesday at 13:00
    // still goes out and one that ended at 11:00 doesn't.
    return id.empty() || !pv::hasMeasuredPower(ride) || status == "ok" || status == "skipped" ||
           connectedAt - dayMs > end || !pv::isRideFor(owner, ride) || refusedRides_.contains(id);
  });
  // Otherwise a ride that fails each time could stand in the way of those after it.
  beginBehind(rides, failedRide_, pv::rideId);
  return rides;
}

int TrainingLogLink::uploadPending(Turn& turn) {
  if (!mayAsk() || !rides_) return 0;
  const std::string owner = rider();
  const TrainingLogState link = knownState();
  if (!link.connected) return 0;
  int sent = 0;
  for (const pv::Json& ride : ridesToSend(owner, link.connectedAt)) {
    // Asked before each ride; those left over are picked again by the next call.
    if (!turn.goesOn()) break;
    const std::string id = pv::rideId(ride);
    const std::optional<pv::Bytes> fit = rides_->loadFit(id);
    // Nothing is recorded for a ride without a file, so it goes out later if the file turns up.
    if (!fit || fit->empty()) continue;

    const SocialResult result = transferRequest(
        place_.server,
        {.method = "POST",
         .path = integration +
                 ("/upload?name=" + pv::percentEncode(pv::jsonStringOr(ride["name"], "Pelvantir ride"))) +
                 "&external_id=" + pv::percentEncode(id),
         .body = {reinterpret_cast<const char*>(fit->data()), fit->size()},
         .session = account_->sessionToken(),
         .limit = 1 << 20,
         .statusIsEnough = true},
        place_.stop);
    turn.heard(result.reply);
    const auto is = [&](std::initializer_list<const char*> codes) {
      return std::any_of(codes.begin(), codes.end(), [&](const char* code) { return result.code == code; });
    };
    pv::Json outcome = pv::Json::object().set("at", platform::wallMs());
    if (result.ok()) {
      outcome.set("status", "ok").set("id", pv::jsonStringOr(result.body["intervalsId"], ""));
      ++sent;
    } else {
      // These codes are about the file or its id, which another try wouldn't change: “skipped”
      // keeps the ride out of ridesToSend for good, “failed” lets it come round again.
      const bool never = is({"not-fit", "too-large", "external-id"});
      outcome.set("status", never ? "skipped" : "failed").set("error", result.message);
    }
    // Deleted meanwhile: nothing to remember.
    (void)rides_->update(id, [&](pv::Json& record) {
      record.set("intervals", outcome);
      // Once sent, the ride is tied to the rider whose log received it; a failed try leaves the
      // owner as it was.
      if (result.ok()) record.set("owner", owner);
    });
    // Without a connection the rides after this one would fare no better. Leaving before the next
    // two lines keeps this ride from counting as refused.
    if (is({"not-connected", "not-configured"})) break;  // nothing is said about the ride
    if (result.reply == Reply::refused) refusedRides_.insert(id);
    if (result.reply == Reply::failed) failedRide_ = id;
  }
  // Fetches the new time and status of the last upload, from which statusLine is made.
  refreshState();
  return sent;
}

}  // namespace pvw
