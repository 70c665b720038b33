// What a rider comes onto behind the end of the road, and what has become of the ride until there. Without a
// picture.
#include <gtest/gtest.h>

#include "made_road.h"
#include "picture/renderer.h"
#include "platform/clock_by_hand.h"
#include "program/app.h"
#include "program/events/begin_and_end.h"
#include "program/events/home_actions.h"
#include "program/events/ride_frame.h"
#include "pv/stage/stage_link.h"
#include "support.h"
#include "wait.h"
#include "worlds/world_files.h"

namespace {

using State = pvw::NextStage::State;

struct RoadRide {
  // startM: along the course, on its stage "here"
  explicit RoadRide(const std::vector<std::string>& course = {}, double startM = 0) {
    app->renderer = std::make_unique<pvw::Renderer>(app->graphics.device);
    app->stage = support::straightStage(600);
    app->renderer->world.stage = app->stage;
    if (course.empty())
      app->road.begin({.road = "here"});
    else
      app->road.begin({.road = "course", .startM = startM}, course, {600, 400});
    app->options.offline = true;
    app->options.sky = false;
    app->rideSession.recording = true;
    app->rideState.speedPinned = true;
    app->rideState.pinnedSpeedKmh = 36;
    app->road.shape = pvw::makeRideRoad("here", "here", {}, app->stage->roadLine);
    pvw::beginRoad(*app);
    app->stages.chosen = true;
  }
  void nextStage(State state, const std::string& world = "there") {
    app->stages.next = support::nextStage(world, 400, state);
  }
  void pass(double seconds) {
    constexpr double frame = 0.05;
    for (double t = 0; t < seconds - frame / 2; t += frame) {
      pvw::followStages(*app);
      pvw::stepRide(app->rideState, app->company, app->stage->roadLine, frame);
      pvw::recordRide(*app, frame);
    }
  }

  std::unique_ptr<pvw::App> app = std::make_unique<pvw::App>();
};

TEST(behind_the_line, liesWhatTheTableSays) {
  const struct {
    const char* name;
    std::vector<std::string> course;
    double startM;  // along the course
    bool hasNext, loop, workout;
    const char* world;  // where the rider is ten seconds later
    double riddenM;     // in the ride that is recorded then
    const char* banner;
  } rows[] = {
      {"the same road", {}, 0, false, false, false, "here", 100, "Finish · lap 1"},
      {"a stage behind a gap", {}, 0, true, false, false, "there", 100, "Finish"},
      {"the way back", {}, 0, true, true, false, "here", 700, ""},
      {"the course's next stage", {"here", "there"}, 0, true, false, false, "there", 700, "On to there"},
      {"a course's first stage", {"there", "here"}, 600, true, false, false, "there", 100, "Finish · lap 1"},
      {"the same, within a workout", {"there", "here"}, 600, true, false, true, "there", 700, "On to there"}};
  for (const auto& row : rows) {
    SCOPED_TRACE(row.name);
    support::TemporaryHome home;
    RoadRide ride(row.course, row.startM);
    if (row.hasNext) ride.nextStage(State::ready);
    if (row.loop) ride.app->stages.atEnd = pvw::StageStream::AtEnd::loop;
    pvw::RiddenWorkout& workout = ride.app->services.workouts.ridden;
    if (row.workout) workout.rideClock = 0, workout.rideStep.inStep = true;
    ride.pass(70);
    EXPECT_EQ(ride.app->road.world(), row.world);
    EXPECT_NEAR(ride.app->rideSession.totals().distanceM, row.riddenM, 3);
    EXPECT_NEAR(ride.app->rideState.distanceM, 100, 3);
    EXPECT_EQ(ride.app->rideSession.banner().title, row.banner);
  }
}

// Some metres on, after an earlier stage was ridden again, and the place where he had left this one was gone.
TEST(behind_the_line, whoCoolsDownKeepsHisPlaceOnTheNextStage) {
  const support::TemporaryHome home;
  RoadRide ride;
  pvw::App& app = *ride.app;
  pvw::loadRideProgress(app.worlds, "");
  pvw::saveRideProgress(app.worlds, "there", 3000, 5000);
  app.run.phase = pvw::Phase::riding;
  app.rideSession.remembersPlace = true, app.rideSession.ridden = &app.road;
  ride.nextStage(State::ready);
  ride.pass(70);
  ASSERT_EQ(app.road.world(), "there");
  pvw::keepRidePlace(app);
  EXPECT_EQ(pv::savedRideDistance(app.worlds.rideProgress, "there"), 3000);
}

// "Loop this stage" was forgotten when the rider was quicker than the download.
TEST(behind_the_line, theRiderTurnsRoundThoughTheNextStageStillLoads) {
  support::TemporaryHome home;
  RoadRide ride;
  ride.nextStage(State::loading);
  ride.app->stages.atEnd = pvw::StageStream::AtEnd::loop;
  ride.pass(70);
  EXPECT_TRUE(ride.app->stage->reversed);
  EXPECT_NEAR(ride.app->rideSession.totals().distanceM, 700, 3);
}

// Shorter than 300 m it was never let go, and the program ended at the second turn.
TEST(behind_the_line, theWayBackOnAShortRoadLetsTheNextStageGo) {
  support::TemporaryHome home;
  RoadRide ride;
  pvw::StageStream& stages = ride.app->stages;
  ride.app->stage = support::straightStage(200);
  ride.nextStage(State::ready);
  stages.next->ridden = ride.app->stage;
  stages.next->link = std::make_shared<pv::stage::StageLink>();
  stages.atEnd = pvw::StageStream::AtEnd::loop;
  ride.pass(25);
  EXPECT_TRUE(ride.app->stage->reversed);
  EXPECT_TRUE(stages.beside);
  ride.pass(10);
  EXPECT_FALSE(stages.beside);
}

// After the way back he was gone for the rest of the ride.
TEST(behind_the_line, theCoachIsBackWithTheWayThere) {
  support::TemporaryHome home;
  RoadRide ride;
  pvw::PacePlanState& pace = ride.app->pace;
  pace.kept.roads["here"].coach = true;
  ride.nextStage(State::ready);
  ride.app->stages.atEnd = pvw::StageStream::AtEnd::loop;
  ride.pass(70);
  EXPECT_FALSE(pace.coach.active());
  ride.pass(60);
  ASSERT_FALSE(ride.app->stage->reversed);
  EXPECT_TRUE(pace.coach.onRoad());
}

// One try, some kilometres before the end, and the road began again for the rest of the ride.
TEST(behind_the_line, aStageThatCouldNotBeLoadedIsTriedAgain) {
  support::TemporaryHome home;
  RoadRide ride;
  pvw::StageStream& stages = ride.app->stages;
  const auto far = support::straightStage(2000), near = ride.app->stage;
  ride.app->stage = far;
  ride.nextStage(State::failed);
  const auto first = stages.next;
  ride.pass(0.05);
  ASSERT_TRUE(stages.next);
  EXPECT_NE(stages.next, first);
  ASSERT_TRUE(support::within([&] { return stages.next->state == State::failed; }));
  ride.app->stage = near;
  ride.pass(0.05);
  EXPECT_FALSE(stages.next);
  EXPECT_EQ(ride.app->rideSession.banner().title, "The next stage could not be loaded.");
  EXPECT_TRUE(stages.chosen);
  stages.beginLap();
  EXPECT_FALSE(stages.chosen) << "it may come in the next lap";
}

// It counted twice, and the next one began at its end.
TEST(behind_the_line, aStageIsFinishedOnceThoughTheNextOneStillLoads) {
  support::TemporaryHome home;
  platform::ClockByHand clock{1'800'000'000'000};
  RoadRide ride;
  pvw::App& app = *ride.app;
  app.run.uiOn = true;
  pv::collections::Collection series;
  series.id = "series";
  pv::collections::Stage& stage = series.stages.emplace_back();
  stage.id = "1", stage.world = "here", stage.state = "published", stage.distanceM = 600;
  app.journeys.service.installCollections({series});
  ASSERT_TRUE(app.journeys.service.takePending());
  ride.nextStage(State::loading);
  ride.pass(30);
  clock.pass(30);
  ride.pass(40);
  app.journeys.leave();
  const pv::collections::Progress* progress = app.journeys.service.progressFor(series);
  ASSERT_TRUE(progress);
  EXPECT_EQ(progress->stages.at("1").completions, 1);
}

// In the picture of that moment nobody was near.
TEST(behind_the_line, theOthersComeAlong) {
  support::TemporaryHome home;
  RoadRide ride({"here", "there"});
  ride.nextStage(State::ready);
  pvw::App& app = *ride.app;
  app.company.roomRiders = [](const pv::Ride& now, float, double, auto& riders) {
    riders.push_back({.distance = static_cast<float>(now.distanceM) + 5});
  };
  while (app.road.world() == "here") ride.pass(0.05);
  ASSERT_EQ(app.company.riders.size(), 1u);
  EXPECT_NEAR(app.company.riders[0].distance, app.rideState.distanceM + 5, 0.1);
}

// He was gone until both were on the same stage, and rode away from who waited for a download.
TEST(behind_the_line, aCoursesCoachWaitsAndIsSeenAcrossTheLine) {
  support::TemporaryHome home;
  RoadRide ride({"here", "there"});
  pvw::App& app = *ride.app;
  pvw::RouteProfile& profile = app.worlds.profiles["course"];
  profile.totalDistance = 1000, profile.ele = {0, 0, 0};
  app.pace.kept.roads["course"].coach = true;
  app.coachedRide.begin(app.rideState, 600);
  ride.nextStage(State::loading);
  ride.pass(60);
  ASSERT_TRUE(app.rideState.hold);
  const double left = app.pace.coach.timeLeft();
  ride.pass(10);
  EXPECT_EQ(app.pace.coach.timeLeft(), left);
  ride.nextStage(State::ready);
  while (app.road.world() == "here") ride.pass(0.05);
  ride.pass(0.05);
  ASSERT_EQ(app.company.riders.size(), 1u);
  EXPECT_LT(app.company.riders[0].distance, 0);
}

// Joining two stages took a graphics card.
TEST(behind_the_line, theNextStageIsBuiltAndJoinedWithoutAPicture) {
  support::TemporaryHome home;
  RoadRide ride;
  ride.nextStage(State::loaded);
  pvw::StageStream& stages = ride.app->stages;
  auto next = stages.next;
  next->stage = support::straightStage(400, 600);
  ride.app->rideState.laps = 1;  // of this road
  ride.pass(0.05);
  ASSERT_TRUE(support::within([&] { return next->state != State::preparing; }));
  EXPECT_EQ(next->error, "");
  ride.pass(0.05);
  ASSERT_TRUE(stages.beside) << next->refusal;
  ride.pass(70);
  EXPECT_EQ(ride.app->road.world(), "there");
  EXPECT_NEAR(ride.app->rideSession.totals().distanceM, 700, 3) << "one ride";
  EXPECT_EQ(ride.app->rideState.laps, 0);

  // A long road's stages stayed in memory until the ride was over.
  next.reset();
  ASSERT_TRUE(stages.beside);
  const std::weak_ptr<const pv::SceneData> left = stages.beside->stage;
  ride.pass(15);
  EXPECT_FALSE(stages.beside);
  EXPECT_TRUE(support::within([&] { return left.expired(); }));
}

// Until the next road is there the picture showed the first metres of the old one.
TEST(behind_the_line, aFinishWaitsForNoDownload) {
  support::TemporaryHome home;
  RoadRide ride;
  ride.nextStage(State::loading);
  ride.pass(70);
  EXPECT_EQ(ride.app->rideSession.banner().title, "Finish");
  EXPECT_TRUE(ride.app->rideState.hold);
  EXPECT_EQ(ride.app->rideState.distanceM, 600) << "the rider stands at the line";
  ride.app->stages.next->state = State::ready;
  ride.pass(10);
  EXPECT_EQ(ride.app->road.world(), "there");
  EXPECT_NEAR(ride.app->rideState.distanceM, 100, 3);
  EXPECT_FALSE(ride.app->rideState.hold);
  EXPECT_NEAR(ride.app->rideSession.totals().distanceM, 100, 3);
  EXPECT_NEAR(ride.app->rideSession.figures().distanceM, 700, 3) << "the screen's run on over a gap";
}

TEST(behind_the_line, eachTimeRoundACourseIsALap) {
  support::TemporaryHome home;
  RoadRide ride({"there", "here"}, 600);
  ride.nextStage(State::ready);
  ride.pass(65);
  EXPECT_EQ(ride.app->rideSession.banner().title, "Finish · lap 1");
  ride.nextStage(State::ready, "here");
  ride.pass(40);
  ride.nextStage(State::ready);
  ride.pass(40);
  EXPECT_EQ(ride.app->rideSession.banner().title, "Finish · lap 2");
  EXPECT_EQ(ride.app->road.world(), "there");
}

}  // namespace
