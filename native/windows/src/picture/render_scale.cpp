#include "picture/render_scale.h"

#include <algorithm>
#include <cmath>

#include "pv/base/text.h"

namespace pvw {

DisplayInfo displayRefresh(double reportedHz) {
  if (!(reportedHz > 1)) return {};
  return {reportedHz, "display mode"};
}

std::string presentModeText(const platform::gpu::Surface& surface) {
  if (!surface) return "none";
  return pv::formatString("%s x%u%s", surface.secondChoice() ? "flip-sequential" : "flip-discard",
                          surface.bufferCount(), surface.tearing() ? " +tearing" : "");
}

double RenderScale::setTarget(double refreshHz, bool verticalSync) {
  const double rate = verticalSync && refreshHz > 1 ? refreshHz : 60;
  return targetMs = software_ ? 1000.0 / 30 : 1000 / rate * 0.85;
}

void RenderScale::drawnByProcessor() {
  software_ = true;
  minScale = sharpScale;
  scale = 0.75;
}

double RenderScale::aimAt(double size) const {
  return size < minScale ? std::max(targetMs, slowMs) : targetMs;
}

void RenderScale::forgetWindow() {
  samples.clear();
  windowStart = -1;
  calm = 0;
}

void RenderScale::reset(std::uint32_t width, std::uint32_t height, double maxPixels) {
  const bool slow = scale < minScale;
  const double place = minScale < maxScale ? (scale - minScale) / (maxScale - minScale) : 1;
  const double pixels = std::max(static_cast<double>(width) * height, 1.0);
  maxScale = std::min(1.0, std::sqrt(maxPixels / pixels));
  // Never below half of each side; only for slow pictures below 1280 x 720 pixels, or where the processor draws them
  // below what still looks sharp.
  slowMinScale = std::min(maxScale, 0.5);
  minScale = std::min(maxScale, software_ ? sharpScale : std::max(std::sqrt(921600 / pixels), 0.5));
  scale = slow ? std::clamp(scale, slowMinScale, minScale)
               : minScale + (maxScale - minScale) * std::clamp(place, 0.0, 1.0);
  forgetWindow();
}

bool RenderScale::update(double nowSeconds, double ms, std::string& message) {
  if (!enabled || manual || !(ms > 0)) return false;
  if (windowStart < 0) windowStart = nowSeconds;
  samples.push_back(ms);
  if (nowSeconds - windowStart < 1 || samples.size() < 8) return false;
  std::sort(samples.begin(), samples.end());
  lastP75 = samples[std::min(samples.size() * 3 / 4, samples.size() - 1)];
  samples.clear();
  windowStart = nowSeconds;
  const double least = lastP75 > slowMs * 1.02 ? slowMinScale : minScale;
  if (lastP75 > aimAt(scale) * 1.02 && scale > least + 0.0001) return stepDown(nowSeconds, least, message);
  if (lastP75 < aimAt(scale) * 0.72 && scale < maxScale - 0.0001) return stepUp(nowSeconds, message);
  calm = 0;
  return false;
}

bool RenderScale::stepDown(double nowSeconds, double least, std::string& message) {
  const double old = scale, aim = aimAt(scale);
  scale = std::max(scale * std::clamp(std::sqrt(aim * 0.9 / lastP75), 0.9, 0.95), least);
  if (nowSeconds - lastUp < 15) upHold = std::min(2 * upHold, 120.0);
  lastChange = nowSeconds;
  calm = 0;
  changes++;
  message = pv::formatString("down %.2f -> %.2f: %s p75 %.1f ms > target %.1f ms", old, scale, measured(),
                             lastP75, aim);
  return true;
}

bool RenderScale::stepUp(double nowSeconds, std::string& message) {
  calm++;
  if (calm < 3 || nowSeconds - lastChange < upHold) return false;
  calm = 0;
  const double old = scale, aim = aimAt(scale);
  const double next = std::min(scale * 1.06, scale < minScale ? minScale : maxScale);
  const double predicted = lastP75 * (next / old) * (next / old);
  if (predicted > aim * 0.85) return false;
  scale = next;
  lastChange = lastUp = nowSeconds;
  changes++;
  message = pv::formatString("up %.2f -> %.2f: %s p75 %.1f ms < target %.1f ms (predicted %.1f)", old, scale,
                             measured(), lastP75, aim, predicted);
  return true;
}

std::string RenderScale::modeText() const {
  if (manual) return "manual";
  return enabled ? pv::formatString("auto %.2f", scale) : "fixed";
}

}  // namespace pvw
