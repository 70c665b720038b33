#include "app/rider_file.h"
#include "platform/keys.h"
#include "program_driver.h"
#include "pv/base/file.h"
#include "pv/training/program.h"
#include "pv/training/workout_library.h"

// What becomes of what a rider asked for, told on the screen.
namespace {

using support::ProgramDriver;

TEST(answers, theEditorStaysUntilTheWorkoutIsOnDisk) {
  const support::TemporaryHome home;
  ProgramDriver program;
  const std::string folder = pv::parentFolder(pvw::riderFilePath("workouts"));
  ASSERT_TRUE(pv::writeFile(folder + "/workouts", "in the way"));
  program.click("Train");
  program.click("Workouts and plans");
  program.click("Create a workout");
  program.type("Lunch break");
  program.click("Save");
  EXPECT_TRUE(program.sees("The workout is not saved. A file named “workouts” is where a folder should be."));
  EXPECT_TRUE(program.shows("Save and ride it"));

  ASSERT_TRUE(pv::removeFile(folder + "/workouts"));
  program.click("Save");
  EXPECT_TRUE(program.sees("Ride this workout"));
  EXPECT_FALSE(program.shows("Save and ride it"));
}

TEST(answers, aNoteStaysUntilItWasSent) {
  const support::TemporaryHome home;
  ProgramDriver program;
  program.app->ui.openSheet(pvw::Sheet::ReportProblem);
  program.turns(2);
  program.type("The hill is missing");
  program.click("Send");
  EXPECT_TRUE(program.sees("Your note could not be sent. Check the connection and try again."));
  program.click("Cancel");
  program.app->ui.openSheet(pvw::Sheet::ReportProblem);
  EXPECT_TRUE(program.sees("The hill is missing"));
}

TEST(answers, eachFileThatIsNoRoadIsNamed) {
  const support::TemporaryHome home;
  ProgramDriver program;
  for (const char* name : {"one.gpx", "two.gpx"})
    ASSERT_TRUE(pv::writeFile(home.file(name), "<?xml?><gpx></gpx>"));
  program.drop({home.file("one.gpx"), support::fixture("hill.gpx"), home.file("two.gpx")});
  const auto firstNotice = [&] { return std::string(program.app->ui.impl->notices.first()); };
  EXPECT_TRUE(firstNotice().starts_with("one.gpx was not added.")) << firstNotice();
  EXPECT_TRUE(program.shows(firstNotice()));
  // A click takes it away, and the next one has its time.
  const platform::Rect place = *program.canvas->placeOf(firstNotice());
  program.click(place.x + place.w / 2, place.y + place.h / 2);
  EXPECT_TRUE(firstNotice().starts_with("two.gpx was not added.")) << firstNotice();
}

TEST(answers, todaysWorkoutIsProposedAndChosen) {
  const support::TemporaryHome home;
  ProgramDriver program;
  pvw::TrainingHub& hub = program.app->services.hub;
  const pv::Program plan = {
      .id = "", .title = "Every day", .about = "", .author = "", .entries = {{1, pv::libraryWorkouts()[0]}}};
  hub.handleAction(
      {.kind = pvw::Action::Workout, .text = "pg-save", .text2 = plan.toJson().dump(), .text3 = "new"});
  for (const pvw::PlanRow& row : std::vector(hub.planShelf.planRows))
    if (row.own) hub.handleAction({.kind = pvw::Action::Workout, .text = "plan-start", .text2 = row.id});
  EXPECT_TRUE(program.sees("Today's workout · Every day")) << program.canvas->texts();
  const platform::Rect headline = *program.canvas->placeOf("Today's workout · Every day");
  program.click(headline.x - 100, headline.y + 60);  // the card's picture
  EXPECT_EQ(hub.shelf.selectedWorkoutId, pv::libraryWorkouts()[0].id);
}

}  // namespace
