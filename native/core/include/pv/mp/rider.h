#pragma once
#include <cstdint>

namespace pv::mp {

// Another rider on the road, as room, pace coach and race give them to the renderer in every frame.
struct Rider {
  static constexpr std::int32_t coachId = 9001;
  static constexpr std::int32_t firstBotId = 20000;  // all ids below, but the coach's, are riders of the room

  std::int32_t id = 0;
  float distance = 0;      // metres along the route
  float speed = 0;         // m/s
  float lateral = 0;       // metres to the right of the route's middle
  float phase = 0;         // turns of the crank
  bool synthetic = false;  // a test rider, drawn in a cold blue
  float cadence = 0;       // a minute; 0 when unknown
  float scale = 1;
  float stretch = 1;       // across the bicycle
  float lateralSpeed = 0;  // to the right, m/s
};

}  // namespace pv::mp
