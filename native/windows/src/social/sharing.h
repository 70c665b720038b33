#pragma once
#include <string>

#include "pv/base/json.h"

namespace pvw {

inline constexpr const char* sharingOfflineText =
    "Pelvantir is offline (--offline): sharing needs the network.";

pv::Json trainingCreation(const pv::Json& document);  // what the service is told of a workout or plan
std::string groupsWith(const pv::Json& creation);     // "Sunday riders, The club": whom it is shared with

}  // namespace pvw
