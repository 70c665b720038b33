/*
 * Lays out and draws the pieces shared by the tabs of a measured ride: figures three to a row, two
 * equal columns, a text where measurements are missing, and zone times as table rows. Nothing is
 * kept between calls. Callers pass positions in pixels, while text sizes, pitches and row heights
 * come in units of scale and are multiplied here.
 */
#include "history/screens/ride_zones.h"

#include <algorithm>

#include "history/ride_rows.h"
#include "history/screens/training_log.h"
#include "pv/base/format.h"
#include "pv/base/text.h"
#include "ui/kit/texts.h"

namespace pvw {

// The place counter moves on only for shown figures, so a hidden one leaves no hole: with the
// second of four hidden, the fourth takes place 2, the last column of the first row.
void rideFigures(Ui::Impl& impl, std::initializer_list<RideFigure> figures, const UiRect& column, float pitch,
                 float size) {
  int place = 0;
  for (const RideFigure& figure : figures) {
    if (!figure.shown) continue;
    headlineNumber(impl, figure.value, figure.name, column.x + static_cast<float>(place % 3) * column.w / 3,
                   column.y + static_cast<float>(place / 3) * pitch * impl.scale, ink, size);
    ++place;
  }
}

RideColumns rideColumns(const Ui::Impl& impl, const UiRect& area) {
  const float gap = 40 * impl.scale, width = (area.w - gap) / 2;
  return {{area.x, area.y, width, area.h}, {area.x + width + gap, area.y, width, area.h}};
}

bool isMeasured(const RideDetail* detail) {
  return detail && detail->metrics.valid && !detail->metrics.estimated;
}

void nothingMeasured(Ui::Impl& impl, const RideDetail* detail, const UiRect& area, const char* why) {
  // A missing detail reads the same as one still loading, so the caller's reason appears only once
  // loading has ended.
  impl.paragraph(!detail || detail->loading ? "Getting this ride’s file…" : why, area.x,
                 area.y + 10 * impl.scale, area.w, 17 * impl.scale, faded(ink, 0.6f));
}

std::size_t pointsIn(const RideDetail& detail, double seconds) {
  const std::size_t points = detail.chartSampleIndex.size();
  // The last sample index serves as the length of the ride in seconds. With 600 points ending at
  // 3599, 60 seconds give 10 points. Fewer than two points, or a last index of 0, give 0.
  const double ride = points > 1 ? detail.chartSampleIndex.back() : 0;
  return ride > 0 ? static_cast<std::size_t>(seconds / ride * static_cast<double>(points)) : 0;
}

void zoneRows(Ui::Impl& impl, const ZoneTable& table, float x, float y, float width) {
  const float s = impl.scale, h = table.rowHeight * s, right = x + width;
  double total = 0;
  for (const double seconds : table.seconds) total += seconds;
  for (std::size_t i = 0; i < table.seconds.size(); ++i, y += h) {
    // Each zone starts where the one before it ends: with a reference of 200 and bounds 0.55 and
    // 0.75, the second row reads 110–150. The names and colours are indexed by the same i
    // unchecked, so they need at least as many entries as the seconds.
    const double from = i > 0 ? table.bounds[i - 1] * table.reference : 0;
    const std::string range =
        i < table.bounds.size()
            ? pv::formatString("%.0f–%.0f %s", from, table.bounds[i] * table.reference, table.unit)
            : pv::formatString("%.0f+ %s", from, table.unit);
    const double share = total > 0 ? table.seconds[i] / total : 0;
    const float middle = y + h / 2;
    impl.fillRoundRect({x, y + 0.2f * h, 8 * s, 0.6f * h}, 3 * s, table.colours[i]);
    impl.drawMiddle(impl.text(pv::formatString("Z%zu  ", i + 1) + std::string(table.names[i]),
                              {.size = 16 * s, .maxWidth = 0.31f * width}),
                    x + 18 * s, middle, ink);
    impl.drawMiddle(impl.text(range, {.size = 15 * s}), x + 0.35f * width, middle, faded(ink, 0.6f));
    const UiRect track{x + 0.54f * width, middle - 0.14f * h, 0.24f * width, 0.28f * h};
    impl.fillRoundRect(track, 3 * s, faded(ink, 0.08f));
    // A zone with little time still gets a sliver 2 units wide; one with none shows the bare
    // track.
    if (share > 0)
      impl.fillRoundRect({track.x, track.y, std::max(static_cast<float>(share) * track.w, 2 * s), track.h},
                         3 * s, table.colours[i]);
    impl.drawMiddle(impl.text(pv::clockText(table.seconds[i]), {.size = 16 * s, .weight = 600}),
                    right - 54 * s, middle, ink, Align::Right);
    impl.drawMiddle(impl.text(wholeText(share * 100) + "%", {.size = 15 * s}), right, middle,
                    faded(ink, 0.6f), Align::Right);
  }
}

}  // namespace pvw
