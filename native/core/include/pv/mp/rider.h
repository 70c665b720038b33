#pragma once
#include <cstdint>
#include <utility>

namespace pv::mp {

// Another rider on the road, as room, pace coach and race give them in every step.
struct Rider {
  enum class Kind : std::uint8_t {
    person,     // of the room
    coach,      // the pace coach: there is one
    simulated,  // of a race; the id is the place in its field
  };
  Kind kind = Kind::person;
  std::int32_t id = 0;     // within the kind; people keep theirs from room to room
  float distance = 0;      // metres along the route
  float speed = 0;         // m/s
  float lateral = 0;       // metres to the right of the route's middle
  float phase = 0;         // turns of the crank
  bool synthetic = false;  // a test rider, drawn in a cold blue
  bool silent = false;     // not heard of for so long that he stands where he was last
  float cadence = 0;       // a minute; 0 when unknown
  float scale = 1;
  float stretch = 1;       // across the bicycle
  float lateralSpeed = 0;  // to the right, m/s

  std::pair<Kind, std::int32_t> key() const { return {kind, id}; }
};

}  // namespace pv::mp
