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
// back. It goes below minScale only while pictures are so slow that riding feels like a slide show.
struct RenderScale {
  bool enabled = true;
  bool manual = false;  // the rider has set it by hand; the controller rests until the program ends
  double scale = 1, minScale = 0.5, maxScale = 1;  // a side's share
  double slowMinScale = 0.5;                       // the same as minScale, for slow pictures
  double targetMs = 30;
  static constexpr double slowMs = 42;  // 24 pictures a second
  double lastP75 = 0;
  int changes = 0;

  // Without vertical sync, or with a rate that cannot be, the target is that of 60 Hz.
  double setTarget(double refreshHz, bool verticalSync);
  // Without a graphics card the screen's rate is out of reach: the aim is 30 pictures a second. Before the first reset.
  void drawnByProcessor();
  // New bounds for a window; the scale keeps its place between them.
  void reset(std::uint32_t width, std::uint32_t height, double maxPixels = 3686400);
  // Once for each frame that is finished, with the time it took. True when scale has changed; message says
  // how.
  bool update(double nowSeconds, double ms, std::string& message);
  std::string modeText() const;

 private:
  static constexpr double sharpScale = 0.65;
  double aimAt(double size) const;  // milliseconds
  const char* measured() const { return software_ ? "picture" : "GPU"; }
  bool stepDown(double nowSeconds, double least, std::string& message);
  bool stepUp(double nowSeconds, std::string& message);
  void forgetWindow();

  bool software_ = false;
  std::vector<double> samples;
  double windowStart = -1;  // -1: none has begun
  double lastChange = -100, lastUp = -100;
  double upHold = 4;  // seconds after a step before one may go up
  int calm = 0;       // windows in a row that asked for a step up
};

}  // namespace pvw
