#pragma once

namespace pvw {

struct App;
struct UiAction;

// What the interface asks about the rider's own roads: choose a file, ride, rename, delete.
void handleRoadAction(App& app, const UiAction& action);

}  // namespace pvw
