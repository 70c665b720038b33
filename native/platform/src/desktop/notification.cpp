#include <sdbus-c++/sdbus-c++.h>

#include <cstdint>
#include <map>
#include <vector>

#include "platform/desktop.h"
#include "pv/base/text.h"

namespace platform {
namespace {

constexpr std::size_t longestTitle = 63, longestText = 255;  // bytes

// Desktops read the text as markup.
std::string escaped(std::string text) {
  text = pv::replaceAll(std::move(text), "&", "&amp;");
  return pv::replaceAll(pv::replaceAll(std::move(text), "<", "&lt;"), ">", "&gt;");
}

}  // namespace

bool showNotification(const std::string& title, const std::string& text) {
  constexpr const char* service = "org.freedesktop.Notifications";
  const std::vector<std::string> noActions;
  const std::map<std::string, sdbus::Variant> noHints;
  constexpr std::int32_t desktopsOwnTime = -1;
  std::uint32_t id = 0;
  try {
    const auto bus = sdbus::createSessionBusConnection();
    sdbus::createProxy(*bus, service, "/org/freedesktop/Notifications")
        ->callMethod("Notify")
        .onInterface(service)
        .withTimeout(std::chrono::seconds(1))
        .withArguments(std::string("Pelvantir"), std::uint32_t{0}, std::string("pelvantir"),
                       pv::truncateBytes(title, longestTitle), escaped(pv::truncateBytes(text, longestText)),
                       noActions, noHints, desktopsOwnTime)
        .storeResultsTo(id);
    return true;
  } catch (const sdbus::Error&) {
    return false;  // no bus, or no desktop on it
  }
}

}  // namespace platform
