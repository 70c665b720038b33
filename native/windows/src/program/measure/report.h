#pragma once
#include <string>

#include "pv/base/json.h"

namespace pvw {

struct App;

// What a run of the program says about itself when it ends: on what card it drew, how long the start took,
// what went wrong, what the stage holds. "ok" is whether there was no error. A part that does not exist gives
// its empty value. Main thread.
pv::Json diagnosticsReport(App& app, const std::string& mode);  // "capture", "capture-ui", "bench"

// What the stage that is loaded holds.
pv::Json sceneStatistics(const App& app);

// How the interface is doing.
pv::Json uiReport(const App& app);

}  // namespace pvw
