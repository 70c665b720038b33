/*
 * Reads a road's look from JSON over the built-in defaults, and finds the point and the level
 * directions of a place on the road.
 */
#include "ribbon_look.h"

#include <algorithm>

namespace pv {

RibbonLook readRibbonLook(const Json& ribbon) {
  RibbonLook look;
  // The present value is the fallback, so a member without a number keeps its default.
  const auto number = [&](const char* key, float& value) { value = ribbon[key].numberOr(value); };
  const auto colour = [&](const char* key, float3& value) { value = jsonColor(ribbon[key], value); };
  number("roadHalfWidth", look.roadHalfWidth);
  colour("verge", look.verge);
  number("cell", look.cell);
  number("reach", look.reach);
  number("roll", look.roll);
  colour("ground", look.ground);
  colour("groundDry", look.groundDry);
  number("farMargin", look.farMargin);
  number("farCell", look.farCell);
  number("ridgeHeight", look.ridgeHeight);
  colour("heath", look.heath);
  colour("snow", look.snow);
  number("markerEvery", look.markerEvery);
  number("markerOffset", look.markerOffset);
  colour("asphalt", look.asphalt);
  colour("line", look.line);
  colour("roadTint", look.roadTint);
  number("roadMottle", look.roadMottle);
  for (const Json& item : ribbon["gradeColours"].items()) {
    // An entry is its limit and three channels; those of another length are dropped.
    if (item.size() != 4) continue;
    look.gradeColours.push_back(
        {item.at(0).numberOr(0), {item.at(1).numberOr(0), item.at(2).numberOr(0), item.at(3).numberOr(0)}});
  }
  // Steps of nothing would never end.
  look.cell = std::max(look.cell, 2.0f);
  look.farCell = std::max(look.farCell, 50.0f);
  look.markerEvery = std::max(look.markerEvery, 10.0f);
  return look;
}

RoadPlace roadPlaceAt(const RouteLine& line, float distance) {
  constexpr float reach = 1.5f;
  // The direction spans 3 m around the place, and less at the ends: at distance 0 it runs from 0
  // to 1.5 m.
  const float3 forward = levelDirection(line.pointAt(std::max(distance - reach, 0.0f)),
                                        line.pointAt(std::min(distance + reach, line.length())));
  // Forward turned by a quarter: (0, 0, 1) gives (1, 0, 0).
  return {line.pointAt(distance), forward, {forward.z, 0, -forward.x}};
}

}  // namespace pv
