#include "training/hub_shared.h"
#include "training/hub_state.h"
#include "training/training_hub.h"

namespace pvw {

void TrainingHub::startRideSync() {}
void TrainingHub::tickAccountSync() {}
void TrainingHub::requestEarlySync() {}

void TrainingHub::markRidesDeleted(const std::vector<std::string>& rideIds) {
  const std::lock_guard lock(shared->mutex);
  for (const std::string& id : rideIds) shared->library.markDeletedHere(id);
  (void)shared->library.save();  // when it fails they are hidden for this run
  shared->dirty = true;
}

void TrainingHub::forgetAccountRides() {}
void TrainingHub::refreshTrainingLog(double) {}

void TrainingHub::stampTrainingSettings() {
  settings.trainingAt = state_->host.wallMs();
  saveSettings();
}

}  // namespace pvw
