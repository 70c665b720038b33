#pragma once

namespace pvw {

struct App;

// Fills rides, workouts and kits with a made-up rider for this picture, and lets the screens see it.
void showTrainingSamples(App& app);

}  // namespace pvw
