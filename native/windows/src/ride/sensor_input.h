#pragma once
#include <optional>
#include <string>

#include "pv/rides/recorder.h"

namespace pv {
struct Ride;
}

namespace pvw {

struct SensorRoles;

// Turns what the sensors measure into the inputs of the ride.
class SensorInput {
 public:
  void begin(const pv::Ride& ride, double now);  // a ride starts; its own power is the one without sensors

  // Once a frame, before the ride's step. now: seconds. powerIsComing: a sensor of the rider's is being connected.
  void apply(const SensorRoles& roles, bool powerIsComing, double now, pv::Ride& ride);
  void useSimulated();  // the rider won't wait for a sensor

  pv::PowerFrom powerFrom() const;
  bool sensorPower() const { return source_ == Source::sensor; }
  bool powerLost() const { return source_ == Source::lost; }
  const std::string& powerKind() const { return powerKind_; }  // "trainer" or "power meter"
  double ownPowerW() const { return ownPowerW_; }  // the ride's, which comes back without a sensor
  const std::optional<double>& cadence() const { return cadence_; }
  const std::optional<double>& heartRate() const { return heartRate_; }

 private:
  enum class Source {
    simulated,
    sensor,
    lost,
    awaited,  // a sensor of the rider's is being connected: simulated watts would spoil the ride
  };
  Source sourceOf(const SensorRoles& roles, bool powerIsComing, double now) const;

  Source source_ = Source::simulated;
  std::string powerKind_;
  float ownPowerW_ = 0;
  double awaitUntil_ = 0;
  bool cadenceSeen_ = false;  // a sensor that only ever says 0 is none
  std::optional<double> cadence_, heartRate_;
};

}  // namespace pvw
