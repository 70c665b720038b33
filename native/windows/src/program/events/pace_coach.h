#pragma once
#include <vector>

namespace pvw {

struct App;
struct Click;

// The pace plan, connected to the program's roads, rides and screens. Main thread.

void openPacePlan(App& app);    // once the rides are there
void followPacePlan(App& app);  // once a frame: the open sheet waits for its road
std::vector<Click> paceClicks(App& app);

void beginPaceCoach(App& app);  // with a ride; rides without a coach too
void stepPaceCoach(App& app, double seconds, bool waits);

}  // namespace pvw
