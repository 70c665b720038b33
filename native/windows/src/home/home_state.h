#pragma once
#include <string>

namespace pvw {

// What the home page remembers from one run to the next, in ride-home.json.
struct HomeState {
  std::string file = "ride-home.json";  // each rider of this PC has his own
  std::string lastRoad;                 // id of the world that was ridden last
  bool firstRideAsked = false;          // about a trainer, before the first ride on this PC
};

HomeState loadHomeState(const std::string& rider);
void saveHomeState(const HomeState& state);

}  // namespace pvw
