#pragma once
#include <map>
#include <string>

#include "social/social_hub.h"

namespace pvw {

// Shows an answer with the rider's groups; rideLines are their next rides by the group's id.
void applyGroups(SocialHub& hub, const pv::Json& answer, const std::map<std::string, std::string>& rideLines);

}  // namespace pvw
