#include "training/training_hub.h"

namespace pvw {

void TrainingHub::planCommand(const UiAction&) {}
bool TrainingHub::hasPlan(const pv::Program&) const {
  return false;
}
void TrainingHub::buildPlanRows() {}
void TrainingHub::installSamplePlan() {}

}  // namespace pvw
