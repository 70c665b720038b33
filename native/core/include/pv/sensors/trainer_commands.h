#pragma once
#include <string_view>

#include "pv/base/file.h"

// What a Bluetooth trainer is told, in its three protocols. Grades are in percent.
namespace pv::ble {

Bytes ftmsRequestControl();
Bytes ftmsStart();
Bytes ftmsSimulation(double grade, double rollingResistance, double windResistance);

// The maker gives the unlocking bytes only to its partners: they are a setting of six hexadecimal digits.
// Anything else gives no bytes, and then nothing is to be sent.
Bytes wahooUnlock(std::string_view setting);
Bytes wahooSimMode(double massKg, double rollingResistance, double windResistance);
Bytes wahooGrade(double grade);

Bytes fecTrackResistance(double grade, double rollingResistance);

}  // namespace pv::ble
