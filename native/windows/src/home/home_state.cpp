#include "home/home_state.h"

#include "toolbox/rider_file.h"

namespace pvw {

HomeState loadHomeState(const std::string& rider) {
  const std::string name = ownRiderFile("ride-home.json", rider);
  const pv::Json file = readRiderFile(name);
  return {name, pv::jsonStringOr(file["lastRoad"], ""), file["firstRideAsked"].asBool().value_or(false)};
}

void saveHomeState(const HomeState& state) {
  keepRiderFile(
      state.file,
      pv::Json::object().set("lastRoad", state.lastRoad).set("firstRideAsked", state.firstRideAsked).dump(2));
}

}  // namespace pvw
