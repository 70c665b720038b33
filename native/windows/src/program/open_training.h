#pragma once

namespace pvw {

struct App;

// Lends the program's parts to the training hub, whose settings take effect through them.
void attachHub(App& app);

// Whether what the network brings or takes may be tried again: not while it counts as gone, and not in a
// ride.
bool mayAskAgain(const App& app);

}  // namespace pvw
