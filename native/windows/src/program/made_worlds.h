#pragma once
#include <string>

namespace pvw {

struct App;

// The worlds that the builder made from the rider's lands and roads.

// Opens its page, or the world itself while the list doesn't know it yet. Does nothing during a ride.
enum class MadeFrom { land, road };
void openMadeWorld(App& app, const std::string& worldId, MadeFrom source);

}  // namespace pvw
