#pragma once
#include <sdbus-c++/sdbus-c++.h>

#include <map>
#include <string>
#include <vector>

#include "platform/ble.h"

namespace platform::ble {

using Properties = std::map<std::string, sdbus::Variant>;
using Interfaces = std::map<std::string, Properties>;

inline constexpr const char* adapterInterface = "org.bluez.Adapter1";
inline constexpr const char* deviceInterface = "org.bluez.Device1";
inline constexpr const char* serviceInterface = "org.bluez.GattService1";
inline constexpr const char* characteristicInterface = "org.bluez.GattCharacteristic1";

// What one object of bluetoothd has told about itself. It is an adapter, a device, a service or a
// characteristic: the fields of the others stay empty.
struct BluezObject {
  std::string interface;

  bool powered = false;  // an adapter
  std::vector<std::string> roles;

  Advertisement advertisement;  // a device
  bool connected = false, servicesResolved = false;

  Uuid uuid{};         // a service or a characteristic
  int properties = 0;  // a characteristic

  void update(const Properties& changed);
  bool central() const;  // an adapter that may look for devices
  bool canScan() const { return powered && central(); }
};

// By path. What lies below a device's path belongs to it.
using BluezObjects = std::map<std::string, BluezObject>;

void addObject(BluezObjects& objects, const std::string& path, const Interfaces& interfaces);

// The value that a property holds, or the fallback when it has another type.
template <typename T>
T valueOr(const sdbus::Variant& value, T fallback) {
  return value.containsValueOfType<T>() ? value.get<T>() : fallback;
}

}  // namespace platform::ble
