#pragma once

namespace pvw {

struct App;

// Once: joins the lists of who does what. False when two would do the same.
[[nodiscard]] bool joinClicks(App& app);

// Does what the screens asked for since the last frame. Before anything changes what the rider saw.
void handleInterfaceActions(App& app);

}  // namespace pvw
