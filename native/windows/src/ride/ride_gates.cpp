#include "ride/ride_gates.h"

#include <algorithm>

#include "app/app.h"
#include "pv/stage/birds.h"

namespace pvw {

pv::GateOptions gatesOnTheWay(const RideRoad& road, Finish finish) {
  pv::GateOptions gates;
  gates.withFinish = finish == Finish::here;
  for (const pv::Climb& climb : road.profile.climbs)
    gates.climbs.push_back({static_cast<float>(road.onLine(climb.startDistance)),
                            static_cast<float>(road.onLine(climb.summitDistance))});
  return gates;
}

void putUpGates(App& app) {
  if (!app.run.servicesStarted || app.options.benchSeconds > 0) return;
  const double length = app.stage->roadLine.length();
  pv::GateOptions gates = gatesOnTheWay(app.road.shape, app.road.hasNextStage() ? Finish::later : Finish::here);
  gates.withStart = true;
  gates.startDistance = static_cast<float>(std::clamp(app.road.startM(), 0.0, std::max(0.0, length - 1)));
  pv::buildGates(*app.stage, gates);
  pv::buildBirds(*app.stage, gates.climbs);
}

}  // namespace pvw
