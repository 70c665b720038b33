#pragma once
#include "platform/dialogs.h"
#include "platform/gpu.h"
#include "ui/ui.h"

namespace pvw {

struct App;

// One picture in the window. seconds: since the last one, for what moves in the interface.

void frameWithoutStage(App& app, double seconds);  // home and loading pages
void rideFrame(App& app, double seconds);          // on the road: sensors, step, record, picture
void rideUnseen(App& app, double seconds);         // the same without the picture

// The two layers of such a picture.
void copyFrameTo(App& app, const platform::gpu::Texture& target);  // the world
void drawInterface(App& app, double seconds, Ui::Background background);

// Pages without a ride behind them; the land that is open in the studio shows through its own.
void drawPages(App& app, const platform::gpu::Texture& target, double seconds);

// False when the picture can no longer be fitted to the window: the program ends.
[[nodiscard]] bool followWindow(App& app);

// From inside long work on the main thread: keeps the window answering and the loading page alive. Cheap: it
// does something at most every 30 ms.
void pumpWhileBusy(App& app);

platform::DialogOwner dialogOwner(App& app);  // the window, which stays alive behind a dialog of the desktop

}  // namespace pvw
