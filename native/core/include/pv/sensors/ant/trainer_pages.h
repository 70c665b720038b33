#pragma once
#include <array>
#include <cstdint>
#include <optional>
#include <span>

// The pages of a smart trainer that speaks FE-C, the same over ANT+ and Bluetooth.
namespace pv::ant {

using Page = std::array<std::uint8_t, 8>;  // the first byte is the page's number

struct TrainerData {
  std::optional<double> power;    // watts
  std::optional<double> cadence;  // rpm
};
std::optional<TrainerData> readTrainerData(std::span<const std::uint8_t, 8> page);  // none on other pages

// The slope of the road, from -200 to 200 %.
Page trackResistancePage(double gradePercent, double rollingResistance);

}  // namespace pv::ant
