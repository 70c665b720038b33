#include "pv/sensors/measurement.h"

#include "pv/base/file.h"

#include "support.h"

namespace {

using pv::Bytes;
using pv::ble::Measurement;

constexpr double none = -1e9;

void expectValues(const Measurement& found, double power, double cadence, double heartRate) {
  EXPECT_EQ(found.power.value_or(none), power);
  EXPECT_EQ(found.cadence.value_or(none), cadence);
  EXPECT_EQ(found.heartRate.value_or(none), heartRate);
}

TEST(measurement, whatOneNotificationSays) {
  struct Row {
    const char* name;
    Measurement (*decode)(pv::ble::Notification);
    Bytes bytes;
    double power = none, cadence = none, heartRate = none;
  };
  constexpr auto power = [](pv::ble::Notification bytes) {
    pv::ble::RevState state;
    return pv::ble::decodeCyclingPower(bytes, state);
  };
  const Row rows[] = {
      {"heart rate in one byte", pv::ble::decodeHeartRate, {0, 72}, none, none, 72},
      {"heart rate in two bytes", pv::ble::decodeHeartRate, {1, 72, 0}, none, none, 72},
      {"the second byte is missing", pv::ble::decodeHeartRate, {1, 72}},
      {"no bytes at all", pv::ble::decodeHeartRate, {}},
      {"300 W", power, {0, 0, 0x2C, 0x01}, 300},
      {"below nothing", power, {0, 0, 0xFF, 0xFF}, -1},
      {"power cut short", power, {0, 0, 0x2C}},
      {"a bicycle's data", pv::ble::decodeIndoorBikeData, {0x44, 0, 0, 0, 0xB4, 0, 0xC8, 0}, 200, 90},
      {"without speed", pv::ble::decodeIndoorBikeData, {0x45, 0, 0xB4, 0, 0xC8, 0}, 200, 90},
      {"every field before the power",
       pv::ble::decodeIndoorBikeData,
       {0x7E, 0, 1, 1, 2, 2, 0xB4, 0, 3, 3, 4, 4, 4, 5, 5, 0xC8, 0},
       200,
       90},
      {"the power is cut off", pv::ble::decodeIndoorBikeData, {0x44, 0, 0, 0, 0xB4, 0, 0xC8}, none, 90},
      {"a trainer's page",
       pv::ble::decodeFecOverBle,
       {0xA4, 9, 0x4E, 5, 0x19, 0, 88, 0, 0, 0x2C, 0x01, 0, 0},
       300,
       88},
      {"figures that it doesn't have",
       pv::ble::decodeFecOverBle,
       {0xA4, 9, 0x4E, 5, 0x19, 0, 0xFF, 0, 0, 0xFF, 0x0F, 0, 0}},
      {"two messages behind a stray byte",
       pv::ble::decodeFecOverBle,
       {0xA4, 0xA4, 9,    0x4E, 5,    0x19, 0,  88, 0, 0,   100, 0, 0, 0,  //
        0xA4, 9,    0x4E, 5,    0x19, 0,    90, 0,  0, 200, 0,   0, 0},
       200,
       90},
      {"a message that promises more than there is",
       pv::ble::decodeFecOverBle,
       {0xA4, 10, 0x4E, 5, 0x19, 0, 88, 0, 0, 0x2C, 0x01, 0, 0}},
  };
  support::forEachRow(rows, [](const Row& row) {
    expectValues(row.decode(row.bytes), row.power, row.cadence, row.heartRate);
  });
}

// Turns and the time of the last one, as they come in a crank sensor's notifications.
Bytes crank(std::uint16_t turns, std::uint16_t time) {
  return {2, static_cast<std::uint8_t>(turns), static_cast<std::uint8_t>(turns >> 8),
          static_cast<std::uint8_t>(time), static_cast<std::uint8_t>(time >> 8)};
}

TEST(measurement, cadenceOutOfTurns) {
  struct Row {
    const char* name;
    Bytes first, second;
    double cadence;
  };
  const Row rows[] = {
      {"a turn a second", crank(10, 1024), crank(11, 2048), 60},
      {"both counters start again", crank(65535, 65024), crank(1, 512), 120},
      {"nothing new", crank(10, 1024), crank(10, 1024), 0},
      {"wheel data before it", {3, 9, 9, 9, 9, 9, 9, 10, 0, 0, 4}, {3, 9, 9, 9, 9, 9, 9, 11, 0, 0, 8}, 60},
  };
  support::forEachRow(rows, [](const Row& row) {
    pv::ble::RevState state;
    EXPECT_EQ(pv::ble::decodeCsc(row.first, state).cadence, 0);
    EXPECT_EQ(pv::ble::decodeCsc(row.second, state).cadence, row.cadence);
    EXPECT_EQ(pv::ble::decodeCsc(row.second, state).cadence, row.cadence) << "the crank stands still";
  });
}

TEST(measurement, crankOfAPowerMeterIsFoundBehindOtherFields) {
  struct Row {
    const char* name;
    std::uint16_t flags;
    std::size_t between;  // bytes that come before the crank's
  };
  const Row rows[] = {{"alone", 0x20, 0},
                      {"balance", 0x21, 1},
                      {"torque", 0x24, 2},
                      {"wheel", 0x30, 6},
                      {"all of them", 0x35, 9}};
  support::forEachRow(rows, [](const Row& row) {
    pv::ble::RevState state;
    double cadence = 0;
    for (const std::uint8_t turns : {10, 11}) {
      Bytes bytes = {static_cast<std::uint8_t>(row.flags), 0, 200, 0};
      bytes.resize(bytes.size() + row.between, 0x77);
      bytes.insert(bytes.end(), {turns, 0, 0, static_cast<std::uint8_t>(turns * 4)});
      cadence = pv::ble::decodeCyclingPower(bytes, state).cadence.value_or(none);
    }
    EXPECT_EQ(cadence, 60);
  });
}

}  // namespace
