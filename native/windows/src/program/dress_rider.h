#pragma once

namespace pvw {

struct App;
struct RiderAppearance;

// As the rider chose on the screens for it. Its kit stays the shelf's.
RiderAppearance appearance(const App& app);

// The user's rider is as large and looks as the rider chose on the screens for it. Before a world is uploaded,
// and in every frame: where nothing has changed it costs nothing.
void dressRider(App& app);

// Draws the rider for the screen that asked for it in the last frame.
void updateRiderPreview(App& app, double seconds);
void finishRiderPreview(App& app);  // the same, and waits until there is one: for captures

}  // namespace pvw
