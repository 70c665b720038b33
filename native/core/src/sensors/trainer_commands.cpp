#include "pv/sensors/trainer_commands.h"

#include <charconv>
#include <cmath>

#include "pv/sensors/ant/message.h"
#include "pv/sensors/ant/trainer_pages.h"
#include "pv/sensors/fixed_point.h"

namespace pv::ble {
namespace {

void appendU16(Bytes& bytes, double value) {
  const int field = roundedField(value, 0, 65535);
  bytes.push_back(lowByte(field));
  bytes.push_back(highByte(field));
}

}  // namespace

Bytes ftmsRequestControl() {
  return {0x00};
}
Bytes ftmsStart() {
  return {0x07};
}

Bytes ftmsSimulation(double grade, double rollingResistance, double windResistance) {
  const int slope = std::clamp(toInt32(std::floor(grade * 100 + 0.5)), -32768, 32767);
  const int rolling = roundedField(rollingResistance * 10000, 0, 255);
  const int wind = roundedField(windResistance * 100, 0, 255);
  return {0x11, 0, 0, lowByte(slope), highByte(slope), lowByte(rolling), lowByte(wind)};
}

Bytes wahooUnlock(std::string_view setting) {
  std::uint32_t number = 0;
  const char* end = setting.data() + setting.size();
  const auto read = std::from_chars(setting.data(), end, number, 16);
  if (setting.size() != 6 || read.ec != std::errc() || read.ptr != end) return {};
  return {static_cast<unsigned char>(number >> 16), static_cast<unsigned char>(number >> 8),
          static_cast<unsigned char>(number)};
}

Bytes wahooSimMode(double massKg, double rollingResistance, double windResistance) {
  Bytes bytes = {0x43};
  appendU16(bytes, massKg * 100);
  appendU16(bytes, rollingResistance * 10000);
  appendU16(bytes, windResistance * 1000);
  return bytes;
}

Bytes wahooGrade(double grade) {
  Bytes bytes = {0x46};
  appendU16(bytes, (grade / 100 + 1) * 32768);
  return bytes;
}

Bytes fecTrackResistance(double grade, double rollingResistance) {
  constexpr std::uint8_t acknowledgedData = 0x4F, channel = 5;
  Bytes payload = {channel};
  const ant::Page page = ant::trackResistancePage(grade, rollingResistance);
  payload.insert(payload.end(), page.begin(), page.end());
  return ant::frame(acknowledgedData, payload);
}

}  // namespace pv::ble
