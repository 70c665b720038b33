#pragma once
#include <cstdint>
#include <string>
#include <vector>

#include "pv/world/home_card.h"
#include "pv/world/world_list.h"

// What the front page and a world's page show. Filled once a frame.
namespace pvw {

struct RouteProfile;

enum class UpdateState : std::int32_t { none = 0, downloading = 1, ready = 2, restarting = 3 };

struct CatalogView {
  const std::vector<pv::WorldEntry>* worlds = nullptr;
  std::string statusLine;  // "Offline: …", or nothing
  std::string updateLine;
  UpdateState updateState = UpdateState::none;
};

// The large card, and the lines around it.
struct HomeView : pv::HomeCard {
  bool present = false;
  bool sample = false;  // made up for a picture
  std::string fitnessLine;
  std::int32_t picture = -1;
  const RouteProfile* profile = nullptr;  // of the road
  std::int32_t savedRoads = 0;  // of the rider's own
  bool offline = false;
};

struct RouteView {
  const pv::WorldEntry* world = nullptr;
  const RouteProfile* profile = nullptr;  // null until it was asked for
};

}  // namespace pvw
