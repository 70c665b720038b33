#pragma once
#include "platform/dialogs.h"
#include "ride/race_cast.h"
#include "ride/ride_choice.h"
#include "rider/rider.h"
#include "roads/known_roads.h"
#include "roads/your_roads.h"
#include "social/social_hub.h"
#include "toolbox/client_log.h"
#include "ui/clicks.h"
#include "ui_driver.h"
#include "workouts/workouts.h"
#include "worlds/worlds.h"

namespace support {

// The communities of one rider at a PC of his own, and all that they stand on. The folder is that of his roads.
struct Communities {
  explicit Communities(const std::string& roadsFolder = "") : roads(roadsFolder) {}
  void list(const std::string& world) {
    pv::WorldEntry& listed = worlds.list.worlds.emplace_back();
    listed.id = listed.title = world;
  }

  pvw::ClientLog log;
  pvw::Rider account;
  UiDriver screen;
  pvw::Worlds worlds;
  pvw::YourRoads roads;
  pvw::KnownRoads knownRoads{worlds, roads};
  const platform::DialogOwner dialogs;
  pvw::Workouts workouts{account, screen.ui, dialogs};
  pvw::RideChoice choice;
  pvw::RaceCast cast{log};
  pvw::SocialHub hub{account,  screen.ui, worlds, knownRoads, roads,
                     workouts, choice,    cast,   log};  // its workers end before the rest
  pvw::Clicks clicks{hub.clicks()};
};

}  // namespace support
