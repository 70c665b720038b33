#include "platform/web_page.h"

#include <SDL.h>

namespace platform {

bool openWebPage(const std::string& address) {
  return address.starts_with("https://") && SDL_OpenURL(address.c_str()) == 0;
}

}  // namespace platform
