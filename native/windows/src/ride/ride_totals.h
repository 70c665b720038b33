#pragma once
#include <optional>

namespace pv {
struct Ride;
}

namespace pvw {

// What a rider has done since the start of the ride, or of the lap, by the ride's clock.
struct RideTotals {
  double distanceM = 0;
  double movingS = 0;
  double energyJ = 0;
  double climbedM = 0;

  void add(const pv::Ride& ride);  // its last step
  double averagePowerW() const { return movingS > 0 ? energyJ / movingS : 0; }

 private:
  // Climbing counts in steps of a metre; a jump to another stage isn't climbed.
  std::optional<double> elevation_;
};

}  // namespace pvw
