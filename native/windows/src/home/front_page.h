#pragma once
#include <optional>
#include <vector>

#include "home/home_state.h"
#include "home/home_view.h"
#include "ride/ride_start.h"
#include "ui/ui.h"
#include "worlds/own_worlds.h"

namespace pvw {

class KnownRoads;
struct UiFrame;
struct Worlds;

// The pages that a rider sees before a ride: what they show, and what they remember.
struct FrontPage {
  CatalogView catalog;
  HomeView home;
  const pv::WorldEntry* route = nullptr;  // the world whose page is open
  HomeState state;
  std::vector<pv::HomeSeries> series;     // WorldEntry::collection counts them
  std::vector<OwnWorldSource> ownWorlds;  // who knows worlds that riders made adds a function
  std::vector<UiAction> heldRide;         // waits for the answer whether a trainer is to be connected first
  bool trainerFirst = false;              // and was answered: until the sheet with the sensors is closed
};

struct FrontPageInput {
  bool offline = false;  // asked for on the command line
  bool imperial = false;
  std::optional<pv::HomeWorkout> workoutToday = {};  // of the plan that the rider follows
};

// Once a frame before the pages are drawn, both cheap while nothing changes. The first may change the list of worlds,
// on any page: who holds a place in it finds that anew in between.
void refreshWorldList(const FrontPage& front, Worlds& worlds, Ui& ui);
void refreshFrontPage(FrontPage& front, Worlds& worlds, const KnownRoads& roads, Ui& ui,
                      const FrontPageInput& input);
void showFrontPage(const FrontPage& front, UiFrame& frame);

// Where a ride begins that is started on the open page; none where no road is shown.
std::optional<RideStart> rideOnPage(const Worlds& worlds, const Ui& ui);

}  // namespace pvw
