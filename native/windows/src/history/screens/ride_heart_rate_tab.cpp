/*
 * Draws the heart rate tab of a ride: time in five zones and a list of figures on the left, the
 * pulse over time on the right. Zone limits are shares of the detail's maxHr, and the table and
 * the bands behind the chart use the same limits and colours, so the two agree. A ride without a
 * measured heart rate gets an explanation instead. The explanatory note is measured before the
 * chart is drawn, because the chart takes the height that the note leaves.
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

constexpr std::array<std::string_view, 5> pulseNames = {"Recovery", "Aerobic", "Tempo", "Threshold",
                                                        "Maximum"};
// Shares of the maximum heart rate. Four limits part five zones, so this array must stay one
// shorter than the names and colours. With a maximum of 190 the second zone runs from 114 to 133
// bpm.
constexpr std::array<double, 4> pulseBounds = {0.6, 0.7, 0.8, 0.9};
// Index 3 of the power colours is passed over, because there are fewer pulse zones than power
// zones.
constexpr std::array<Colour, 5> pulseColours = {powerZoneColours[0], powerZoneColours[1], powerZoneColours[2],
                                                powerZoneColours[4], powerZoneColours[5]};

void drawPulseChart(Ui::Impl& impl, const RideDetail& detail, const UiRect& panel) {
  const float s = impl.scale;
  impl.fillRoundRect(panel, 10 * s, faded(listRowColour, 0.6f));
  // Tested after the panel is filled, so the panel is there even while it has no curve.
  if (!detail.chartsReady || detail.chartHeartRate.size() < 2) return;
  double lowest = 1e9, highest = 0;
  for (const float pulse : detail.chartHeartRate) {
    // Values up to 0.5 count as no reading. Letting them in would pull the bottom of the scale
    // towards zero.
    if (pulse <= 0.5f) continue;
    lowest = std::min<double>(lowest, pulse);
    highest = std::max<double>(highest, pulse);
  }
  // No reading was found, so lowest still has its starting value of 1e9 and would give a useless
  // scale.
  if (highest <= 0) return;
  // Leaves some air around the curve and ends on whole beats: readings from 92.4 to 171.2 give a
  // scale from 87 to 175.
  const ChartScale scale{{panel.x + 46 * s, panel.y + 8 * s, panel.w - 56 * s, panel.h - 34 * s},
                         std::floor(lowest - 5),
                         std::ceil(highest + 3)};
  const UiRect& plot = scale.plot;
  for (std::size_t zone = 0; zone < pulseColours.size(); ++zone) {
    // Screen y grows downwards, so from is the upper limit of the zone and to the lower one. The
    // highest zone has no upper limit and reaches the top of the plot; the lowest reaches its
    // bottom.
    const float from = zone < pulseBounds.size() ? scale.y(pulseBounds[zone] * detail.maxHr) : plot.y;
    const float to = zone > 0 ? scale.y(pulseBounds[zone - 1] * detail.maxHr) : plot.y + plot.h;
    // Also drops a band whose edges come out the wrong way round, which would have a negative
    // height.
    if (to - from > 1)
      impl.fillRoundRect({plot.x, from, plot.w, to - from}, 0, faded(pulseColours[zone], 0.13f));
  }
  valueGrid(impl, scale, roundStep(scale.top - scale.bottom, 8));
  seriesLine(impl, scale, detail.chartHeartRate,
             {.colour = heartRateColour, .gap = 0.5f, .blur = pointsIn(detail, 15)});
  timeLabels(impl, plot, detail.chartSampleIndex.back(), plot.y + plot.h + 4 * s);
}

}  // namespace

void rideHeartRateTab(Ui::Impl& impl, const RideDetail* detail, const UiRect& area) {
  // The detail may be null, so the metrics are read only after isMeasured has said yes.
  if (!isMeasured(detail) || !detail->metrics.hasHeartRate)
    return nothingMeasured(
        impl, detail, area,
        "No heart rate was recorded on this ride (or it has no file). Pair a heart-rate strap before a ride "
        "to see the time in each zone and how your heart rate drifted.");
  const float s = impl.scale;
  const auto [left, right] = rideColumns(impl, area);
  const pv::RideMetrics& metrics = detail->metrics;
  // Decoupling sets power against pulse, so it needs both; this also decides whether the note
  // below has any text.
  const bool decoupling = metrics.hasPower && metrics.hasDecoupling;
  impl.sectionLabel(pv::formatString("TIME IN HEART-RATE ZONES · MAX %.0f BPM", detail->maxHr), left.x,
                    left.y + 10 * s, faded(ink, 0.62f));
  const ZoneTable table{metrics.hrZoneS, pulseNames, pulseColours, pulseBounds, detail->maxHr, "bpm", 42};
  zoneRows(impl, table, left.x, left.y + 24 * s, left.w);
  // The five zone rows start 24 units down, so an offset of 48 plus their height leaves 24 units
  // between table and figures.
  rideFigures(
      impl,
      {{"AVERAGE", wholeText(metrics.avgHeartRate) + " bpm"},
       {"MAXIMUM", wholeText(metrics.maxHeartRate) + " bpm"},
       {"TRIMP", wholeText(metrics.trimp)},
       {"LOAD FROM HEART RATE", wholeText(metrics.hrLoad)},
       {"POWER / HEART RATE", pv::formatNumber("%.2f W per beat", metrics.powerHrRatio), metrics.hasPower},
       {"EFFICIENCY (NP / HR)", pv::formatNumber("%.2f", metrics.efficiencyFactor), metrics.hasPower},
       {"DECOUPLING", pv::formatNumber("%.1f%%", metrics.decouplingPct), decoupling}},
      {left.x, left.y + (48 + 5 * table.rowHeight) * s, left.w, 0}, 72, 22);

  impl.sectionLabel("HEART RATE OVER THE RIDE", right.x, right.y + 10 * s, faded(ink, 0.62f));
  const char* note =
      "Decoupling compares power per heartbeat in the first half of the ride with the second. Under 5% on a "
      "steady ride says the effort was within your endurance; more says heart rate drifted up for the same "
      "power.";
  const TextEntry& text =
      impl.text(decoupling ? note : "", {.size = 15 * s, .maxWidth = right.w, .wrap = true});
  // The note stands on the bottom edge of the column, and the chart ends 18 units above it.
  const float noteTop = right.y + right.h - text.height;
  drawPulseChart(impl, *detail, {right.x, right.y + 24 * s, right.w, noteTop - 18 * s - (right.y + 24 * s)});
  impl.drawText(text, right.x, noteTop, faded(ink, 0.6f));
}

}  // namespace pvw
