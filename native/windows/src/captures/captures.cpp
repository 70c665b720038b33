#include "captures/captures.h"

#include "app/app.h"

namespace pvw {

int runCapture(App& app) {
  return app.options.captureScreen.empty() ? runFrameCapture(app) : runScreenCapture(app);
}

}  // namespace pvw
