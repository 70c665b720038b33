#pragma once
#include <string>

namespace platform {

// Opens the desktop's file manager at a file, which is selected there. False when none answered.
bool showInFolder(const std::string& path);

}  // namespace platform
