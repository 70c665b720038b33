/*
 * Draws a workout as bars on the canvas, with widths taken from step durations and heights from
 * power as a share of FTP. workoutChart first goes through the bars once for the total time and
 * the highest power, then again to place them from left to right. A bar whose power changes goes
 * through ramp as a four-cornered shape, and effortColour picks the fill. The ridden part is laid
 * over the finished bars, so it has to come last.
 */
#include "workouts/workout_chart.h"

#include <algorithm>
#include <array>

#include "ui/ui_impl.h"

namespace pvw {
namespace {

void ramp(Ui::Impl& impl, const UiRect& bar, float startY, float endY, Colour colour) {
  const float bottom = bar.y + bar.h;
  const std::array<Point, 4> corners = {
      {{bar.x, bottom}, {bar.x, startY}, {bar.x + bar.w, endY}, {bar.x + bar.w, bottom}}};
  impl.canvas->fill(platform::makePath(corners, platform::PathEnd::closed), {}, colour);
}

}  // namespace

Colour effortColour(double shareOfFtp) {
  if (shareOfFtp < 0.6) return {0.57f, 0.66f, 0.73f, 1};
  if (shareOfFtp < 0.9) return {0.44f, 0.61f, 0.53f, 1};
  if (shareOfFtp < 1.05) return {0.74f, 0.54f, 0.34f, 1};
  return {0.80f, 0.40f, 0.34f, 1};
}

void workoutChart(Ui::Impl& impl, const UiRect& rect, std::span<const ChartBar> bars, double progress) {
  // The scale reaches at least 1.3, so an easy workout looks low instead of filling the chart.
  // With the 5 % headroom of yOf, a bar at 1.0 takes 1 / 1.365, about 73 % of the height.
  float total = 0, top = 1.3f;
  for (const ChartBar& bar : bars) {
    total += bar.seconds;
    top = std::max({top, bar.startPower, bar.endPower});
  }
  // Without any time there is nothing to divide by below.
  if (total <= 0) return;
  const float bottom = rect.y + rect.h;
  const auto yOf = [&](float power) { return rect.y + (1 - power / (top * 1.05f)) * rect.h; };

  float x = rect.x;
  for (const ChartBar& bar : bars) {
    // Bars up to 3 wide get no gap, since 0.6 off both sides would eat much of them.
    const float width = bar.seconds / total * rect.w, gap = width > 3 ? 0.6f : 0;
    const UiRect room{x + gap, rect.y, width - 2 * gap, rect.h};
    x += width;
    const float startY = yOf(bar.startPower), endY = yOf(bar.endPower);
    const Colour colour = effortColour((bar.startPower + bar.endPower) / 2);
    if (bar.free) {
      // A free step has no power to show, so its outline stands at a fixed half of FTP.
      const float y = yOf(0.5f);
      impl.canvas->stroke({room.x + 0.5f, y + 0.5f, std::max(room.w - 1, 0.0f), bottom - y - 1}, 0, 1,
                          faded(ink, 0.35f));
    } else if (bar.startPower == bar.endPower || width < 2) {
      // A bar under 2 wide is too narrow for a visible slope and gets its higher end as a flat
      // top.
      const float y = std::min(startY, endY);
      impl.canvas->fill({room.x, y, std::max(room.w, 0.5f), bottom - y}, 0, colour);
    } else {
      ramp(impl, room, startY, endY, colour);
    }
  }
  // A progress of 0 passes and draws the marker at the left edge; only a negative one leaves the
  // chart plain.
  if (progress < 0) return;
  const float done = static_cast<float>(std::min(progress, 1.0)) * rect.w;
  impl.canvas->fill({rect.x, rect.y, done, rect.h}, 0, faded(panelColour, 0.55f));
  impl.canvas->fill({rect.x + done - 1, rect.y, 2, rect.h}, 0, ink);
}

}  // namespace pvw
