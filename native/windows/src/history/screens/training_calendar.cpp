/*
 * Draws the calendar as one card per week, with totals on the left and seven day cells holding the
 * rides as chips. drawCalendarTab walks the weeks and has WeekCards draw those in view and skip
 * the others. WeekCards remembers the ride that was clicked, and its sheet opens only after the
 * header has been drawn. The headline figure and the form colours are defined here too, outside
 * the local namespace, so other screens can use them.
 */
#include <algorithm>
#include <array>
#include <cmath>

#include "history/history.h"
#include "history/screens/charts.h"
#include "history/screens/training_header.h"
#include "history/screens/training_log.h"
#include "pv/base/format.h"
#include "pv/base/text.h"
#include "rider/rider_view.h"
#include "ui/kit/lists.h"
#include "ui/kit/texts.h"
#include "ui/ui_frame.h"
#include "ui/ui_numbers.h"

namespace pvw {
namespace {

// The pitch is the card's height plus a gap of 12. A day cell of 162 with 12 above and below fills
// the 186, so these change together.
constexpr float margin = 64, weekHeight = 186, weekPitch = 198, totalsWidth = 400;  // units of scale
// Chips are 38 high, 41 apart and start 28 down, so the third ends at 148 of the cell's 162; a
// fourth would stick out.
constexpr std::size_t mostChips = 3;
constexpr std::array<const char*, 7> weekdays = {"MON", "TUE", "WED", "THU", "FRI", "SAT", "SUN"};

std::string timeText(double seconds) {
  // Rounded before the choice of format: 3599 seconds become 60 minutes and read as 1 h 00, not 60
  // min.
  const long minutes = std::lround(seconds / 60);
  return minutes < 60 ? pv::formatString("%ld min", minutes)
                      : pv::formatString("%ld h %02ld", minutes / 60, minutes % 60);
}

std::string totalsText(const CalendarWeek& week, bool imperial) {
  if (week.rides == 0) return "No rides";
  return joinDots({timeText(week.durationS), pv::distanceText(week.distanceM, imperial, 1),
                   pv::heightText(week.ascentM, imperial)});
}

void drawTotals(Ui::Impl& impl, const CalendarWeek& week, float x, float top, bool imperial) {
  const float s = impl.scale, room = 360 * s;
  impl.label(week.label, x, top + 14 * s, {.size = 20 * s, .weight = 600, .maxWidth = 250 * s}, ink);
  if (week.isCurrent) impl.sectionLabel("THIS WEEK", x + room, top + 34 * s, accent, Align::Right);
  impl.label(totalsText(week, imperial), x, top + 44 * s, {.size = 16 * s, .maxWidth = room},
             faded(ink, week.rides ? 0.75f : 0.45f));
  // Form is worked out here as fitness minus fatigue, while its colour follows the zone named in
  // the week. The four figures stand 92 units apart, so the last starts at 276 of the 360
  // available.
  const struct {
    const char* name;
    std::string value;
    Colour colour;
  } figures[] = {{"LOAD", wholeText(week.load), ink},
                 {"FITNESS", wholeText(week.fitness), fitnessColour},
                 {"FATIGUE", wholeText(week.fatigue), fatigueColour},
                 {"FORM", pv::signedText(week.fitness - week.fatigue, pv::Decimals::None),
                  formZoneColour(week.formZone)}};
  float left = x;
  for (const auto& figure : figures) {
    headlineNumber(impl, figure.value, figure.name, left, top + 74 * s, figure.colour, 22);
    left += 92 * s;
  }
  zoneBar(impl, {x, top + 138 * s, room, 8 * s}, week.powerZoneS, powerZoneColours);
  impl.label(joinDots({week.formZone, week.distributionClass,
                       "ramp " + pv::signedText(week.ramp, pv::Decimals::One)}),
             x, top + 153 * s, {.size = 14 * s, .maxWidth = room}, faded(ink, 0.6f));
}

// Normalized power divided by the intensity factor gives back the FTP the ride was rated with: 200
// W at 0.8 means 250 W. An old ride thus keeps its colour when the rider's FTP changes. The
// current FTP steps in only without a factor, and a ride without power gets the first zone's
// colour.
Colour intensityColour(const RideRow& ride, double ftp) {
  if (ride.normalizedPowerW <= 0) return powerZoneColours[0];
  return powerZoneColour(ride.normalizedPowerW,
                         ride.intensityFactor > 0 ? ride.normalizedPowerW / ride.intensityFactor : ftp);
}

bool drawChip(Ui::Impl& impl, const RideRow& ride, const UiRect& chip, double ftp) {
  const float s = impl.scale, room = chip.w - 18 * s;
  const bool clicked = impl.listRow(chip, 8 * s);
  impl.fillRoundRect({chip.x + 4 * s, chip.y + 5 * s, 4 * s, chip.h - 10 * s}, 2 * s,
                     intensityColour(ride, ftp));
  // A tilde marks an estimated load; without metrics there is no load to show.
  const std::string load = ride.hasMetrics ? (ride.metricsEstimated ? "~" : "") + wholeText(ride.load) : "";
  impl.label(ride.name, chip.x + 14 * s, chip.y + 3 * s, {.size = 13 * s, .weight = 600, .maxWidth = room},
             ink);
  impl.label(joinDots({load, pv::clockText(ride.durationS)}), chip.x + 14 * s, chip.y + 20 * s,
             {.size = 13 * s, .maxWidth = room}, faded(ink, 0.65f));
  return clicked;
}

// Lives for one drawing of the tab. It holds references to the log, and the clicked ride is a
// pointer into it, so it must not outlast the frame's history.
class WeekCards {
 public:
  WeekCards(Ui::Impl& impl, const UiFrame& frame)
      : impl_(impl), log_(frame.history->log), ftp_(frame.rider->ftpW), imperial_(frame.imperial) {
    // The index is used unchecked and must be valid whenever there are days. Without days, today
    // stays 0 and later days are drawn as future ones.
    if (!log_.calendarDays.empty()) today_ = log_.calendarDays[static_cast<std::size_t>(log_.todayIndex)].day;
  }

  const RideRow* clicked() const { return clicked_; }

  void draw(const CalendarWeek& week, const UiRect& card) {
    const float s = impl_.scale;
    impl_.fillRoundRect(card, 16 * s, faded(listRowColour, 0.72f));
    drawTotals(impl_, week, card.x + 20 * s, card.y, imperial_);
    // The 12 units taken off here and the 8 taken off each cell leave 20 at the right edge, the
    // same as on the left. A card of 1672 at scale 1 gives days 180 apart and cells 172 wide.
    const float width = (card.w - (totalsWidth + 12) * s) / 7;
    for (std::size_t day = 0; day < 7; ++day) {
      const UiRect cell{card.x + totalsWidth * s + static_cast<float>(day) * width, card.y + 12 * s,
                        width - 8 * s, 162 * s};
      drawDay(week, day, cell);
    }
  }

  // Stands in for draw when a card is out of view: one skipped focus per chip that would have been
  // drawn. The limit must stay the same as in drawDay.
  void skip(const CalendarWeek& week, const UiRect& card) {
    for (const auto& rides : week.ridesByWeekday) {
      for (std::size_t i = 0; i < std::min(rides.size(), mostChips); ++i) impl_.skipFocus(card);
    }
  }

 private:
  void drawDay(const CalendarWeek& week, std::size_t weekday, const UiRect& cell) {
    const float s = impl_.scale;
    // Days are consecutive numbers and the week starts on Monday, so the weekday is simply added.
    const std::int32_t day = week.weekStart + static_cast<std::int32_t>(weekday);
    const bool future = day > today_;
    impl_.fillRoundRect(cell, 10 * s, {0.059f, 0.078f, 0.106f, future ? 0.5f : 0.9f});
    if (day == today_) impl_.strokeInside(cell, 10 * s, faded(accent, 0.6f), std::max(1.2f * s, 1.0f));
    impl_.sectionLabel(pv::formatString("%s %d", weekdays[weekday], dateOfDay(day).day), cell.x + 10 * s,
                       cell.y + 19 * s, faded(ink, future ? 0.3f : 0.62f));

    const std::vector<std::int32_t>& rides = week.ridesByWeekday[weekday];
    UiRect chip{cell.x + 5 * s, cell.y + 28 * s, cell.w - 10 * s, 38 * s};
    for (std::size_t i = 0; i < std::min(rides.size(), mostChips); ++i, chip.y += 41 * s) {
      // The week stores positions in the log's rows, not the rides themselves.
      const RideRow& ride = log_.rideRows[static_cast<std::size_t>(rides[i])];
      if (drawChip(impl_, ride, chip, ftp_)) clicked_ = &ride;
    }
    // Five rides show three chips and +2 more.
    if (rides.size() > mostChips)
      impl_.label(pv::formatString("+%zu more", rides.size() - mostChips), cell.x + cell.w - 8 * s,
                  cell.y + 6 * s, {.size = 12 * s}, faded(ink, 0.5f), Align::Right);
  }

  Ui::Impl& impl_;
  const RideLog& log_;
  double ftp_;
  bool imperial_;
  std::int32_t today_ = 0;
  const RideRow* clicked_ = nullptr;
};

}  // namespace

// Matches the exact text of the zone; an unknown or empty one falls through to grey, so a renamed
// zone would lose its colour without any error.
Colour formZoneColour(const std::string& zone) {
  if (zone == "Transition") return {0.93f, 0.72f, 0.30f, 1};
  if (zone == "Fresh") return fitnessColour;
  if (zone == "Optimal") return {0.36f, 0.80f, 0.48f, 1};
  return zone == "High risk" ? warning : Colour{0.62f, 0.65f, 0.70f, 1};
}

void headlineNumber(Ui::Impl& impl, const std::string& value, std::string_view name, float x, float y,
                    Colour colour, float size) {
  const float s = impl.scale;
  impl.label(value, x, y, {.size = size * s, .weight = 600}, colour);
  // The name moves down with the size of the number: at 22 it sits about 44 units below y.
  impl.sectionLabel(name, x, y + (1.33f * size + 15) * s, faded(ink, 0.62f));
}

void drawCalendarTab(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  const float s = impl.scale, top = trainListTop * s;
  const RideLog& log = frame.history->log;
  WeekCards cards(impl, frame);
  if (log.calendarWeeks.empty()) {
    impl.paragraph(
        insteadOfRides(log, "Every ride you save is placed on this calendar with its training load."),
        margin * s, top + 10 * s, impl.width - 2 * margin * s, 20 * s, faded(ink, 0.7f));
  } else {
    // Ten weeks make 2000 units: 198 for each and 20 to spare.
    const float content = (weekPitch * static_cast<float>(log.calendarWeeks.size()) + 20) * s;
    const ScrollView list(impl, impl.state<TrainUi>().list, content,
                          {0, top - 6 * s, impl.width - 16 * s, impl.height - top - 14 * s},
                          {.notch = 170, .wholePage = true});
    UiRect card{margin * s, list.top() + 6 * s, impl.width - 2 * margin * s, weekHeight * s};
    for (const CalendarWeek& week : log.calendarWeeks) {
      list.shows(card) ? cards.draw(week, card) : cards.skip(week, card);
      card.y += weekPitch * s;
    }
  }
  // The header has to be the first operand: it must be drawn in each frame, and with the order
  // reversed it would appear only when a ride was clicked.
  if (!trainingHeader(ui, impl, frame) && cards.clicked())
    showTrainItem(ui, Sheet::RideDetail, cards.clicked()->id);
}

}  // namespace pvw
