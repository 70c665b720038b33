#pragma once

namespace pvw {

enum class Phase { home, loading, riding };

// Where the program stands. Main thread.
struct RunState {
  Phase phase = Phase::home;
  bool uiOn = false;             // the interface runs; else one line of figures is drawn
  bool servicesStarted = false;  // sensors and the ride recorder
  bool imperial = false;
  bool startedDirectly = false;  // into a world, without the start page

  bool minimized = false;
  bool resizePending = false;  // the picture no longer fits the window
  bool vsync = true;

  bool quitRequested = false;
  bool quitAfterRide = false;  // the window was closed during a ride that can be saved
  int result = 0;              // exit code, when the loop has one to give
};

}  // namespace pvw
