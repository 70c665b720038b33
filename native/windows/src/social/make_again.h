#pragma once
#include <cstdint>
#include <string>

#include "toolbox/social_client.h"

namespace pvw {

// The second try of a POST whose answer got lost. What the first one made may stand in the service's list: then this is
// the answer, and nothing is made twice. firstTryMs: when it was sent. Blocks.
SocialResult makeAgain(SocialClient& client, const std::string& path, const pv::Json& body,
                       const std::string& session, std::int64_t firstTryMs);

}  // namespace pvw
