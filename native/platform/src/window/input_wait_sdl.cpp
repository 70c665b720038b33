#include "platform/input_wait.h"

#include <SDL.h>

#include <cmath>

namespace platform {

void waitForInput(double seconds) {
  SDL_WaitEventTimeout(nullptr, static_cast<int>(std::lround(1000 * seconds)));
}

}  // namespace platform
