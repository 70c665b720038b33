#include <algorithm>

#include "ui/ui_impl.h"

namespace pvw {

void Ui::Impl::fillRoundRect(const UiRect& rect, float radius, Colour colour) {
  canvas->fill(rect, radius, colour);
}

void Ui::Impl::strokeInside(const UiRect& rect, float radius, Colour colour, float strokeWidth) {
  const float inset = strokeWidth / 2;
  canvas->stroke(grown(rect, -inset), std::max(radius - inset, 0.0f), strokeWidth, colour);
}

void Ui::Impl::circle(float x, float y, float radius, Colour colour) {
  canvas->circle({x, y}, radius, colour);
}

void Ui::Impl::polyline(std::span<const Point> points, Colour colour, float lineWidth) {
  canvas->stroke(platform::makePath(points, platform::PathEnd::open), {}, lineWidth, colour);
}

void Ui::Impl::fillUnderLine(std::span<const Point> points, float baselineY, Colour colour) {
  if (points.size() < 2) return;
  std::vector<Point> area(points.begin(), points.end());
  area.push_back({points.back().x, baselineY});
  area.push_back({points.front().x, baselineY});
  canvas->fill(platform::makePath(area, platform::PathEnd::closed), {}, colour);
}

void Ui::Impl::shade(const UiRect& rect, float topAlpha, float bottomAlpha) {
  const Point top{0, rect.y}, bottom{0, rect.y + rect.h};
  const bool down = topAlpha > bottomAlpha;
  canvas->fill(rect, 0,
               {shadeGradient, down ? top : bottom, down ? bottom : top, std::max(topAlpha, bottomAlpha)});
}

bool Ui::Impl::image(std::int32_t index, const UiRect& rect, float radius, float opacity) {
  if (index < 0 || index >= static_cast<std::int32_t>(images.size())) return false;
  const Picture& picture = images[static_cast<std::size_t>(index)];
  if (picture.number < 0) return false;
  const float w = static_cast<float>(picture.width), h = static_cast<float>(picture.height);
  const float k = std::max(rect.w / w, rect.h / h);
  const Point shift{rect.x + (rect.w - k * w) / 2, rect.y + (rect.h - k * h) / 2};
  canvas->fill(rect, radius, platform::Paint::picture(picture.number, k, shift, opacity));
  return true;
}

void Ui::Impl::sampleBanner() {
  const float s = scale;
  const TextEntry& entry = text("SAMPLE DATA · capture only, no account", {.size = 14 * s, .weight = 700});
  const UiRect pill{width / 2 - entry.width / 2 - 14 * s, height - 40 * s, entry.width + 28 * s, 28 * s};
  fillRoundRect(pill, 14 * s, faded(accent, 0.85f));
  drawMiddle(entry, width / 2, pill.y + pill.h / 2, panelColour, Align::Centre);
}

}  // namespace pvw
