#pragma once
#include <cstdint>
#include <string>
#include <vector>

// Which of the rider's connected sensors does what.
namespace pv {

enum class PowerSource { none, powerMeter, trainer };

struct PrimaryCandidate {
  std::string id;
  bool connected = false;
  bool powerMeter = false;
  bool trainer = false;  // can be steered
  bool powerSource = false;
  bool heartRate = false;
  std::int64_t connectOrder = 0;  // the later link has the larger one
  double valueTime = -1e18;       // when it last sent a figure above 0, in seconds
};

// Ids; empty when there is none.
struct PrimaryChoice {
  std::string powerId;    // drives the ride
  std::string trainerId;  // receives the slope
  std::string heartRateId;

  bool operator==(const PrimaryChoice&) const = default;
};

// Whether a power source is on another bicycle, or only just awake: it last gave watts so much earlier than another
// one. A trainer's flywheel goes on giving when legs stop, but not for so long. Seconds.
inline bool isIdleBeside(double gaveAt, double otherGaveAt) {
  constexpr double longestS = 2.5;  // a value that is 3 s old counts as lost
  return otherGaveAt > gaveAt + longestS;
}

// A power meter goes before a trainer's own power, a pinned device before all others. A chosen device stays
// while it sends; once silent, it gives way to one that does.
PrimaryChoice choosePrimaries(const std::vector<PrimaryCandidate>& candidates, const std::string& pinnedPower,
                              const std::string& pinnedHeartRate, const PrimaryChoice& current, double now);

// The device's role in words; empty when it is not connected.
std::string roleLabel(const PrimaryCandidate& candidate, const PrimaryChoice& choice);

}  // namespace pv
