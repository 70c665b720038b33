#pragma once
#include <array>
#include <vector>

#include "road_rows.h"

namespace pv {

class RoadGround;
struct MeshBuilder;
struct RibbonLook;
struct VertexColour;

// A point beside the road, as seen from the edge of its asphalt.
struct BesideRoad {
  float out = 0;   // metres to the side
  float down = 0;  // metres below the edge
};

// What lies between the asphalt and the land on one side of a row: a verge, and where the land is not as high
// as the road, level ground or a bank that leads on to it.
struct RoadSide {
  BesideRoad verge, foot;  // where each ends; equal where the verge ends in the ground
  // On another pass's asphalt there is no verge: it dives below.
  bool onAsphalt() const { return verge.out <= 0 && verge.down > 0; }
  BesideRoad edge() const { return onAsphalt() ? verge : BesideRoad{}; }  // where the verge begins
};

// How one row of the road stands on the land.
struct RoadSection {
  std::array<RoadSide, 2> sides;  // to the place's side, and opposite
  float clearance = 0;            // above the road that goes through below; 0 where there is none
  float sunk = 0;                 // the asphalt's depth where it runs into an earlier one
  bool bridge() const { return clearance > 0; }
  bool meetsAsphalt() const { return sides[0].onAsphalt() || sides[1].onAsphalt(); }
};

std::vector<RoadSection> layRoadSections(const RoadRows& rows, const RoadGround& ground,
                                         const RibbonLook& look);

}  // namespace pv
