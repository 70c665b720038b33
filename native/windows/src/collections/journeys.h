#pragma once
#include <string>

#include "collections/collections_service.h"
#include "collections/ridden_stage.h"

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
pv::CollectionPlace journeyPlace(const App& app, const std::string& worldId);

// After every step of a ride, and when it is over.
void followJourney(App& app);
void endJourneyStage(App& app, RiddenStage::Reached reached = RiddenStage::Reached::here);

}  // namespace pvw
