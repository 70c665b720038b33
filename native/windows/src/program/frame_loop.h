#pragma once

namespace pvw {

struct App;

inline constexpr double longestStep = 0.1;  // seconds in which the ride moves at once

// Turns until the rider leaves.
void runFrames(App& app);

// What the rider did, what workers brought, then the page or the ride.
void takeTurn(App& app);

// How many seconds a frame moves the ride: all that the picture before it took, or a slow picture would slow
// the ride. With vertical sync whole refresh periods, so that it advances as evenly as the display; what they
// are short of the real time is owed, and comes back little by little. A standstill of more than two seconds is
// none of the rider's time and counts as one step.
double frameStep(double seconds, double refreshHz, bool vsync, double& owedS);

}  // namespace pvw
