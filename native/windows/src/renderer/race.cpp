#include "renderer/race.h"

#include "pv/races/bots.h"
#include "pv/ride/ride.h"
#include "pv/route/route_line.h"

namespace pvw {

RendererRace::RendererRace() = default;
RendererRace::~RendererRace() = default;

void RendererRace::start(const RaceStart& race) {
  auto copy = std::make_shared<RaceStart>(race);
  const std::lock_guard lock(mutex_);
  pending_ = std::move(copy);
  cleared_ = false;
}

void RendererRace::clear() {
  const std::lock_guard lock(mutex_);
  pending_.reset();
  cleared_ = true;
}

void RendererRace::update(pv::Ride& ride, const pv::RouteLine& route, double dt, RenderLog& log) {
  std::shared_ptr<RaceStart> started;
  bool cleared = false;
  {
    const std::lock_guard lock(mutex_);
    started.swap(pending_);
    std::swap(cleared, cleared_);
  }
  if (started || cleared) {
    bots.reset();
    riders.clear();
    place = fieldSize = 0;
  }
  if (started) build(*started, route, log);

  if (ride.holdRider || ride.fixedCamera) {
    ride.lateralOffsetM = 0;
    ride.draftShare = 0;
    return;
  }
  if (ride.paused || ride.hold) return;
  using pv::races::Steering;
  const Steering steering = autoDraft && !ride.startRamp ? Steering::amongRiders : Steering::none;
  const auto distance = static_cast<float>(ride.distanceM);
  ride.draftShare = followWheels(wheels, distance, ride.speedMs, riders, dt, steering);
  ride.lateralOffsetM = wheels.offset;
}

void RendererRace::build(RaceStart& race, const pv::RouteLine& route, RenderLog& log) {
  cast_ = std::move(race.personas);
  jerseys = std::move(race.jerseys);
  ++number;
  pv::races::RaceSetup setup;
  setup.seed = race.seed;
  setup.category = race.category;
  setup.count = race.count;
  setup.riderIds = race.riderIds;
  setup.startTimes = race.startOffsets;
  if (!setup.startTimes.empty()) setup.startOffsetM = 0;  // from the start house, as the rider
  setup.humanInSim = race.solo;
  setup.options = {race.fluidMotion, race.riderSizes, race.groupRide, race.fullMotion};
  bots = pv::races::RaceBots::create(cast_, race.route ? *race.route : route, setup);
  if (!bots) {
    log.warnings.push_back("race bots: no field (no personas of category " + race.category +
                           ", or the road is too short)");
    return;
  }
  bots->fastForwardSeconds = race.playerStartOffset;
  bots->syncStartMs = race.startAtMs;
  bots->syncMode = race.hasStartAt;
}

void RendererRace::advance(const pv::Ride& ride, double dt, double wallClockMs) {
  riders.clear();
  if (roomRiders) roomRiders(ride, dt, riders);
  pv::mp::Rider coach;
  coach.id = pv::mp::Rider::coachId;
  if (coachRider && coachRider(coach)) riders.push_back(coach);
  if (!bots) return;
  const auto distance = static_cast<float>(ride.distanceM);
  bots->advance(ride.hold || ride.paused ? 0 : dt, wallClockMs, distance, static_cast<float>(ride.speedMs),
                ride.lateralOffsetM);
  bots->riderStates(riders);
  const auto standing = bots->placeOf(distance);
  place = standing.place;
  fieldSize = standing.fieldSize;
}

}  // namespace pvw
