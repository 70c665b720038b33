#include "rider/rider.h"
#include "workouts/workouts.h"

namespace pvw {

void Workouts::startRideWorkout() {
  std::optional<pv::Workout>& workout = rideWorkout_;
  workout.reset();
  ridden.rideClock = -1;
  if (const pv::Workout* selected = lists_.at(lists_.indexOf(shelf.selectedWorkoutId))) {
    constexpr double wellUnderWay = 1235;  // so that a picture shows an interval
    if (sampleScreen_ == "hud-workout") ridden.rideClock = wellUnderWay;
    workout = *selected;
    ridden.rideWorkoutRow = makeWorkoutRow(*workout, rider_.ftpW());
  }
  updateRideStep();
}

void Workouts::updateRideStep() {
  const std::optional<pv::Workout>& workout = rideWorkout_;
  ridden.rideWorkoutActive = workout.has_value();
  ridden.rideStep = workout ? makeHudStep(*workout, ridden.rideClock) : HudStep();
}

void Workouts::advanceRideClock(double seconds, double speedKmh, bool paused) {
  if (rideWorkout_) pv::advanceWorkoutClock(ridden.rideClock, *rideWorkout_, seconds, speedKmh, paused);
}

void Workouts::endRideWorkout() {
  const bool begun = ridden.rideClock >= 0;
  rideWorkout_.reset();
  ridden = {};
  if (begun) selectWorkout("");  // else it is still for the next ride
}

}  // namespace pvw
