#include "captures/captures.h"

#include "app/app.h"

namespace pvw {

int runCapture(App& app) {
  return runFrameCapture(app);
}

}  // namespace pvw
