#pragma once
#include <cstdint>
#include <string>
#include <vector>

#include "pv/social/groups.h"
#include "worlds/own_worlds.h"

namespace pvw {

class SocialHub;
struct SocialState;

// The worlds of this PC's list, as the communities' pages tell of them.
std::string worldLine(const SocialHub& hub, const std::string& id);  // its length and climbing
std::int32_t worldPicture(SocialHub& hub, const std::string& id);    // -1 until it is there; asking loads it
std::vector<pv::social::SocialChoice> worldChoices(const SocialHub& hub);  // to ride together on

// Worlds that were built for riders' roads: the rider's own, then those that others share in the rider's groups.
std::vector<OwnWorldEntry> roadWorlds(const SocialState& state);

}  // namespace pvw
