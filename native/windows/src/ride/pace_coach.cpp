#include "ride/pace_coach.h"

#include <cmath>

#include "pv/ride/ride.h"
#include "ride/company.h"
#include "ride/ridden_road.h"
#include "ride/ride_session.h"
#include "roads/known_roads.h"
#include "toolbox/client_log.h"

namespace pvw {

PaceRoad paceRoad(const KnownRoads& roads, const std::string& id) {
  const KnownRoad road = roads.road(id, Urgency::next);
  return {id, road.title, road.profile ? std::span<const float>(road.profile->ele) : std::span<const float>(),
          road.lengthM};
}

// A plan for a whole course holds for all of its stages.
bool CoachedRide::coursePlanned() const {
  return ridden_.onCourse() && pace_.coachOn(ridden_.id());
}

// Where the rider is, in the metres of the coach's plan.
double CoachedRide::planM(const pv::Ride& ride) const {
  return coursePlanned() ? ridden_.alongCourse(ride.distanceM, roadLengthM_) : ride.distanceM;
}

// The road being ridden, with the heights that its page has: the coach keeps to the plan that the rider saw.
PaceRoad CoachedRide::riddenRoad() const {
  if (coursePlanned()) return paceRoad(roads_, ridden_.id());
  const RideRoad& road = session_.road();
  return {road.id, road.title, road.profile.ele.size() > 1 ? road.profile.ele : road.elevations,
          road.lengthM};
}

void CoachedRide::begin(pv::Ride& ride, double roadLengthM) {
  roadLengthM_ = roadLengthM;
  ride.cdA = pace_.kept.cda;
  ride.crr = pace_.kept.crr;
  const bool ridesOn = coursePlanned() && pace_.coach.hasLeft();  // onto the course's next stage
  if (!ridesOn && pace_.startCoach(riddenRoad(), planM(ride)))
    log_.event("pace-coach", pv::Json::object().set("finishS", std::round(pace_.coach.plan().totalTime)));

  company_.coachPower = [this](double grade) { return pace_.coach.plan().powerFor(grade); };
  company_.coachRider = [this](pv::mp::Rider& rider) {
    constexpr double beside = 1.5, crankTurnsPerMetre = 0.31;
    const pv::PaceCoach& coach = pace_.coach;
    if (!coach.onRoad()) return false;
    // On a course he may be on another stage than the rider.
    rider.distance = static_cast<float>(coursePlanned() ? ridden_.onRoad(coach.distance(), roadLengthM_)
                                                        : coach.distance());
    rider.speed = static_cast<float>(coach.speedMps());
    rider.lateral = static_cast<float>(beside);
    rider.phase = static_cast<float>(crankTurnsPerMetre * coach.distance());
    return true;
  };
}

void CoachedRide::step(const pv::Ride& ride, double seconds, bool waits) {
  pace_.coach.step({seconds, planM(ride), ride.gradient / 100, ride.speedKmh / 3.6, waits});
}

}  // namespace pvw
