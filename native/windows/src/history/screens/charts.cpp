/*
 * Drawing helpers for charts: scales, round steps, labels, lines and the readout. ChartScale maps
 * values and indexes to pixels, and seriesLine() and valueGrid() both go through it, so a curve
 * and its grid agree when given the same scale. roundTimeStep() and durationLabel() serve
 * timeLabels() in the same way.
 */
#include "history/screens/charts.h"

#include <algorithm>
#include <cmath>

#include "pv/base/text.h"
#include "ui/kit/texts.h"

namespace pvw {

Colour powerZoneColour(double watts, double ftp) {
  if (!(ftp > 0)) return powerZoneColours[0];
  // Finds the first bound not below the share of ftp, so a value exactly on a bound takes the
  // lower zone. There must be one colour more than there are bounds.
  const auto zone = std::ranges::lower_bound(powerZoneBounds, watts / ftp) - powerZoneBounds.begin();
  return powerZoneColours[static_cast<std::size_t>(zone)];
}

void zoneBar(Ui::Impl& impl, const UiRect& rect, std::span<const float> values,
             std::span<const Colour> colours) {
  impl.fillRoundRect(rect, rect.h / 2, faded(ink, 0.08f));
  float sum = 0;
  for (const float value : values) sum += value;
  // With nothing to share out, the empty track drawn above is what remains.
  if (!(sum > 0)) return;
  float x = rect.x;
  for (std::size_t i = 0; i < values.size(); ++i) {
    const float w = values[i] / sum * rect.w;
    // Slivers under 0.4 pixels aren't drawn, but x still moves on, so later zones keep their
    // places.
    if (w >= 0.4f) impl.fillRoundRect({x, rect.y, w, rect.h}, 0, colours[i]);
    x += w;
  }
}

// 45 gives "45 s", 90 "1:30", 120 "2 min" and 5400 "1 h 30"; from an hour up, seconds are dropped.
std::string durationLabel(std::int32_t seconds) {
  const std::int32_t minutes = seconds / 60, rest = seconds % 60;
  if (seconds < 60) return pv::formatString("%d s", seconds);
  if (seconds < 3600)
    return rest ? pv::formatString("%d:%02d", minutes, rest) : pv::formatString("%d min", minutes);
  return seconds % 3600 ? pv::formatString("%d h %02d", minutes / 60, minutes % 60)
                        : pv::formatString("%d h", minutes / 60);
}

// The smallest 1, 2 or 5 times a power of ten that covers the range in mostPieces steps. For 230
// in 5, the decade is 10: 10 and 20 reach only 50 and 100, 50 reaches 250. For 400 in 5 none is
// enough, and the next decade gives 100.
double roundStep(double range, int mostPieces) {
  if (!(range > 0)) return 1;
  double decade = std::pow(10, std::floor(std::log10(range / mostPieces)));
  for (;; decade *= 10) {
    for (const double digit : {1, 2, 5}) {
      if (range <= digit * decade * mostPieces) return digit * decade;
    }
  }
}

// Beyond the known steps it goes on in whole hours: ten hours in 6 pieces gives 7200.
double roundTimeStep(double seconds, int mostPieces) {
  double step = 3600;
  for (const double known : {10, 30, 60, 120, 300, 600, 900, 1800, 3600}) {
    if (seconds <= known * mostPieces) return known;
  }
  while (seconds > step * mostPieces) step += 3600;
  return step;
}

float ChartScale::y(double value) const {
  // Values outside the scale land on the plot's edge, and the 1e-9 keeps a scale without height
  // from dividing by zero.
  const double share = std::clamp((value - bottom) / std::max(top - bottom, 1e-9), 0.0, 1.0);
  return plot.y + plot.h - static_cast<float>(share) * plot.h;
}
float ChartScale::x(std::size_t index, std::size_t count) const {
  if (count < 2) return plot.x + plot.w / 2;
  return plot.x + static_cast<float>(index) / static_cast<float>(count - 1) * plot.w;
}
std::size_t ChartScale::indexAt(float px, std::size_t count) const {
  const float along = std::clamp((px - plot.x) / std::max(plot.w, 1.0f), 0.0f, 1.0f);
  return static_cast<std::size_t>(std::lround(along * static_cast<float>(count - 1)));
}

namespace {

// The mean around a point, without looking over the ends of its piece.
float blurred(std::span<const float> piece, std::size_t at, std::size_t reach) {
  // Shrinks on both sides alike, so the mean stays centred: a reach of 3 at index 1 becomes 1, and
  // an end point keeps its own value.
  reach = std::min({reach, at, piece.size() - 1 - at});
  float sum = 0;
  for (std::size_t i = at - reach; i <= at + reach; ++i) sum += piece[i];
  return sum / static_cast<float>(2 * reach + 1);
}

}  // namespace

void seriesLine(Ui::Impl& impl, const ChartScale& scale, std::span<const float> values,
                const SeriesLook& look) {
  std::vector<Point> points;
  for (std::size_t from = 0; from < values.size();) {
    // Each piece runs up to the next value at or below look.gap, so neither line nor blur crosses
    // a gap. Points take their x from the whole series, not from the piece. A piece of one point
    // draws nothing.
    std::size_t to = from;
    while (to < values.size() && values[to] > look.gap) ++to;
    const std::span<const float> piece = values.subspan(from, to - from);
    points.clear();
    for (std::size_t i = 0; i < piece.size(); ++i)
      points.push_back({scale.x(from + i, values.size()), scale.y(blurred(piece, i, look.blur))});
    if (points.size() > 1) {
      if (look.fillAlpha > 0)
        impl.fillUnderLine(points, scale.plot.y + scale.plot.h, faded(look.colour, look.fillAlpha));
      impl.polyline(points, look.colour, look.width * impl.scale);
    }
    from = to + 1;
  }
}

std::string plainNumber(double value) {
  return wholeText(value);
}

void valueGrid(Ui::Impl& impl, const ChartScale& scale, double step, AxisText text) {
  const float s = impl.scale, thickness = std::max(s, 1.0f);
  const UiRect& plot = scale.plot;
  // Starts at the first multiple of step inside the scale: a bottom of 130 with a step of 50 gives
  // 150. The step must be above zero, or the loop wouldn't advance.
  for (double value = std::ceil(scale.bottom / step) * step; value <= scale.top; value += step) {
    const float y = scale.y(value);
    impl.fillRoundRect({plot.x, std::floor(y), plot.w, thickness}, 0, faded(ink, 0.07f));
    impl.drawMiddle(impl.text(text(value), {.size = 13 * s}), plot.x - 8 * s, y, faded(ink, 0.5f),
                    Align::Right);
  }
}

void timeLabels(Ui::Impl& impl, const UiRect& plot, double seconds, float y) {
  const float s = impl.scale;
  // Allows one label for every 110 scaled pixels, from 2 to 12. A plot 660 wide at scale 1 gets 6
  // pieces, so 5400 s is marked every 900.
  const double step = roundTimeStep(seconds, std::clamp(static_cast<int>(plot.w / (110 * s)), 2, 12));
  if (!(seconds > 0)) return;
  for (double at = 0; at <= seconds; at += step) {
    const float x = plot.x + static_cast<float>(at / seconds) * plot.w;
    const TextEntry& entry =
        impl.text(at > 0 ? durationLabel(static_cast<std::int32_t>(at)) : "0", {.size = 13 * s});
    // Pulls the last label left so that it ends at the plot's edge.
    impl.drawText(entry, std::min(x, plot.x + plot.w - entry.width / 2), y, faded(ink, 0.5f), Align::Centre);
  }
}

void readout(Ui::Impl& impl, float x, const UiRect& chart, float bubbleY, const std::string& text) {
  const float s = impl.scale;
  impl.fillRoundRect({x - std::max(s, 1.0f) / 2, chart.y, std::max(s, 1.0f), chart.h}, 0, faded(ink, 0.6f));
  // The width limit leaves room for 12 units of padding on each side. The clamp below needs a
  // bubble no wider than the chart, or its upper limit would fall below its lower one.
  const TextEntry& entry = impl.text(text, {.size = 15 * s, .weight = 600, .maxWidth = chart.w - 24 * s});
  const float w = entry.width + 24 * s;
  const UiRect bubble{std::clamp(x - w / 2, chart.x, chart.x + chart.w - w), bubbleY, w, 30 * s};
  impl.fillRoundRect(bubble, bubble.h / 2, {0.16f, 0.19f, 0.25f, 0.98f});
  impl.drawMiddle(entry, bubble.x + 12 * s, bubble.y + bubble.h / 2, ink);
}

}  // namespace pvw
