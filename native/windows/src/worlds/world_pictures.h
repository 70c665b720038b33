#pragma once
#include <string>

#include "pv/world/world_list.h"
#include "worlds/world_jobs.h"

// Requests of the pages, cheap enough for every frame: each picture and catalogue is fetched once in a run, a route
// with each opening of its page, and all again when the network was gone. The answers arrive as world events.
namespace pvw {

struct Worlds;

enum class Urgency { whenIdle, next };  // next: before all that waits

void requestWorldPicture(Worlds& worlds, const pv::WorldEntry& world, PictureSize size,
                         Urgency urgency = Urgency::whenIdle);
void requestWorldRoute(Worlds& worlds, const std::string& worldId, Urgency urgency = Urgency::whenIdle);
// "Ride" fetches the newest version: a page has to show that one's road too. What is known stays until it has come.
void askForRouteAnew(Worlds& worlds, const std::string& worldId);
void forgetWorldRoute(Worlds& worlds, const std::string& worldId);       // it is another one now
bool routeUnanswered(const Worlds& worlds, const std::string& worldId);  // for want of a network
// Whether it rides without the network; asked anew with each call, since that changes.
void requestWorldManifest(Worlds& worlds, const std::string& worldId);

// Seconds for a newer list. At the start the pages' pictures wait behind it; who asks again has them.
double listPatience(const Worlds& worlds);
// On the loader, behind a request: when the network is gone, its key of Worlds::asked is asked again later.
void noteIfUnanswered(Worlds& worlds, const std::string& key);
// Once the network may be back.
void askAgain(Worlds& worlds);

// All that the home page shows: the newest catalogue, and picture and state of every world.
void requestHomeData(Worlds& worlds);

// The picture for a large card, or the small one until that has come. -1 for none.
std::int32_t cardPicture(Worlds& worlds, const std::string& id);

// Worlds of riders have no picture on the server; one is taken when they are ridden.
std::string madeCardPath(const Worlds& worlds, const std::string& worldId);

}  // namespace pvw
