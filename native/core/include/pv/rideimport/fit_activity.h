#pragma once
#include <span>
#include <vector>

#include "pv/rideimport/records.h"

namespace pv::rideimport {

// FIT files also hold settings and daily monitoring: those are refused with this message, which is a code.
inline constexpr const char* notActivity = "not-activity";

ParsedActivity readFitActivity(std::span<const unsigned char> bytes);  // throws Failure

// Of several files in one, those that are activities. Throws Failure when there is none.
std::vector<ParsedActivity> readFitActivities(std::span<const unsigned char> bytes);

}  // namespace pv::rideimport
