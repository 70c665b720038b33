#pragma once
#include <cstdint>

namespace pv {

// The noise that shapes the land around an imported road. Values from 0 to 1, smooth, the same for the same
// seed on every machine.
class ValueNoise {
 public:
  explicit ValueNoise(std::uint32_t seed) : seed_(seed) {}

  float value(float a, float b) const;
  float layered(float a, float b) const;  // three sizes of hills in one

 private:
  std::uint32_t seed_;
};

}  // namespace pv
