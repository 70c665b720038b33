#pragma once

namespace pvw {

struct App;

// One picture in the window. seconds: since the last one, for what moves in the interface.

void frameWithoutStage(App& app, double seconds);  // home and loading pages
void rideFrame(App& app, double seconds);

// From inside long work on the main thread: keeps the window answering and the loading page alive. Cheap: it
// does something at most every 30 ms.
void pumpWhileBusy(App& app);

}  // namespace pvw
