#include "training/training_hub.h"

namespace pvw {

void TrainingHub::loadKitDesigns() {}
void TrainingHub::saveKitDesigns() {}
void TrainingHub::kitCommand(const UiAction&) {}

}  // namespace pvw
