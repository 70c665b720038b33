#pragma once
#include <string>

namespace pvw {

// What the home page remembers from one run to the next, in ride-home.json.
struct HomeState {
  std::string lastRoad;         // id of the world that was ridden last
  bool firstRideAsked = false;  // about a trainer, before the first ride
};

HomeState loadHomeState();
void saveHomeState(const HomeState& state);

}  // namespace pvw
