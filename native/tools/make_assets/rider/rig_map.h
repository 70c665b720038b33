#pragma once
#include "pv/base/json.h"
#include "pv/rider/model.h"

namespace rider {

// What the program needs to move the model: measured on the file as the program itself has read it.
pv::Json rigMap(const pv::RiderModel& model);

}  // namespace rider
