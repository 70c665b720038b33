#pragma once
#include <string>

#include "ride/ride_road.h"
#include "worlds/collections_service.h"
#include "worlds/ridden_stage.h"

namespace pvw {

struct App;
struct UiFrame;

// The journeys in the program. Main thread.
struct Journeys {
  CollectionsService service;
  RiddenStage ridden;
  bool pageOpen = false;  // in the last frame
};

// Before the pages are drawn.
void updateJourneys(App& app);

// Which stage of a journey the world is; none when it is in none.
JourneyStage journeyPlace(const App& app, const std::string& worldId);

void followJourney(App& app);  // after every step of a ride
// The rider came to the end of the road: ridden back, a road counts only as far as it was ridden before.
void reachJourneyStageEnd(App& app, double agoS);
void leaveJourneyStage(App& app);  // the ride is over

}  // namespace pvw
