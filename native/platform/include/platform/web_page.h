#pragma once
#include <string>

namespace platform {

// In the rider's browser. Only addresses that begin with "https://"; false when there is nothing to open it with.
bool openWebPage(const std::string& address);

}  // namespace platform
