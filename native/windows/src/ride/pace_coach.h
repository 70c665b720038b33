#pragma once
#include <string>

#include "workouts/pace_plan_state.h"

namespace pv {
struct Ride;
}

namespace pvw {

class ClientLog;
class Company;
class KnownRoads;
class RiddenRoad;
class RideSession;

// The road with the heights that its page has: none until its profile is there.
PaceRoad paceRoad(const KnownRoads& roads, const std::string& id);

// The ride with a pace coach: he keeps to the rider's plan for the road, in sight. Main thread.
class CoachedRide {
 public:
  CoachedRide(PacePlanState& pace, const KnownRoads& roads, const RiddenRoad& ridden,
              const RideSession& session, Company& company, ClientLog& log)
      : pace_(pace), roads_(roads), ridden_(ridden), session_(session), company_(company), log_(log) {}

  // The ride stands on a road of this length; the next stage of a course is one too. Rides without a coach too.
  void begin(pv::Ride& ride, double roadLengthM);
  void step(const pv::Ride& ride, double seconds, bool waits);  // after the rider's own
  void end() { pace_.coach.stop(); }                            // his plan is for the way there alone

 private:
  bool coursePlanned() const;
  double planM(const pv::Ride& ride) const;
  PaceRoad riddenRoad() const;

  PacePlanState& pace_;
  const KnownRoads& roads_;
  const RiddenRoad& ridden_;
  const RideSession& session_;
  Company& company_;
  ClientLog& log_;
  double roadLengthM_ = 0;
};

}  // namespace pvw
