/*
 * Compares the bytes of trainer commands for FTMS, Wahoo and FE-C with hex strings. The commands
 * are built while the table is filled; the loop only turns them into hex.
 */
#include "pv/sensors/trainer_commands.h"

#include "pv/base/text.h"
#include "support.h"

namespace {

TEST(trainer_commands, bytesOnTheAir) {
  struct Row {
    const char* name;
    pv::Bytes command;
    const char* bytes;
  };
  // Numbers of two bytes have the low byte first: 5 % for FTMS is 500 hundredths, 0x01f4, and is
  // sent as f401. A value beyond its field is held at the end of the field, such as 7fff. An
  // unlock setting that is not hex throughout gives no bytes at all.
  const Row rows[] = {
      {"FTMS 5 %", pv::ble::ftmsSimulation(5, 0.004, 0.51), "110000f4012833"},
      {"FTMS -2.5 %", pv::ble::ftmsSimulation(-2.5, 0.004, 0.51), "11000006ff2833"},
      {"FTMS beyond its field", pv::ble::ftmsSimulation(1e9, 0.004, 0.51), "110000ff7f2833"},
      {"Wahoo 84 kg", pv::ble::wahooSimMode(84, 0.004, 0.51), "43d0202800fe01"},
      {"Wahoo 5 %", pv::ble::wahooGrade(5), "466686"},
      {"Wahoo flat", pv::ble::wahooGrade(0), "460080"},
      {"Wahoo beyond its field", pv::ble::wahooGrade(-500), "460000"},
      {"FE-C 5 %", pv::ble::fecTrackResistance(5, 0.004), "a4094f0533ffffffff145050c0"},
      {"FE-C steepest way down", pv::ble::fecTrackResistance(-300, 0.004), "a4094f0533ffffffff00005084"},
      {"unlocked", pv::ble::wahooUnlock("0a0B0c"), "0a0b0c"},
      {"no setting", pv::ble::wahooUnlock(""), ""},
      {"a setting that is no number", pv::ble::wahooUnlock("15 JY ZU"), ""},
      {"a setting with a sign", pv::ble::wahooUnlock("-a0b0c"), ""},
  };
  support::forEachRow(
      rows, [](const Row& row) { EXPECT_EQ(pv::toHex(row.command.data(), row.command.size()), row.bytes); });
}

}  // namespace
