#include "program/captures/captures.h"

#include "program/app.h"

namespace pvw {

int runCapture(App& app) {
  const std::string& screen = app.options.captureScreen;
  if (screen.empty()) return runFrameCapture(app);
  if (screen == "cobbles") return runCobblesCapture(app);
  if (screen == "water") return runWaterCapture(app);
  if (screen == "stage-joint") return runStageJointCapture(app);
  if (screen == "card-shot") return runCardShot(app);
  if (screen == "land") return runLandCapture(app);
  if (isEditorCapture(screen)) return runEditorCapture(app);
  return runScreenCapture(app);
}

}  // namespace pvw
