#pragma once
#include <cstdint>

#include "picture/render_scale.h"
#include "toolbox/options.h"

namespace pvw {

struct App;

struct PixelSize {
  std::uint32_t width = 0, height = 0;
  bool operator==(const PixelSize&) const = default;
};

// How large the world is drawn for a window of this size. manualScale: the rider's keys, 0.3 to 1.
PixelSize renderSize(const Options& options, const RenderScale& scale, double manualScale, PixelSize window);

// Draws the world in the size that the scale asks for from now on.
[[nodiscard]] bool sizeRenderer(App& app);
void fitRenderer(App& app);  // the same; a failure ends the program

// Once a frame: lets the scale follow what the card needed, and draws in the new size from then on.
// frameSeconds: since the frame before.
void stepRenderScale(App& app, double nowSeconds, double frameSeconds);

}  // namespace pvw
