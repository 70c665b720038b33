#include "training/training_hub.h"

namespace pvw {

void TrainingHub::startRideWorkout() {}
void TrainingHub::updateRideStep() {}
void TrainingHub::advanceRideClock(double, double, bool) {}

void TrainingHub::endRideWorkout() {
  ridden = {};
  shelf.selectedWorkoutId.clear();
  shelf.selectedWorkoutIndex = -1;
  markRidesForReload();
}

}  // namespace pvw
