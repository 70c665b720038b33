/*
 * Checks the workout model: hash, JSON form, measures, clock and texts, and the blocks in which
 * steps are edited. Documents are read into steps, the clock finds the step of the moment, and
 * blocksFromSteps() gathers steps into blocks that stepsFromBlocks() unfolds again. That way there
 * and back has to give the same steps, with cadences and cues that a block does not show. The last
 * test changes one field of a block and expects the rest to stay.
 */
#include "pv/training/workout.h"

#include <cstring>

#include "pv/base/text.h"
#include "pv/training/workout_blocks.h"
#include "pv/training/workout_library.h"
#include "pv/training/workout_text.h"
#include "support.h"

namespace {

// The same byte each time makes a generated id predictable: 0x77 shows up as the sixteen sevens of
// the id below.
void sevens(void* out, std::size_t count) {
  std::memset(out, 0x77, count);
}

// The additional members stand in front of the steps, so they must bring a comma at their own end.
pv::Json document(const std::string& steps, const std::string& more = "") {
  return pv::Json::parse(R"({"format":"pelvantir-workout/1",)" + more + R"("steps":)" + steps + "}");
}

pv::Workout withSteps(pv::WorkoutSteps steps) {
  return pv::makeWorkout("wk-1", "Test", "", "", std::move(steps));
}

TEST(workout, theHashCoversPowersAndTimes) {
  const pv::WorkoutSteps steps = {{.seconds = 600, .startPower = 0.5, .endPower = 0.75},
                                  {.seconds = 300, .startPower = 0.95, .endPower = 0.95, .cadence = 90}};
  // The fixed value shows a change in how the hash is calculated. Hashes are written into
  // documents, so after such a change saved ones would no longer agree.
  EXPECT_EQ(pv::contentHash(steps), "0197aab3a8e424dd");
}

TEST(workout, aDocumentIsWrittenAndRead) {
  pv::Workout workout = withSteps({{.seconds = 60, .startPower = 0.12345, .endPower = 1, .cadence = 90},
                                   {.seconds = 30, .free = true, .text = "Go"}});
  workout.notes = {"A note."};
  // The text is compared as a whole, so the order of the members counts too. Powers are rounded to
  // three decimals, and cadence, free and cue appear only on the step that has them.
  EXPECT_EQ(workout.toJson().dump(),
            R"({"format":"pelvantir-workout/1","id":"wk-1","title":"Test","about":"","author":"","hash":")" +
                workout.hash +
                R"(","notes":["A note."],"steps":[{"s":60,"a":0.123,"b":1,"c":90},)"
                R"({"s":30,"a":0,"b":0,"free":true,"t":"Go"}]})");
  const auto read = pv::workoutFromJson(workout.toJson(), sevens);
  ASSERT_TRUE(read);
  EXPECT_EQ(read->steps[0].startPower, 0.123);
  EXPECT_EQ(read->steps[1], workout.steps[1]);
  // The power 0.12345 came back as 0.123, and the hash must agree all the same.
  EXPECT_EQ(read->hash, workout.hash);
}

TEST(workout, damagedDocumentsAreRepairedOrRefused) {
  // The first document names no format. In the second no step is usable: half a second, a negative
  // time and a time given as text.
  EXPECT_FALSE(pv::workoutFromJson(pv::Json::parse(R"({"steps":[{"s":60}]})"), sevens));
  EXPECT_FALSE(pv::workoutFromJson(document(R"([{"s":0.5},{"s":-1e15},{"s":"60"}])"), sevens));

  // Here true counts as 1 s, powers are held between 0 and 3, 90.9 rpm are cut to 90, and 1e15 s
  // become 43200, which is 12 hours. A cadence given as text is dropped, and so are a title and a
  // note that are numbers.
  const auto odd =
      pv::workoutFromJson(document(R"([{"s":true,"a":-0.2,"b":4,"c":90.9},{"s":1e15,"c":"90","free":1}])",
                                   R"("title":7,"hash":"no","notes":[1,"a","b"],)"),
                          sevens);
  ASSERT_TRUE(odd);
  EXPECT_EQ(odd->id, "wk-7777777777777777");
  EXPECT_EQ(odd->title, "Workout");
  EXPECT_EQ(odd->notes, (std::vector<std::string>{"a", "b"}));
  EXPECT_EQ(odd->steps[0], (pv::WorkoutStep{.seconds = 1, .startPower = 0, .endPower = 3, .cadence = 90}));
  EXPECT_EQ(odd->steps[1], (pv::WorkoutStep{.seconds = 43200, .free = true}));  // 1e15 once hung the program

  std::string many = "[";
  for (int i = 0; i < 3005; ++i) many += R"({"s":1},)";
  // Replaces the comma behind the last step, which JSON does not allow.
  many.back() = ']';
  std::string title;
  for (int i = 0; i < 100; ++i) title += "é";
  const auto cut = pv::workoutFromJson(document(many, R"("id":"","title":")" + title + "\","), sevens);
  ASSERT_TRUE(cut);
  // An id that is there but empty stays empty, unlike the missing one above, which was generated.
  EXPECT_EQ(cut->id, "");
  EXPECT_EQ(cut->steps.size(), 3000u);
  // An é takes two bytes in UTF-8, so 160 bytes are 80 whole characters.
  EXPECT_EQ(cut->title, title.substr(0, 160));
}

TEST(workout, measures) {
  const pv::Workout workout = withSteps({{.seconds = 1200, .startPower = 0.5, .endPower = 0.5},
                                         {.seconds = 600, .startPower = 1, .endPower = 1},
                                         {.seconds = 1771, .free = true}});
  // Free riding is left out. The mean of the fourth powers over the other 1800 s is (1200 * 0.0625
  // + 600 * 1) / 1800 = 0.375, and its fourth root is 0.7825.
  EXPECT_NEAR(workout.intensity(), 0.7825, 0.0001);
  EXPECT_EQ(workout.peakTarget(), 1);
  // 200 W * (1200 s * 0.5 + 600 s * 1) are 240000 J; the free part adds nothing.
  EXPECT_DOUBLE_EQ(workout.kilojoules(200), 240);
  // Half an hour at 0.7825: 0.5 * 0.7825 * 0.7825 * 100.
  EXPECT_NEAR(pv::workoutLoad(workout), 30.62, 0.01);
  // Free riding does count here: 3571 s are 59.5 minutes, rounded to 60.
  EXPECT_EQ(workout.durationText(), "1 h 00");
  // So short a ramp gives the plain mean of its ends, not the higher mean of fourth powers.
  EXPECT_EQ(withSteps({{.seconds = 3, .startPower = 0.5, .endPower = 1}}).intensity(), 0.75);
  EXPECT_EQ(withSteps({}).durationText(), "0 min");
}

TEST(workout, theClockOfARide) {
  const pv::Workout workout = withSteps(
      {{.seconds = 10, .startPower = 0.5, .endPower = 1}, {.seconds = 5, .free = true, .text = "Free"}});
  // -1 means that the ride has not begun. Neither 0.8 km/h nor speed during a pause starts the
  // clock, and the tick that starts it sets it to 0 without adding its own time.
  double clock = -1;
  const auto tick = [&](double seconds, double speedKmh, bool paused = false) {
    return pv::advanceWorkoutClock(clock, workout, seconds, speedKmh, paused);
  };
  EXPECT_EQ(tick(0.5, 0.8), pv::ClockEvent::None);
  EXPECT_EQ(tick(0.5, 20, true), pv::ClockEvent::None);
  EXPECT_EQ(clock, -1);
  EXPECT_EQ(tick(0.5, 5), pv::ClockEvent::Started);
  EXPECT_EQ(clock, 0);
  tick(2.5, 5);  // a frame that took long
  tick(0.5, 5, true);
  // Of the 2.5 s only one was counted, and the paused tick added nothing.
  EXPECT_EQ(clock, 1);
  // One second into a ramp of 10 s: 0.5 + 0.5 * 1 / 10.
  EXPECT_DOUBLE_EQ(*workout.stepAt(clock)->target, 0.55);

  // A time on the edge belongs to the step that begins there. That step is free and the last one,
  // so it has neither a target nor a next step.
  const auto edge = workout.stepAt(10);
  ASSERT_TRUE(edge);
  EXPECT_EQ(edge->index, 1u);
  EXPECT_EQ(edge->remaining, 5);
  EXPECT_FALSE(edge->target || edge->next);
  clock = 14.5;
  // 14.5 + 1 passes the end at 15. Once started, the clock runs on at speed 0. Completed is
  // reported once, and after that the clock stands still at 15.5.
  EXPECT_EQ(tick(1, 0), pv::ClockEvent::Completed);
  EXPECT_EQ(tick(1, 20), pv::ClockEvent::None);
  EXPECT_EQ(clock, 15.5);
  EXPECT_FALSE(workout.stepAt(clock));
}

TEST(workout, texts) {
  // No-break and ideographic spaces count as blanks too. A line break at the end goes only in the
  // mode that names line breaks.
  EXPECT_EQ(pv::trimText("\u00A0\tx\u3000", pv::Trim::Blanks), "x");
  EXPECT_EQ(pv::trimText(" x\n", pv::Trim::Blanks), "x\n");
  EXPECT_EQ(pv::trimText(" x\u2028\n", pv::Trim::BlanksAndLineBreaks), "x");
  EXPECT_EQ(pv::cleanText("  one\r\ntwo \n", 80), "one\ntwo");
  for (const auto& [value, text] :
       {std::pair(0.75, "0.75"), {1.0, "1"}, {1.0004, "1"}, {0.0, "0"}, {100.0, "100"}})
    EXPECT_EQ(pv::formatFraction(value), text);
  // Seconds are rounded before the form is chosen, so 59.5 reads "1 min" and not "60 s".
  for (const auto& [seconds, text] :
       {std::pair(0.0, "0 min"), {45.0, "45 s"}, {59.5, "1 min"}, {61.0, "1:01"}, {5400.0, "90 min"}})
    EXPECT_EQ(pv::shortDurationText(seconds), text);
  // 250 * 0.75 is 187.5 W, rounded up. Without an FTP the target is shown in percent.
  EXPECT_EQ(pv::targetText(250, 0.75), "188 W");
  EXPECT_EQ(pv::targetText({}, 0.75), "75 %");
  for (const auto& [power, zone] : {std::pair(0.56, "endurance"), {0.9, "sweet spot"}, {1.21, "anaerobic"}})
    EXPECT_EQ(pv::zoneName(power), zone);
}

// A set whose last effort has no recovery becomes a set and one steady block.
TEST(workout, aWorkoutBecomesBlocksAndStepsAgain) {
  const pv::Workout workout = pv::sweetSpotWorkout(3, 12);
  const std::vector<pv::WorkoutBlock> blocks = pv::blocksFromSteps(workout.steps);
  std::vector<std::string> lines;
  for (const pv::WorkoutBlock& block : blocks)
    lines.push_back(pv::blockKindName(block.kind) + ": " + pv::blockSummary(block, {}));
  EXPECT_EQ(lines, (std::vector<std::string>{
                       "Warm-up: 10 min, 45 % to 75 %",
                       "Intervals: 2 × 1 min at 100 %  /  1 min at 50 %",
                       "Steady: 2 min at 50 %",
                       "Intervals: 2 × 12 min at 90 %  /  5 min at 55 %",
                       "Steady: 12 min at 90 %",
                       "Cool-down: 8 min, 60 % to 40 %",
                   }));
  EXPECT_EQ(blocks[1].cadence, 100);
  EXPECT_EQ(pv::stepsFromBlocks(blocks), workout.steps);

  // Repeats below 1 count as 1, and a rest of half a second is left out, so one step remains.
  EXPECT_EQ(pv::blockSteps({.kind = pv::BlockKind::Intervals, .repeats = -2, .offSeconds = 0.5}).size(), 1u);
  EXPECT_EQ(pv::blockSummary(pv::defaultBlock(pv::BlockKind::Intervals), 250),
            "4 × 4 min at 275 W  /  4 min at 125 W");
}

// The editor shows less than a workout holds.
TEST(workout, blocksKeepWhatTheyDoNotShow) {
  std::vector<pv::WorkoutSteps> workouts;
  for (const pv::Workout& workout : pv::libraryWorkouts()) {
    // Each workout is tried twice: as it is, and as a copy in which each step has its own cadence
    // and cue, so that one lost or moved would show.
    workouts.push_back(workout.steps);
    for (std::size_t i = 0; i < workout.steps.size(); ++i) {
      workouts.back()[i].cadence = 60 + static_cast<int>(i);
      workouts.back()[i].text = "Cue " + std::to_string(i);
    }
    workouts.push_back(workout.steps);
  }
  for (const pv::WorkoutSteps& steps : workouts)
    EXPECT_EQ(pv::stepsFromBlocks(pv::blocksFromSteps(steps)), steps);
}

TEST(workout, aChangedBlockChangesThatAlone) {
  const auto step = [](double seconds, double power, int cadence, const char* text) {
    return pv::WorkoutStep{
        .seconds = seconds, .startPower = power, .endPower = power, .cadence = cadence, .text = text};
  };
  // A missing cadence is shown as 0 and a missing cue as "-", which keeps them visible in the
  // expected strings.
  const auto told = [](const pv::WorkoutBlock& block) {
    std::string text;
    for (const pv::WorkoutStep& each : pv::blockSteps(block))
      text += pv::formatString("%g:%g %d %s|", each.seconds, each.startPower, each.cadence.value_or(0),
                               each.text.value_or("-").c_str());
    return text;
  };
  // Two efforts with their rests become one set of two repeats, though cadences and cues differ.
  // In the same way three equal steady steps become one block of 900 s.
  const pv::WorkoutBlock set = pv::blocksFromSteps({step(60, 1.1, 90, "One"), step(30, 0.5, 80, "Drink"),
                                                    step(60, 1.1, 60, "Two"), step(30, 0.5, 70, "Eat")})[0];
  const pv::WorkoutBlock run = pv::blocksFromSteps(
      {step(300, 0.7, 90, "One"), step(300, 0.7, 80, "Two"), step(300, 0.7, 70, "Three")})[0];
  EXPECT_EQ(run.seconds, 900);
  // A new power or cadence goes to both efforts and leaves the rests alone, while the cue of the
  // block is that of the first effort only. An added repeat takes lengths, powers and cadences
  // from the first one, but no cue. A run changes at its end: 540 s keep 300 + 240, and 960 s
  // stretch the last step to 360.
  const struct {
    const char* name;
    pv::WorkoutBlock block;
    void (*change)(pv::WorkoutBlock& block);
    const char* expected;
  } rows[] = {
      {"power", set, [](pv::WorkoutBlock& block) { block.startPower = 1.2; },
       "60:1.2 90 One|30:0.5 80 Drink|60:1.2 60 Two|30:0.5 70 Eat|"},
      {"length of the rests", set, [](pv::WorkoutBlock& block) { block.offSeconds = 45; },
       "60:1.1 90 One|45:0.5 80 Drink|60:1.1 60 Two|45:0.5 70 Eat|"},
      {"no rests", set, [](pv::WorkoutBlock& block) { block.offSeconds = 0; },
       "60:1.1 90 One|60:1.1 60 Two|"},
      {"cadence", set, [](pv::WorkoutBlock& block) { block.cadence = 95; },
       "60:1.1 95 One|30:0.5 80 Drink|60:1.1 95 Two|30:0.5 70 Eat|"},
      {"no cue", set, [](pv::WorkoutBlock& block) { block.text.reset(); },
       "60:1.1 90 -|30:0.5 80 Drink|60:1.1 60 Two|30:0.5 70 Eat|"},
      {"one less", set, [](pv::WorkoutBlock& block) { block.repeats = 1; }, "60:1.1 90 One|30:0.5 80 Drink|"},
      {"one more", set, [](pv::WorkoutBlock& block) { block.repeats = 3; },
       "60:1.1 90 One|30:0.5 80 Drink|60:1.1 60 Two|30:0.5 70 Eat|60:1.1 90 -|30:0.5 80 -|"},
      {"a shorter run", run, [](pv::WorkoutBlock& block) { block.seconds = 540; },
       "300:0.7 90 One|240:0.7 80 Two|"},
      {"a longer run", run, [](pv::WorkoutBlock& block) { block.seconds = 960; },
       "300:0.7 90 One|300:0.7 80 Two|360:0.7 70 Three|"},
  };
  support::forEachRow(rows, [&](const auto& row) {
    // The change is made to a copy, because the row is const and its block is shared by several
    // rows.
    pv::WorkoutBlock block = row.block;
    row.change(block);
    EXPECT_EQ(told(block), row.expected);
  });
}

}  // namespace
