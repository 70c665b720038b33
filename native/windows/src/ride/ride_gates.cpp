#include "ride/ride_gates.h"

#include <algorithm>

#include "app/app.h"
#include "pv/stage/birds.h"

namespace pvw {

pv::GateOptions gatesOnTheWay(const App& app, const std::string& worldId, double lengthM, Finish finish) {
  pv::GateOptions gates;
  gates.withFinish = finish == Finish::here;
  const RouteProfile* profile = app.worlds.profile(worldId);
  if (!profile) return gates;
  const double scale = profile->totalDistance > 0 ? lengthM / profile->totalDistance : 1;
  for (const pv::Climb& climb : profile->climbs)
    gates.climbs.push_back({static_cast<float>(climb.startDistance * scale),
                            static_cast<float>(climb.summitDistance * scale)});
  return gates;
}

void putUpGates(App& app) {
  if (!app.run.servicesStarted || app.options.benchSeconds > 0) return;
  const double length = app.stage->roadLine.length();
  const Finish finish = app.stages.course.hasNext() ? Finish::later : Finish::here;
  pv::GateOptions gates = gatesOnTheWay(app, app.options.worldId, length, finish);
  gates.withStart = true;
  gates.startDistance = static_cast<float>(std::clamp(app.options.startAtM, 0.0, std::max(0.0, length - 1)));
  pv::buildGates(*app.stage, gates);
  pv::buildBirds(*app.stage, gates.climbs);
}

}  // namespace pvw
