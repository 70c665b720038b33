#include "ride/ride_saver.h"

#include <utility>

#include "history/history.h"
#include "platform/system.h"
#include "pv/base/file_problem.h"
#include "pv/rides/savable.h"
#include "pv/rides/store.h"
#include "pv/route/route_map.h"
#include "toolbox/client_log.h"

namespace pvw {
namespace {

void giveId(pv::RideInfo& info) {
  if (!info.id.empty()) return;
  pv::RideRecorder::RandomBytes random;
  platform::randomBytes(random.data(), random.size());
  info.id = pv::rideIdFrom(random);
}

// Makes one ride of copies, on any thread.
struct Making {
  pv::RideRecorder recorder;
  pv::RouteMap map;
  pv::RideInfo info;
  std::optional<RidePlace> place;
  std::function<void(pv::Json& record, const pv::Bytes& fit)> complete;

  KeptRide operator()() const {
    KeptRide ride = {recorder.writeSummary(info, {}), recorder.fitBytes(map), place};
    if (complete) complete(ride.record, ride.fit);
    return ride;
  }
};

std::string idOf(const KeptRide& ride) {
  return pv::jsonStringOr(ride.record["id"], "");
}

}  // namespace

bool RideSaver::write(const KeptRide& ride) {
  error.clear();
  const bool saved = store->save(ride.record, ride.fit, error);
  if (!saved) problem = pv::writeProblem(store->fitPath(idOf(ride)));
  if (saved) discard(idOf(ride));
  newRides |= saved;
  if (log)
    log->event("ride-saved", pv::Json::object()
                                 .set("ok", saved)
                                 .set("d", ride.record["distance_m"])
                                 .set("fitBytes", ride.fit.size())
                                 .set("error", error));
  return saved;
}

void RideSaver::retryWaiting() {
  if (waiting_.empty()) return;
  std::vector<KeptRide> rides;
  rides.swap(waiting_);
  for (KeptRide& ride : rides)
    if (!write(ride)) waiting_.push_back(std::move(ride));
}

RideSaver::Outcome RideSaver::save(const pv::RideRecorder& recorder, const pv::RouteMap& map,
                                   pv::RideInfo& info, IfItFails then) {
  if (!store || pv::savable(recorder) != pv::Savable::yes) {
    discard(info.id);
    return Outcome::notSavable;
  }
  retryWaiting();
  giveId(info);
  KeptRide ride = Making{recorder, map, info, {}, history ? history->rideSummary() : nullptr}();
  if (write(ride)) return Outcome::saved;
  if (kept) kept->keep(info.id, [ride] { return ride; });
  if (then == IfItFails::keepIt) waiting_.push_back(std::move(ride));
  return Outcome::failed;
}

void RideSaver::keep(const pv::RideRecorder& recorder, const pv::RouteMap& map, pv::RideInfo& info,
                     std::optional<RidePlace> place) {
  if (!kept) return;
  giveId(info);
  kept->keep(info.id,
             Making{recorder, map, info, std::move(place), history ? history->rideSummary() : nullptr});
}

void RideSaver::discard(const std::string& id) {
  if (kept && !id.empty()) kept->over(id);
}

std::vector<KeptRide> RideSaver::takeLeftBehind() {
  std::vector<KeptRide> taken;
  if (!kept || !store) return taken;
  for (KeptRide& ride : kept->leftBehind()) {
    // Saved just before the end: only what was kept of it goes.
    if (pv::isFile(store->jsonPath(idOf(ride)))) {
      discard(idOf(ride));
      continue;
    }
    if (!write(ride)) waiting_.push_back(ride);
    taken.push_back(std::move(ride));
  }
  newRides = false;  // told in other words
  return taken;
}

}  // namespace pvw
