#include "ride/ride_saver.h"

#include <utility>

#include "diagnostics/client_log.h"
#include "platform/system.h"
#include "pv/rides/savable.h"
#include "pv/rides/store.h"
#include "pv/route/route_map.h"
#include "training/training_hub.h"

namespace pvw {

RideSaver::Ride RideSaver::make(const pv::RideRecorder& recorder, const pv::RouteMap& map,
                                pv::RideInfo& info) const {
  pv::RideRecorder::RandomBytes random;
  platform::randomBytes(random.data(), random.size());
  Ride ride = {recorder.writeSummary(info, random), recorder.fitBytes(map)};
  info.id = ride.record["id"].asString().value_or("");
  if (hub) hub->addRideSummary(ride.record, ride.fit);
  return ride;
}

bool RideSaver::write(const Ride& ride) {
  error.clear();
  const bool saved = store->save(ride.record, ride.fit, error);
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
  std::vector<Ride> rides;
  rides.swap(waiting_);
  for (Ride& ride : rides)
    if (!write(ride)) waiting_.push_back(std::move(ride));
}

RideSaver::Outcome RideSaver::save(const pv::RideRecorder& recorder, const pv::RouteMap& map,
                                   pv::RideInfo& info, IfItFails then) {
  if (!store || pv::savable(recorder) != pv::Savable::yes) return Outcome::notSavable;
  retryWaiting();
  Ride ride = make(recorder, map, info);
  if (write(ride)) return Outcome::saved;
  if (then == IfItFails::keepIt) waiting_.push_back(std::move(ride));
  return Outcome::failed;
}

}  // namespace pvw
