#pragma once
#include <string_view>

#include "social/social_hub.h"

namespace pvw {

// Tours in the middle of being ridden, for pictures of their screens: "tour-new" shows one before its first stage,
// "tour-stage" has the road of a stage open, "tour-riders" the community's classification.
void fillSampleTours(SocialHub& hub, std::string_view captureTarget);

}  // namespace pvw
