#pragma once
#include <cmath>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "pv/mp/rider.h"
#include "pv/races/field.h"
#include "pv/races/sim.h"

namespace pv::races {

struct RaceSetup {
  std::uint32_t seed = 0;
  std::string category;
  std::int32_t count = 12;
  std::vector<std::string> riderIds;  // who rides; when empty, the field is drawn
  std::vector<double> startTimes;     // one for each rider makes a time trial
  float startOffsetM = 20;            // of the start line along the route
  bool humanInSim = true;             // the simulated riders see the user
  SimOptions options;
};

// A race as ride, renderer and screens hold it: drives the simulation by the frames of the ride, or by the
// wall clock when several users share it. One thread, no locks. A *route distance* counts from the beginning
// of the race's route, a *road distance* from that of the road that the user is on: the same, or a stage of a
// longer route. The simulation counts from the start line.
class RaceBots {
 public:
  // None when nobody of the cast fits or the route is too short. The cast must outlive the race.
  static std::unique_ptr<RaceBots> create(const std::vector<Persona>& cast, const RouteLine& route,
                                          const RaceSetup& setup);

  // --- set by the caller after create ---
  double syncStartMs = 0;  // since 1970
  bool syncMode = false;   // follows the wall clock; users don't disturb the riders
  // The road under the user, by the metres of the route: where it begins, and how long one is there.
  struct Road {
    double beginsAtM = 0;
    double scale = 1;
  };
  Road road;

  // Once a frame. dt in seconds, 0 while the ride stands still; wallClockMs since 1970.
  void advance(double dt, double wallClockMs, float userRoadDistance, float userSpeed, float userLateral);

  // The moment of the race that is drawn, between the last two ticks: all that is told of the race is as it was then.
  double clockS() const { return sim_.raceTime - RaceSim::tickS + accumulator_; }
  double distance(std::size_t bot) const;  // from the start line
  bool hasFinished(std::size_t bot) const;

  // Appends a record for each rider on the road.
  void riderStates(std::vector<mp::Rider>& riders) const;

  struct Place {
    std::int32_t place = 0;  // 1: first
    std::int32_t fieldSize = 0;
  };
  Place placeOf(float userRoadDistance) const;  // of the user, on the road

  struct Finish {
    double clockS = 0;  // of the race
    Place place;
  };
  // The user crossed the line agoS seconds before the end of the last advance. Whoever was there earlier is
  // ahead. From now on the others race without the user.
  Finish finishUser(double agoS);
  std::optional<double> userFinishS() const { return userFinishS_; }  // by the race's clock

  std::vector<std::optional<double>> positions() const;    // route distances; none before the start
  std::vector<std::optional<double>> finishTimes() const;  // seconds from the rider's own start

  // Rides on without users until all have finished or the race clock says untilTime. report(raceTime,
  // positions) once for each second of the race.
  template <typename Report>
  void runToEnd(double untilTime, Report&& report) {
    accumulator_ = RaceSim::tickS;
    double nextReport = std::ceil(sim_.raceTime);
    while (!sim_.allFinished() && sim_.raceTime < untilTime) {
      tick({});
      if (nextReport > sim_.raceTime) continue;
      report(sim_.raceTime, positions());
      nextReport += 1;
    }
  }

  const std::vector<const Persona*>& personas() const { return personas_; }
  const RaceSim& sim() const { return sim_; }
  float startOffsetM() const { return startOffsetM_; }                   // of the start line along the route
  double routeM() const { return startOffsetM_ + sim_.finishDistance; }  // how long it is
  double onRoute(double roadDistance) const { return road.beginsAtM + roadDistance / road.scale; }

 private:
  struct Shown {  // a rider as it is drawn
    double distanceBefore = 0, lateralBefore = 0;
    double lateral = 0, lateralVelocity = 0;
  };

  RaceBots(std::vector<const Persona*> field, const RaceSetup& setup, CourseProfile course);
  void tick(RaceSim::Users users);
  void smoothLaterals(double dt);
  double alpha() const { return accumulator_ / RaceSim::tickS; }

  std::vector<const Persona*> personas_;
  RaceSim sim_;
  float startOffsetM_;
  bool humanInSim_;
  std::vector<BodyFactors> looks_;
  std::vector<Shown> shown_;
  double accumulator_ = RaceSim::tickS;  // what is drawn of the last tick
  std::optional<double> userFinishS_;
};

}  // namespace pv::races
