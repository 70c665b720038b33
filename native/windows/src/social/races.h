#pragma once
#include "ride/ride_choice.h"
#include "social/social_hub.h"

namespace pvw {

// By the rider's power and weight; none while the power is a guess.
std::optional<std::string> riderCategory(const SocialHub& hub);

// For who has joined it and waits for its start: the service has cancelled it, or has him elsewhere. "" while it is on,
// and while nobody has said otherwise: only a whole list tells.
std::string whyRaceEnded(const SocialHub& hub, const RaceJoin& joined);
// The race that the rider has entered, as the service told it last; none when it isn't listed any more.
std::optional<RaceJoin> enteredRace(const SocialHub& hub, const std::string& id);

// What the rider has ridden in a race of the service. It is kept until the service has it.
void postRaceResult(SocialHub& hub, const std::string& raceId, const pv::social::RaceResult& result);

// Answers of the service: the list, and one race with its riders, which is open from now on.
void showRaces(SocialHub& hub, const pv::Json& answer);
void showRace(SocialHub& hub, const std::string& id, const pv::Json& answer);

}  // namespace pvw
