/*
 * Draws the fitness tab: today's numbers at the top, a chart of three stacked panels, the best
 * powers and the settings below. drawFitnessTab takes the ride log from the frame and hands it to
 * these parts; FitnessChart cuts the calendar to the chosen range, fits its scales and draws. The
 * panels share one horizontal scale, so a day lies at the same x in each of them. The chosen range
 * lives in TrainUi between frames, and a click on it shows in the next drawing, as the controls
 * come after the chart. Everything past the empty check relies on calendarDays having an entry at
 * todayIndex.
 */
#include <algorithm>
#include <array>

#include "history/history.h"
#include "history/screens/charts.h"
#include "history/screens/training_header.h"
#include "history/screens/training_log.h"
#include "pv/base/format.h"
#include "pv/base/text.h"
#include "pv/training/training_load.h"
#include "rider/rider_view.h"
#include "ui/kit/choices.h"
#include "ui/kit/texts.h"
#include "ui/ui_frame.h"
#include "ui/ui_numbers.h"

namespace pvw {
namespace {

// Days are counted back from today with today among them; the projection comes on top.
struct Range {
  std::string_view label;
  std::int32_t days;
};
// TrainUi's fitnessRange is an unchecked index into this list. The 100000 of the last entry goes
// further back than the log, and the chart's constructor cuts it to the first day.
constexpr std::array<Range, 5> ranges = {
    {{"42 d", 42}, {"3 mo", 91}, {"6 mo", 182}, {"1 y", 365}, {"All", 100000}}};

// A stretch of form values. The name is written beside the chart and also picks the colour through
// formZoneColour.
struct FormBand {
  const char* zone;
  double from, to;
};
// Stands for no limit: ChartScale::y holds it at the plot's edge, so an outer band ends there.
constexpr double open = 1e6;
// From the highest down, each band starting where the one before ends, so the plot is covered
// without gaps.
constexpr std::array<FormBand, 5> formBands = {{{"Transition", 20, open},
                                                {"Fresh", 5, 20},
                                                {"Grey zone", -10, 5},
                                                {"Optimal", -30, -10},
                                                {"High risk", -open, -30}}};

// Fitness 50 and fatigue 62 give a form of -12, which lies in the band from -30 to -10.
double formOf(const CalendarDay& day) {
  return day.fitness - day.fatigue;
}
// The borders used here are those of pv::formZone, not formBands. If the two differ, the headline
// and the readout name another zone than the band a point lies in.
std::string zoneOf(const CalendarDay& day) {
  return pv::formZone(day.fitness, day.fatigue);
}

// The days on show, from the range's first to the end of the projection.
class FitnessChart {
 public:
  // Needs a todayIndex within calendarDays and a range within ranges; neither is checked.
  FitnessChart(Ui::Impl& impl, const RideLog& log, int range) : impl_(impl) {
    const std::vector<CalendarDay>& days = log.calendarDays;
    // With todayIndex 200 and 42 days this is 159, and 159 to 200 are 42 days. With todayIndex 20
    // it would be -21, so it is held at 0.
    const std::int32_t first = std::max(log.todayIndex - ranges[static_cast<std::size_t>(range)].days + 1, 0);
    // Runs to the end of the calendar, so the days after today stay whatever the range. It is a
    // view into the log: the chart must not outlive calendarDays or a change to it.
    days_ = std::span(days).subspan(static_cast<std::size_t>(first));
    today_ = static_cast<std::size_t>(log.todayIndex - first);
    // The 414 are 248 above the panels, two gaps of 14 and 138 below for the best powers and the
    // settings. The shares 0.47, 0.33 and 0.2 add up to 1, so a change to one needs a change to
    // another.
    const float s = impl.scale, height = impl.height - 414 * s;
    const float top = 248 * s, gap = 14 * s;
    panels_[0] = {64 * s, top, impl.width - 128 * s, 0.47f * height};
    panels_[1] = {64 * s, top + panels_[0].h + gap, panels_[0].w, 0.33f * height};
    panels_[2] = {64 * s, panels_[1].y + panels_[1].h + gap, panels_[0].w, 0.2f * height};
    // The load panel keeps 24 below its plot instead of 10, for the dates written there.
    fitness_.plot = plotOf(panels_[0], 10);
    form_.plot = plotOf(panels_[1], 10);
    load_.plot = plotOf(panels_[2], 24);
    fitScales();
  }

  // The panels' backgrounds go first and the readout last, as later drawing covers earlier.
  // Today's line can take its x from the fitness scale because plotOf gives the three plots the
  // same left edge and width.
  void draw() {
    const float s = impl_.scale;
    for (const UiRect& panel : panels_) impl_.fillRoundRect(panel, 14 * s, faded(listRowColour, 0.6f));
    drawFitness();
    drawForm();
    drawLoad();
    const float x = fitness_.x(today_, days_.size());
    impl_.fillRoundRect({x, fitness_.plot.y, std::max(s, 1.0f), bottom() - fitness_.plot.y}, 0,
                        faded(accent, 0.5f));
    drawReadout();
  }

 private:
  enum class Part { Past, Projection };

  // Between the axis at the left and the zones' names at the right, below a line for the title.
  UiRect plotOf(const UiRect& panel, float below) const {
    // The 138 taken off the width are 46 at the left and 92 at the right; the 30 at the top hold
    // the title or the legend.
    const float s = impl_.scale;
    return {panel.x + 46 * s, panel.y + 30 * s, panel.w - 138 * s, panel.h - (30 + below) * s};
  }
  void title(const char* text, const UiRect& plot) {
    impl_.sectionLabel(text, plot.x, plot.y - 10 * impl_.scale, faded(ink, 0.62f));
  }

  float bottom() const { return load_.plot.y + load_.plot.h; }

  // The starting values are the least that is shown. Form reaches at least from -35 to 25, so the
  // borders at -30 and 20 stay visible on a quiet log; a lowest form of -41 moves the bottom to
  // -44. Projected days count too, so their lines fit.
  void fitScales() {
    double highest = 10, low = -32, high = 22, load = 10;
    for (const CalendarDay& day : days_) {
      highest = std::max<double>({highest, day.fitness, day.fatigue});
      low = std::min(low, formOf(day));
      high = std::max(high, formOf(day));
      load = std::max<double>(load, day.load);
    }
    // A tenth of headroom: a highest value of 60 gives a top of 66.
    fitness_.top = 1.1 * highest;
    form_.bottom = low - 3;
    form_.top = high + 3;
    load_.top = load;
  }

  // Today belongs to both parts, so that the lines meet.
  template <typename Value>
  std::vector<Point> line(const ChartScale& scale, Part part, Value value) const {
    // With 56 days and today_ at 41, the past takes 0 to 41 and the projection 41 to 55.
    const std::size_t from = part == Part::Past ? 0 : today_,
                      to = part == Part::Past ? today_ + 1 : days_.size();
    std::vector<Point> points;
    for (std::size_t i = from; i < to; ++i)
      points.push_back({scale.x(i, days_.size()), scale.y(value(days_[i]))});
    return points;
  }
  void stroke(const std::vector<Point>& points, Colour colour, float width) {
    // One point makes no line. That happens to the past on the log's first day and to the
    // projection when no day follows today.
    if (points.size() > 1) impl_.polyline(points, colour, width * impl_.scale);
  }

  void drawFitness() {
    const float s = impl_.scale;
    const UiRect& plot = fitness_.plot;
    const auto fitness = [](const CalendarDay& day) { return day.fitness; };
    const auto fatigue = [](const CalendarDay& day) { return day.fatigue; };
    // About one piece for each 34 units of height, held between 2 and 6. A plot 170 high at scale
    // 1 allows 5 pieces, and with a top of 66 the step is 20, since 10 would need 7.
    valueGrid(impl_, fitness_,
              roundStep(fitness_.top, std::clamp(static_cast<int>(plot.h / (34 * s)), 2, 6)));
    // Kept because it serves twice: the area is filled first, then fatigue is drawn, and the
    // fitness line lies over both.
    const std::vector<Point> past = line(fitness_, Part::Past, fitness);
    impl_.fillUnderLine(past, plot.y + plot.h, faded(fitnessColour, 0.10f));
    stroke(line(fitness_, Part::Past, fatigue), faded(fatigueColour, 0.9f), 1.8f);
    stroke(past, fitnessColour, 2.6f);
    stroke(line(fitness_, Part::Projection, fatigue), faded(fatigueColour, 0.35f), 1.6f);
    stroke(line(fitness_, Part::Projection, fitness), faded(fitnessColour, 0.4f), 2);

    // The legend stands where the other panels have their title. Each entry starts after the
    // measured width of the one before.
    float x = plot.x + 5 * s;
    for (const auto& [name, colour] :
         {std::pair("Fitness (42 days)", fitnessColour), {"Fatigue (7 days)", fatigueColour}}) {
      impl_.circle(x, plot.y - 14 * s, 5 * s, colour);
      const TextEntry& entry = impl_.text(name, {.size = 14 * s});
      impl_.drawMiddle(entry, x + 12 * s, plot.y - 14 * s, faded(ink, 0.75f));
      x += entry.width + 36 * s;
    }
    // Written to the right of today's line, and left out when a short projection leaves too little
    // room before the plot's edge.
    const float left = fitness_.x(today_, days_.size()) + 8 * s;
    const TextEntry& rest = impl_.text("if you rest", {.size = 13 * s});
    if (left + rest.width < plot.x + plot.w)
      impl_.drawText(rest, left, plot.y + plot.h - 22 * s, faded(ink, 0.45f));
  }

  void drawForm() {
    const float s = impl_.scale;
    const UiRect& plot = form_.plot;
    for (const FormBand& band : formBands) {
      // Pixels grow downwards while form grows upwards, so the band's higher value gives the upper
      // edge.
      const float from = form_.y(band.to), to = form_.y(band.from);
      if (to - from < 1) continue;
      const Colour colour = formZoneColour(band.zone);
      impl_.fillRoundRect({plot.x, from, plot.w, to - from}, 0, faded(colour, 0.11f));
      // Each band writes the number of its lower border. The lowest band has none, as its border
      // is below the scale.
      if (band.from > form_.bottom)
        impl_.drawMiddle(impl_.text(pv::signedText(band.from, pv::Decimals::None), {.size = 13 * s}),
                         plot.x - 8 * s, to, faded(ink, 0.5f), Align::Right);
      // A band no taller than its text goes without a name, or the names would run into each
      // other.
      if (to - from > 13 * s)
        impl_.drawMiddle(impl_.text(band.zone, {.size = 13 * s}), plot.x + plot.w + 8 * s, (from + to) / 2,
                         faded(colour, 0.9f));
    }
    stroke(line(form_, Part::Past, formOf), ink, 2.2f);
    stroke(line(form_, Part::Projection, formOf), faded(ink, 0.4f), 1.8f);
    title("FORM", plot);
  }

  void drawLoad() {
    const float s = impl_.scale;
    const UiRect& plot = load_.plot;
    // Seven tenths of a day's share, so that gaps remain: 56 days on 900 pixels give bars of
    // 11.25. Over a long range the share falls below a pixel and 1 keeps the bars visible.
    const float width = std::max(1.0f, 0.7f * plot.w / static_cast<float>(days_.size()));
    // Stops at today; projected days get no bar.
    for (std::size_t i = 0; i <= today_; ++i) {
      if (days_[i].load <= 0.5f) continue;
      const float y = load_.y(days_[i].load);
      impl_.fillRoundRect({load_.x(i, days_.size()) - width / 2, y, width, plot.y + plot.h - y},
                          std::min(width / 4, 3 * s), faded(accent, 0.85f));
    }
    title("LOAD", plot);
    // The first x at which a date may stand. It starts left of the plot so that the first date is
    // not held back.
    float free = plot.x - 100 * s;
    for (std::size_t i = 0; i < days_.size(); ++i) {
      const float x = load_.x(i, days_.size());
      // Dates keep 70 units between them, and the last 20 of the plot stay empty because the
      // centred text would run over the edge.
      if (!isLabelled(i) || x < free || x > plot.x + plot.w - 20 * s) continue;
      impl_.label(shortDayLabel(days_[i].day), x, plot.y + plot.h + 4 * s, {.size = 13 * s}, faded(ink, 0.5f),
                  Align::Centre);
      free = x + 70 * s;
    }
  }

  // The days on show, projection included, decide how dense the dates are: up to 60 one weekday,
  // up to 120 the 1st and the 15th, beyond that the 1st of each month.
  bool isLabelled(std::size_t i) const {
    const int date = dateOfDay(days_[i].day).day;
    if (days_.size() > 120) return date == 1;
    return days_.size() > 60 ? date == 1 || date == 15 : weekdayOf(days_[i].day) == 0;
  }

  void drawReadout() {
    const UiRect& plot = fitness_.plot;
    // Spans all three plots, so pointing at the load reads the same day as pointing at the fitness
    // above it.
    const UiRect chart{plot.x, plot.y, plot.w, bottom() - plot.y};
    if (days_.size() < 2 || !impl_.hovers(chart)) return;
    const std::size_t i = fitness_.indexAt(impl_.pointerX, days_.size());
    const CalendarDay& day = days_[i];
    // The line stands at the day's own x rather than at the pointer, and so jumps from day to day.
    readout(impl_, fitness_.x(i, days_.size()), chart, panels_[0].y - 4 * impl_.scale,
            pv::formatString("%s%s  ·  Load %.0f  ·  Fitness %.1f  ·  Fatigue %.1f  ·  Form %s (%s)",
                             day.label.c_str(), day.future ? " (if you rest)" : "", day.load, day.fitness,
                             day.fatigue, pv::signedText(formOf(day), pv::Decimals::One).c_str(),
                             zoneOf(day).c_str()));
  }

  Ui::Impl& impl_;
  std::span<const CalendarDay> days_;
  // Counts within days_, not within the log's calendar.
  std::size_t today_ = 0;
  std::array<UiRect, 3> panels_;  // of fitness, form and load
  ChartScale fitness_, form_, load_;
};

// Reads the whole calendar instead of the chart's days, so these numbers do not change with the
// range.
void drawHeadline(Ui::Impl& impl, const RideLog& log) {
  const float s = impl.scale, y = 160 * s;
  const auto index = static_cast<std::size_t>(log.todayIndex);
  const CalendarDay& today = log.calendarDays[index];
  const std::string zone = zoneOf(today);
  // The change of fitness against seven days ago. With fewer than seven days before today it
  // counts from 0: a fitness of 6.5 on the fourth day shows +6.5.
  const double ramp = today.fitness - (index >= 7 ? log.calendarDays[index - 7].fitness : 0);
  headlineNumber(impl, wholeText(today.fitness), "FITNESS", 64 * s, y, fitnessColour, 30);
  headlineNumber(impl, wholeText(today.fatigue), "FATIGUE", 200 * s, y, fatigueColour, 30);
  const std::string form = pv::signedText(formOf(today), pv::Decimals::None);
  headlineNumber(impl, form, "FORM", 336 * s, y, formZoneColour(zone), 30);
  // The zone's name follows the number, so the number is measured at the size it is drawn with.
  const float formWidth = impl.text(form, {.size = 30 * s, .weight = 600}).width;
  impl.label(zone, 336 * s + formWidth + 12 * s, y + 13 * s, {.size = 17 * s, .weight = 600},
             formZoneColour(zone));
  headlineNumber(impl, pv::signedText(ramp, pv::Decimals::One), "RAMP, 7 DAYS", 530 * s, y, ink, 30);
}

void drawBests(Ui::Impl& impl, const UiFrame& frame) {
  const float s = impl.scale, y = impl.height - 92 * s;
  const std::vector<pv::PowerCurvePoint>& bests = frame.history->log.recentTrainingBests;
  impl.sectionLabel("BEST POWER, LAST 42 DAYS", 64 * s, y, faded(ink, 0.62f));
  float x = 64 * s;
  for (const std::int32_t duration : {5, 60, 300, 1200, 3600}) {
    // Needs a point of exactly this duration; without one a dash is shown, not a value from a
    // neighbouring duration.
    const auto best = std::ranges::find(bests, duration, &pv::PowerCurvePoint::durationS);
    const bool known = best != bests.end();
    impl.label(known ? wholeText(best->watts) + " W" : "–", x, y + 8 * s, {.size = 22 * s, .weight = 600},
               known ? powerZoneColour(best->watts, frame.rider->ftpW) : faded(ink, 0.4f));
    impl.label(durationLabel(duration), x, y + 38 * s, {.size = 13 * s}, faded(ink, 0.55f));
    x += 100 * s;
  }
}

// Shows the value the log holds and posts a step of -1 or 1, not a new value. The number changes
// once the log does.
void heartRateSetting(Ui& ui, Ui::Impl& impl, std::string_view name, const char* command, double value,
                      float x) {
  const float s = impl.scale, y = impl.height - 92 * s;
  impl.sectionLabel(name, x, y, faded(ink, 0.62f));
  int step = 0;
  if (impl.button("−", {x, y + 12 * s, 44 * s, 40 * s}, ButtonStyle::Quiet)) step = -1;
  impl.drawMiddle(impl.text(wholeText(value), {.size = 22 * s, .weight = 600}), x + 84 * s, y + 32 * s, ink,
                  Align::Centre);
  if (impl.button("+", {x + 124 * s, y + 12 * s, 44 * s, 40 * s}, ButtonStyle::Quiet)) step = 1;
  // Nothing is posted without a click. A 0 must not go out from here, as the Automatic button
  // posts "maxhr" with 0 for its own purpose.
  if (step) ui.post({.kind = Action::Workout, .text = command, .value = static_cast<double>(step)});
}

void drawControls(Ui& ui, Ui::Impl& impl, const RideLog& log, int& range) {
  const float s = impl.scale;
  std::array<std::string_view, ranges.size()> labels;
  std::ranges::transform(ranges, labels.begin(), &Range::label);
  const int clicked = choices(impl, {impl.width - 64 * s - 440 * s, 170 * s, 440 * s, 0}, labels, range,
                              {.gap = 8, .height = 40, .look = ChoiceLook::Pill});
  // A negative result means no click. This writes through to TrainUi.
  if (clicked >= 0) range = clicked;

  // Set from the right: a margin of 64, 168 for one setting and 360 from one to the next. At a
  // width of 1600 and scale 1 they start at 1008 and 1368, and the second ends at 1536, 64 before
  // the edge.
  const float x = impl.width - (64 + 168 + 360) * s;
  heartRateSetting(ui, impl, log.maxHrAutomatic ? "MAX HEART RATE (HIGHEST SEEN)" : "MAX HEART RATE", "maxhr",
                   log.calendarMaxHr, x);
  heartRateSetting(ui, impl, "RESTING HEART RATE", "resthr", log.calendarRestHr, x + 360 * s);
  // Last, since it goes with its click: the next Enter is not for another setting.
  if (!log.maxHrAutomatic &&
      impl.button("Automatic", {x + 178 * s, impl.height - 80 * s, 120 * s, 40 * s}, ButtonStyle::Quiet))
    ui.post({.kind = Action::Workout, .text = "maxhr", .value = 0});
}

}  // namespace

void drawFitnessTab(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  const float s = impl.scale;
  const RideLog& log = frame.history->log;
  // Must come first, as the headline and the chart index the calendar without asking whether it
  // has days.
  if (log.calendarDays.empty()) {
    impl.paragraph(
        insteadOfRides(
            log, "Fitness, fatigue and form are worked out from the training load of every ride you save."),
        64 * s, (trainListTop + 10) * s, impl.width - 128 * s, 20 * s, faded(ink, 0.7f));
    (void)trainingHeader(ui, impl, frame);
    return;
  }
  // A reference, so that drawControls can store the click.
  int& range = impl.state<TrainUi>().fitnessRange;
  drawHeadline(impl, log);
  drawBests(impl, frame);
  FitnessChart(impl, log, range).draw();
  // The header comes after the content, and when it returns true the controls are neither drawn
  // nor able to take a click in this frame.
  if (!trainingHeader(ui, impl, frame)) drawControls(ui, impl, log, range);
}

}  // namespace pvw
