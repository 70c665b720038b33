#pragma once
#include "pv/base/json.h"

namespace pvw {

inline constexpr const char* sharingOfflineText =
    "Pelvantir is offline (--offline): sharing needs the network.";

pv::Json trainingCreation(const pv::Json& document);  // what the service is told of a workout or plan

}  // namespace pvw
