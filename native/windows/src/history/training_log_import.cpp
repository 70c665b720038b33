/*
 * Fetches the rides that the outside service holds, by way of the communities server, and keeps
 * them in memory and in a file. refreshIfStale decides whether to ask, importActivities asks and
 * merges the answer with what was kept, and importedRides hands out copies. The list, its time and
 * the state are shared under mutex_, which is let go before requests and before onRides_ is
 * called. The ids of hidden rides and the download of a single ride's file are handled here too.
 */
#include <algorithm>
#include <iterator>

#include "history/ride_rows.h"
#include "history/training_log_link.h"
#include "platform/clock.h"
#include "pv/base/text.h"
#include "pv/rides/log_activity.h"
#include "pv/rides/places.h"
#include "rider/account.h"
#include "toolbox/rider_file.h"

// The rides that the training service has.
namespace pvw {
namespace {

// In milliseconds, like the clock: a day is 86,400,000, and the list goes stale after 21,600,000,
// six hours.
constexpr double dayMs = 86400e3, staleMs = 6 * 3600e3;
constexpr double windowMs = 31 * dayMs;  // what may have changed since the last time
constexpr std::size_t longestList = 48 << 20, longestFile = 32 << 20;

// A ride without a start counts as 1970, so it sorts to the end.
double startOf(const pv::Json& ride) {
  return ride["started_at"].asNumber().value_or(0);
}

// The day by the PC's own time zone. It is empty when the time can't be converted, and
// importActivities then asks without a lower bound.
std::string localDate(double ms) {
  const auto time = platform::toLocalTime(static_cast<std::int64_t>(ms));
  return time ? pv::formatString("%04d-%02d-%02d", time->year, time->month, time->day) : "";
}

std::string nothingToShow(double skipped) {
  const std::string name = trainingLogName;
  if (skipped < 1) return name + " has no rides to show.";
  return name + " has no rides to show (" + std::to_string(static_cast<int>(skipped)) +
         " came without data: rides that reach " + name + " from Strava cannot be passed on).";
}

}  // namespace

// The list is stale when it holds a ride that isn't this rider's or when the last import is over
// six hours old; an importedAt_ of 0 is old enough in any case. The lock ends before
// importActivities, which takes the same mutex itself.
void TrainingLogLink::refreshIfStale() {
  bool stale = false;
  const std::string owner = rider();
  {
    const std::lock_guard lock(mutex_);
    const bool others = std::any_of(imported_.begin(), imported_.end(),
                                    [&](const pv::Json& ride) { return !pv::isRideFor(owner, ride); });
    stale = others || platform::wallMs() - importedAt_ > staleMs;
  }
  if (stale) importActivities(false);
}

// Asks for everything when told to or when nothing is kept, else for the stretch since 31 days
// before the last import. That stretch is replaced by the answer and older rides stay. If the
// request fails, the rider's kept rides and importedAt_ are left as they are, so the next refresh
// can try again.
void TrainingLogLink::importActivities(bool all) {
  // knownState may send a request of its own, so it has to come before the lock.
  if (!mayAsk() || !knownState().connected) return;
  double oldest = 0;  // 0: everything
  const std::string owner = rider();
  {
    const std::lock_guard lock(mutex_);
    // Claims the import: a second call returns while one is running. Each way out from here on
    // must set the flag back, or no import would ever start again.
    if (std::exchange(state_.importing, true)) return;
    // Those of a rider whose session has run out can be fetched again.
    std::erase_if(imported_, [&](const pv::Json& ride) { return !pv::isRideFor(owner, ride); });
    // After an import at 15:00 on 31 May, this is 15:00 on 30 April.
    if (!all && !imported_.empty() && importedAt_ > 0) oldest = importedAt_ - windowMs;
  }
  const std::string date = oldest > 0 ? localDate(oldest) : "";
  std::string answer;
  const SocialResult result = transferRequest(
      place_.server,
      {.method = "GET",
       .path = std::string(integration) + "/activities" + (date.empty() ? "" : "?oldest=" + date),
       .body = {},
       .session = account_->sessionToken(),
       .raw = &answer,
       .limit = longestList},
      place_.stop);
  const pv::Json list = result.ok() ? pv::Json::parse(answer) : pv::Json();
  const pv::Json activities = list["activities"];
  if (!result.ok() || activities.type() != pv::Json::Array) {
    const std::lock_guard lock(mutex_);
    state_.importing = false;
    state_.importMessage =
        !result.ok() ? result.message
                     : std::string(trainingLogName) + " answered something unexpected. Try again later.";
    return;
  }
  std::vector<pv::Json> rides;
  std::set<std::string> ids;
  for (const pv::Json& activity : activities.items()) {
    auto ride = pv::rideFromActivity(activity, platform::utcOffsetMinutes);
    // Of two activities with the same id the first stays.
    if (!ride || !ids.insert(pv::jsonStringOr((*ride)["id"], "")).second) continue;
    rides.push_back(ride->set("owner", owner));
  }
  {
    const std::lock_guard lock(mutex_);
    // A kept ride from inside the window that the answer lacks is gone from the service, so it is
    // dropped here. The ids guard against doubles at the edge: with oldest at 15:00 on 30 April
    // the request names only the day, so a ride from 9:00 that morning is in the answer and also
    // older than oldest.
    for (const pv::Json& ride : imported_) {
      if (oldest > 0 && startOf(ride) < oldest && !ids.contains(pv::rideId(ride))) rides.push_back(ride);
    }
    std::stable_sort(rides.begin(), rides.end(),
                     [](const pv::Json& a, const pv::Json& b) { return startOf(a) > startOf(b); });
    imported_ = std::move(rides);
    importedAt_ = platform::wallMs();
    saveImported();
    state_.importing = false;
    state_.importedCount = static_cast<int>(imported_.size());
    state_.importMessage = imported_.empty() ? nothingToShow(list["skipped"].asNumber().value_or(0)) : "";
  }
  // Called without the mutex, because whoever listens may well ask for importedRides, which locks
  // it.
  if (onRides_) onRides_();
}

// loadFiles reads the same two keys, importedAt and rides, at the next start.
void TrainingLogLink::saveImported() const {
  if (place_.folder.empty()) return;
  pv::Json rides = pv::Json::array();
  for (const pv::Json& ride : imported_) rides.push(ride);
  // Each picture waits for the mutex, which is held here: so the disk is left to the keeper.
  keepRiderFileAt(file(importedFile),
                  pv::Json::object().set("importedAt", importedAt_).set("rides", rides).dump());
}

std::vector<pv::Json> TrainingLogLink::importedRides(const std::string& rider) const {
  const std::lock_guard lock(mutex_);
  std::vector<pv::Json> rides;
  std::copy_if(imported_.begin(), imported_.end(), std::back_inserter(rides),
               [&](const pv::Json& ride) { return pv::isRideFor(rider, ride); });
  return rides;
}

// Rides that already have an owner keep theirs, and the file is written again only if one was
// changed.
void TrainingLogLink::nameOwner(const std::string& owner) {
  const std::lock_guard lock(mutex_);
  bool changed = false;
  for (pv::Json& ride : imported_) {
    if (!pv::rideOwner(ride).empty()) continue;
    ride = pv::rideWith(ride, "owner", owner);
    changed = true;
  }
  if (changed) saveImported();
}

// The prefix tells the two kinds apart: “7” becomes “icu-7” as an activity of the service and
// “own:7” as a ride from here. No value means that the file couldn't be read, which is not the
// same as an empty list.
std::optional<std::vector<std::string>> TrainingLogLink::hiddenIds() const {
  const std::lock_guard lock(mutex_);
  if (!hiddenKnown_) return std::nullopt;
  std::vector<std::string> ids;
  for (const std::string& id : hiddenActivities_) ids.push_back("icu-" + id);
  for (const std::string& id : hiddenRides_) ids.push_back("own:" + id);
  return ids;
}

// The file must go along with the sets, or loadFiles would bring the ids back at the next start.
void TrainingLogLink::forgetHidden() {
  {
    const std::lock_guard lock(mutex_);
    hiddenActivities_.clear();
    hiddenRides_.clear();
  }
  if (!place_.folder.empty()) removeRiderFileAt(file(hiddenFile));
}

void TrainingLogLink::clearImported(const std::string& owner) {
  {
    const std::lock_guard lock(mutex_);
    if (imported_.empty() && importedAt_ <= 0) return;
    std::erase_if(imported_, [&](const pv::Json& ride) { return pv::isRideFor(owner, ride); });
    // Forgetting the time makes the next refresh stale and its import a full one, since a window
    // would miss the older rides just removed.
    importedAt_ = 0;
    state_.importMessage.clear();
    state_.importedCount = static_cast<int>(imported_.size());
    if (!imported_.empty())
      saveImported();
    else if (!place_.folder.empty())
      removeRiderFileAt(file(importedFile));
  }
  if (onRides_) onRides_();
}

// The id becomes part of the request's path, so it may have only letters, digits, “_” and “-”, 1
// to 40 of them: “a/b” is turned down before anything is sent. The test for an empty id is needed
// because all_of is true for no characters at all.
std::optional<pv::Bytes> TrainingLogLink::fetchFit(const std::string& activityId) {
  const bool plain = std::all_of(activityId.begin(), activityId.end(), [](char c) {
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '_' || c == '-';
  });
  if (!mayAsk() || !plain || activityId.empty() || activityId.size() > 40) return {};
  std::string answer;
  const SocialResult result =
      transferRequest(place_.server,
                      {.method = "GET",
                       .path = std::string(integration) + "/activities/" + activityId + "/fit",
                       .body = {},
                       .session = account_->sessionToken(),
                       .raw = &answer,
                       .limit = longestFile},
                      place_.stop);
  if (!result.ok() || answer.empty()) return {};
  return pv::Bytes(answer.begin(), answer.end());
}

}  // namespace pvw
