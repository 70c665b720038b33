#pragma once

namespace pvw {

struct App;

// Opens the rider's kits, workouts and saved rides.
void openTraining(App& app);

// Whether what the network brings or takes may be tried again: not while it counts as gone, and not in a
// ride.
bool mayAskAgain(const App& app);

}  // namespace pvw
