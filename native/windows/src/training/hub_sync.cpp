#include "training/hub_state.h"
#include "training/training_hub.h"

namespace pvw {

void TrainingHub::startRideSync() {}
void TrainingHub::tickAccountSync() {}
void TrainingHub::requestEarlySync() {}
void TrainingHub::markRidesDeleted(const std::vector<std::string>&) {}
void TrainingHub::forgetAccountRides() {}
void TrainingHub::refreshTrainingLog(double) {}

void TrainingHub::stampTrainingSettings() {
  settings.trainingAt = state_->host.wallMs();
  saveSettings();
}

}  // namespace pvw
