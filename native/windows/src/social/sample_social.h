#pragma once
#include <string_view>

#include "social/social_hub.h"

namespace pvw {

// A believable community for pictures of the screens, read as the service's own answers are. Some pictures
// show more than the others: "groups-standing" a warning, "community-manage" an invitation, "events",
// "home-events" and "communities" rides of other riders.
void fillSampleSocial(SocialHub& hub, std::string_view captureTarget);

}  // namespace pvw
