#pragma once

namespace pvw {

struct App;

// Lends the program's parts to the training hub, whose settings take effect through them.
void attachHub(App& app);

}  // namespace pvw
