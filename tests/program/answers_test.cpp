/*
 * Runs the whole program in a temporary home, works it with clicks, keys and dropped files, and
 * checks that the outcome of each request is told on the screen. The home is made before the
 * program, which keeps its files there. Outcomes that take some turns to arrive are awaited with
 * sees or until; shows looks at what is on the canvas now.
 */
#include <algorithm>

#include "platform/folders.h"
#include "platform/keys.h"
#include "program_driver.h"
#include "pv/base/file.h"
#include "pv/training/program.h"
#include "pv/training/workout_library.h"
#include "shared/ride_files.h"
#include "standin/standin.h"
#include "toolbox/rider_file.h"
#include "ui/ui_numbers.h"

// What becomes of what a rider asked for, told on the screen.
namespace {

using support::ProgramDriver;

TEST(answers, theEditorStaysUntilTheWorkoutIsOnDisk) {
  const support::TemporaryHome home;
  ProgramDriver program;
  const std::string folder = pv::parentFolder(pvw::riderFilePath("workouts"));
  // A plain file where the workouts folder belongs makes the save fail on the disk.
  ASSERT_TRUE(pv::writeFile(folder + "/workouts", "in the way"));
  program.click("Train");
  program.click("Workouts and plans");
  program.click("Create a workout");
  program.type("Lunch break");
  program.click("Save");
  EXPECT_TRUE(program.sees("The workout is not saved. A file named “workouts” is where a folder should be."));
  EXPECT_TRUE(program.shows("Save and ride it"));

  ASSERT_TRUE(pv::removeFile(folder + "/workouts"));
  // The same editor is saved again without retyping, so the failed attempt must have kept the
  // workout.
  program.click("Save");
  EXPECT_TRUE(program.sees("Ride this workout"));
  EXPECT_FALSE(program.shows("Save and ride it"));
}

TEST(answers, aNoteStaysUntilItWasSent) {
  const support::TemporaryHome home;
  ProgramDriver program;
  program.app->ui.openSheet(pvw::Sheet::ReportProblem);
  // Lets the sheet appear before anything is typed into it.
  program.turns(2);
  program.type("The hill is missing");
  program.click("Send");
  EXPECT_TRUE(program.sees("Your note could not be sent. Check the connection and try again."));
  // Cancel closes the sheet but must not throw away a note that was not sent.
  program.click("Cancel");
  program.app->ui.openSheet(pvw::Sheet::ReportProblem);
  EXPECT_TRUE(program.sees("The hill is missing"));
}

TEST(answers, eachFileThatIsNoRoadIsNamed) {
  const support::TemporaryHome home;
  ProgramDriver program;
  for (const char* name : {"one.gpx", "two.gpx"})
    ASSERT_TRUE(pv::writeFile(home.file(name), "<?xml?><gpx></gpx>"));
  // The good road lies between two bad files, so one failure must neither stop the rest nor hide
  // the next.
  program.drop({home.file("one.gpx"), support::fixture("hill.gpx"), home.file("two.gpx")});
  // Notices wait in a row; the first is the one on the screen.
  const auto firstNotice = [&] { return std::string(program.app->ui.impl->notices.first()); };
  EXPECT_TRUE(firstNotice().starts_with("one.gpx was not added.")) << firstNotice();
  EXPECT_TRUE(program.shows(firstNotice()));
  // A click takes it away, and the next one has its time.
  const platform::Rect place = *program.canvas->placeOf(firstNotice());
  program.click(place.x + place.w / 2, place.y + place.h / 2);
  EXPECT_TRUE(firstNotice().starts_with("two.gpx was not added.")) << firstNotice();
}

// "export is not a file that can be opened."
TEST(answers, aFolderBringsItsRides) {
  const support::TemporaryHome home;
  ProgramDriver program;
  const pv::Bytes fit = tools::fitRide({1.7e9, 600});
  ASSERT_TRUE(pv::writeFileAtomically(home.file("export/activities/1.fit"), fit.data(), fit.size()));
  ASSERT_TRUE(pv::writeFileAtomically(home.file("export/activities.csv"), "Filename"));
  program.drop({home.file("export")});
  // The import takes several turns. The folder counts as one ride: the list beside the activity
  // adds none.
  EXPECT_TRUE(program.until([&] { return program.app->services.history.importView.imported == 1; }));
}

// The start page never proposed it, and a road had to be found with the workout in mind.
TEST(answers, aPlansFirstWorkoutLeadsToARoad) {
  const support::TemporaryHome home;
  support::StandIn server("");
  // Signs up in the program's own data folder before the program starts, so that it finds the
  // session there and starts signed in.
  const auto account = pvw::makeHttpAccount({server.url(), platform::dataFolder()});
  pvw::AccountError error;
  ASSERT_TRUE(account->signUp("ada@example.org", "long enough", "Ada", error)) << error.message;
  // Gives the program one road to propose. The answer is good for nine requests, as the list may
  // be asked for more than once.
  server.queue(
      R"([{"for": "GET /social/v1/studio/worlds", "times": 9, "status": 200,
           "body": "{\"made\": [{\"id\": \"gen-loop\", \"title\": \"Chapel loop\"}]}"}])");
  ProgramDriver program({"--base", server.url(), "--social", server.url(), "--studio", server.url()});
  ASSERT_TRUE(program.until([&] { return !program.app->worlds.list.worlds.empty(); }));
  const pv::Workout& workout = pv::libraryWorkouts()[0];
  // The workout stands on day 1, so a plan started today makes it today's workout.
  const pv::Program plan = {
      .id = "", .title = "Every day", .about = "", .author = "", .entries = {{1, workout}}};
  // Posts the save directly, in place of building the plan in the editor.
  program.app->ui.post(
      {.kind = pvw::Action::Workout, .text = "pg-save", .text2 = plan.toJson().dump(), .text3 = "new"});
  program.click("Train");
  program.click("Workouts and plans");
  program.click("Every day");
  program.click("Start this plan today");
  EXPECT_TRUE(program.sees("Open today's workout"));
  program.key(platform::keyEscape);
  program.key('1', false, true);

  const std::string proposal = "Today's workout · Every day";
  ASSERT_TRUE(program.sees(proposal)) << program.canvas->texts();
  const platform::Rect headline = *program.canvas->placeOf(proposal);
  // The page can have more than one "Ride" button. The one wanted is the first drawn below the
  // proposal's headline.
  const auto ride = std::ranges::find_if(program.canvas->calls(), [&](const auto& call) {
    return call.kind == platform::RecordingCanvas::Kind::text && call.text == "Ride" &&
           call.rect.y > headline.y;
  });
  ASSERT_NE(ride, program.canvas->calls().end());
  program.click(ride->rect.x + 5, ride->rect.y + 5);
  EXPECT_EQ(program.app->ui.page, pvw::Page::Route);
  EXPECT_TRUE(program.sees("WORKOUT")) << program.canvas->texts();
  // The workout has to come along to the road's page, or the rider would have to pick it again.
  EXPECT_NE(program.canvas->texts().find(workout.title), std::string::npos) << program.canvas->texts();
}

}  // namespace
