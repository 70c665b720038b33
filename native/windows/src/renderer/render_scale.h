#pragma once
#include <cstdint>
#include <string>
#include <vector>

#include "platform/gpu.h"

namespace pvw {

struct DisplayInfo {
  double refreshHz = 60;
  std::string source = "assumed";  // or "display mode"
};
// From the rate that the window's screen reports, 0 when it reports none.
DisplayInfo displayRefresh(double reportedHz);

// How pictures get to the screen, for reports: "flip-discard x2 +tearing"; "none" without a window.
std::string presentModeText(const platform::gpu::Surface& surface);

// Chooses the share of the window's resolution at which the world is drawn, so that the card keeps up with
// the screen. Steps down at once, up only after three calm seconds, and ever more slowly when it has to come
// back.
struct RenderScale {
  bool enabled = true;
  bool manual = false;  // the rider has set it by hand; the controller rests until the program ends
  double scale = 1, minScale = 0.5, maxScale = 1;  // a side's share
  double targetMs = 30;
  double lastP75 = 0;
  int changes = 0;

  // Without vertical sync, or with a rate that cannot be, the target is that of 60 Hz.
  double setTarget(double refreshHz, bool verticalSync);
  // New bounds for a window; the scale keeps its place between them.
  void reset(std::uint32_t width, std::uint32_t height, double maxPixels = 3686400);
  // Once for each frame that the card has finished. True when scale has changed; message says how.
  bool update(double nowSeconds, double gpuMs, std::string& message);
  std::string modeText() const;

 private:
  bool stepDown(double nowSeconds, std::string& message);
  bool stepUp(double nowSeconds, std::string& message);
  void forgetWindow();

  std::vector<double> samples;
  double windowStart = -1;  // -1: none has begun
  double lastChange = -100, lastUp = -100;
  double upHold = 4;  // seconds after a step before one may go up
  int calm = 0;       // windows in a row that asked for a step up
};

}  // namespace pvw
