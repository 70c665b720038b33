#include "home/front_page.h"

#include <algorithm>

#include "home/screens/road_screens.h"
#include "roads/known_roads.h"
#include "toolbox/network.h"
#include "ui/ui_frame.h"
#include "ui/ui_impl.h"
#include "ui/ui_numbers.h"
#include "worlds/store/store.h"
#include "worlds/world_files.h"
#include "worlds/world_page.h"
#include "worlds/world_pictures.h"
#include "worlds/worlds.h"

namespace pvw {
namespace {

std::string statusLine(const Worlds& worlds, const FrontPageInput& input) {
  if (input.offline) return "Offline: only what is on this PC can be ridden";
  const bool noServer = worlds.store && !worlds.store->hasServer() && !worlds.notHere.empty();
  return noServer || networkBackoffActive() ? "No connection: only what is on this PC can be ridden" : "";
}

void refreshHome(FrontPage& front, Worlds& worlds, const KnownRoads& roads, const FrontPageInput& input) {
  HomeView& home = front.home;
  if (home.sample) return;
  const pv::HomeCardInput card{worlds.list,          worlds.rideProgress, worlds.featured.id,
                               front.state.lastRoad, input.workoutToday,  front.series,
                               input.imperial};
  static_cast<pv::HomeCard&>(home) = pv::chooseHomeCard(card);
  home.present = true;
  home.offline = input.offline || networkBackoffActive();
  home.picture = cardPicture(worlds, home.world);
  home.profile = home.world.empty() ? nullptr : roads.road(home.world).profile;
}

// In a large window the small pictures are blurred. Only the first cards: a large one takes 6 MB.
void sharpenCards(Worlds& worlds, const Ui& ui) {
  constexpr std::size_t cards = 8;
  constexpr float largeWindow = 1.2f;
  if (ui.page != Page::Home || ui.impl->scale < largeWindow) return;
  for (std::size_t i = 0; i < std::min(cards, worlds.list.worlds.size()); ++i)
    requestWorldPicture(worlds, worlds.list.worlds[i], PictureSize::large);
}

void refreshRoute(FrontPage& front, Worlds& worlds, Ui& ui) {
  front.route = worlds.list.find(ui.about(Page::Route));
  if (ui.page != Page::Route) return;
  if (!front.route) return ui.goHome();  // it has gone from the list
  if (front.route->largePicture < 0)
    requestWorldPicture(worlds, *front.route, PictureSize::large, Urgency::next);
}

}  // namespace

void refreshWorldList(const FrontPage& front, Worlds& worlds, Ui& ui) {
  if (drainWorldEvents(worlds, &ui)) requestHomeData(worlds);
  featureTodaysWorld(worlds);
  if (ui.page != Page::Ride) refreshOwnWorlds(worlds, front.ownWorlds);
}

void refreshFrontPage(FrontPage& front, Worlds& worlds, const KnownRoads& roads, Ui& ui,
                      const FrontPageInput& input) {
  front.catalog.list = &worlds.list;
  front.catalog.statusLine = statusLine(worlds, input);
  refreshHome(front, worlds, roads, input);
  sharpenCards(worlds, ui);
  refreshRoute(front, worlds, ui);
}

void showFrontPage(const FrontPage& front, UiFrame& frame) {
  frame.catalog = &front.catalog;
  frame.home = &front.home;
  frame.route = front.route;
}

std::optional<RideStart> rideOnPage(const Worlds& worlds, const Ui& ui) {
  if (ui.page == Page::Road)
    return RideStart{.road = ui.about(Page::Road), .startM = chosenRoadStart(*ui.impl)};
  const pv::WorldEntry* world = worlds.list.find(ui.about(Page::Route));
  if (ui.page != Page::Route || !world) return std::nullopt;
  const StartPoint& start = ui.impl->state<StartPoint>();
  const double chosen = start.world == world->id ? start.distanceM : -1;
  return RideStart{.road = world->id, .startM = chosen >= 0 ? chosen : world->resumeM};
}

}  // namespace pvw
