#include "ride/ride_gates.h"

#include "ride/ride_road.h"

namespace pvw {

pv::GateOptions gatesOnTheWay(const RideRoad& road, Finish finish) {
  pv::GateOptions gates;
  gates.withFinish = finish == Finish::here;
  for (const pv::Climb& climb : road.profile.climbs)
    gates.climbs.push_back({static_cast<float>(road.onLine(climb.startDistance)),
                            static_cast<float>(road.onLine(climb.summitDistance))});
  return gates;
}

}  // namespace pvw
