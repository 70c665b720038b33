#pragma once
#include <memory>
#include <optional>
#include <string>
#include <utility>

#include "program/ready_world.h"

namespace pvw {

struct App;

// While the page of a road is open its world is made ready, so that "Ride" finds it. What may change until then comes
// with the click: gates, clothes, what was built in the Studio. Main thread.
struct RoadAhead {
  std::string world;  // of the open page; "": none
  double since = 0;   // seconds, when it was opened
  // What its page shows of the road: its length and climbing. None while the profile has to come.
  std::optional<std::pair<double, double>> shown;
  std::shared_ptr<WorldAhead> ahead;
  double emptySince = 0;  // seconds, when the last world was left; 0: nothing of it is kept any more
};

void followOpenRoad(App& app);  // every turn on the pages
void leaveOpenRoad(App& app);   // frees what nobody will ride
void keepTextures(App& app);    // a world was left: most of its textures serve the next one, for some minutes

// For the thread that loads a ride's world: the open road's, if it is this one; null when it isn't.
std::shared_ptr<WorldAhead> takeWorldAhead(App& app, const std::string& worldId);

// What has to be done for a ride in this world.
WorldOrder worldOrder(App& app, const std::string& worldId, Store& store);

}  // namespace pvw
