#pragma once
#include <string>
#include <vector>

#include "pv/math/vector.h"

// Recordings of roads for tests, made on the spot.
namespace support {

// A GPX file of points in metres: x to the east, y up, z to the south. With times when they are so many seconds
// apart.
std::string gpxOf(const std::vector<pv::float3>& points, const std::string& name = "Made",
                  int secondsApart = 0);

std::vector<pv::float3> hillyLoop();  // 3 km around
// What barometers and satellites make of a road that is ridden again: heights that drift, and a line beside
// the first one.
std::vector<pv::float3> thereAndBack();  // 3 km up a valley and back, 8 m higher at the end
std::vector<pv::float3> fiveLaps();      // 1.3 km each, 2 m higher each time
enum class Crossing { drift, bridge, slantingBridge };
// An eight: 4 m apart by drift, or 6 m by a bridge, at right angles or at a small one.
std::vector<pv::float3> crossing(Crossing kind);
std::vector<pv::float3> crossingAt(float degrees);  // an eight; one pass drifts by 2 m
std::vector<pv::float3> andBack(std::vector<pv::float3> there);

// What devices get wrong on level roads.
// 5 km around and across the first metres, 6 m higher by drift, and some metres on. The start lies at 10 m.
std::vector<pv::float3> homeAgain(float acrossM = 30, float onM = 50);
// 2 km there and back; 8 m higher by a rest of 20 points at the turn
std::vector<pv::float3> restAtTheTurn();
std::vector<pv::float3> wanderingRest();  // 3 km; in the middle four rings of 14 m, each 5 m higher
std::vector<pv::float3> wrongHeights();   // 6 km with one, two and three heights that are far off
std::vector<pv::float3> homeBelow(float metres);  // 5 km around, back to 14 m beside the start
std::vector<pv::float3> belowACliff();  // 6 km; a terrain model lifts the road by 110 m and drops it again

std::vector<pv::float3> hairpins(float apartM);  // eight legs of 300 m up a slope
std::vector<pv::float3> sharpHairpin(float degrees);  // between two legs of 400 m
std::vector<pv::float3> steepRoad();             // 35 % all the way

}  // namespace support
