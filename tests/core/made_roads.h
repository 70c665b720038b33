#pragma once
#include <string>
#include <vector>

#include "pv/math/vector.h"

// Recordings of roads for tests, made on the spot.
namespace support {

// A GPX file of points in metres: x to the east, y up, z to the south.
std::string gpxOf(const std::vector<pv::float3>& points, const std::string& name = "Made");

std::vector<pv::float3> hillyLoop();             // 3 km around
std::vector<pv::float3> thereAndBack();          // 1.5 km up a slope and back, 6 m higher at the end
std::vector<pv::float3> hairpins(float apartM);  // eight legs of 300 m up a slope
std::vector<pv::float3> steepRoad();             // 35 % all the way

}  // namespace support
