#include "ride/ride_totals.h"

#include <cmath>

#include "pv/ride/ride.h"

namespace pvw {

void RideTotals::add(const pv::Ride& ride, double dt) {
  if (ride.paused) return;
  const double speed = ride.speedKmh / 3.6;
  if (speed > 0.3) {
    distanceM += speed * dt;
    movingS += dt;
    energyJ += ride.powerW * dt;
  }
  const double elevation = ride.elevationM;
  if (!elevation_ || !(std::abs(elevation - *elevation_) <= 30)) {
    elevation_ = elevation;
  } else if (elevation > *elevation_ + 1) {
    climbedM += elevation - *elevation_;
    elevation_ = elevation;
  } else if (elevation < *elevation_) {
    elevation_ = elevation;
  }
}

}  // namespace pvw
