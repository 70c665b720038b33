/*
 * Plays a rider at the page of workouts and plans, the workout editor, the plan sheets and the
 * pace plan, and checks the drawn texts, the owners' state and the files that come of it. Clicks
 * and keys make the ui gather actions; act() hands these to the handlers, lets the workouts do
 * their work and draws the outcome, on which the next press looks for its button. Each Scene has a
 * temporary folder and a clock of its own, so tests share no saved data, and reading a file back
 * shows whether something was really kept or left alone.
 */
#include "workouts/screens/train_screens.h"
#include "rider/rider.h"

#include "history/history.h"
#include "platform/clock_by_hand.h"
#include "platform/dialogs.h"
#include "platform/web_page.h"
#include "pv/base/file.h"
#include "ui/ui_numbers.h"
#include "ui_driver.h"
#include "workouts/pace_plan_state.h"
#include "workouts/screens/workout_steppers.h"
#include "workouts/workouts.h"

namespace {

using namespace pvw;

// A rider in front of the page of workouts and plans, with an owner of both that does what the screens ask for.
struct Scene : support::UiDriver {
  // The workouts are opened and given a frame before the first drawing, so that the page has rows
  // to show. The frame holds pointers to members of this Scene, so a Scene must stay where it was
  // made.
  Scene() {
    workouts.open(home.path());
    workouts.frame();
    clicks.add(workouts.clicks());
    frame.history = &history;
    frame.workouts = &workouts;
    whose = &rider;
    ui.showPage(Page::Train);
    draw();
  }
  // The order matters: the handlers change state first, the workouts follow it up in their own
  // frame, and the drawings come last. After a bare click() or key(), actions wait in the ui until
  // this runs, which is why an Enter that should do something is often followed by act().
  void act() {
    for (const UiAction& action : ui.takeActions()) clicks.act(action);
    workouts.frame();
    draw();
    draw();
  }
  void press(std::string_view text) {
    click(text);
    act();
  }
  // The whole file comes back as it is on disk, so comparing two results finds a rewrite that
  // changed as little as one cue.
  std::string textOf(const std::string& file) {
    pv::Bytes bytes;
    EXPECT_TRUE(pv::readFile(home.file(file), bytes)) << file;
    return {bytes.begin(), bytes.end()};
  }
  // Four steps with cues and cadences, and a note of the import's.
  std::string importSet() {
    // The steps look like two rounds of 110 % and 50 %, but cadences and cues differ from round to
    // round and the last step has two cues. A plain repeated set cannot hold that, which is what
    // the tests of import and editor need.
    const std::string file = home.file("set.zwo");
    EXPECT_TRUE(pv::writeFile(file, R"(<workout_file><name>Силовая работа на длинных подъёмах</name><workout>
      <SteadyState Duration="60" Power="1.1" Cadence="90"><textevent message="One"/></SteadyState>
      <SteadyState Duration="60" Power="0.5" Cadence="80"><textevent message="Drink"/></SteadyState>
      <SteadyState Duration="60" Power="1.1" Cadence="60"><textevent message="Second: big gear"/></SteadyState>
      <SteadyState Duration="60" Power="0.5"><textevent message="Eat"/><textevent message="Now"/></SteadyState>
      </workout></workout_file>)"));
    return file;
  }

  // Members are made in this order and destroyed in reverse: the folder outlives those that write
  // into it, the rider comes before the four that refer to it, and pace before clicks, which
  // starts with its handlers.
  support::TemporaryHome home;
  platform::ClockByHand clock{1'777'000'000'000};  // April 2026
  Rider rider;
  const platform::DialogOwner dialogs;
  Workouts workouts{rider, ui, dialogs};
  History history{rider};  // whose import the pages show
  PacePlanState pace{rider};
  Clicks clicks{pace.clicks()};
};

TEST(train_screens, aWorkoutIsBuiltFromBlocksAndChosenForTheNextRide) {
  Scene scene;
  scene.rider.stepFtp(11);  // 255 W, of which 110 % end on a half
  scene.press("Create a workout");
  ASSERT_EQ(scene.ui.topSheet(), Sheet::WorkoutEditor);
  // Saving without a name must leave the editor open, with the work still in it.
  scene.press("Save");  // it has no name yet
  EXPECT_EQ(scene.ui.topSheet(), Sheet::WorkoutEditor);
  // The click puts the cursor into the name field. The blanks typed around the name are gone from
  // the saved title.
  scene.click(400, 400);
  scene.type("  Hill repeats ");
  scene.press("+  Steady");
  scene.press("+5");  // the new block's power
  scene.press("+  Free ride");
  // Enter repeats the button that was clicked last, so there are two free rides now.
  scene.key(platform::keyEnter);  // another one
  scene.act();
  scene.press("Save");
  ASSERT_EQ(scene.workouts.shelf.workoutRows.front().title, "Hill repeats");
  // A copy, as the presses below may renew the shelf's rows while its id is still needed.
  const WorkoutRow saved = scene.workouts.shelf.workoutRows.front();
  EXPECT_EQ(saved.source, 0);
  // Warm-up, intervals, the steady block, two free rides and the cool-down make six lines; new
  // blocks go in ahead of the cool-down, so the steady one has index 2.
  ASSERT_EQ(saved.lines.size(), 6u);
  EXPECT_NE(saved.lines[2].left.find("75 %"), std::string::npos)
      << saved.lines[2].left;  // before the cool-down

  EXPECT_EQ(scene.ui.topSheet(), Sheet::Workout) << "a saved workout is shown";
  // 110 % of 255 W is 280.5 and 50 % is 127.5, shown as 281 and 128. The highest target has to be
  // rounded the same way, or one sheet would give two numbers for one step.
  EXPECT_TRUE(scene.canvas.shows("281 W / 128 W")) << scene.canvas.texts();
  EXPECT_TRUE(scene.canvas.shows("281 W")) << "its highest target was another one than its step's";
  scene.press("Ride this workout");
  EXPECT_EQ(scene.workouts.shelf.selectedWorkoutId, saved.id);
  EXPECT_EQ(scene.ui.page, Page::Home);
}

// Who had just clicked the page's tab turned it in vain.
TEST(train_screens, theWheelMovesTheListWhereverThePointerRests) {
  Scene scene;
  // The pointer rests near the top of the page, and the wheel must still move the list.
  scene.ui.pointerMove(780, 60);
  scene.ui.wheel(-2);
  scene.draw();
  EXPECT_GT(scene.ui.impl->state<TrainUi>().list.target, 0);
}

// The buttons of the selected block come before the list: Enter was for another block, or for the next button.
TEST(train_screens, enterStaysWithTheBlocksThatWereClicked) {
  Scene scene;
  // The set a new workout starts with: 4 × (4 + 4) min is 32 min, and at an FTP of 200 W its 110 %
  // and 50 % are 220 W and 100 W.
  const char* const set = "4 × 4 min at 220 W  /  4 min at 100 W  ·  32 min";
  scene.press("Create a workout");
  scene.press("Cool-down");
  scene.key(platform::keyEnter);  // no longer selected
  scene.draw();
  EXPECT_FALSE(scene.canvas.placeOf("Duplicate this block")) << scene.canvas.texts();
  // This selects the cool-down again, so the buttons of a selected block are there when the row's
  // own is pressed.
  scene.key(platform::keyEnter);
  scene.press("×");  // the last one
  EXPECT_TRUE(scene.canvas.placeOf(set)) << scene.canvas.texts();
  // With the last block gone, Enter passes to the one that is last now: it removes the set and
  // leaves the warm-up.
  scene.key(platform::keyEnter);
  scene.draw();
  EXPECT_FALSE(scene.canvas.placeOf(set)) << scene.canvas.texts();
  EXPECT_TRUE(scene.canvas.placeOf("Warm-up")) << scene.canvas.texts();

  Scene other;
  other.press("Create a workout");
  // The press lifts the cool-down above the intervals, and Enter must go with it and lift it above
  // the warm-up too. Had Enter stayed with the place, it would have moved another block.
  other.press("↑");  // the last one
  other.key(platform::keyEnter);
  other.draw();
  const std::string shown = other.canvas.texts();
  EXPECT_LT(shown.find("Cool-down"), shown.find("Warm-up")) << shown;
}

TEST(train_screens, aChangedWorkoutIsNotLostByEscape) {
  Scene scene;
  scene.press("Create a workout");
  scene.press("+  Ramp");
  // With changes in the editor, Escape asks instead of closing. Only the answer "Discard" ends the
  // editing here.
  scene.key(platform::keyEscape);
  EXPECT_EQ(scene.ui.topSheet(), Sheet::WorkoutEditor);
  scene.press("Keep editing");
  scene.key(platform::keyEscape);
  scene.press("Discard");
  EXPECT_EQ(scene.ui.topSheet(), Sheet::None);
}

TEST(train_screens, aNewDescriptionIsNotLostByEscape) {
  Scene scene;
  scene.press("Create a workout");
  // The click lands in the description field. No block is touched, so the text alone has to count
  // as a change.
  scene.click(400, 480);
  scene.type("For hills");
  scene.key(platform::keyEscape);
  EXPECT_TRUE(scene.canvas.placeOf("Discard this workout?")) << scene.canvas.texts();
}

// The editor once wrote back what its blocks could hold: one cue of four.
TEST(train_screens, anImportedWorkoutIsOpenedAndSavedUnchanged) {
  Scene scene;
  EXPECT_TRUE(scene.workouts.openWorkoutFile(scene.importSet()));
  scene.act();
  const std::string file = "workouts/" + scene.workouts.shelf.workoutRows.front().id + ".json";
  // Taken before the editor opens, to be compared byte for byte after a save without changes.
  const std::string before = scene.textOf(file);
  EXPECT_NE(before.find("Eat"), std::string::npos);
  scene.press("Edit in the creator");
  scene.press("Intervals");  // selects the set
  scene.press("Save");
  EXPECT_NE(scene.ui.topSheet(), Sheet::WorkoutEditor) << scene.canvas.texts();
  EXPECT_EQ(scene.textOf(file), before);
}

// The editor counts to 60: a click on a set of 80 took a quarter of it away.
TEST(train_screens, aLongSetStaysWholeWhenItIsLookedAt) {
  Scene scene;
  // 160 steps of 15 s are 80 rounds of 30 s, 2400 s in all. Cut to 60 rounds they would last 1800
  // s, which the last check would notice.
  pv::WorkoutSteps steps;
  for (int i = 0; i < 160; ++i)
    steps.push_back({.seconds = 15, .startPower = i % 2 ? 0.5 : 1.2, .endPower = i % 2 ? 0.5 : 1.2});
  const pv::Workout workout = pv::makeWorkout("wk-1", "Short ones", "", "", steps);
  // The workout goes to the handler as JSON, past the editor, whose count ends below 80.
  scene.clicks.act({.kind = Action::Workout, .text = "wk-save", .text2 = workout.toJson().dump()});
  scene.act();
  scene.press("Short ones");
  scene.press("Edit in the creator");
  scene.press("Intervals");
  scene.press("Save");
  EXPECT_EQ(scene.workouts.shelf.workoutRows.front().totalSeconds, 2400);
}

TEST(train_screens, aPlanKeepsItsWorkoutWhenTheRidersOwnIsChanged) {
  Scene scene;
  pv::Workout workout = pv::makeWorkout(
      "wk-1", "Long climb", "", "", {{.seconds = 4200, .startPower = 0.8, .endPower = 0.8, .text = "Eat"}});
  // Saves under the same id each time, so a later call replaces the rider's workout. The loop ends
  // only once Escape has closed each sheet, so it must not be run over unsaved edits, where Escape
  // asks and the sheet stays.
  const auto save = [&] {
    scene.clicks.act({.kind = Action::Workout, .text = "wk-save", .text2 = workout.toJson().dump()});
    scene.act();
    while (!scene.ui.sheets.empty()) scene.key(platform::keyEscape);
  };
  save();
  scene.press("+  New plan");
  scene.click(400, 210);
  scene.type("Spring");
  scene.press("Long climb");
  scene.press("FTP test · 20 minutes");
  // A plan with changes asks as well, and "Keep editing" must lose none of them before the save.
  scene.key(platform::keyEscape);
  scene.press("Keep editing");
  scene.press("Save");
  const std::string file =
      "programs/" + std::ranges::find(scene.workouts.planShelf.planRows, true, &PlanRow::own)->id + ".json";
  const std::string plan = scene.textOf(file);

  // With the hash unchanged, the two versions are easily taken for the same workout. Opening and
  // saving the plan must still write "Eat", not the new cue.
  workout.steps[0].text = "Drink";  // not in the hash
  save();
  scene.press("Spring");
  scene.press("Edit");
  scene.press("Save");
  EXPECT_EQ(scene.textOf(file), plan);

  // The rider's own now lasts two hours. The plan has to go on showing, and riding, its 4200 s,
  // which is 1 h 10.
  workout.steps[0].seconds = 7200;
  save();
  scene.press("Spring");
  scene.press("Start this plan today");
  scene.press("Open today's workout");
  EXPECT_TRUE(scene.canvas.placeOf("1 h 10")) << scene.canvas.texts();
  scene.press("Ride this workout");
  scene.workouts.startRideWorkout();
  EXPECT_EQ(scene.workouts.ridden.rideWorkoutRow.durationText, "1 h 10");
}

// Steps are 5 s for short durations, 15 s at 290 and 60 s at 1190. They are added to the value as
// it is, without snapping to a round one: 290 becomes 305, not 300. The third argument is the
// lowest result, and without it 5 s stays 5 s.
TEST(train_screens, durationsGetCoarserWithTheirLength) {
  struct Row {
    double from;
    int direction;
    double to;
  };
  for (const auto& [from, direction, to] :
       {Row{65, -1, 60}, {60, -1, 55}, {290, 1, 305}, {1190, 1, 1250}, {5, -1, 5}})
    EXPECT_EQ(steppedDuration(from, direction), to) << from;
  EXPECT_EQ(steppedDuration(5, -1, 0), 0);
}

TEST(train_screens, aPlanIsMadeFollowedAndDeleted) {
  Scene scene;
  scene.press("+  New plan");
  scene.click(400, 210);
  scene.type("Spring");
  scene.press("FTP test · 20 minutes");
  scene.press("Endurance 60 min");
  scene.key(platform::keyEnter);  // the same again
  scene.act();
  // The entries are on days 1, 2 and 3 so far; the last one moves by a week, from 3 to 10.
  scene.press("+7");
  scene.press("Save");
  const auto own = std::ranges::find(scene.workouts.planShelf.planRows, true, &PlanRow::own);
  ASSERT_NE(own, scene.workouts.planShelf.planRows.end());
  ASSERT_EQ(own->entries.size(), 3u);
  EXPECT_EQ(own->entries[0].day, 1);
  // Using a workout twice gives two entries that point to the same one, not a second copy.
  EXPECT_EQ(own->entries[2].workoutIndex, own->entries[1].workoutIndex);
  EXPECT_EQ(own->entries[2].day, 10);  // the day after, and a week

  scene.press("Spring");
  scene.press("Start this plan today");
  // The plan is as long as the day of its last entry, hence 10 days for three workouts.
  EXPECT_TRUE(scene.canvas.placeOf("Day 1 of 10 · week 1")) << scene.canvas.texts();
  scene.press("Delete this plan");
  scene.press("Delete plan");
  EXPECT_EQ(scene.ui.topSheet(), Sheet::None);
  EXPECT_EQ(std::ranges::find(scene.workouts.planShelf.planRows, true, &PlanRow::own),
            scene.workouts.planShelf.planRows.end());
}

// Another button takes the place of the pressed one: it stopped the plan, deleted it, threw the work away.
TEST(train_screens, aSecondPressTakesNothingBack) {
  Scene scene;
  scene.hasty = true;
  scene.clicks.act(
      {.kind = Action::Workout, .text = "pg-keep", .text2 = scene.workouts.planShelf.planRows[0].id});
  // Looks the row up anew on each call and returns a copy, so the checks see the present state. It
  // needs an own plan to be there, which the "pg-keep" above has made.
  const auto own = [&] { return *std::ranges::find(scene.workouts.planShelf.planRows, true, &PlanRow::own); };
  openPlan(scene.ui, own().id);
  scene.act();
  scene.press("Start this plan today");
  // This comes straight after the start, so it must not count and the plan is still followed.
  scene.press("Stop following this plan");
  EXPECT_TRUE(own().following);
  scene.press("Delete this plan");
  // Enter straight after the press must not confirm the deletion: the plan's sheet stays on top.
  scene.key(platform::keyEnter);
  scene.act();
  ASSERT_EQ(scene.ui.topSheet(), Sheet::PlanDetail);
  // After draw(1) the same button works, so a press is held back for a while only.
  scene.draw(1);
  scene.press("Stop following this plan");
  EXPECT_FALSE(own().following);

  scene.key(platform::keyEscape);
  scene.press("Create a workout");
  scene.press("+  Ramp");
  scene.press("Cancel");
  // "Cancel" asks about the added ramp, and an Enter that follows at once must not answer with
  // "Discard".
  scene.key(platform::keyEnter);
  EXPECT_EQ(scene.ui.topSheet(), Sheet::WorkoutEditor);
}

// A double click took the next block too, or put the moved one back.
TEST(train_screens, aSecondPressIsNotForTheRowThatComesBelowIt) {
  Scene scene;
  // Finds the last such button once and clicks that spot twice, though the rows may have moved
  // after the first click. The second argument shifts the spot up, to reach the row above.
  const auto twice = [&](std::string_view button, float above) {
    const platform::Rect last = *scene.canvas.placeOf(button);
    for (int i = 0; i < 2; ++i) scene.click(last.x + last.w / 2, last.y + last.h / 2 - above);
  };
  scene.press("Create a workout");
  // The first click swaps the cool-down with the intervals, whose own button is then under the
  // pointer; a second move would undo the first.
  twice("↑", 0);
  const std::string moved = scene.canvas.texts();
  EXPECT_LT(moved.find("Cool-down"), moved.find("Intervals")) << moved;
  // The order is warm-up, cool-down, intervals now, and 60 higher lies the cool-down's button.
  // Once that row is gone the intervals slide under the pointer and must stay.
  twice("×", 60);
  EXPECT_FALSE(scene.canvas.placeOf("Cool-down"));
  EXPECT_TRUE(scene.canvas.placeOf("Intervals"));

  Scene other;
  other.press("+  New plan");
  for (const char* workout : {"Endurance 60 min", "Endurance 90 min"}) other.press(workout);
  const platform::Rect last = *other.canvas.placeOf("×");
  // Rows are 68 apart here. The 60 min workout goes, the 90 min one comes up in its place and is
  // kept, hence the 1.5 h.
  for (int i = 0; i < 2; ++i) other.click(last.x + last.w / 2, last.y + last.h / 2 - 68);
  EXPECT_TRUE(other.canvas.placeOf("WORKOUTS  ·  1 over 1 week  ·  1.5 h")) << other.canvas.texts();
}

// Its sheet offered to start it again, as if nothing had been ridden.
TEST(train_screens, whoKeepsThePlanThatHeFollowsSeesHisOwn) {
  Scene scene;
  openPlan(scene.ui, scene.workouts.planShelf.planRows[0].id);
  scene.act();
  scene.press("Start this plan today");
  // Two days on from day 1 is day 3, and the copy must take over this count along with the plan's
  // being followed.
  scene.clock.pass(2 * 86400);
  scene.act();
  scene.press("Keep in my plans");
  EXPECT_TRUE(scene.canvas.shows("Day 3 of 28 · week 1")) << scene.canvas.texts();
}

TEST(train_screens, aPlanShowsWhatAnImportLeftOut) {
  Scene scene;
  scene.press("+  New plan");
  // The answer has to be ready before the press that opens the file dialog.
  platform::answerNextDialog({scene.importSet()});
  scene.press("Import a workout file…");
  // The last imported step has two cues, "Eat" and "Now", and only one fits.
  EXPECT_TRUE(scene.canvas.placeOf("1 cue was left out: a step shows only one.")) << scene.canvas.texts();
}

TEST(train_screens, anImportedWorkoutWaitsForTheRider) {
  for (const Page page : {Page::Home, Page::Train}) {
    SCOPED_TRACE(static_cast<int>(page));
    Scene scene;
    scene.ui.showPage(page);
    // Some other sheet is open when the file arrives. The import may only report itself; its own
    // sheet opens after Escape has closed this one, and on the page of workouts even if the rider
    // was at home.
    scene.ui.openSheet(Sheet::Shortcuts);
    EXPECT_TRUE(scene.workouts.openWorkoutFile(support::fixture("workouts/over-and-under.zwo")));
    scene.draw();
    EXPECT_EQ(scene.ui.topSheet(), Sheet::Shortcuts);
    EXPECT_TRUE(scene.canvas.shows("Over & under is in your workouts.")) << scene.canvas.texts();
    scene.key(platform::keyEscape);
    scene.draw();
    EXPECT_EQ(scene.ui.page, Page::Train);
    EXPECT_EQ(scene.ui.topSheet(), Sheet::Workout);
  }
}

TEST(train_screens, aPacePlanIsSetAndKept) {
  Scene scene;
  // The JSON breaks off in the middle. Opening must put it aside with its content intact, so that
  // a later save cannot destroy it.
  ASSERT_TRUE(pv::writeFile(scene.home.file("pacing.json"), R"({"cda":0.3,)"));
  scene.pace.open(scene.home.path());
  EXPECT_EQ(scene.textOf("pacing.json.bad"), R"({"cda":0.3,)");  // once overwritten by the next change
  std::vector<float> heights;
  // 501 heights that rise evenly to 250 and fall back to 0.
  for (int i = 0; i <= 500; ++i) heights.push_back(static_cast<float>(i < 250 ? i : 500 - i));
  const PaceRoad road{"pass", "The pass", heights, 10000};
  scene.pace.selectRoad(road);
  const double goal = scene.pace.shownTime;
  EXPECT_EQ(std::fmod(goal, 60), 0);
  // Choosing a road suggests a goal, but the coach starts only after it has been switched on for
  // that road.
  EXPECT_FALSE(scene.pace.startCoach(road, 0));

  scene.frame.pace = &scene.pace;
  scene.ui.openSheet(Sheet::PacePlan);
  scene.draw();
  EXPECT_TRUE(scene.canvas.shows("suggested"));
  scene.press("−1 min");
  EXPECT_TRUE(scene.canvas.shows("you set this"));
  EXPECT_EQ(scene.pace.shownTime, goal - 60);
  // The plan has to be worked out again for the new goal, not just the shown time; it may miss it
  // by a second.
  EXPECT_NEAR(scene.pace.plan.totalTime, goal - 60, 1);
  scene.press("Pace coach on this road");
  scene.press("Edit the power at every gradient");
  scene.press("+");  // of the steepest: not on this road
  ASSERT_EQ(scene.pace.pacing().exact.size(), 1u);
  const double once = scene.pace.pacing().exact.begin()->second;
  // Enter must add a second step of 5 on top of the first, still in the same single entry.
  scene.key(platform::keyEnter);  // took the first step back
  scene.act();
  ASSERT_EQ(scene.pace.pacing().exact.size(), 1u);
  EXPECT_EQ(scene.pace.pacing().exact.begin()->second, once + 5);

  const double fastest = scene.pace.fastestGoal;  // once stayed as it was, and the finish came before it
  // Less drag makes a faster ride possible, so the lower limit of the goal has to come down with
  // it.
  scene.clicks.act({.kind = Action::Pace, .text = "cda", .value = -0.1});
  scene.pace.followRider();
  EXPECT_LT(scene.pace.fastestGoal, fastest);

  // A second state on the same folder knows only what was written to disk: the goal, the
  // switched-on coach and the power set by hand.
  PacePlanState again(scene.rider);
  again.open(scene.home.path());
  EXPECT_EQ(again.coachGoal("pass"), goal - 60);
  EXPECT_TRUE(again.startCoach(road, 0));
  EXPECT_EQ(again.kept.roads["pass"].exact, scene.pace.pacing().exact);

  // The lambda captures nothing, so the address reaches the test through a static.
  static std::string opened;
  platform::useBrowser([](const std::string& address) { return opened = address, true; });
  scene.clicks.act({.kind = Action::Pace, .text = "sheet"});
  // Unhooked before the ASSERT, which may leave the test early, so that no later test gets this
  // browser.
  platform::useBrowser(nullptr);
  ASSERT_TRUE(opened.starts_with("file://" + scene.home.path())) << scene.pace.sheetStatus;
  EXPECT_TRUE(pv::isFile(opened.substr(7)));
}

}  // namespace
