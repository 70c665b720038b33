#pragma once

namespace platform {
struct WindowEvent;
}

namespace pvw {

struct App;

void startStudio(App& app);  // lends the program's parts to the land studio

// What the rider does over the open land. True when it was for the land alone.
bool landTakes(App& app, const platform::WindowEvent& event);

}  // namespace pvw
