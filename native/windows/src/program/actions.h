#pragma once

namespace pvw {

struct App;

// Does what the screens asked for since the last frame. Before anything changes what the rider saw.
void handleInterfaceActions(App& app);

}  // namespace pvw
