#pragma once

namespace pvw {

struct App;

inline constexpr double longestStep = 0.1;  // seconds, however long the program stood still

// Turns until the rider leaves.
void runFrames(App& app);

// What the rider did, what workers brought, then the page or the ride.
void takeTurn(App& app);

// How far a frame moves the ride. With vertical sync whole refresh periods, so that it advances as evenly as
// the display; never more than a tenth of a second, however long the program stood still.
double frameStep(double seconds, double refreshHz, bool vsync);

}  // namespace pvw
