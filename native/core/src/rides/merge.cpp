#include "pv/rides/merge.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <unordered_set>

#include "pv/rides/account_form.h"
#include "pv/rides/store.h"

namespace pv {
namespace {

double numberOf(const Json& value) {
  const double number = value.asNumber().value_or(0);
  return std::isfinite(number) ? number : 0;
}

bool isOwn(RideSource kind) {
  return kind == RideSource::own || kind == RideSource::manual;
}

// Power that nobody measured: such a ride is no training.
bool madeUp(const Json& ride) {
  const std::string power = jsonStringOr(ride["sources"]["power"], "");
  return power == "simulated" || power == "manual";
}

struct Entry {
  Json ride;
  std::string id;
  RideSource kind = RideSource::own;
};

std::vector<Entry> eachOnce(const RideLists& lists) {
  std::vector<Entry> kept;
  std::unordered_set<std::string> taken;
  for (const auto* list :
       {&lists.localRides, &lists.accountRows, &lists.trainingLogRides, &lists.importedRides}) {
    for (const Json& ride : *list) {
      const std::string id = jsonStringOr(ride["id"], "");
      if (!isValidRideId(id) || taken.contains(id) || lists.hidden.contains(id)) continue;
      const RideSource kind = rideSourceKind(ride);
      if (isOwn(kind) && madeUp(ride)) continue;
      taken.insert(id);
      kept.push_back({ride, id, kind});
    }
  }
  return kept;
}

// The training log's own copy of a ride that is listed, or that the rider deleted.
void dropLoggedCopies(std::vector<Entry>& entries, const RideLists& lists) {
  std::unordered_set<std::string> own;
  for (const Entry& entry : entries) {
    if (isOwn(entry.kind)) own.insert(entry.id);
  }
  std::erase_if(entries, [&](const Entry& entry) {
    if (entry.kind != RideSource::trainingLog) return false;
    const std::string original = jsonStringOr(entry.ride["_pelvantir"], "");
    return own.contains(original) || (isValidRideId(original) && lists.hidden.contains(original)) ||
           lists.uploadedActivityIds.contains(idText(entry.ride["_icu"]).value_or(""));
  });
}

// The starts of all rides that weren't imported, by the minute.
class Starts {
 public:
  explicit Starts(const std::vector<Entry>& entries) {
    for (const Entry& entry : entries) {
      if (entry.kind == RideSource::import) continue;
      const double start = numberOf(entry.ride["started_at"]) / 1000;
      minutes_[std::floor(start / 60)].push_back({start, numberOf(entry.ride["duration_s"])});
    }
  }

  bool hasRideLike(const Json& import) const {
    const double start = numberOf(import["started_at"]) / 1000, duration = numberOf(import["duration_s"]);
    const std::optional<double> whole = import["summary"]["an"]["ela"].asNumber();
    const double elapsed = whole && std::isfinite(*whole) ? *whole : duration;
    const auto alike = [&](const Ride& ride) {
      const double tolerance = std::max(0.2 * ride.duration, 300.0);
      return std::abs(ride.start - start) <= 60 && (std::abs(ride.duration - duration) <= tolerance ||
                                                    std::abs(ride.duration - elapsed) <= tolerance);
    };
    const double minute = std::floor(start / 60);
    for (const double near : {minute - 1, minute, minute + 1}) {
      const auto found = minutes_.find(near);
      if (found != minutes_.end() && std::ranges::any_of(found->second, alike)) return true;
    }
    return false;
  }

 private:
  struct Ride {
    double start = 0, duration = 0;  // seconds
  };
  std::map<double, std::vector<Ride>> minutes_;
};

}  // namespace

bool rideNewerFirst(const Json& a, const Json& b) {
  const double startA = numberOf(a["started_at"]), startB = numberOf(b["started_at"]);
  if (startA != startB) return startA > startB;
  return jsonStringOr(a["id"], "") < jsonStringOr(b["id"], "");
}

std::vector<Json> mergeRideLists(const RideLists& lists) {
  std::vector<Entry> entries = eachOnce(lists);
  dropLoggedCopies(entries, lists);
  const Starts starts(entries);
  std::vector<Json> merged;
  for (const Entry& entry : entries) {
    if (entry.kind != RideSource::import || !starts.hasRideLike(entry.ride)) merged.push_back(entry.ride);
  }
  std::ranges::stable_sort(merged, rideNewerFirst);
  return merged;
}

std::vector<std::string> hiddenRideIds(const std::vector<std::string>& texts) {
  std::set<std::string> ids;
  for (const std::string& text : texts) {
    const std::string id = text.starts_with("own:") ? text.substr(4) : text;
    if (isValidRideId(id)) ids.insert(id);
  }
  return {ids.begin(), ids.end()};
}

}  // namespace pv
