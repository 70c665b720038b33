#pragma once
#include <string>

namespace pvw {

enum class Phase { home, loading, riding, editing };

// Where the program stands. Main thread.
struct RunState {
  Phase phase = Phase::home;
  bool uiOn = false;             // the interface runs; else one line of figures is drawn
  bool servicesStarted = false;  // sensors and the ride recorder
  bool startedDirectly = false;  // into a world, without the start page

  bool minimized = false;
  bool pointerHidden = false;
  bool resizePending = false;  // the picture no longer fits the window
  bool vsync = true;
  double sceneClock = 0;  // seconds; wind and water follow it
  double lastTurn = 0;    // when the program's last turn began
  double owedS = 0;       // of the ride's time, see frameStep
  double lastPump = 0;    // when long work last served the window
  std::string unhandled;  // the last click that nobody took: always a fault of the program

  bool quitRequested = false;
  bool saveRideAtQuit = false;  // the rider was not asked
  bool quitAfterRide = false;   // the window was closed during a ride that can be saved
  bool leaving = false;
  double uploadSeconds = 10;  // at the end: what waits in the account's queue may take so long
  double cancelSeconds = 2;   // and a cancelled request so long to notice
  int result = 0;             // exit code, when the loop has one to give
};

}  // namespace pvw
