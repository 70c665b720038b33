#include "pv/rides/savable.h"

#include "pv/rides/recorder.h"

namespace pv {

Savable savable(const RideRecorder& recorder) {
  if (recorder.samples().empty()) return Savable::nothingRecorded;
  if (!recorder.sensorPower()) return Savable::simulated;
  if (recorder.simulatedSeconds() > 0) return Savable::partlySimulated;
  return recorder.distance() >= shortestSavedRideM ? Savable::yes : Savable::tooShort;
}

std::string notSavedReason(Savable savable) {
  if (savable == Savable::simulated) return "Not saved: this ride used simulated power";
  if (savable == Savable::partlySimulated) return "Not saved: part of this ride used simulated power";
  return {};
}

std::string notSavedNote(Savable savable) {
  const bool simulated = savable == Savable::simulated || savable == Savable::partlySimulated;
  return simulated ? "Not saved: simulated power." : "Too short to save.";
}

}  // namespace pv
