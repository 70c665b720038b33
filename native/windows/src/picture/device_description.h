#pragma once
#include "pv/base/json.h"

namespace pvw {

class Device;

// The machine, display and graphics card of this session, as the backend reads them. refreshHz is that of the
// window's display, 0 when unknown. Main thread.
pv::Json describeDevice(const Device& device, int viewportWidth, int viewportHeight, int refreshHz);

}  // namespace pvw
