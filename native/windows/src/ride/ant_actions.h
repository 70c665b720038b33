#pragma once

namespace pvw {

struct App;
struct UiAction;

// The ANT+ side of the sensors sheet. True when the action was about an ANT+ device and is done; searching
// and simulated power concern the Bluetooth side as well.
bool handleAntAction(App& app, const UiAction& action);

}  // namespace pvw
