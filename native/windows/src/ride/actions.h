#pragma once

namespace pvw {

struct App;

// Does what the screens asked for since the last frame. Before anything changes the lists that were drawn: a
// click on a row carries its index.
void handleInterfaceActions(App& app);

}  // namespace pvw
