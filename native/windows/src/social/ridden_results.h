#pragma once
#include <string>

#include "social/social_hub.h"

// What the rider has ridden in races and tours. A result waits on this PC, also for the next run, until the service
// has taken or refused it, and only the rider who rode it sends it.
namespace pvw {

// event: "race" or "tour", with its id. result: as the service wants it.
void keepResult(SocialHub& hub, const std::string& event, const std::string& id, const pv::Json& result);
// What the rider has ridden in a race and the service doesn't have yet.
std::optional<pv::social::RaceResult> waitingResult(SocialHub& hub, const std::string& race);
bool stageResultWaits(SocialHub& hub, const std::string& tour);
// Once a frame: sends what waits after each new result, and whenever the tours are asked for.
void sendKeptResults(SocialHub& hub);

}  // namespace pvw
