/*
 * Checks the import and export of workout files: ZWO, which is XML, and the ERG and MRC course
 * files, which are lines of minutes and targets. importWorkoutFile() returns a workout or fills in
 * an error, and described() turns steps, cues and notes into one string that a table can hold. The
 * later tests look at titles, read written library workouts back, and fix the exact layout of
 * written files.
 */
#include "pv/training/workout_files.h"

#include "pv/base/file.h"
#include "pv/base/text.h"
#include "pv/training/workout_library.h"
#include "support.h"

namespace {

// Leaves the buffer as it was. The tests here compare nothing that is made from these bytes.
void zeros(void*, std::size_t) {}

// A fixture that cannot be read is reported by name, but EXPECT lets the test go on.
std::string fixtureText(const std::string& name) {
  pv::Bytes bytes;
  EXPECT_TRUE(pv::readFile(support::fixture("workouts/" + name), bytes)) << name;
  return {bytes.begin(), bytes.end()};
}

std::string zwo(const std::string& steps, const std::string& header = "") {
  return "<workout_file>" + header + "<workout>" + steps + "</workout></workout_file>";
}

// The data section stays open, so the end of the text has to do as its end. A row that needs
// something behind the data writes the closing line itself.
std::string mrc(const std::string& header, const std::string& data) {
  return "[COURSE HEADER]\n" + header + "\n[END COURSE HEADER]\n[COURSE DATA]\n" + data;
}

std::string described(const pv::Workout& workout) {
  std::string text;
  for (const pv::WorkoutStep& step : workout.steps) {
    // %g shows at most six significant digits, so the mean of 0.5 and 0.7 reads 0.6 whatever its
    // last binary digits are.
    text += pv::formatString("%g:%g>%g", step.seconds, step.startPower, step.endPower);
    if (step.free) text += " free";
    if (step.cadence) text += pv::formatString(" %d rpm", *step.cadence);
    if (step.text) text += " '" + *step.text + "'";
    text += "\n";
  }
  for (const std::string& note : workout.notes) text += note + "\n";
  return text;
}

TEST(workout_files, whatAFileBecomes) {
  const std::string steady = R"(<SteadyState Duration="60" Power="1"/>)", minute = "60:1>1\n";
  // In the set of two times 60 + 30 s, the cue at 89 s falls in the first rest, which lasts from
  // 60 to 90 s. The cue at 61 s belongs to the same rest, but comes later in the file and is left
  // out, as is the one outside the steps. The cue at 900 s is behind the end and goes to the last
  // step.
  const struct {
    const char* name;
    // Course files are rounded at the edges of steps, not by their lengths: 7.5, 15 and 22.5 s
    // become 8, 15 and 23, so the steps last 8, 7 and 8 s. Without a MINUTES line the targets
    // decide the unit: a 401 makes them watts, while 350 is still percent and is held at 3. Two
    // points at the same minute are a jump and make no step.
    std::string file, expected;
  } rows[] = {
      {"zwo", fixtureText("over-and-under.zwo"),
       "300:0.45>0.75\n60:1.1>1.1 95 rpm\n60:0.5>0.5\n60:1.1>1.1 95 rpm\n60:0.5>0.5\n60:1.1>1.1 95 rpm\n"
       "60:0.5>0.5\n120:3>3 'Hold <it>'\n60:0>0 free\n240:0.6>0.4\n"
       "1 step of a kind Pelvantir does not know was kept as free riding.\n"
       "2 targets outside 0–300 % of FTP were brought inside it.\n"},
      {"erg", fixtureText("steps.erg"),
       "600:0.5>0.5\n300:1>1\nWritten in watts for an FTP of 250 W; kept as percentages so it scales to "
       "yours.\n"},
      {"mrc", fixtureText("steps.mrc"), "600:0.5>0.5\n300:1>1\n"},
      {"low and high give a mean", zwo(R"(<steadystate duration="300" powerlow="0.5" POWERHIGH="0.7"/>)"),
       "300:0.6>0.6\n"},
      {"a target below zero", zwo(R"(<Warmup Duration="60" PowerLow="-0.1" PowerHigh="1"/>)"),
       "60:0>1\n1 target outside 0–300 % of FTP was brought inside it.\n"},
      {"half a ramp is steady", zwo(R"(<Warmup Duration="60" PowerHigh="0.75"/>)"), "60:0.75>0.75\n"},
      {"no recoveries", zwo(R"(<IntervalsT Repeat="2" OnDuration="60" OffDuration="0"/>)"), minute + minute},
      {"only the first cue of a step",
       zwo(R"(<MaxEffort Duration="9"/><SteadyState Duration="60" Power="1">)"
           R"(<textevent message=" a "/><textevent message="b"/></SteadyState>)"),
       "9:0>0 free 'Max effort'\n60:1>1 'a'\n1 cue was left out: a step shows only one.\n"},
      {"times, cadences and texts are cleaned",
       zwo(R"(<SteadyState Duration="0.6" Power="1"/><SteadyState Duration="1.5" Power="1" Cadence="19">)"
           R"(<textevent message=" &#10; "/></SteadyState>)"),
       "2:1>1\n"},
      {"a bare ampersand",
       zwo(steady + "a & b" +
           R"(<MaxEffort Duration="9"><textevent message="Up & over! &amp; down"/></MaxEffort>)"),
       minute + "9:0>0 free 'Up & over! & down'\n"},
      {"cut in a tag", "<workout_file><workout>" + steady + steady + "<SteadyState Dur",
       minute + minute + "The file is damaged after step 2; the steps before it were kept.\n"},
      {"a step that nothing closes", zwo(steady + R"(<SteadyState Duration="60" Power="1">)" + steady),
       minute + minute + "The file is damaged after step 2; the steps before it were kept.\n"},
      {"an end too many", zwo(steady + "</SteadyState>" + steady), minute + minute},
      {"a header that nothing closes", "<workout_file><name", "This file is damaged before its first step."},
      {"cues of intervals stand where they are ridden",
       zwo(R"(<IntervalsT Repeat="2" OnDuration="60" OffDuration="30" OnPower="1" OffPower="0.5">)"
           R"(<textevent timeoffset="900" message="behind the end"/><textevent message="at first"/>)"
           R"(<textevent timeoffset="89" message="rest"/><textevent timeoffset="61" message="too many"/>)"
           R"(</IntervalsT><textevent message="of no step"/>)"),
       "60:1>1 'at first'\n30:0.5>0.5 'rest'\n60:1>1\n30:0.5>0.5 'behind the end'\n"
       "2 cues were left out: a step shows only one.\n"},
      {"a cool-down gets easier, whichever power is the low one",
       zwo(R"(<Ramp Duration="60" PowerLow="0.4" PowerHigh="0.6"/>)"
           R"(<Cooldown Duration="60" PowerLow="0.4" PowerHigh="0.6"/>)"
           R"(<Cooldown Duration="60" PowerLow="0.6" PowerHigh="0.4"/>)"),
       "60:0.4>0.6\n60:0.6>0.4\n60:0.6>0.4\n"},
      {"texts of a course file",
       mrc("MINUTES PERCENT",
           "0 100\n1 100\n[END COURSE DATA]\n[COURSE TEXT]\n0 Go 10\n\n30 Stop 10\n[END COURSE TEXT]"),
       minute + "2 texts were left out: Pelvantir reads cues from ZWO files only.\n"},
      {"comments, declarations and references",
       "\xEF\xBB\xBF<?xml version='1.0'?><!DOCTYPE a [<!ENTITY b 'c'>]><!-- > -->" +
           zwo(R"(<SteadyState Duration="6&#48;" Power="1" a='>'><textevent message="&#xE9;&quot;"/></SteadyState>)"),
       "60:1>1 'é\"'\n"},
      {"steps of 7.5 s", mrc("MINUTES PERCENT", "0 50\n0.125 50\n0.125 90\n0.25 90\n0.25 50\n0.375 50"),
       "8:0.5>0.5\n7:0.9>0.9\n8:0.5>0.5\n"},
      {"decimal commas", mrc("MINUTES PERCENT", "0,0\t90\n12,5\t90\n15,0; 90"), "750:0.9>0.9\n150:0.9>0.9\n"},
      {"commas between columns", mrc("MINUTES PERCENT", "0,90\n2,90 easy\n3, 90,go"),
       "120:0.9>0.9\n60:0.9>0.9\n"},
      {"percent above 400 is watts", mrc("FTP = 200", "0 200\n1 200\n1 401\n1 401"),
       "60:1>1\nWritten in watts for an FTP of 200 W; kept as percentages so it scales to yours.\n"},
      {"no MINUTES line, all below 400", mrc("", "0 350\n1 350"),
       "60:3>3\n2 targets outside 0–300 % of FTP were brought inside it.\n"},

      {"running", zwo(steady, "<sportType> Run </sportType>"),
       "This is a running workout. Pelvantir reads cycling workouts."},
      {"watts without FTP", mrc("MINUTES WATTS\nFTP = 45", "0 100\n1 100"),
       "This ERG file gives watts without the FTP they were written for, so its targets cannot be scaled to "
       "you."},
      {"one point", mrc("MINUTES PERCENT", "0 100"), "This workout has no steps."},
      {"no steps", zwo(""), "This workout has no steps."},
      {"something else", "hello",
       "This file could not be read as a workout. Pelvantir reads ZWO, ERG and MRC files."},
      {"too large", std::string(1'500'000, ' '), "This file is 1500 KB; the limit is 1000 KB."},
      {"too many steps",
       zwo(pv::replaceAll(std::string(16, 'x'), "x",
                          R"(<IntervalsT Repeat="200" OnDuration="1" OffDuration="0"/>)")),
       "This workout has more than 3000 steps, which is more than Pelvantir reads."},
      {"too long", zwo(R"(<FreeRide Duration="48000"/>)"), "This workout lasts 13 hours; the limit is 12."},
  };
  // The last rows go just past the limits: 16 sets of 200 repeats without rests are 3200 steps,
  // 48000 s are 13.3 hours and shown as 13, and a KB is 1000 bytes.
  support::forEachRow(rows, [](const auto& row) {
    std::string error;
    const auto workout = pv::importWorkoutFile(row.file, "A name", zeros, error);
    // For a refused file the expected text is the error message, so a row that goes the wrong way
    // shows the other text when it fails.
    EXPECT_EQ(workout ? described(*workout) : error, row.expected);
    // The hash has to fit the steps as they were kept, after rounding and limits. For a refused
    // file both sides are empty.
    EXPECT_EQ(workout ? workout->hash : "", workout ? pv::contentHash(workout->steps) : "");
  });
}

TEST(workout_files, titlesComeFromTheFileOrItsName) {
  std::string error;
  // The name passed in has blanks around it, which must be gone when it serves as the title. A
  // refused file would give the title of a default Workout.
  const auto titleOf = [&](const std::string& file) {
    return pv::importWorkoutFile(file, " A name ", zeros, error).value_or(pv::Workout()).title;
  };
  EXPECT_EQ(titleOf(fixtureText("over-and-under.zwo")), "Over & under");
  EXPECT_EQ(titleOf(fixtureText("steps.erg")), "Steps in watts");
  EXPECT_EQ(titleOf(fixtureText("steps.mrc")), "Steps in percent");
  EXPECT_EQ(titleOf(zwo(R"(<FreeRide Duration="60"/>)")), "A name");
  // An empty DESCRIPTION is passed over for FILE NAME, which keeps its ending.
  EXPECT_EQ(titleOf(mrc("DESCRIPTION =\nFILE NAME = Hills.mrc", "0 100\n1 100")), "Hills.mrc");
}

// Every workout of the library has its own mixture of ramps, sets, cues and free parts.
TEST(workout_files, writtenFilesReadAsTheSameWorkout) {
  for (const pv::Workout& workout : pv::libraryWorkouts()) {
    SCOPED_TRACE(workout.id);
    std::string error;
    // The name passed in is empty, so the title can only come from the written file.
    const auto read = pv::importWorkoutFile(pv::writeZwo(workout), "", zeros, error);
    ASSERT_TRUE(read) << error;
    EXPECT_EQ(read->steps, workout.steps);
    EXPECT_EQ(read->title, workout.title);
    EXPECT_EQ(read->about, workout.about);
    // Course files give minutes with two decimals, which is 0.6 s at a time, so lengths can shift
    // a little; just the total is compared, and roughly.
    const auto course = pv::importWorkoutFile(pv::writeCourseFile(workout, 250), "", zeros, error);
    ASSERT_TRUE(course) << error;
    EXPECT_NEAR(course->totalSeconds(), workout.totalSeconds(), 15);
  }
}

TEST(workout_files, theLayoutOfWrittenFiles) {
  const auto step = [](double seconds, double from, double to) {
    return pv::WorkoutStep{.seconds = seconds, .startPower = from, .endPower = to};
  };
  // Two pairs in a row are written as one IntervalsT with Repeat 2. The rising ramp at the start
  // becomes a Warmup and the falling one at the end a Cooldown.
  const pv::WorkoutStep on = step(60, 1.2, 1.2), off = step(60, 0.5, 0.5);
  // In the file the 90.9 s are cut to 90, while 0.6666 is rounded to 0.667.
  pv::WorkoutStep cued = step(90.9, 0.6666, 0.6666);
  // XML 1.0 cannot hold the control character, so it is dropped. Angle brackets and double quotes
  // are escaped; the apostrophe stays.
  cued.text = "<Don't> \x01\"stop\"";
  const pv::Workout workout = pv::makeWorkout(
      "", "A & B\nC", "", "", {step(300, 0.5, 0.75), on, off, on, off, cued, step(300, 0.6, 0.4)});
  EXPECT_EQ(pv::writeZwo(workout), R"(<workout_file>
    <author></author>
    <name>A &amp; B
C</name>
    <description></description>
    <sportType>bike</sportType>
    <tags/>
    <workout>
        <Warmup Duration="300" PowerLow="0.5" PowerHigh="0.75"/>
        <IntervalsT Repeat="2" OnDuration="60" OffDuration="60" OnPower="1.2" OffPower="0.5"/>
        <SteadyState Duration="90" Power="0.667">
            <textevent timeoffset="0" message="&lt;Don't&gt; &quot;stop&quot;"/>
        </SteadyState>
        <Cooldown Duration="300" PowerLow="0.6" PowerHigh="0.4"/>
    </workout>
</workout_file>
)");
  // A header entry is one line, so the line break in the title becomes a blank. The free minute
  // has no target and is written at 50 percent; the two points at 5.00 are the jump from 75 down
  // to it.
  const pv::Workout course =
      pv::makeWorkout("", "A\nB", "", "", {step(300, 0.5, 0.75), {.seconds = 60, .free = true}});
  EXPECT_EQ(
      pv::writeCourseFile(course, {}),
      "[COURSE HEADER]\nVERSION = 2\nUNITS = ENGLISH\nDESCRIPTION = A B\nFILE NAME = A B\nMINUTES PERCENT\n"
      "[END COURSE HEADER]\n[COURSE DATA]\n0.00\t50\n5.00\t75\n5.00\t50\n6.00\t50\n[END COURSE DATA]\n");
  // With an FTP the targets are written in watts, and the FTP goes into the header, since a reader
  // cannot scale watts without it.
  EXPECT_NE(pv::writeCourseFile(course, 250).find("FTP = 250\nMINUTES WATTS\n"), std::string::npos);
}

}  // namespace
