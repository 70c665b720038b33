#pragma once
#include <string>

namespace pvw {

class SocialHub;

inline constexpr const char* sharingOfflineText = "Pelvantir is offline (--offline): sharing needs the network.";

// The rider has deleted a road, workout or plan on this PC: nobody shall find it at the service either. Other ids than
// those of shared things are ignored.
void withdrawShared(SocialHub& hub, const std::string& shareId);

}  // namespace pvw
