#include "training/training_hub.h"

namespace pvw {

void TrainingHub::fillProfileForm(const pv::Json&) {}
void TrainingHub::saveProfile(const UiAction&) {}
void TrainingHub::adjustFtp(double) {}
void TrainingHub::adjustHeight(double, bool) {}
void TrainingHub::adjustWeight(Weight, double, bool) {}
void TrainingHub::sendUnits() {}

}  // namespace pvw
