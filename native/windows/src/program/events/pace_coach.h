#pragma once

namespace pvw {

struct App;
struct UiAction;

// The pace plan, connected to the program's roads, rides and screens. Main thread.

void openPacePlan(App& app);                              // once the rides are there
bool handlePaceAction(App& app, const UiAction& action);  // false: an unknown word

void beginPaceCoach(App& app);  // with a ride; rides without a coach too
void stepPaceCoach(App& app, double seconds, bool waits);

}  // namespace pvw
