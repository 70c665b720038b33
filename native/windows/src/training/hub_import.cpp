#include "training/training_hub.h"

namespace pvw {

void TrainingHub::handleImportCommand(const std::string&) {}
void TrainingHub::updateImportView() {}

}  // namespace pvw
