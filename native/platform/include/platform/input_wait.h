#pragma once

namespace platform {

// Sleeps until something happens to the window, but no longer than so. Main thread, with a window: its next pump takes
// in what has happened.
void waitForInput(double seconds);

}  // namespace platform
