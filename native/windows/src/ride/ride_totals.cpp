/*
 * Adds the last step of a ride to running totals, with climbing measured against a reference
 * height that moves when the road is more than a metre away from it.
 */
#include "ride/ride_totals.h"

#include <cmath>

#include "pv/ride/ride.h"

namespace pvw {

void RideTotals::add(const pv::Ride& ride) {
  if (ride.stepS <= 0) return;
  distanceM += ride.stepM;
  movingS += ride.stepS;
  energyJ += ride.powerW * ride.stepS;
  const double elevation = ride.elevationM;
  // Negated so that a difference that is not a number also resets the reference.
  if (!elevation_ || !(std::abs(elevation - *elevation_) <= 30)) {
    elevation_ = elevation;
  } else if (elevation > *elevation_ + 1) {
    climbedM += elevation - *elevation_;
    elevation_ = elevation;
  } else if (elevation < *elevation_ - 1) {  // the saved ride doesn't count smaller dips either
    elevation_ = elevation;
  }
}

}  // namespace pvw
