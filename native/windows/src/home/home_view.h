#pragma once
#include <cstdint>
#include <string>

#include "pv/world/home_card.h"
#include "worlds/catalog_view.h"

// What the front page shows. Filled once a frame.
namespace pvw {

struct RouteProfile;

// The large card, and the lines around it.
struct HomeView : pv::HomeCard {
  bool present = false;
  bool sample = false;  // made up for a picture
  std::string fitnessLine;
  std::int32_t picture = -1;
  const RouteProfile* profile = nullptr;  // of the road
  std::int32_t savedRoads = 0;            // of the rider's own
  bool offline = false;
};

}  // namespace pvw
