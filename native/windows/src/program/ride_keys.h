#pragma once

namespace pvw {

struct App;

// Keys that nobody else took: V and the brackets always; without the interface also those that the ride page
// has otherwise. key: platform/keys.h. repeat: the key is held.
void onRideKey(App& app, int key, bool repeat);

}  // namespace pvw
