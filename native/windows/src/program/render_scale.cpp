#include "program/render_scale.h"

#include <algorithm>
#include <cmath>

#include "program/app.h"
#include "program/leave.h"
#include "pv/base/text.h"

namespace pvw {
namespace {

std::string sizeText(PixelSize size) {
  return pv::formatString("%ux%u", size.width, size.height);
}

double oneDecimal(double value) {
  return std::round(value * 10) / 10;
}

}  // namespace

PixelSize renderSize(const Options& options, const RenderScale& scale, double manualScale, PixelSize window) {
  double side = options.renderScale;
  if (side <= 0) {
    const double pixels = std::max(1.0, static_cast<double>(window.width) * window.height);
    side = std::min(1.0, std::sqrt(options.maxPixels / pixels));
    if (scale.enabled && !scale.manual) side = std::min(scale.maxScale, scale.scale);
  }
  side = std::min(1.0, std::max(0.3, side * manualScale));
  const auto scaled = [&](std::uint32_t pixels) {
    return static_cast<std::uint32_t>(std::max(16.0, std::round(pixels * side)));
  };
  return {scaled(window.width), scaled(window.height)};
}

bool sizeRenderer(App& app) {
  const Graphics& graphics = app.graphics;
  const PixelSize size = renderSize(app.options, graphics.scale, graphics.manualScale, graphics.window);
  return app.renderer->setOutputSize(size.width, size.height);
}

void fitRenderer(App& app) {
  if (sizeRenderer(app)) return;
  app.errors.fail("resizing the render targets failed");
  quitUnasked(app);
}

void stepRenderScale(App& app, double nowSeconds, double frameSeconds) {
  Graphics& graphics = app.graphics;
  RenderScale& scale = graphics.scale;
  scale.setTarget(graphics.display.refreshHz, app.run.vsync);
  const std::uint32_t measured = graphics.passes.frame();
  if (!app.renderer || (!graphics.device.software && measured == graphics.scaledFrame))
    return;  // each measurement counts once
  graphics.scaledFrame = measured;
  // Without a graphics card the passes' times leave out what else the processor has to do for a picture.
  const double ms = graphics.device.software ? frameSeconds * 1000 : graphics.passes.sumBefore("upscale");
  std::string why;
  if (!scale.update(nowSeconds, ms, why)) return;

  const PixelSize from{app.renderer->targets.width, app.renderer->targets.height};
  fitRenderer(app);
  const PixelSize to{app.renderer->targets.width, app.renderer->targets.height};
  pv::Json event = pv::Json::object();
  event.set("mode", "auto").set("why", why).set("from", sizeText(from)).set("to", sizeText(to));
  event.set("window", sizeText(graphics.window)).set("targetMs", oneDecimal(scale.targetMs));
  event.set("refreshHz", graphics.display.refreshHz).set("vsync", app.run.vsync);
  app.log.event("render-scale", event);
  say("render scale " + why + " (" + sizeText(to) + ")");
}

}  // namespace pvw
