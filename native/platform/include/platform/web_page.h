#pragma once
#include <string>

namespace platform {

// In the rider's browser. Only addresses that begin with "https://"; false when there is nothing to open it with.
bool openWebPage(const std::string& address);
// The same for a page that this program has written.
bool openOwnPage(const std::string& path);

// Tests put their own in place of the desktop's browser; null: that one again.
void useBrowser(bool (*open)(const std::string& address));

}  // namespace platform
