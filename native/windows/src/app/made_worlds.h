#pragma once
#include <string>

namespace pvw {

struct App;

// The worlds that the builder made from the rider's lands and roads. While a world is open or loading the first
// two do nothing.

void rideLandWorld(App& app, const std::string& worldId);  // opens its page
void rideRoadWorld(App& app, const std::string& worldId, const std::string& roadId);
// The service has deleted it: so does this PC, with all that was kept for it.
void forgetWorld(App& app, const std::string& worldId);

}  // namespace pvw
