/*
 * Runs the simulated riders of a race in fixed ticks and shows them between the last two. advance
 * decides how many ticks a frame needs, and tick saves the old state before the simulation moves
 * on. The queries blend both states by alpha(). personas_, looks_, shown_ and sim_.bots share one
 * index. The simulation counts metres from startOffsetM_, so road distances are converted on the
 * way in and out.
 */
#include "pv/races/bots.h"

#include <algorithm>

#include "pv/rider/motion.h"
#include "pv/route/route_line.h"

namespace pv::races {

std::unique_ptr<RaceBots> RaceBots::create(const std::vector<Persona>& cast, const RouteLine& route,
                                           const RaceSetup& setup) {
  constexpr float shortest = 100;
  const std::vector<std::string> ids =
      setup.riderIds.empty() ? drawField(setup.seed, setup.category, setup.count, cast) : setup.riderIds;
  std::vector<const Persona*> field;
  for (const std::string& id : ids) {
    // Ids that the cast does not know are dropped, so the field may be smaller than asked for.
    if (const Persona* persona = findPersona(cast, id)) field.push_back(persona);
  }
  // The negation also refuses a NaN length. Callers must expect null for an empty field or less
  // than 100 m of road after the start.
  if (field.empty() || !(route.length() > setup.startOffsetM + shortest)) return nullptr;
  return std::unique_ptr<RaceBots>(
      new RaceBots(std::move(field), setup, courseProfileFromRoute(route, setup.startOffsetM)));
}

// sim_ is built from personas_, so personas_ must be declared before it. Only pointers are kept:
// the personas have to outlive this object.
RaceBots::RaceBots(std::vector<const Persona*> field, const RaceSetup& setup, CourseProfile course)
    : personas_(std::move(field)),
      sim_(personas_, setup.seed, std::move(course), setup.startTimes, setup.options),
      startOffsetM_(setup.startOffsetM),
      humanInSim_(setup.humanInSim) {
  for (const Persona* persona : personas_) {
    looks_.push_back(setup.options.bodySizes ? bodyFactors(persona->kg, persona->heightCm) : BodyFactors());
  }
  for (const BotState& bot : sim_.bots) shown_.push_back({bot.distance, bot.lateral, bot.lateral, 0});
}

void RaceBots::tick(RaceSim::Users users) {
  // With several ticks in a frame only the state before the last one remains, which is the one to
  // blend from.
  for (std::size_t i = 0; i < shown_.size(); ++i) {
    shown_[i].distanceBefore = sim_.bots[i].distance;
    shown_[i].lateralBefore = sim_.bots[i].lateral;
  }
  sim_.tick(users);
}

void RaceBots::advance(double dt, double wallClockMs, float userRoadDistance, float userSpeed,
                       float userLateral) {
  constexpr double step = RaceSim::tickS;
  if (syncMode) {
    constexpr int mostTicks = 480;  // a race joined late catches up over some frames
    // Here the wall clock alone sets the race time and dt serves only the smoothing. The user is
    // not passed to the simulation.
    const double elapsed = (wallClockMs - syncStartMs) / 1000;
    if (!(elapsed > 0)) return;
    for (int i = 0; i < mostTicks && elapsed > sim_.raceTime; ++i) tick({});
    // The ticks usually end a little past the clock. With a step of 0.1, an elapsed 10.03 and a
    // race time of 10.1 leave 0.03 into the last tick. While still catching up the clamp gives a
    // full step.
    accumulator_ = std::clamp(elapsed - sim_.raceTime + step, 0.0, step);
    smoothLaterals(dt);
    return;
  }
  if (!(dt > 0)) return;
  SimRider user;
  user.distance = onRoute(userRoadDistance) - startOffsetM_;
  user.speed = userSpeed;
  user.lateral = userLateral;
  // Who has finished stands at the end of the road and would hold up everybody else. So would who stops on the way:
  // only a group ride waits.
  constexpr double standing = 0.5;  // m/s
  const bool onRoad = humanInSim_ && !userFinishS_ && user.distance < sim_.finishDistance &&
                      (sim_.options.groupRide || user.speed > standing);
  // A remainder of exactly one step stays, which shows the latest state in full. With a step of
  // 0.1, a dt of 0.25 from zero runs two ticks and leaves 0.05.
  for (accumulator_ += dt; accumulator_ > step; accumulator_ -= step) {
    tick(onRoad ? RaceSim::Users(&user, 1) : RaceSim::Users());
  }
  smoothLaterals(dt);
}

// The tick moves riders aside in steps; a critically damped spring draws them as a curve.
void RaceBots::smoothLaterals(double dt) {
  // Critical damping is twice the root of the stiffness, 2 * 6 = 12; change both together. The
  // limit on the time step keeps a long frame from throwing the spring past its target.
  constexpr double stiffness = 36, damping = 12, longest = 0.1;
  for (std::size_t i = 0; i < shown_.size(); ++i) {
    Shown& shown = shown_[i];
    const double target = shown.lateralBefore + (sim_.bots[i].lateral - shown.lateralBefore) * alpha();
    if (!sim_.options.smoothLateral || !(dt > 0)) {
      shown.lateral = target;
      shown.lateralVelocity = 0;
      continue;
    }
    const double h = std::min(dt, longest);
    // The new velocity moves the position in the same step. From rest, 1 m from the target and
    // with h = 0.02, it becomes 0.72 and the rider moves 0.0144 m.
    shown.lateralVelocity += (stiffness * (target - shown.lateral) - damping * shown.lateralVelocity) * h;
    shown.lateral += shown.lateralVelocity * h;
  }
}

double RaceBots::distance(std::size_t bot) const {
  const double before = shown_[bot].distanceBefore;
  return before + (sim_.bots[bot].distance - before) * alpha();
}

bool RaceBots::hasFinished(std::size_t bot) const {
  // The simulation may be up to a tick ahead of what is shown, so a finish counts only once the
  // shown clock reaches it.
  return sim_.bots[bot].mode == BotMode::finished && sim_.bots[bot].finishTime <= clockS();
}

void RaceBots::riderStates(std::vector<mp::Rider>& riders) const {
  constexpr float turnsPerMetre = 0.31f;
  for (std::size_t i = 0; i < shown_.size(); ++i) {
    const BotState& bot = sim_.bots[i];
    const Shown& shown = shown_[i];
    if (!sim_.started(bot)) continue;
    mp::Rider rider;
    rider.kind = mp::Rider::Kind::simulated;
    // The index stays the id even when riders before this one have not started and are left out.
    rider.id = static_cast<std::int32_t>(i);
    const double lateral = sim_.options.smoothLateral
                               ? shown.lateral
                               : shown.lateralBefore + (bot.lateral - shown.lateralBefore) * alpha();
    // From simulation to road metres: with no start offset, a road beginning at 1000 and a scale
    // of 0.5, a bot at 1200 appears at 100.
    rider.distance = static_cast<float>((startOffsetM_ + distance(i) - road.beginsAtM) * road.scale);
    rider.speed = static_cast<float>(bot.speed);
    rider.lateral = static_cast<float>(lateral);
    // Taken from the distance, so the legs stop when the bot does, whatever cadence is reported.
    rider.phase = rider.distance * turnsPerMetre;
    rider.cadence = static_cast<float>(estimateCadence(bot.speed, bot.power, bot.ftp));
    rider.scale = static_cast<float>(looks_[i].scale);
    rider.stretch = static_cast<float>(looks_[i].build);
    if (sim_.options.physical) rider.lateralSpeed = static_cast<float>(shown.lateralVelocity);
    riders.push_back(rider);
  }
}

RaceBots::Place RaceBots::placeOf(float userRoadDistance) const {
  const double userM = onRoute(userRoadDistance) - startOffsetM_;
  Place place = {1, static_cast<std::int32_t>(sim_.bots.size()) + 1};
  for (std::size_t i = 0; i < shown_.size(); ++i) {
    // A finished bot is ahead of the user wherever it stands now.
    if (hasFinished(i) || distance(i) > userM) ++place.place;
  }
  return place;
}

RaceBots::Finish RaceBots::finishUser(double agoS) {
  // agoS moves the finish back to when it happened, though not before 0. Setting this also takes
  // the user out of later ticks.
  userFinishS_ = std::max(0.0, clockS() - agoS);
  Finish finish{.clockS = *userFinishS_, .place = {1, static_cast<std::int32_t>(sim_.bots.size()) + 1}};
  for (const BotState& bot : sim_.bots)
    if (bot.mode == BotMode::finished && bot.finishTime < finish.clockS) ++finish.place.place;
  return finish;
}

std::vector<std::optional<double>> RaceBots::positions() const {
  std::vector<std::optional<double>> positions;
  for (std::size_t i = 0; i < shown_.size(); ++i) {
    // Bots that have not started keep an empty slot so that indices still match.
    positions.push_back(sim_.started(sim_.bots[i]) ? std::optional(startOffsetM_ + distance(i))
                                                   : std::nullopt);
  }
  return positions;
}

std::vector<std::optional<double>> RaceBots::finishTimes() const {
  std::vector<std::optional<double>> times;
  for (std::size_t i = 0; i < shown_.size(); ++i) {
    const BotState& bot = sim_.bots[i];
    // Measured from the bot's own start, which matters when riders start one after another.
    times.push_back(hasFinished(i) ? std::optional(bot.finishTime - bot.startTime) : std::nullopt);
  }
  return times;
}

}  // namespace pv::races
