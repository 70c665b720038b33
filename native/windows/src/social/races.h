#pragma once
#include "social/social_hub.h"

namespace pvw {

struct RaceJoin;

// By the rider's power and weight; none while the power is a guess.
std::optional<std::string> riderCategory(const SocialHub& hub);

// For who has joined it and waits for its start: the service has cancelled it, or has him elsewhere. "" while it is on,
// and while nobody has said otherwise: only a whole list tells.
std::string whyRaceEnded(const SocialHub& hub, const RaceJoin& joined);

// What the rider has ridden in a race of the service. It is kept until the service has it.
void postRaceResult(SocialHub& hub, const std::string& raceId, const pv::social::RaceResult& result);

// Answers of the service: the list, and one race with its riders, which is open from now on.
void showRaces(SocialHub& hub, const pv::Json& answer);
void showRace(SocialHub& hub, const std::string& id, const pv::Json& answer);

}  // namespace pvw
