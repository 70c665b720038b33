#pragma once
#include <span>

namespace pv::mp {

// Somebody in a bunch, and how far from his place he is drawn. All in metres.
struct Neighbour {
  float distance = 0, lateral = 0;
  float ahead = 0, aside = 0;
  bool held = false;  // stays where he is: the others make room
};

// Races reckon with narrower and shorter riders than one sees. For so many seconds everybody moves away from elbows
// and wheels that touch his own, and back to his place where there is room.
void makeElbowRoom(std::span<Neighbour> bunch, double seconds);

}  // namespace pv::mp
