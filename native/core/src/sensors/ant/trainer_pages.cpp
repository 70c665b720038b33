#include "pv/sensors/ant/trainer_pages.h"

#include "pv/sensors/fixed_point.h"

namespace pv::ant {

std::optional<TrainerData> readTrainerData(std::span<const std::uint8_t, 8> page) {
  if (page[0] != 0x19) return std::nullopt;
  TrainerData data;
  const int power = page[5] | (page[6] & 0x0F) << 8;
  if (power != 0xFFF) data.power = power;
  if (page[2] != 0xFF) data.cadence = page[2];
  return data;
}

Page trackResistancePage(double gradePercent, double rollingResistance) {
  const int grade = roundedField((gradePercent + 200) * 100, 0, 40000);
  const int rolling = roundedField(rollingResistance / 0.00005, 0, 254);
  return {0x33, 0xFF, 0xFF, 0xFF, 0xFF, lowByte(grade), highByte(grade), lowByte(rolling)};
}

}  // namespace pv::ant
