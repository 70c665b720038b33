/*
 * Shows one plan and lets the rider follow, keep, edit, share or delete it. The state holds the
 * plan's id, and drawPlan looks up its row anew in each frame, so the sheet shows the current data
 * and closes when the plan is gone. Title, status and days are laid out from top to bottom, each
 * starting where the one before ended. Clicks that lead to another sheet are collected first and
 * acted on after the days are drawn, and the footer comes last.
 */
#include <algorithm>

#include "pv/base/text.h"
#include "rider/share_to_groups.h"
#include "ui/kit/figures.h"
#include "ui/kit/lists.h"
#include "ui/kit/sheets.h"
#include "ui/kit/texts.h"
#include "ui/ui_numbers.h"
#include "workouts/screens/train_screens.h"
#include "workouts/workout_chart.h"

// One training plan: what it is for, where the rider stands in it, and its days.
namespace pvw {
namespace {

struct PlanSheetState {
  std::string id;
  ScrollState about, days;
};

// A row of 58 plus a gap of 6 makes the pitch; weekHeight comes on top for the first row of a
// week.
constexpr float dayHeight = 58, dayPitch = 64, weekHeight = 34;  // units of scale

// Null when no row has the id. The pointer leads into this frame's rows and must not be stored.
const PlanRow* shownPlan(Ui::Impl& impl, const Workouts& workouts) {
  const auto found =
      std::ranges::find(workouts.planShelf.planRows, impl.state<PlanSheetState>().id, &PlanRow::id);
  return found == workouts.planShelf.planRows.end() ? nullptr : &*found;
}

// A negative index turns into a huge unsigned number, so the one comparison also answers null for
// −1.
const WorkoutRow* workoutAt(const Workouts& workouts, std::int32_t index) {
  const auto at = static_cast<std::size_t>(index);
  return at < workouts.shelf.workoutRows.size() ? &workouts.shelf.workoutRows[at] : nullptr;
}

// An entry whose workout isn't found still counts as a workout, but adds no time.
std::string sizeLine(const Workouts& workouts, const PlanRow& plan) {
  double seconds = 0;
  for (const PlanRowEntry& entry : plan.entries)
    if (const WorkoutRow* workout = workoutAt(workouts, entry.workoutIndex)) seconds += workout->totalSeconds;
  // Below six minutes a tenth of an hour would be too coarse: 359 seconds give "5 min", cut off
  // rather than rounded, and 360 give "0.1 h".
  const std::string all = seconds < 360 ? pv::formatString("%d min", static_cast<int>(seconds / 60))
                                        : pv::formatString("%.1f h", seconds / 3600);
  return plural(static_cast<std::int64_t>(plan.entries.size()), "workout") + " over " +
         plural(plan.weeks, "week") + " · " + all + " in all";
}

// The button pressed beside the title. drawPlan acts on it only after the title, status and days
// are drawn from the same row.
enum class Top { None, Edit, Keep };

// Answers the y below what it drew, which depends on whether the plan has an author and a
// description. clicked is only written on a click, so the caller has to set it first.
float drawTitle(Ui::Impl& impl, const Workouts& workouts, const PlanRow& plan, float x, float y, float width,
                Top& clicked) {
  const float s = impl.scale, right = x + width;
  // Room for the widest case, the "Keep in my plans" button of 250 and a gap of 20. The own plan's
  // smaller button needs 110 and 20.
  float titleEnd = right - 270 * s;
  if (plan.own) {
    titleEnd = right - 130 * s;
    if (impl.button("Edit", {right - 110 * s, y + 2 * s, 110 * s, 38 * s}, ButtonStyle::Quiet))
      clicked = Top::Edit;
  } else if (plan.kept) {
    impl.label("In your plans", right, y + 10 * s, {.size = 16 * s, .weight = 600}, faded(ink, 0.75f),
               Align::Right);
  } else if (impl.button("Keep in my plans", {right - 250 * s, y + 2 * s, 250 * s, 38 * s},
                         ButtonStyle::Quiet)) {
    clicked = Top::Keep;
  }
  impl.label(plan.title, x, y, {.size = 30 * s, .weight = 600, .maxWidth = titleEnd - x}, ink);
  y += 44 * s;
  if (!plan.author.empty()) {
    impl.label("by " + plan.author, x, y, {.size = 17 * s, .maxWidth = width}, secondaryText);
    y += 28 * s;
  }
  impl.label(sizeLine(workouts, plan), x, y, {.size = 15 * s, .maxWidth = width}, faded(ink, 0.7f));
  y += 28 * s;
  if (plan.about.empty()) return y;
  return drawAbout(impl, plan.about, impl.state<PlanSheetState>().about, {x, y, width, 132 * s}) + 14 * s;
}

// Where the rider stands. Answers the workout to open.
const WorkoutRow* drawStatus(Ui& ui, Ui::Impl& impl, const Workouts& workouts, const PlanRow& plan,
                             const UiRect& box) {
  // Centres the buttons of 48 in the box: with a height of 112 they start 32 below its top.
  const float s = impl.scale, right = box.x + box.w - 20 * s, y = box.y + (box.h - 48 * s) / 2;
  impl.fillRoundRect(box, 16 * s, listRowColour);
  // A plan that isn't followed has no workout of today, so this branch has nothing to open.
  if (!plan.following) {
    impl.label("Day 1 is the day you start. Rest days are the days without a ride.", box.x + 20 * s,
               box.y + 42 * s, {.size = 17 * s, .maxWidth = box.w - 330 * s}, faded(ink, 0.8f));
    if (impl.button("Start this plan today", {right - 270 * s, y, 270 * s, 48 * s}, ButtonStyle::Primary))
      postWorkout(ui, "plan-start", plan.id);
    return nullptr;
  }
  // Null when the index names no workout. Then the button to open it is left out and the texts get
  // its room: in a box of 968 they have 968 − 270 − 60 = 638 instead of 376.
  const WorkoutRow* today = workoutAt(workouts, plan.todayWorkoutIndex);
  const float buttons = (plan.finished ? 240 : 270) * s, room = box.w - buttons - (today ? 322 : 60) * s;
  impl.label(plan.status, box.x + 20 * s, box.y + 16 * s, {.size = 20 * s, .weight = 600, .maxWidth = room},
             ink);
  const TextEntry& next = impl.text(plan.todayText, {.size = 16 * s, .maxWidth = room, .wrap = true});
  impl.drawText(next, box.x + 20 * s, box.y + 50 * s, faded(ink, 0.85f));
  const UiRect last{right - buttons, y, buttons, 48 * s};
  const bool open = today && impl.button("Open today's workout", {last.x - 262 * s, y, 250 * s, 48 * s},
                                         ButtonStyle::Primary);
  // The same place starts a finished plan again or stops a running one. The command is posted at
  // once; the row shows the result in a later frame.
  if (impl.button(plan.finished ? "Start it again today" : "Stop following this plan", last,
                  ButtonStyle::Secondary))
    postWorkout(ui, plan.finished ? "plan-start" : "plan-stop", plan.id);
  return open ? today : nullptr;
}

bool drawDay(Ui::Impl& impl, const PlanRow& plan, std::int32_t day, const WorkoutRow& workout,
             const UiRect& row) {
  const float s = impl.scale, chart = std::min(0.3f * row.w, 300 * s), right = row.x + row.w;
  const bool clicked = impl.listRow(row, 12 * s);
  // A finished plan marks no day, even if its day number still matches one.
  const bool today = plan.following && !plan.finished && day == plan.day;
  impl.label(today ? "Today" : pv::formatString("Day %d", day), row.x + 16 * s, row.y + 18 * s,
             {.size = 15 * s, .weight = 600}, today ? accent : secondaryText);
  impl.label(workout.title, row.x + 96 * s, row.y + 16 * s,
             {.size = 17 * s, .weight = 600, .maxWidth = row.w - chart - 230 * s}, ink);
  impl.label(workout.durationText, right - 36 * s - chart, row.y + 18 * s, {.size = 15 * s}, faded(ink, 0.7f),
             Align::Right);
  workoutChart(impl, {right - 16 * s - chart, row.y + 12 * s, chart, 34 * s}, workout.bars);
  return clicked;
}

// Goes through the entries twice, first for the height the scroll view needs, then to draw. Both
// passes put a heading wherever the week differs from the entry before, so the entries are
// expected in the order of their days.
const WorkoutRow* drawDays(Ui::Impl& impl, const Workouts& workouts, const PlanRow& plan,
                           const UiRect& view) {
  const float s = impl.scale;
  // Days 1 to 7 are week 1 and day 8 is week 2. As days count from 1, no entry is in week 0, which
  // therefore serves as the start value in both passes.
  const auto weekOf = [](const PlanRowEntry& entry) { return (entry.day + 6) / 7; };
  float height = 0;
  int week = 0;
  for (const PlanRowEntry& entry : plan.entries) {
    // Workouts on days 1, 3 and 8 take 3 × 64 + 2 × 34 = 260 units.
    height += (dayPitch + (weekOf(entry) != week ? weekHeight : 0)) * s;
    week = weekOf(entry);
  }
  const WorkoutRow* clicked = nullptr;
  ScrollView list(impl, impl.state<PlanSheetState>().days, height, view);
  float y = list.top();
  week = 0;
  for (const PlanRowEntry& entry : plan.entries) {
    if (weekOf(entry) != week) {
      week = weekOf(entry);
      impl.sectionLabel(pv::formatString("WEEK %d", week), view.x + 4 * s, y + 22 * s, faded(ink, 0.62f));
      y += weekHeight * s;
    }
    const UiRect row{view.x + 4 * s, y, view.w - 18 * s, dayHeight * s};
    y += dayPitch * s;
    const WorkoutRow* workout = workoutAt(workouts, entry.workoutIndex);
    // An entry without its workout leaves its row blank but keeps the height, so the rows below
    // stay where the first pass counted them.
    if (!workout || !list.shows(row))
      impl.skipFocus(row);
    else if (drawDay(impl, plan, entry.day, *workout, row))
      clicked = workout;
  }
  return clicked;
}

// Only the rider's own plans can be deleted or shared here; for others "Close" is the only button.
void drawFooter(Ui& ui, Ui::Impl& impl, const PlanRow& plan, bool share, float x, float y, float width) {
  const float s = impl.scale, h = 54 * s;
  constexpr std::string_view label = "Delete this plan";
  // Read once before the buttons, so that a click on "Delete this plan" changes the footer in the
  // next frame and not halfway through this one.
  const bool asking = impl.asked == label;
  const UiRect close{x + width - 140 * s, y, 140 * s, h};
  if (plan.own && !asking) {
    if (impl.button(label, {x, y, 250 * s, h}, ButtonStyle::Secondary)) impl.asked = label;
    if (share && impl.button("Share with a group", {x + 262 * s, y, 250 * s, h}, ButtonStyle::Secondary))
      return openShareToGroups(ui, "program", plan.id, plan.title);
  } else if (plan.own) {
    fittedLabel(impl, "Delete it? If you shared it, it is withdrawn from those groups too.", x, y + 16 * s,
                {.size = 16 * s, .maxWidth = width - 560 * s}, accent);
    const UiRect keep{close.x - 166 * s, y, 150 * s, h};
    // First in the order of the keys, where the question came from: a second Enter deletes nothing.
    if (impl.button("Keep it", keep, ButtonStyle::Secondary)) impl.asked = {};
    // Closes without waiting for an answer, and returns so that "Close" can't pop a second sheet
    // in the same frame.
    if (impl.button("Delete plan", {keep.x - 232 * s, y, 220 * s, h}, ButtonStyle::Primary)) {
      postWorkout(ui, "pg-delete", plan.id);
      return ui.popSheet();
    }
  }
  if (impl.button("Close", close, ButtonStyle::Secondary)) ui.popSheet();
}

}  // namespace

// Clears the scroll positions as well, so a plan opens at its top.
void openPlan(Ui& ui, std::string_view id) {
  PlanSheetState& state = ui.impl->state<PlanSheetState>();
  state = {};
  state.id = id;
  ui.openSheet(Sheet::PlanDetail);
}

// For a sheet that is already open: only the id changes, the scroll positions stay and no second
// sheet is opened.
void showPlanInstead(Ui& ui, const std::string& id) {
  ui.impl->state<PlanSheetState>().id = id;
}

void drawPlan(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  const Workouts& workouts = *frame.workouts;
  const PlanRow* plan = shownPlan(impl, workouts);
  // Also covers a plan that disappears while its sheet is open.
  if (!plan) return ui.popSheet();
  const float s = impl.scale;
  const UiRect panel = impl.sheet(1040 * s, 880 * s);
  const float x = panel.x + 36 * s, width = panel.w - 72 * s, bottom = panel.y + panel.h - 82 * s;
  Top above = Top::None;
  const float y = drawTitle(impl, workouts, *plan, x, panel.y + 28 * s, width, above);
  const WorkoutRow* opened = drawStatus(ui, impl, workouts, *plan, {x, y, width, 112 * s});
  // The status box of 112 and a gap of 16.
  const float days = y + 128 * s;
  // A click on a day takes precedence over the button for today's workout.
  if (const WorkoutRow* day =
          drawDays(impl, workouts, *plan, {x - 4 * s, days, width + 18 * s, bottom - 16 * s - days}))
    opened = day;
  if (workouts.sampleMode) sampleMark(impl, x, panel.y + panel.h - 24 * s);
  if (above == Top::Edit) return openPlanEditor(ui, frame, plan);
  // The sheet stays open; "In your plans" replaces the button once the row says that the plan is
  // kept.
  if (above == Top::Keep) postWorkout(ui, "pg-keep", plan->id);
  // Returns before the footer, so that none of its buttons acts in the frame that opens another
  // sheet.
  if (opened) return openWorkout(ui, opened->id);
  drawFooter(ui, impl, *plan, canShareToGroups(ui, frame), x, bottom, width);
}

}  // namespace pvw
