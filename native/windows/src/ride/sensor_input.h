#pragma once
#include <optional>

#include "pv/ride/power_from.h"

namespace pv {
struct Ride;
}

namespace pvw {

struct SensorRoles;

// Turns what the sensors measure into the inputs of the ride, and is the one to say whose watts move it.
class SensorInput {
 public:
  void begin(const pv::Ride& ride);  // a ride starts; its own power is the one without sensors

  // Once a frame, before the ride's step. powerMayCome: the rider has a trainer or power meter that may still speak.
  void apply(const SensorRoles& roles, bool powerMayCome, double now, pv::Ride& ride);
  void useSimulated();  // the rider won't wait, until a sensor speaks or the ride ends

  pv::PowerFrom powerFrom() const { return powerFrom_; }
  double missingFor(double now) const;  // seconds; 0 while somebody's watts are there
  const std::optional<double>& cadence() const { return cadence_; }
  const std::optional<double>& heartRate() const { return heartRate_; }

 private:
  pv::PowerFrom sourceOf(const SensorRoles& roles, bool powerMayCome) const;

  pv::PowerFrom powerFrom_ = pv::PowerFrom::simulated;
  bool heard_ = false;   // a sensor has spoken in this ride
  bool waits_ = true;    // for one of the rider's
  float ownPowerW_ = 0;  // the ride's, which comes back without a sensor
  double missingSince_ = 0;
  bool cadenceSeen_ = false;  // a sensor that only ever says 0 is none
  std::optional<double> cadence_, heartRate_;
};

}  // namespace pvw
