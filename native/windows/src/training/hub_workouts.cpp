#include "training/training_hub.h"

namespace pvw {

void TrainingHub::loadWorkoutsAndPlans() {}
void TrainingHub::refreshWorkoutRows() {}
void TrainingHub::workoutCommand(const UiAction&) {}
void TrainingHub::importWorkout() {}
bool TrainingHub::openWorkoutFile(const std::string&) {
  return false;
}
void TrainingHub::exportWorkout(const std::string&, std::int32_t) {}
void TrainingHub::deleteWorkout(const std::string&) {}
void TrainingHub::selectWorkout(const std::string&) {}
pv::Json TrainingHub::documentOf(const std::string&) const {
  return {};
}
bool TrainingHub::hasWorkoutHash(const std::string&) const {
  return false;
}
std::string TrainingHub::keepShared(const pv::Json&, const std::string&) {
  return "This can't be kept yet.";
}

}  // namespace pvw
