#pragma once
#include <vector>

#include "pv/base/json.h"
#include "pv/math/vector.h"
#include "pv/route/route_line.h"

namespace pv {

// How the stage of an imported road looks: the "ribbon" member of its look. Metres and linear colours.
struct RibbonLook {
  float roadHalfWidth = 3.3f;
  float3 verge = {0.42f, 0.41f, 0.37f};
  float cell = 12, reach = 330, roll = 16;
  float3 ground = {0.36f, 0.40f, 0.30f}, groundDry = {0.47f, 0.45f, 0.33f};
  float farMargin = 9000, farCell = 300, ridgeHeight = 520;
  float3 heath = {0.17f, 0.15f, 0.08f}, snow = {0.78f, 0.80f, 0.84f};
  float markerEvery = 100, markerOffset = 1.6f;
  struct GradeColour {
    float below = 0;  // percent
    float3 colour;
  };
  std::vector<GradeColour> gradeColours;
  float3 asphalt = {0.34f, 0.34f, 0.35f}, line = {0.86f, 0.85f, 0.80f}, roadTint = {1, 1, 1};
  float roadMottle = 0.1f;
};

RibbonLook readRibbonLook(const Json& ribbon);

// A place on the road with the level directions along and across it.
struct RoadPlace {
  float3 point, forward, side;
};
RoadPlace roadPlaceAt(const RouteLine& line, float distance);

}  // namespace pv
