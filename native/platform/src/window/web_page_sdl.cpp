#include "platform/web_page.h"

#include <SDL.h>

#include "pv/base/text.h"

namespace platform {
namespace {

bool openInBrowser(const std::string& address) {
  return SDL_OpenURL(address.c_str()) == 0;
}

bool (*browser)(const std::string& address) = openInBrowser;

}  // namespace

void useBrowser(bool (*open)(const std::string& address)) {
  browser = open ? open : openInBrowser;
}

bool openWebPage(const std::string& address) {
  return address.starts_with("https://") && browser(address);
}

bool openOwnPage(const std::string& path) {
  return browser("file://" + pv::percentEncode(path, "-._~/"));
}

}  // namespace platform
