#include "home/home_state.h"

#include "toolbox/rider_file.h"

namespace pvw {

namespace {
constexpr const char* fileName = "ride-home.json";
}

HomeState loadHomeState() {
  const pv::Json file = readRiderFile(fileName);
  return {pv::jsonStringOr(file["lastRoad"], ""), file["firstRideAsked"].asBool().value_or(false)};
}

void saveHomeState(const HomeState& state) {
  keepRiderFile(
      fileName,
      pv::Json::object().set("lastRoad", state.lastRoad).set("firstRideAsked", state.firstRideAsked).dump(2));
}

}  // namespace pvw
