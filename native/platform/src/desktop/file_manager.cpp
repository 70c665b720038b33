#include <sdbus-c++/sdbus-c++.h>

#include <vector>

#include "platform/desktop.h"
#include "pv/base/text.h"

namespace platform {

bool showInFolder(const std::string& path) {
  const std::vector<std::string> files = {"file://" + pv::percentEncode(path, "-._~/")};
  try {
    const auto bus = sdbus::createSessionBusConnection();
    sdbus::createProxy(*bus, "org.freedesktop.FileManager1", "/org/freedesktop/FileManager1")
        ->callMethod("ShowItems")
        .onInterface("org.freedesktop.FileManager1")
        .withTimeout(std::chrono::seconds(5))
        .withArguments(files, std::string());
    return true;
  } catch (const sdbus::Error&) {
    return false;  // no bus, or no file manager on it
  }
}

}  // namespace platform
