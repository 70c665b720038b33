#pragma once
#include <algorithm>
#include <cmath>
#include <cstdint>

#include "pv/base/number.h"

namespace pv {

// The nearest whole number, held between the ends of the field that carries it to a device.
inline int roundedField(double value, int lowest, int highest) {
  return std::clamp(toInt32(std::round(value)), lowest, highest);
}

inline std::uint8_t lowByte(int field) {
  return static_cast<std::uint8_t>(field);
}
inline std::uint8_t highByte(int field) {
  return static_cast<std::uint8_t>(field >> 8);
}

}  // namespace pv
