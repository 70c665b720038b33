#pragma once
#include <memory>

namespace pvw {

struct App;

// Lets go of a world, or of a part of one, on another thread: that takes longer than a frame may. Main thread.
void freeLater(App& app, std::shared_ptr<void> large);
// The same for a whole one, whose memory goes back to the system.
void freeWorldLater(App& app, std::shared_ptr<void> world);

}  // namespace pvw
