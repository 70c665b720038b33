#pragma once
#include "ble/bluez.h"

namespace platform::ble {

// The device whose object has that path. With the lock of bluez held.
std::shared_ptr<Device> openBluezDevice(std::shared_ptr<Bluez> bluez, const std::string& path,
                                        std::function<void()> lost);

}  // namespace platform::ble
