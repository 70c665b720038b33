#pragma once

namespace pvw {

struct App;

// The user's rider looks as the rider chose it on the kit screens. Before a world is uploaded, and in every
// frame: where nothing has changed it costs nothing.
void dressRider(App& app);

}  // namespace pvw
