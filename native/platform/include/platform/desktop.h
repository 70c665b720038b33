#pragma once
#include <string>

namespace platform {

// Opens the desktop's file manager at a file, which is selected there. False when none answered.
bool showInFolder(const std::string& path);

// A message of the desktop, for what the rider waits for while doing something else. Long texts are cut. False
// when the desktop shows none. May take a second: not for the main thread.
bool showNotification(const std::string& title, const std::string& text);

}  // namespace platform
