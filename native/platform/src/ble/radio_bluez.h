#pragma once
#include "platform/ble.h"

namespace platform::ble {

// The system's radio, by way of bluetoothd.
std::shared_ptr<Radio> openBluezRadio();

}  // namespace platform::ble
