#include <charconv>

#include "pv/sensors/ant/device_manager.h"

namespace pv::ant {
namespace {

struct Kind {
  std::uint8_t type;
  const char* name;
  const char* measures;
};
constexpr Kind kinds[] = {
    {powerMeter, "Power meter", "power cadence"},
    {fitnessTrainer, "Smart trainer (FE-C)", "trainer power cadence"},
    {heartRateMonitor, "Heart rate", "hr"},
    {speedAndCadence, "Speed and cadence", "cadence"},
    {cadenceSensor, "Cadence", "cadence"},
};

const Kind& kindOf(std::uint8_t type) {
  static constexpr Kind other = {0, "ANT+ device", ""};
  for (const Kind& kind : kinds)
    if (kind.type == type) return kind;
  return other;
}

// A number from 1 to highest that the text begins with; the text loses it.
std::optional<int> takeNumber(std::string_view& text, int highest) {
  int number = 0;
  const auto read = std::from_chars(text.data(), text.data() + text.size(), number);
  if (read.ec != std::errc() || number < 1 || number > highest) return std::nullopt;
  text.remove_prefix(static_cast<std::size_t>(read.ptr - text.data()));
  return number;
}

}  // namespace

std::string deviceId(std::uint8_t type, std::uint16_t number) {
  return "ant:" + std::to_string(type) + ":" + std::to_string(number);
}

std::optional<DeviceKey> parseDeviceId(const std::string& id) {
  std::string_view rest = id;
  if (!rest.starts_with("ant:")) return std::nullopt;
  rest.remove_prefix(4);
  const auto type = takeNumber(rest, 127);
  if (!type || !rest.starts_with(':')) return std::nullopt;
  rest.remove_prefix(1);
  const auto number = takeNumber(rest, 65535);
  if (!number || !rest.empty()) return std::nullopt;
  return DeviceKey{static_cast<std::uint8_t>(*type), static_cast<std::uint16_t>(*number)};
}

const char* deviceName(std::uint8_t type) {
  return kindOf(type).name;
}
const char* deviceMeasures(std::uint8_t type) {
  return kindOf(type).measures;
}

}  // namespace pv::ant
