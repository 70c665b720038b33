#include "picture/riders/other_riders.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "picture/near_frame.h"
#include "pv/base/random.h"
#include "pv/math/quaternion.h"
#include "pv/races/persona.h"
#include "pv/ride/ride_camera.h"
#include "pv/rider/placement.h"
#include "pv/route/grade_ahead.h"

namespace pvw {
namespace {

float gradeAt(const pv::RouteLine& route, float distance) {
  const auto [before, behind] = route.breakWindow(distance, 10);
  const float from = std::max(before, 0.0f), to = std::min(behind, route.length());
  return pv::gradeBetween(route.pointAt(from), route.pointAt(to), to - from) / 100;
}

struct Effort {
  double cadence = 0, intensity = 0;  // a minute; power as a share of the threshold
};

// The coach has the rider's own threshold.
Effort effortOf(const pv::mp::Rider& rider, const DrawnCompany& company, double ftpW, double grade,
                const pv::Individual& who) {
  constexpr double usual = 0.7;
  if (rider.kind == pv::mp::Rider::Kind::coach && company.coachPower && *company.coachPower) {
    const double power = (*company.coachPower)(grade);
    const double cadence = pv::estimateCadence(rider.speed, power, ftpW);
    return {cadence, cadence > 0 ? power / std::max(ftpW, 1.0) : 0};
  }
  const bool told = rider.kind == pv::mp::Rider::Kind::person;
  if (rider.cadence > 0) return {rider.cadence * (told ? 1 : who.cadence), usual};
  if (rider.speed <= 0.5f) return {};
  const double cadence = pv::estimateCadence(rider.speed, 140, 200) * who.cadence;
  return {cadence, cadence > 0 ? usual : 0};
}

// Simulated riders and the coach mostly stand still with the ride, those of a room don't.
bool ridesWithUser(const pv::mp::Rider& rider) {
  return rider.kind != pv::mp::Rider::Kind::person;
}

struct RoadPlace {
  const pv::RouteLine* road = nullptr;  // null: nobody can be seen there
  float distance = 0;
};

// Whether one who rides at a comes towards the user, on a road that is ridden both ways. It may bend between them.
bool meets(const pv::RouteLine& route, float a, float user) {
  constexpr float sameRoad = 3;  // metres between the middles
  const auto wayAt = [&route](float at) {
    const float from = std::max(at - 5, 0.0f), to = std::min(at + 5, route.length());
    return pv::levelDirection(route.pointAt(from), route.pointAt(to));
  };
  const float ahead = pv::dot(wayAt(user), route.pointAt(a) - route.pointAt(user));
  const float there = std::clamp(user + ahead, 0.0f, route.length());
  const pv::float3 way = wayAt(a), between = route.pointAt(there) - route.pointAt(a);
  return pv::dot(way, wayAt(there)) < -0.8f && std::abs(between.x * way.z - between.z * way.x) < sameRoad;
}

// Metres of a road that ends where it began; 0 for other roads.
float lapOf(const pv::Ride& ride, const pv::RouteLine& route) {
  return route.closes() && !ride.nextRoute && !ride.previousRoute ? route.length() : 0;
}

// Beyond a joint riders are on the next road, or on the one that was left.
RoadPlace placeOf(const pv::mp::Rider& rider, const pv::Ride& ride, const pv::RouteLine& route,
                  bool goesRound) {
  constexpr float beside = 30;  // metres: who stands at an end is a little off it
  const float end = route.length(), at = rider.distance;
  if (goesRound) return {&route, at - end * std::floor(at / end)};
  if (at > end && ride.nextRoute) return {ride.nextRoute, std::min(at - end, ride.nextRoute->length())};
  if (at < 0 && ride.previousRoute)
    return {ride.previousRoute, std::max(ride.previousRoute->length() + at, 0.0f)};
  if (at < -beside || at > end + beside) return {};
  return {&route, std::clamp(at, 0.0f, end)};
}

// Somebody of the cast is the same person in every race, and may have a look that was chosen.
pv::Individual individualOf(const pv::mp::Rider& rider, const DrawnCompany& company) {
  const auto index = static_cast<std::size_t>(rider.id);
  if (rider.kind != pv::mp::Rider::Kind::simulated || index >= company.field.size()) {
    const auto kind = static_cast<std::uint32_t>(rider.kind);
    return pv::individualOf(pv::hashMix(static_cast<std::uint32_t>(rider.id), kind));
  }
  const pv::races::Persona& persona = *company.field[index];
  pv::Individual who = pv::individualOf(pv::fnv1a32(persona.id));
  if (persona.skin >= 0) who.skin = persona.skin;
  if (persona.hair >= 0) who.hair = persona.hair;
  return who;
}

// Metres beside the line that a rider has chosen: nobody holds it to a hand's breadth, and a row of riders is no ruler.
float wander(const pv::Individual& who, double seconds) {
  return static_cast<float>(0.15 * std::sin(who.crankAngle + 0.31 * seconds) +
                            0.07 * std::sin(2.3 * who.crankAngle + 0.83 * seconds));
}

// Races say how large their riders are; of people in a room nobody knows it.
pv::float3 sizeOf(const pv::mp::Rider& rider, const pv::Individual& who) {
  const bool guessed = rider.kind == pv::mp::Rider::Kind::person;
  const float height = guessed ? who.height : rider.scale, girth = guessed ? who.girth : rider.stretch;
  return {height, height, height * girth};
}

}  // namespace

OtherRiders::Moving& OtherRiders::movingOf(const pv::mp::Rider& rider, const DrawnCompany& company,
                                           const pv::RiderModel& model) {
  const auto [found, fresh] = moving_.try_emplace(rider.key());
  Moving& moving = found->second;
  moving.seenInFrame = frame_;
  if (!fresh) return moving;
  moving.who = individualOf(rider, company);
  moving.motion.bike = model.bikeGeometry();
  moving.motion.state.crankAngle = moving.who.crankAngle + model.rigMap.phase0;
  moving.lastDistance = rider.distance;
  return moving;
}

void OtherRiders::spread(const pv::Ride& ride, const DrawnCompany& company, const pv::RiderModel& model,
                         double seconds) {
  const auto user = static_cast<float>(ride.distanceM);
  bool joined = false;
  std::array<pv::mp::Neighbour, pv::mp::mostPlacedRiders + 1> places;
  const std::span bunch = std::span(places).first(riders.size() + 1);
  bunch[0] = {.distance = user, .lateral = ride.lateralOffsetM, .held = true};
  for (std::size_t i = 0; i < riders.size(); ++i) {
    pv::mp::Rider& rider = riders[i];
    Moving& moving = movingOf(rider, company, model);
    const bool seen = std::exchange(moving.spread, true);
    joined |= !seen;
    moving.place.held = seen;  // nobody jumps aside because another comes into sight
    rider.lateral += wander(moving.who, moving.rolled);
    moving.place.distance = rider.distance, moving.place.lateral = rider.lateral;
    bunch[i + 1] = moving.place;
  }
  constexpr int settled = 80;  // steps until a bunch that has just appeared is at rest
  if (!joined)
    for (pv::mp::Neighbour& place : bunch.subspan(1)) place.held = false;
  for (int i = joined ? settled : 1; i > 0; --i) pv::mp::makeElbowRoom(bunch, joined ? 0.05 : seconds);
  for (std::size_t i = 0; i < riders.size(); ++i) {
    const pv::mp::Neighbour& place = bunch[i + 1];
    movingOf(riders[i], company, model).place = place;
    riders[i].lateral += place.aside;
  }
}

pv::RiderFrame OtherRiders::move(Moving& moving, const pv::RigMap& rig, const pv::RouteLine& road,
                                 const pv::MotionInput& input) {
  const bool begins = moving.seconds == 0;
  moving.seconds += input.dt;
  moving.rolled += input.dt * std::min(input.speed / 3, 1.0);  // wheels don't slide aside
  const pv::Posture wanted = pv::postureOf(moving.who, {.seconds = moving.seconds,
                                                        .speed = input.speed,
                                                        .grade = input.grade,
                                                        .pedalling = input.cadence > 0});
  moving.posture = begins ? wanted : pv::moveInto(moving.posture, wanted, input.dt);
  pv::RiderFrame frame = pv::placeRider(moving.motion, rig, road, input);
  if (!input.fullMotion) return frame;
  frame.posture = moving.posture;
  const double glance = pv::glanceOf(moving.who, moving.seconds);
  frame.sway.neckYaw += 0.4 * glance;
  frame.sway.headYaw += 0.6 * glance;
  return frame;
}

void OtherRiders::step(pv::RiderModel& model, const pv::SceneData& stage, const DrawnRide& drawn) {
  const pv::Ride& ride = drawn.ride;
  const DrawnCompany& company = drawn.company;
  const pv::float3 heading = drawn.camera.direction;
  const double dt = drawn.seconds;
  const RiderAnimation animation = drawn.switches.riderAnimation;
  const NearFrame near(stage, ride);
  const pv::RouteLine& route = near.road();
  if (std::exchange(race_, company.race) != company.race) begin();  // the same ids are other riders now
  riders.assign(company.riders.begin(), company.riders.end());
  gathered = riders.size();
  frame_++;
  const float user = static_cast<float>(ride.distanceM), lap = lapOf(ride, route);
  const bool goesRound =
      lap > 0 && !meets(route, 0, lap);  // there and back, nobody turns round on the finish
  std::erase_if(riders, [&](const pv::mp::Rider& rider) {
    const bool behindFinish = lap > 0 && rider.distance > lap;
    return behindFinish && ridesWithUser(rider) && rider.speed < 1;  // he has stopped there
  });
  for (pv::mp::Rider& rider : riders)  // who has begun the next lap is ahead
    if (goesRound || (lap > 0 && rider.distance > lap))
      rider.distance -= lap * std::round((rider.distance - user) / lap);
  std::erase_if(riders, [&](const auto& rider) { return !placeOf(rider, ride, route, goesRound).road; });
  pv::mp::placeRiders({route, stage.physicalRoad ? &*stage.physicalRoad : nullptr}, user, riders, placements,
                      lodBias, heading);
  // A race may go on without the user: while he waits behind its finish for the next road, or pauses among others.
  const bool waits = ride.paused || ride.hold;
  const bool stand =
      waits && std::ranges::none_of(riders, [&](const auto& rider) {
        return ridesWithUser(rider) && movingOf(rider, company, model).lastDistance != rider.distance;
      });
  const double passed = stand ? 0 : dt;
  for (pv::mp::Rider& rider : riders) {
    constexpr float verge = 2.2f;  // metres from the road's middle
    const auto [road, distance] = placeOf(rider, ride, route, goesRound);
    const float wanted = road == &route && meets(route, distance, user) ? 1 : 0;
    float& keepsRight = movingOf(rider, company, model).keepsRight;
    keepsRight += (wanted - keepsRight) * static_cast<float>(1 - std::exp(-passed / 0.4));
    rider.lateral += keepsRight * (verge - rider.lateral);
  }
  spread(ride, company, model, passed);

  const auto joints = static_cast<std::size_t>(model.paletteSize);
  palettes.resize(riders.size() * joints);
  people.clear();
  const float smoothing = static_cast<float>(1 - std::exp(-dt / 0.4));
  for (std::size_t i = 0; i < riders.size(); i++) {
    const pv::mp::Rider& rider = riders[i];
    pv::mp::RiderPlacement& placement = placements[i];
    const std::span<pv::float4x4> palette(&palettes[i * joints], joints);
    Moving& moving = movingOf(rider, company, model);
    people.push_back(&moving.who);
    const pv::float3 size = sizeOf(rider, moving.who);
    if (!model.rigReady || animation == RiderAnimation::clip) {
      const pv::float4x4 sized = pv::composeTRS({}, pv::identityQuat, size);
      model.remoteClipPalette(placement.phase, placement.poseLod, pv::multiply(placement.world, sized),
                              palette);
      continue;
    }
    const float ridden = rider.distance - std::exchange(moving.lastDistance, rider.distance);
    pv::MotionInput input;
    const auto [road, distance] = placeOf(rider, ride, route, goesRound);
    input.distance = std::clamp(distance + moving.place.ahead, 0.0f, road->length());
    moving.grade += (gradeAt(*road, distance) - moving.grade) * smoothing;
    const Effort effort = effortOf(rider, company, ride.ftpW, moving.grade, moving.who);
    input.lane = rider.lateral;
    input.fallbackHeading = heading;
    input.dt = ridesWithUser(rider) && waits && ridden == 0 ? 0 : dt;
    input.ds = ridden < 0 || ridden > 5 ? 0 : ridden;  // a jump is no riding
    input.speed = rider.speed;
    input.cadence = effort.cadence;
    input.intensity = effort.intensity;
    input.grade = moving.grade;
    input.fullMotion = animation == RiderAnimation::wholeBody;
    input.heightGrid = stage.importedRoute;
    input.scale = size;
    input.lateralSpeed = rider.lateralSpeed;
    pv::RiderFrame frame = move(moving, model.rigMap, *road, input);
    const float end = road->length(), over = rider.distance + moving.place.ahead - end;
    if (road == &route && distance > end / 2 && over > 0) {  // the land has some more road than the ride
      const pv::float3 way = pv::levelDirection(road->pointAt(end - 10), road->pointAt(end)) * over;
      frame.world[12] += way.x;
      frame.world[13] += stage.importedRoute ? 0 : moving.grade * over;  // there it is level
      frame.world[14] += way.z;
    }
    placement.world = frame.world;
    if (placement.poseLod > 0)
      model.remotePosePalette(frame.crankAngle, frame.posture, placement.poseLod, frame.world, palette);
    else
      model.posePalette(frame, frame.world, palette);
  }
  constexpr std::uint32_t sweepEvery = 240, keptFor = 480;  // frames
  if (frame_ % sweepEvery == 0)
    std::erase_if(moving_, [&](const auto& entry) { return frame_ - entry.second.seenInFrame > keptFor; });
}

}  // namespace pvw
