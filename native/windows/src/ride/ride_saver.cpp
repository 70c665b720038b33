#include "ride/ride_saver.h"

#include <chrono>
#include <thread>
#include <utility>

#include "history/history.h"
#include "platform/system.h"
#include "pv/base/file_problem.h"
#include "pv/rides/places.h"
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

}  // namespace

RideSaver::Written RideSaver::written(pv::RideStore& store, KeptRide ride) {
  Written result;
  if (!store.save(ride.record, ride.fit, result.error))
    result.problem = pv::writeProblem(store.fitPath(pv::rideId(ride.record)));
  result.ride = std::move(ride);
  return result;
}

bool RideSaver::note(const Written& written) {
  const KeptRide& ride = written.ride;
  error = written.error;
  const bool saved = error.empty();
  if (!saved) problem = written.problem;
  if (saved) discard(pv::rideId(ride.record));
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
  for (KeptRide& ride : std::exchange(waiting_, {}))
    if (!write(ride)) waiting_.push_back(std::move(ride));
}

// Also in a file, for the next start.
void RideSaver::keepWaiting(KeptRide ride) {
  if (kept) kept->keep(pv::rideId(ride.record), [ride] { return ride; });
  waiting_.push_back(std::move(ride));
}

void RideSaver::writeUnderWay(std::function<KeptRide()> make, std::function<void(Outcome)> answered) {
  ++underWay_;
  writer_.post([store = store, make = std::move(make)] { return written(*store, make()); },
               [this, answered = std::move(answered)](std::optional<Written> result) {
                 --underWay_;
                 const bool saved = result && note(*result);
                 if (result && !saved) keepWaiting(std::move(result->ride));
                 answered(saved ? Outcome::saved : Outcome::failed);
               });
}

void RideSaver::writeWaiting() {
  for (KeptRide& ride : std::exchange(waiting_, {}))
    writeUnderWay([ride = std::move(ride)] { return ride; }, [](Outcome) {});
}

void RideSaver::watch(double nowSeconds) {
  constexpr double retrySeconds = 60;
  if (waiting_.empty() || nowSeconds - triedAt_ < retrySeconds) return;
  triedAt_ = nowSeconds;
  writeWaiting();
}

void RideSaver::saveUnderWay(const pv::RideRecorder& recorder, const pv::RouteMap& map, pv::RideInfo& info,
                             std::function<void(Outcome)> answered) {
  if (!store || pv::savable(recorder) != pv::Savable::yes) {
    discard(info.id);
    return answered(Outcome::notSavable);
  }
  writeWaiting();
  giveId(info);
  writeUnderWay(Making{recorder, map, info, {}, history ? history->rideSummary() : nullptr},
                std::move(answered));
}

void RideSaver::finishWriting() {
  constexpr int longest = 10000, pause = 5;  // milliseconds
  for (int waited = 0; underWay_ > 0 && waited < longest; waited += pause) {
    std::this_thread::sleep_for(std::chrono::milliseconds(pause));
    deliver();
  }
}

RideSaver::Outcome RideSaver::save(const pv::RideRecorder& recorder, const pv::RouteMap& map,
                                   pv::RideInfo& info) {
  if (!store || pv::savable(recorder) != pv::Savable::yes) {
    discard(info.id);
    return Outcome::notSavable;
  }
  retryWaiting();
  giveId(info);
  const KeptRide ride = Making{recorder, map, info, {}, history ? history->rideSummary() : nullptr}();
  if (write(ride)) return Outcome::saved;
  if (kept) kept->keep(info.id, [ride] { return ride; });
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
    if (pv::isFile(store->jsonPath(pv::rideId(ride.record)))) {
      discard(pv::rideId(ride.record));
      continue;
    }
    if (!write(ride)) waiting_.push_back(ride);
    taken.push_back(std::move(ride));
  }
  newRides = false;  // told in other words
  return taken;
}

}  // namespace pvw
