#pragma once

#include "platform/desktop.h"

namespace pvw {

struct Options;

// How the desktop finds this program: in the menu, for "pelvantir:" links and for routes and workouts.
platform::DesktopEntry desktopEntry();

void registerWithDesktop();
void unregisterFromDesktop();
// At the start of an installed copy: only when the program has moved, or was never registered.
void keepDesktopEntry();

// Register in a folder of their own, try what the desktop would do, and clean up. Answer the exit code.
int runFilesCheck(const Options& options);
int runLinksCheck(const Options& options);

}  // namespace pvw
