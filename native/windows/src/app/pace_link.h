#pragma once

namespace pvw {

struct App;
struct UiAction;
struct UiFrame;

// The pace plan, connected to the program's roads, rides and screens. Main thread.

void attachPacePlan(App& app);               // once the training hub is there
void showPacePlan(App& app, UiFrame& frame);  // for the rider as they are now
void handlePaceAction(App& app, const UiAction& action);

void beginPaceCoach(App& app);  // with a ride; rides without a coach too
void stepPaceCoach(App& app, double seconds);

}  // namespace pvw
