#pragma once

namespace pv {

// The ramp of the start house. distance: metres past the start line.
float startRampHeight(float distance);  // metres above the road
float startRampGrade(float distance);   // percent

inline constexpr float startRampEnd = 6.4f;

}  // namespace pv
