#pragma once
#include <string>
#include <vector>

namespace pvw {

struct App;
struct UiAction;
struct Click;
struct RidePlace;

// Connects the front page with the program. Main thread.

void prepareFrontPage(App& app);  // once: reads what lies beside the program and in the rider's folder
void goToFrontPage(App& app);     // and asks for what is new

// How far the rider has come on the roads and in the journeys: his own, whoever rides here besides.
void loadHisProgress(App& app);
void forgetHisProgress(App& app);

// The ride that runs can be gone on with from where the rider is.
void keepRidePlace(App& app);
// The road that was ridden last: today's workout is offered there. Roads of the rider's own have another page.
void rememberRoad(App& app, const std::string& id);

// Before the very first ride without a trainer the rider is asked about one, since such rides are not saved. True
// when this action waits for the answer.
bool asksForTrainer(App& app, const UiAction& action);
void rideWithNewTrainer(App& app);  // once a frame: it rides on when a trainer was connected

// What the pages ask for.
void openWorld(App& app, const UiAction& action);
void rideWorld(App& app, const UiAction& action);
void rideRoad(App& app, const UiAction& action);  // one of the rider's own
std::vector<Click> frontPageClicks(App& app);
void openRoadForWorkout(App& app);  // that was chosen for the next ride

}  // namespace pvw
