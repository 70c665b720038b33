#pragma once
#include <string>

namespace pv {

class RideRecorder;

inline constexpr double shortestSavedRideM = 200;

// Whether a ride may be saved: at least 200 m, all of it on the power of a sensor. The one place that
// decides.
enum class Savable { yes, nothingRecorded, tooShort, simulated, partlySimulated };
Savable savable(const RideRecorder& recorder);

// Why the rider's own doing keeps the ride from being saved; empty when it is merely short, or savable.
std::string notSavedReason(Savable savable);
// The same in a few words, for the banner at the end of a lap.
std::string notSavedNote(Savable savable);

}  // namespace pv
