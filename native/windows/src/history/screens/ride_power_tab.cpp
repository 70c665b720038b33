/*
 * Draws the power tab of a ride. The left column has the time in seven zones, the sweet spot and a
 * histogram of power; the right one has the power curve against recent bests, the best efforts and
 * further figures. ridePowerTab hands each part the y at which the one above it ended, and the
 * histogram and the curve take what height is left. Zones, sweet spot, bar colours and the line in
 * the curve all take their FTP from ftpOf, so they can't disagree. A ride without measured power
 * gets an explanation instead.
 */
#include <algorithm>
#include <array>
#include <cmath>

#include "history/ride_rows.h"
#include "history/screens/charts.h"
#include "history/screens/ride_zones.h"
#include "history/screens/training_log.h"
#include "pv/base/format.h"
#include "pv/base/text.h"
#include "ui/kit/texts.h"

namespace pvw {
namespace {

// Seven names for seven zones; ridePowerTab also leaves room for seven rows under the table, so a
// change in number must be made in both places.
constexpr std::array<std::string_view, 7> powerNames = {
    "Active recovery", "Endurance", "Tempo", "Threshold", "VO2 max", "Anaerobic", "Neuromuscular"};

// The FTP that the metrics were worked out with goes first, so that the limits shown fit the times
// counted. The detail's own value serves when the metrics have none.
double ftpOf(const RideDetail& detail) {
  return detail.metrics.ftpUsedW > 0 ? detail.metrics.ftpUsedW : detail.ftp;
}

// Answers the y below it.
float drawSweetSpot(Ui::Impl& impl, const RideDetail& detail, const UiRect& column, float y) {
  const float s = impl.scale, right = column.x + column.w;
  const double ftp = ftpOf(detail), seconds = detail.metrics.sweetSpotS, moving = detail.metrics.movingS;
  // The limits are 84% and 97% of the FTP: 252 to 291 W for an FTP of 300.
  impl.label(pv::formatString("Sweet spot (%.0f–%.0f W)", 0.84 * ftp, 0.97 * ftp), column.x + 18 * s, y,
             {.size = 16 * s}, faded(ink, 0.75f));
  impl.label(pv::clockText(seconds), right - 54 * s, y, {.size = 16 * s, .weight = 600}, ink, Align::Right);
  // Share of the moving time, not of the whole ride: 900 s out of 3600 are 25%. Without moving
  // time it is 0%, which avoids a division by zero.
  impl.label(wholeText(moving > 0 ? seconds / moving * 100 : 0) + "%", right, y, {.size = 15 * s},
             faded(ink, 0.6f), Align::Right);
  return y + 32 * s;
}

void drawHistogram(Ui::Impl& impl, const RideDetail& detail, const UiRect& panel) {
  const float s = impl.scale;
  const std::vector<float>& bins = detail.powerHistogram;
  // The panel gets the height that the zones leave, which can be too little or even negative;
  // below 60 units nothing is drawn.
  if (bins.empty() || panel.h < 60 * s) return;
  impl.fillRoundRect(panel, 10 * s, faded(listRowColour, 0.6f));
  impl.sectionLabel("TIME AT EACH POWER (25 W STEPS, PEDALLING)", panel.x + 10 * s, panel.y + 20 * s,
                    faded(ink, 0.62f));
  // The highest bin fills the height. At least 1, so that bins that are all zero don't lead to a
  // division by zero.
  const float most = std::max(*std::ranges::max_element(bins), 1.0f);
  const float width = panel.w / static_cast<float>(bins.size()), base = panel.y + panel.h;
  const double range = static_cast<double>(bins.size()) * detail.histogramBinW;
  // The labels are never closer than one bin, so no two of them fall on the same bar. Sixteen bins
  // of 25 W make a range of 400 W.
  const double step = std::max<double>(roundStep(range, 8), detail.histogramBinW);
  for (std::size_t i = 0; i < bins.size(); ++i) {
    const float height = (panel.h - 34 * s) * bins[i] / most;
    // The middle of the bin decides its colour: with bins of 25 W, bin 10 covers 250 to 275 W and
    // is coloured as 262.5 W.
    const double watts = detail.histogramBinW * (static_cast<double>(i) + 0.5);
    // Bars too low to be seen are skipped. The corner radius below is at most half the height, so
    // that a low bar keeps a valid shape.
    if (height > 0.3f)
      impl.fillRoundRect(
          {panel.x + (static_cast<float>(i) + 0.1f) * width, base - height, 0.8f * width, height},
          std::min(0.15f * width, height / 2), powerZoneColour(watts, ftpOf(detail)));
  }
  // Stops before the end of the range, since a label there would begin at the right edge of the
  // panel and stick out.
  for (double watts = 0; watts < range; watts += step)
    impl.label(wholeText(watts), panel.x + static_cast<float>(watts / range) * panel.w, base + 3 * s,
               {.size = 12 * s}, faded(ink, 0.5f));
}

// Plots watts over duration on a logarithmic axis, for this ride and for the recent bests. The
// constructor paints the panel and fixes the scale from both curves; xOf and the scale then place
// the lines, ticks and readout alike.
class PowerCurveChart {
 public:
  PowerCurveChart(Ui::Impl& impl, const RideDetail& detail, const UiRect& panel)
      : impl_(impl), detail_(detail) {
    const float s = impl.scale;
    impl.fillRoundRect(panel, 10 * s, faded(listRowColour, 0.6f));
    scale_.plot = {panel.x + 46 * s, panel.y + 8 * s, panel.w - 56 * s, panel.h - 34 * s};
    // Starting at 100 W keeps the scale usable when both curves are empty or very low.
    double highest = 100;
    for (const auto* curve : {&ride(), &detail.recentBests}) {
      for (const pv::PowerCurvePoint& point : *curve) highest = std::max(highest, point.watts);
    }
    // Takes the last point as the longest, so the curve must be sorted by rising duration. The
    // axis never ends before 60 s.
    if (!ride().empty()) longest_ = std::max(longest_, ride().back().durationS);
    // Room above the highest point: 300 W give a top of 324.
    scale_.top = 1.08 * highest;
  }

  void draw() {
    const float s = impl_.scale, thin = std::max(s, 1.0f);
    const UiRect& plot = scale_.plot;
    valueGrid(impl_, scale_, roundStep(scale_.top, std::clamp(static_cast<int>(plot.h / (36 * s)), 2, 7)));
    // The left end that the next label may take. One pixel before the plot, so that the first
    // label passes the test below.
    float free = plot.x - 1;
    for (const std::int32_t tick : {1, 5, 15, 60, 300, 1200, 3600, 10800}) {
      // The ticks rise, so the first one past the end of the axis ends the loop.
      if (tick > longest_) break;
      const float x = xOf(tick);
      impl_.fillRoundRect({x, plot.y, thin, plot.h}, 0, faded(ink, 0.05f));
      const TextEntry& label = impl_.text(durationLabel(tick), {.size = 12 * s});
      // Keeps a label at either end inside the plot. It may then lie off its tick line.
      const float left = std::clamp(x - label.width / 2, plot.x, plot.x + plot.w - label.width);
      // Too close to the label before, so the text is dropped; its tick line has been drawn
      // already.
      if (left < free) continue;
      impl_.drawText(label, left, plot.y + plot.h + 4 * s, faded(ink, 0.5f));
      free = left + label.width + 8 * s;
    }
    impl_.fillRoundRect({plot.x, scale_.y(ftpOf(detail_)), plot.w, thin}, 0, faded(ink, 0.3f));
    const std::vector<Point> recent = pointsOf(detail_.recentBests), own = pointsOf(ride());
    // The recent bests come first, so that the ride's own curve lies on top. A line needs two
    // points.
    if (recent.size() > 1) impl_.polyline(recent, faded(secondaryText, 0.75f), 1.8f * s);
    if (own.size() > 1) {
      impl_.fillUnderLine(own, plot.y + plot.h, faded(accent, 0.12f));
      impl_.polyline(own, accent, 2.6f * s);
    }
    drawReadout();
  }

 private:
  const std::vector<pv::PowerCurvePoint>& ride() const { return detail_.metrics.powerCurve; }

  // Equal ratios of time take equal widths: on an axis of 3600 s, 60 s lie exactly half way.
  // Durations below 1 s count as 1 and sit at the left edge, and as longest_ is at least 60 the
  // divisor can't be zero.
  float xOf(std::int32_t seconds) const {
    return scale_.plot.x +
           static_cast<float>(std::log(std::max(seconds, 1)) / std::log(longest_)) * scale_.plot.w;
  }

  std::vector<Point> pointsOf(const std::vector<pv::PowerCurvePoint>& curve) const {
    std::vector<Point> points;
    for (const pv::PowerCurvePoint& point : curve) {
      // The recent bests may go on for longer than this ride; what lies past the axis would be
      // drawn outside the plot.
      if (point.durationS <= longest_) points.push_back({xOf(point.durationS), scale_.y(point.watts)});
    }
    return points;
  }

  void drawReadout() {
    const float s = impl_.scale;
    const UiRect& plot = scale_.plot;
    if (!impl_.hovers(plot) || ride().empty()) return;
    // Nearest by distance on the screen, not in seconds, since the axis isn't linear. The test
    // above makes sure that there is a point to find.
    const auto nearest = std::ranges::min_element(ride(), {}, [this](const pv::PowerCurvePoint& point) {
      return std::abs(xOf(point.durationS) - impl_.pointerX);
    });
    // Matched by the exact duration. If the recent bests don't have it, the readout leaves that
    // part out.
    const auto recent =
        std::ranges::find(detail_.recentBests, nearest->durationS, &pv::PowerCurvePoint::durationS);
    impl_.circle(xOf(nearest->durationS), scale_.y(nearest->watts), 5 * s, accent);
    impl_.label(
        joinDots({durationLabel(nearest->durationS), wholeText(nearest->watts) + " W",
                  recent != detail_.recentBests.end() ? "42 days " + wholeText(recent->watts) + " W" : ""},
                 "  ·  "),
        plot.x + plot.w - 8 * s, plot.y + 4 * s, {.size = 14 * s, .weight = 600}, ink, Align::Right);
  }

  Ui::Impl& impl_;
  const RideDetail& detail_;
  ChartScale scale_;
  std::int32_t longest_ = 60;
};

void drawBests(Ui::Impl& impl, const RideDetail& detail, const UiRect& row) {
  const float s = impl.scale;
  float x = row.x;
  for (const std::int32_t duration : {5, 60, 300, 1200, 3600}) {
    // Zero or less means that the ride has no best for this duration; a faint dash then keeps the
    // column in place.
    const double watts = detail.metrics.bestPower(duration);
    const auto recent = std::ranges::find(detail.recentBests, duration, &pv::PowerCurvePoint::durationS);
    const bool known = recent != detail.recentBests.end();
    impl.sectionLabel(durationLabel(duration), x, row.y + 6 * s, faded(ink, 0.62f));
    // The accent marks a ride that equals or beats the recent best. known is tested before
    // recent->watts, because the end iterator must not be read.
    impl.label(watts > 0 ? wholeText(watts) + " W" : "–", x, row.y + 12 * s, {.size = 22 * s, .weight = 600},
               !(watts > 0)                      ? faded(ink, 0.4f)
               : known && watts >= recent->watts ? accent
                                                 : ink);
    if (known)
      impl.label("42 d: " + wholeText(recent->watts) + " W", x, row.y + 44 * s, {.size = 13 * s},
                 faded(secondaryText, 0.85f));
    x += row.w / 5;
  }
}

}  // namespace

void ridePowerTab(Ui::Impl& impl, const RideDetail* detail, const UiRect& area) {
  // The order protects a null detail: its metrics are read only after isMeasured has passed it.
  if (!isMeasured(detail) || !detail->metrics.hasPower)
    return nothingMeasured(impl, detail, area,
                           "The time in each zone and the power curve need the ride’s file with power in it. "
                           "This ride has only its averages.");
  const float s = impl.scale, bottom = area.y + area.h;
  const auto [left, right] = rideColumns(impl, area);
  const pv::RideMetrics& metrics = detail->metrics;
  const double ftp = ftpOf(*detail);
  impl.sectionLabel(pv::formatString("TIME IN POWER ZONES · FTP %.0f W", ftp), left.x, left.y + 10 * s,
                    faded(ink, 0.62f));
  const ZoneTable table{metrics.powerZoneS, powerNames, powerZoneColours, powerZoneBounds, ftp, "W"};
  zoneRows(impl, table, left.x, left.y + 22 * s, left.w);
  const float histogram = drawSweetSpot(impl, *detail, left, left.y + (28 + 7 * table.rowHeight) * s) + 8 * s;
  // Takes the rest of the column, less 22 units at the foot for the watt labels, which stand below
  // the panel.
  drawHistogram(impl, *detail, {left.x, histogram, left.w, bottom - 22 * s - histogram});

  impl.sectionLabel("POWER CURVE · THIS RIDE AND THE BEST OF THE 42 DAYS BEFORE", right.x, right.y + 10 * s,
                    faded(ink, 0.62f));
  // Takes off 24 units for the heading and 250 for the best efforts and figures below, but keeps
  // at least 0.4 of the column. A column of 700 units gives the curve 426; one of 400 would leave
  // 126, so it gets 160.
  const UiRect panel{right.x, right.y + 24 * s, right.w,
                     std::max(right.h - 24 * s - 250 * s, 0.4f * right.h)};
  PowerCurveChart(impl, *detail, panel).draw();
  const UiRect bests{right.x, panel.y + panel.h + 24 * s, right.w, 78 * s};
  drawBests(impl, *detail, bests);
  // Starts where the row of best efforts ends. The last three figures compare power with pulse and
  // so depend on a recorded heart rate.
  rideFigures(impl,
              {{"VARIABILITY", pv::formatNumber("%.2f", metrics.variabilityIndex)},
               {"WORK ABOVE FTP", wholeText(metrics.kjAboveFtp) + " kJ"},
               {"FTP FROM THIS RIDE", wholeText(metrics.eftpW) + " W", metrics.eftpW > 0},
               {"POWER / HEART RATE", pv::formatNumber("%.2f", metrics.powerHrRatio), metrics.hasHeartRate},
               {"EFFICIENCY", pv::formatNumber("%.2f", metrics.efficiencyFactor), metrics.hasHeartRate},
               {"DECOUPLING", pv::formatNumber("%.1f%%", metrics.decouplingPct),
                metrics.hasHeartRate && metrics.hasDecoupling}},
              {right.x, bests.y + bests.h, right.w, 0}, 64, 20);
}

}  // namespace pvw
