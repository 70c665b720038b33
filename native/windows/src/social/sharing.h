#pragma once

namespace pvw {

inline constexpr const char* sharingOfflineText =
    "Pelvantir is offline (--offline): sharing needs the network.";

}  // namespace pvw
