#pragma once

namespace platform {

// The rider's main display. All members keep their values without one.
struct Screen {
  int width = 0, height = 0;  // pixels
  int dotsPerInch = 96;
};
// Once there is a window; main thread.
Screen primaryScreen();

}  // namespace platform
