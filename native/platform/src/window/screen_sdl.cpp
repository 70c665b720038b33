#include <SDL.h>

#include <cmath>

#include "platform/screen.h"

namespace platform {

Screen primaryScreen() {
  Screen screen;
  SDL_DisplayMode mode;
  if (SDL_GetCurrentDisplayMode(0, &mode) == 0) {
    screen.width = mode.w;
    screen.height = mode.h;
  }
  float across = 0;
  if (SDL_GetDisplayDPI(0, nullptr, &across, nullptr) == 0 && across > 0)
    screen.dotsPerInch = static_cast<int>(std::lround(across));
  return screen;
}

}  // namespace platform
