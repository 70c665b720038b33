#pragma once
#include <string>

namespace pvw {

// Where this PC keeps what was published for a world, for rides without a network.
std::string keptEditsPath(const std::string& folder, const std::string& worldId);

}  // namespace pvw
