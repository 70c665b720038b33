#pragma once
#include <cstdint>
#include <vector>

#include "pv/mp/rider.h"

namespace pv::races {

// The user's own rider among all others: steers through the bunch and takes the draft. Kept from frame to
// frame, in every ride, with or without a race. Route distances.
struct WheelFollow {
  bool tightPack = true;  // close riding, with shoulders that touch nobody

  // Results of the last step.
  float offset = 0;           // metres beside the route's middle
  float draftSaving = 0;      // share of the drag, 0 to 0.45
  std::int32_t wheelId = -1;  // the rider ahead whose line it takes; -1: nobody

  double lateral = 0;
  int passSide = 0;  // of the pass that is under way
  struct Near {
    double distance, speed, lateral;
    std::int32_t id;
  };
  std::vector<Near> near;  // within 30 m; kept for its memory
};

enum class Steering { none, amongRiders };

// One frame. Answers the share of the drag that the riders ahead take away.
float followWheels(WheelFollow& state, float userDistance, double userSpeed,
                   const std::vector<mp::Rider>& riders, double dt, Steering steering);

}  // namespace pv::races
