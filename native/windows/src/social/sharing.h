#pragma once
#include "gpx/road_sharing.h"

namespace pvw {

struct SocialHost;

inline constexpr const char* sharingOfflineText = "Pelvantir is offline (--offline): sharing needs the network.";

RoadShelf shelfOf(const SocialHost& host);  // for jobs that send and fetch roads

}  // namespace pvw
