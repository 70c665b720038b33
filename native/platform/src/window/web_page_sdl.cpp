#include "platform/web_page.h"

#include <SDL.h>

#include "pv/base/text.h"

namespace platform {

bool openWebPage(const std::string& address) {
  return address.starts_with("https://") && SDL_OpenURL(address.c_str()) == 0;
}

bool openOwnPage(const std::string& path) {
  return SDL_OpenURL(("file://" + pv::percentEncode(path, "-._~/")).c_str()) == 0;
}

}  // namespace platform
