/*
 * Draws the tab with the scrolling list of rides, under a heading for each run of rides of one
 * month. drawRidesTab places the status text, then either the list or a sentence in its place, and
 * opens the sheet of a clicked ride. drawList walks the rides from top to bottom with one running
 * y, and contentHeight makes the same walk beforehand to tell the scroll view how long the list
 * is. The scroll position is kept in TrainUi between frames.
 */
#include <algorithm>
#include <cmath>

#include "history/history.h"
#include "history/screens/charts.h"
#include "history/screens/training_header.h"
#include "history/screens/training_log.h"
#include "pv/base/format.h"
#include "pv/base/text.h"
#include "ui/kit/lists.h"
#include "ui/kit/texts.h"
#include "ui/ui_frame.h"
#include "ui/ui_numbers.h"

namespace pvw {
namespace {

// A pitch of 88 is the row of 78 and a gap of 10.
constexpr float margin = 64, monthHeight = 40, rowHeight = 78, rowPitch = 88;  // units of scale

// Source first, then place: a ride from the training log is never described by its places, and an
// imported one is never called synced.
std::string storageText(const RideRow& ride) {
  if (ride.fromTrainingLog) return "On " + std::string(trainingLogName);
  if (ride.imported) return ride.places.onThisPc ? "Imported · on this PC" : "Imported · in your account";
  if (!ride.places.onThisPc) return "In your account";
  return ride.places.inAccount() ? "Synced · on this PC" : "On this PC";
}

// A recorded ride that no account has yet.
bool waits(const RideRow& ride) {
  return !ride.imported && ride.places.onThisPc && !ride.places.inAccount();
}

void drawRide(Ui::Impl& impl, const RideRow& ride, const UiRect& row, bool imperial) {
  // The columns are shares of the row. With a row of 1000 units the name ends at 580, the load
  // ends at 720 with its bar from 600, and the storage text can reach left from 980 to 720.
  const float s = impl.scale, right = row.x + row.w - 20 * s, loadRight = row.x + 0.72f * row.w;
  const std::string distance = pv::distanceText(ride.distanceM, imperial, 1);
  impl.label(ride.name, row.x + 20 * s, row.y + 11 * s,
             {.size = 20 * s, .weight = 600, .maxWidth = 0.58f * row.w - 20 * s}, ink);
  impl.label(rideSubtitle(ride, imperial), row.x + 20 * s, row.y + 43 * s,
             {.size = 16 * s, .maxWidth = 0.58f * row.w - 20 * s}, faded(ink, 0.62f));
  if (ride.hasMetrics) {
    impl.label((ride.metricsEstimated ? "~Load " : "Load ") + wholeText(ride.load), loadRight, row.y + 13 * s,
               {.size = 18 * s, .weight = 600}, faded(ink, 0.85f), Align::Right);
    zoneBar(impl, {loadRight - 120 * s, row.y + 50 * s, 120 * s, 7 * s}, ride.powerZoneS, powerZoneColours);
  }
  impl.label(distance, right, row.y + 11 * s, {.size = 20 * s, .weight = 600}, ink, Align::Right);
  impl.label(storageText(ride), right, row.y + 44 * s, {.size = 15 * s, .maxWidth = 0.26f * row.w},
             faded(waits(ride) ? accent : secondaryText, 0.9f), Align::Right);
}

// Must add the same steps as drawList, or the list would scroll too far or stop short. Three rides
// in two months make 20 + 2 × 40 + 3 × 88 = 364 units.
float contentHeight(const std::vector<RideRow>& rides) {
  float height = 20;
  const std::string* month = nullptr;
  for (const RideRow& ride : rides) {
    // Compared with the ride before, not with all earlier ones, so the rides must come ordered by
    // date for a month to have one heading. The pointer refers to a label in the vector, which
    // saves a copy for each row.
    if (!month || *month != ride.monthLabel) height += monthHeight;
    month = &ride.monthLabel;
    height += rowPitch;
  }
  return height;
}

// Answers the clicked ride. A row out of sight costs nothing but keeps its place in the order of the keys.
const RideRow* drawList(Ui::Impl& impl, const std::vector<RideRow>& rides, float top, bool imperial) {
  const float s = impl.scale;
  // The view starts 6 units above the list, and y below adds them again for the first row.
  const UiRect view{0, top - 6 * s, impl.width - 16 * s, impl.height - top - 14 * s};
  const float width = std::min(1800 * s, impl.width - 2 * margin * s);
  const RideRow* clicked = nullptr;
  const std::string* month = nullptr;
  const ScrollView list(impl, impl.state<TrainUi>().list, contentHeight(rides) * s, view,
                        {.notch = 170, .wholePage = true});
  float y = list.top() + 6 * s;
  for (const RideRow& ride : rides) {
    if (!month || *month != ride.monthLabel) {
      if (list.shows({0, y, 1, monthHeight * s}))
        impl.sectionLabel(pv::toUpper(ride.monthLabel), margin * s, y + 28 * s, faded(ink, 0.62f));
      y += monthHeight * s;
    }
    month = &ride.monthLabel;
    const UiRect row{margin * s, y, width, rowHeight * s};
    // Moved on before the test for sight, because the continue would otherwise leave the rows
    // after a hidden one at the wrong height.
    y += rowPitch * s;
    if (!list.shows(row)) {
      impl.skipFocus(row);
      continue;
    }
    // Called before drawRide so that the texts lie above what the row itself paints.
    if (impl.listRow(row, 14 * s)) clicked = &ride;
    drawRide(impl, ride, row, imperial);
  }
  // Points into the given vector, so it must be used before the log's rows change; null when no
  // row was clicked.
  return clicked;
}

}  // namespace

std::string rideSubtitle(const RideRow& ride, bool imperial) {
  const long minutes = std::lround(ride.durationS / 60);
  // What the ride lacks is passed as an empty text: a flat ride gives no climb, and one without
  // power gives no watts.
  return joinDots({ride.shortDate, std::to_string(minutes) + " min",
                   ride.ascentM > 0 ? "↑ " + pv::heightText(ride.ascentM, imperial) : "",
                   ride.avgPowerW > 0 ? wholeText(ride.avgPowerW) + " W" : "",
                   waits(ride) ? "not synced yet" : "", ride.trainingLogStatus, ride.importOrigin},
                  "  ·  ");
}

void drawRidesTab(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  const float s = impl.scale, room = impl.width - 2 * margin * s;
  const RideLog& log = frame.history->log;
  float y = trainListTop * s;
  // The status text pushes the list down by its own height, however many lines it wraps to.
  if (!log.rideListStatus.empty())
    y += impl.paragraph(log.rideListStatus, margin * s, y, room, 17 * s, faded(ink, 0.6f)) + 6 * s;
  y += 8 * s;
  const RideRow* clicked = nullptr;
  if (log.rideRows.empty())
    impl.paragraph(insteadOfRides(log, "A ride you save appears here."), margin * s, y + 10 * s, room, 20 * s,
                   faded(ink, 0.7f));
  else
    clicked = drawList(impl, log.rideRows, y, frame.imperial);
  // The header stands first so that it is drawn on every frame, and after the list. When it
  // answers true, the click on a ride is dropped.
  if (!trainingHeader(ui, impl, frame) && clicked) showTrainItem(ui, Sheet::RideDetail, clicked->id);
}

}  // namespace pvw
