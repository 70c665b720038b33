/*
 * Turns the workouts and plans into one flat list of rows, draws it, and opens what was clicked.
 * makeRows settles order and heights, drawList scrolls through the rows and gathers clicks, and
 * drawTrain acts on them after the header has been drawn. The scroll position and the id of a
 * workout waiting to be shown live in TrainUi. followImports is registered as a step beside the
 * page and can bring the rider here from elsewhere.
 */
#include <algorithm>
#include <cmath>

#include "history/screens/training_header.h"
#include "pv/base/text.h"
#include "ui/kit/lists.h"
#include "ui/kit/texts.h"
#include "ui/navigation.h"
#include "ui/ui_frame.h"
#include "ui/ui_numbers.h"
#include "workouts/screens/train_screens.h"
#include "workouts/workout_chart.h"

// The rider's workouts and plans, and those that come with the program.
namespace pvw {
namespace {

// The kind decides which fields count: workout for Workout, plan for Followed and Plan, text for
// Heading and Info. The pointers reach into the shelves of Workouts, so rows must not outlive them
// or survive a change to them; drawList builds them anew on each call.
struct Row {
  enum Kind { Followed, Heading, Info, Workout, NewPlan, Plan } kind = Info;
  float height = 0;  // units of scale, with the gap below it
  const WorkoutRow* workout = nullptr;
  const PlanRow* plan = nullptr;
  std::string_view text = {};
  Colour colour = faded(ink, 0.7f);
};

// makeRows adds this to the height of a card and drawList takes it off again: a workout moves the
// list on by 112 units and is drawn 100 high.
constexpr float gap = 12;

// Followed plans come first and appear again in their own section further down. The rider's two
// sections are there even when empty, with a hint or the row for a new plan in them; the other two
// need at least one entry.
std::vector<Row> makeRows(const Workouts& workouts) {
  std::vector<Row> rows;
  const auto heading = [&](std::string_view text) {
    // A heading at the very top needs less space above it. That happens only when no plan is
    // followed; otherwise the first heading is 52 high like the rest.
    rows.push_back({Row::Heading, rows.empty() ? 40.0f : 52.0f, nullptr, nullptr, text});
  };
  const auto listed = [&](int source) {
    for (const WorkoutRow& workout : workouts.shelf.workoutRows)
      if (workout.source == source) rows.push_back({Row::Workout, 100 + gap, &workout});
  };
  const auto plans = [&](bool own) {
    for (const PlanRow& plan : workouts.planShelf.planRows)
      if (plan.own == own) rows.push_back({Row::Plan, 76 + gap, nullptr, &plan});
  };
  // Source 0 fills the rider's own section and source 1 the library.
  const auto hasWorkouts = [&](int source) {
    return std::ranges::find(workouts.shelf.workoutRows, source, &WorkoutRow::source) !=
           workouts.shelf.workoutRows.end();
  };

  for (const PlanRow& plan : workouts.planShelf.planRows)
    if (plan.following) rows.push_back({Row::Followed, 104 + gap, nullptr, &plan});
  heading("YOUR WORKOUTS");
  if (!hasWorkouts(0))
    rows.push_back(
        {Row::Info, 64 + gap, nullptr, nullptr,
         "No workouts of your own yet. Create one from blocks, import a file, or keep one from the library "
         "below: Pelvantir keeps the steps as percentages of your FTP, and a ride can follow it."});
  listed(0);
  heading("YOUR PLANS");
  rows.push_back({Row::NewPlan, 76 + gap});
  plans(true);
  // Searches for the first plan whose own flag is false, so the heading never stands above an
  // empty section.
  if (std::ranges::find(workouts.planShelf.planRows, false, &PlanRow::own) !=
      workouts.planShelf.planRows.end()) {
    heading("PLANS · FROM PELVANTIR");
    plans(false);
  }
  if (hasWorkouts(1)) {
    heading("LIBRARY · FROM PELVANTIR");
    rows.push_back({Row::Info, 34 + gap, nullptr, nullptr,
                    "Each one says what it trains and why it is built that way. Keep one to change it."});
    listed(1);
  }
  return rows;
}

// What was clicked; acted on once everything is drawn.
struct Clicked {
  // Ids of what was clicked; an empty one means no click.
  std::string workout, plan;
  bool newPlan = false;
};

void drawFollowed(Ui::Impl& impl, const Workouts& workouts, const PlanRow& plan, const UiRect& rect,
                  Clicked& clicked) {
  const float s = impl.scale;
  impl.fillRoundRect(rect, 16 * s, faded(accent, 0.10f));
  impl.strokeInside(rect, 16 * s, faded(accent, 0.30f), std::max(s, 1.0f));
  impl.sectionLabel("YOUR PLAN", rect.x + 20 * s, rect.y + 26 * s, accent);
  // The 520 units kept free hold both buttons, which begin 432 from the right edge. The text
  // starts 20 in and so ends 500 from that edge, 68 clear of them.
  const float room = rect.w - 520 * s;
  // A long title is cut, not the day.
  const std::string status = "  ·  " + plan.status;
  TextStyle style{.size = 20 * s, .weight = 600};
  // The status is measured first and the title gets what is left. The limit is then cleared,
  // because the same style draws the status right behind the title, at the width the title really
  // took.
  const float statusWidth = impl.text(status, style).width;
  style.maxWidth = room - statusWidth;
  const float title = impl.label(plan.title, rect.x + 20 * s, rect.y + 36 * s, style, ink);
  style.maxWidth = 0;
  impl.label(status, rect.x + 20 * s + title, rect.y + 36 * s, style, ink);
  impl.label(plan.todayText, rect.x + 20 * s, rect.y + 68 * s, {.size = 16 * s, .maxWidth = room},
             faded(ink, 0.85f));

  const UiRect open{rect.x + rect.w - 170 * s, rect.y + (rect.h - 48 * s) / 2, 150 * s, 48 * s};
  // A negative index becomes a huge number in this cast, so the one comparison below rejects both
  // a day without a workout and an index past the end.
  const auto today = static_cast<std::size_t>(plan.todayWorkoutIndex);
  if (today < workouts.shelf.workoutRows.size() &&
      impl.button("Open today's workout", {open.x - 262 * s, open.y, 250 * s, open.h}, ButtonStyle::Primary))
    clicked.workout = workouts.shelf.workoutRows[today].id;
  if (impl.button("The plan", open, ButtonStyle::Secondary)) clicked.plan = plan.id;
}

// Parts that don't apply go in as empty strings. An author is named only for source 0 and the kept
// mark is given only for source 1. An intensity of 0.876 reads as 88 %.
std::string workoutLine(const WorkoutRow& workout, bool chosen) {
  return joinDots(
      {workout.durationText, pv::formatString("%.0f %% intensity", std::round(workout.intensity * 100)),
       workout.source == 0 && !workout.author.empty() ? "by " + workout.author : "",
       workout.source == 1 && workout.kept ? "in your workouts" : "",
       chosen ? "chosen for the next ride" : ""},
      "  ·  ");
}

bool drawWorkoutCard(Ui::Impl& impl, const WorkoutRow& workout, bool chosen, const UiRect& rect) {
  // The 60 units are three margins of 20: left of the text, between text and chart, and right of
  // the chart. On a card of 1000 at scale 1 the chart takes 340 and the text 600.
  const float s = impl.scale, chart = std::min(380 * s, 0.34f * rect.w), room = rect.w - chart - 60 * s;
  const bool clicked = impl.listRow(rect, 16 * s);
  impl.label(workout.title, rect.x + 20 * s, rect.y + 16 * s,
             {.size = 20 * s, .weight = 600, .maxWidth = room}, ink);
  impl.label(workoutLine(workout, chosen), rect.x + 20 * s, rect.y + 52 * s,
             {.size = 16 * s, .maxWidth = room}, chosen ? accent : faded(ink, 0.62f));
  workoutChart(impl, {rect.x + rect.w - 20 * s - chart, rect.y + 18 * s, chart, rect.h - 36 * s},
               workout.bars);
  return clicked;
}

bool drawPlanCard(Ui::Impl& impl, const PlanRow& plan, const UiRect& rect) {
  // The text ends 280 units from the right edge, just where an author's name at its full 260 would
  // begin.
  const float s = impl.scale, right = rect.x + rect.w - 20 * s, room = rect.w - 300 * s;
  const bool clicked = impl.listRow(rect, 16 * s);
  impl.label(plan.title, rect.x + 20 * s, rect.y + 12 * s, {.size = 20 * s, .weight = 600, .maxWidth = room},
             ink);
  impl.label(plan.summary, rect.x + 20 * s, rect.y + 44 * s, {.size = 16 * s, .maxWidth = room},
             faded(ink, 0.62f));
  // There is space for one mark, so the state of a followed plan wins over the author's name.
  if (plan.following)
    impl.label(plan.finished ? "Finished" : "Following", right, rect.y + 26 * s,
               {.size = 16 * s, .weight = 600}, accent, Align::Right);
  else if (plan.own && !plan.author.empty())
    impl.label("by " + plan.author, right, rect.y + 26 * s, {.size = 16 * s, .maxWidth = 260 * s},
               faded(secondaryText, 0.9f), Align::Right);
  return clicked;
}

bool drawNewPlan(Ui::Impl& impl, const UiRect& rect) {
  const float s = impl.scale, room = rect.w - 40 * s;
  const bool clicked = impl.listRow(rect, 16 * s);
  impl.label("+  New plan", rect.x + 20 * s, rect.y + 12 * s,
             {.size = 20 * s, .weight = 600, .maxWidth = room}, accent);
  impl.label(
      "A plan is workouts over weeks: from yours, the library or a workout file. Follow it, share it with a "
      "group.",
      rect.x + 20 * s, rect.y + 44 * s, {.size = 16 * s, .maxWidth = room}, faded(ink, 0.62f));
  return clicked;
}

// Adds to clicked only when its row was clicked, so one result can be passed through all the rows.
// The pointers are used unchecked: makeRows has to set the one that belongs to the kind.
void drawRow(Ui::Impl& impl, const Workouts& workouts, const Row& row, const UiRect& rect, Clicked& clicked) {
  const float s = impl.scale;
  switch (row.kind) {
    case Row::Followed:
      return drawFollowed(impl, workouts, *row.plan, rect, clicked);
    case Row::Heading:
      // Placed from the bottom of the row, so that the extra height of later headings falls above
      // the text and sets the sections apart.
      impl.sectionLabel(row.text, rect.x, rect.y + row.height * s - 10 * s, faded(ink, 0.62f));
      return;
    case Row::Info:
      impl.paragraph(row.text, rect.x, rect.y + 4 * s, std::min(1000 * s, rect.w), 16 * s, row.colour);
      return;
    case Row::Workout:
      if (drawWorkoutCard(impl, *row.workout, row.workout->id == workouts.shelf.selectedWorkoutId, rect))
        clicked.workout = row.workout->id;
      return;
    case Row::NewPlan:
      clicked.newPlan |= drawNewPlan(impl, rect);
      return;
    case Row::Plan:
      if (drawPlanCard(impl, *row.plan, rect)) clicked.plan = row.plan->id;
      return;
  }
}

// How many controls a row offers to the focus, needed for rows that are passed over undrawn.
// Whoever adds a button to a row or takes one away has to change this count too.
int focusSlots(const Row& row) {
  if (row.kind == Row::Heading || row.kind == Row::Info) return 0;
  return row.kind == Row::Followed && row.plan->todayWorkoutIndex >= 0 ? 2 : 1;
}

Clicked drawList(Ui::Impl& impl, const Workouts& workouts, float top) {
  const float s = impl.scale;
  const std::vector<Row> rows = makeRows(workouts);
  float height = 20 * s;
  // The scroll view needs the full height before the first row is drawn, hence a pass of its own
  // over the rows.
  for (const Row& row : rows) height += row.height * s;
  Clicked clicked;
  // Ends 20 units above the bottom of the window. The 6 units it starts above top are given back
  // where the first row is placed.
  const UiRect view{0, top - 6 * s, impl.width, impl.height - 20 * s - top + 6 * s};
  // The calendar scrolls with this same state, and switching tabs resets it.
  ScrollView list(impl, impl.state<TrainUi>().list, height, view, {.wholePage = true});
  float y = list.top() + 6 * s;
  for (const Row& row : rows) {
    const float cut = row.kind == Row::Heading ? 0 : gap;
    const UiRect rect{64 * s, y, std::min(1200 * s, impl.width - 128 * s), (row.height - cut) * s};
    y += row.height * s;
    // A row out of view costs no drawing but still reports its slots, so that moving the focus
    // through the list counts it.
    if (list.shows(rect))
      drawRow(impl, workouts, row, rect, clicked);
    else
      for (int slot = 0; slot < focusSlots(row); ++slot) impl.skipFocus(rect);
  }
  return clicked;
}

// The list comes first and the header after it, so the header lies over the list. A click in the
// list is held back until the header has had its turn.
void drawTrain(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  const Workouts& workouts = *frame.workouts;
  const float s = impl.scale, room = impl.width - 128 * s;
  impl.paragraph(
      "Create one from blocks, import a ZWO, ERG or MRC file (or drop it on this window), or ride one from "
      "the library.",
      64 * s, 150 * s, room, 17 * s, faded(ink, 0.6f));
  const Clicked clicked = drawList(impl, workouts, 192 * s);
  // True means that the page has changed or a sheet is open or opening; the list's click is then
  // dropped and the buttons below are not drawn.
  if (trainingHeader(ui, impl, frame)) return;

  // Its right edge lies 64 units from the window's, in line with the page margin. The import
  // button has the same size and sits 12 units to the left.
  const UiRect create{impl.width - 294 * s, 96 * s, 230 * s, 46 * s};
  if (impl.button("Create a workout", create, ButtonStyle::Secondary))
    return openWorkoutEditor(ui, frame, nullptr);
  if (impl.button("Import a workout…", {create.x - 242 * s, create.y, create.w, create.h},
                  ButtonStyle::Secondary))
    ui.post(Action::ImportWorkout);
  // At most one of these opens per call, with a new plan before a plan and a plan before a
  // workout.
  if (clicked.newPlan) return openPlanEditor(ui, frame, nullptr);
  if (!clicked.plan.empty()) return openPlan(ui, clicked.plan);
  if (!clicked.workout.empty()) return openWorkout(ui, clicked.workout);
}

// Shows the workout whose id waits in toShow. During a ride, or while one loads, the id is dropped
// without opening anything. With a workout sheet already on top of this page the new one is shown
// at once; from elsewhere the rider must first be free to be interrupted.
void followImports(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  TrainUi& state = impl.state<TrainUi>();
  if (!trainingLoaded(frame) || state.toShow.empty()) return;
  // The loading page counts as riding, so nothing pulls the rider away from a ride about to start.
  const bool riding = ui.page == Page::Ride || ui.page == Page::Loading;
  const bool shown = ui.page == Page::Train && ui.topSheet() == Sheet::Workout;
  if (!riding && !shown) {
    if (!ui.mayInterrupt()) return;  // it waits until the rider is done there
    if (ui.page != Page::Train) go(ui, Page::Train, Way::Tab);
  }
  // Emptied before it is used, so each id is handled once, even when no workout with that id is
  // found.
  const std::string workout = std::exchange(state.toShow, "");
  if (!riding && findWorkout(*frame.workouts, workout)) showWorkout(ui, workout);
}

}  // namespace

// Both editors name functions for leaving, for unsaved work and for keeping a draft; the other
// sheets have nothing of the kind. drawTrain reads the workouts without a check of its own and
// leans on the shownWhen condition. As a step, followImports is not tied to this page being open.
ScreenFamily trainScreens() {
  return {.pages = {{.number = Page::Train,
                     .draw = drawTrain,
                     .shownWhen = trainingLoaded,
                     .otherwise = Otherwise::Leave,
                     .leave = leaveTraining,
                     .tab = Page::TrainingLog,
                     .hasFirst = true}},
          .sheets = {{.number = Sheet::Workout, .draw = drawWorkout, .shownWhen = trainingLoaded},
                     {.number = Sheet::DeleteWorkout, .draw = drawDeleteWorkout, .shownWhen = trainingLoaded},
                     {.number = Sheet::WorkoutEditor,
                      .draw = drawWorkoutEditor,
                      .shownWhen = trainingLoaded,
                      .leave = leaveWorkoutEditor,
                      .unsaved = workoutIsUnsaved,
                      .keep = keepWorkoutDraft},
                     {.number = Sheet::PlanDetail, .draw = drawPlan, .shownWhen = trainingLoaded},
                     {.number = Sheet::PlanEditor,
                      .draw = drawPlanEditor,
                      .shownWhen = trainingLoaded,
                      .leave = leavePlanEditor,
                      .unsaved = planIsUnsaved,
                      .keep = keepPlanDraft}},
          .steps = {followImports}};
}

}  // namespace pvw
