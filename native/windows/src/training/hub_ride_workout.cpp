/*
 * Carries the selected workout through a ride: startRideWorkout copies it, advanceRideClock moves
 * its clock, updateRideStep turns the clock into what the screen shows, and endRideWorkout clears
 * it all.
 */
#include "rider/rider.h"
#include "training/hub_state.h"
#include "training/training_hub.h"

namespace pvw {

void TrainingHub::startRideWorkout() {
  std::optional<pv::Workout>& workout = state_->rideWorkout;
  workout.reset();
  ridden.rideClock = -1;
  if (const pv::Workout* selected = state_->lists.at(state_->lists.indexOf(shelf.selectedWorkoutId))) {
    // In the first sample workout, 720 seconds come before the intervals and each round takes 420,
    // so 1235 is 95 seconds into the second hard effort.
    constexpr double wellUnderWay = 1235;  // so that a picture shows an interval
    if (state_->sampleScreen == "hud-workout") ridden.rideClock = wellUnderWay;
    // A copy, so changes to the lists don't reach a ride under way.
    workout = *selected;
    ridden.rideWorkoutRow = makeWorkoutRow(*workout, rider_.ftpW());
  }
  updateRideStep();
}

void TrainingHub::updateRideStep() {
  const std::optional<pv::Workout>& workout = state_->rideWorkout;
  ridden.rideWorkoutActive = workout.has_value();
  ridden.rideStep = workout ? makeHudStep(*workout, ridden.rideClock) : HudStep();
}

void TrainingHub::advanceRideClock(double seconds, double speedKmh, bool paused) {
  if (state_->rideWorkout)
    pv::advanceWorkoutClock(ridden.rideClock, *state_->rideWorkout, seconds, speedKmh, paused);
}

void TrainingHub::endRideWorkout() {
  state_->rideWorkout.reset();
  ridden = {};
  shelf.selectedWorkoutId.clear();
  shelf.selectedWorkoutIndex = -1;
  markRidesForReload();
}

}  // namespace pvw
