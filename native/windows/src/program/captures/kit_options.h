#pragma once

namespace pvw {

struct App;

// What the options say about the rider's kit, the camera that looks at it and the pace coach beside it. After
// the world was loaded, before its first frame.
void applyCaptureKitOptions(App& app);

}  // namespace pvw
