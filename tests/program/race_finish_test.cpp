// The end of a tour's stage, ridden by the whole program without a picture.
#include <gtest/gtest.h>

#include <algorithm>

#include "made_road.h"
#include "picture/renderer.h"
#include "program/app.h"
#include "program/events/begin_and_end.h"
#include "program/events/ride_frame.h"
#include "program/events/stage_stream.h"
#include "pv/races/bots.h"
#include "ride/ride_hud.h"
#include "support.h"

namespace {

enum class Road { one, inTwoStages };

struct StageRide {
  StageRide(std::uint32_t seed, const std::string& folder, Road road = Road::one) {
    app->stage = support::straightStage(road == Road::one ? 4000 : 1500);
    app->renderer = std::make_unique<pvw::Renderer>(app->graphics.device);
    app->renderer->world.stage = app->stage;
    if (road == Road::one) {
      app->road.begin({.road = "flat"});
    } else {
      app->road.begin({.road = "flat"}, {"flat-1", "flat-2"}, {1500, 2500});
      app->worlds.profiles["flat"] = {.loaded = true,
                                      .totalDistance = 4000,
                                      .ele = {0, 0},
                                      .track = {},
                                      .climbs = {},
                                      .stageLengths = {1500, 2500}};
      app->stages.chosen = true;
      app->stages.next = support::nextStage("flat-2", 2500, pvw::NextStage::State::ready);
    }
    app->road.shape = pvw::makeRideRoad("flat", "flat", {}, app->stage->roadLine);
    app->options.sky = false;
    app->options.commentary = 1;
    app->rideSession.recording = true;
    app->raceRide.commentary.folder = folder;

    std::vector<pv::races::Persona> cast;
    pvw::TourStageJoin join;
    join.tourId = "t-1";
    join.world = "flat";
    join.category = "B";
    join.seed = seed;
    join.plan.totalDistance = 4000;
    join.plan.kind = "flat";
    for (int i = 0; i < 9; ++i) {
      pv::races::Persona rider;
      rider.id = "rider-" + std::to_string(i);
      rider.name = "Rider " + std::to_string(i);
      rider.category = "B";
      rider.ftp = 240 + 5 * i;
      rider.kick = 2;
      cast.push_back(rider);
      join.riderIds.push_back(rider.id);
    }
    app->raceRide.use(std::move(cast));
    app->road.enter(std::move(join));
    pvw::beginRoad(*app);
    app->rideState.powerW = 225 + static_cast<float>(5 * seed);
  }
  void pass() {
    constexpr double frame = 0.04;
    pvw::updateStageStream(*app);
    pvw::stepRide(app->rideState, app->company, app->stage->roadLine, frame);
    pvw::recordRide(*app, frame);
  }
  const pv::races::RaceSim& race() const { return app->company.bots->sim(); }

  std::unique_ptr<pvw::App> app = std::make_unique<pvw::App>();
};

// The race on the screen was run to its end at once, and the place was that of the tick before.
TEST(race_finish, theOthersComeInOneByOneAndThePlaceHolds) {
  support::TemporaryHome home;
  for (std::uint32_t seed = 1; seed <= 6; ++seed) {
    StageRide ride(seed, home.path());
    const pvw::RaceRide& race = ride.app->raceRide;
    for (int i = 0; i < 50000 && !race.result(); ++i) ride.pass();
    ASSERT_TRUE(race.result()) << "seed " << seed;
    const double finishedAt = race.result()->timeS;
    EXPECT_NEAR(ride.race().raceTime, finishedAt, 0.5) << "the screen's race goes on from here";
    for (int i = 0; i < 50000 && !ride.race().allFinished(); ++i) ride.pass();

    const auto ahead =
        std::ranges::count_if(ride.race().bots, [&](const auto& bot) { return bot.finishTime < finishedAt; });
    EXPECT_EQ(race.result()->place, ahead + 1) << "seed " << seed;
    EXPECT_EQ(ride.app->raceRide.view().place, ahead + 1);
    const auto stages = race.commentary.tourHistory();
    ASSERT_EQ(stages.size(), 1u);
    EXPECT_EQ(stages[0].place, ahead + 1);
  }
}

// A stage on a road in several parts was ridden alone, and the tour never got its result.
TEST(race_finish, aStageOnACourseIsRiddenOverAllOfIt) {
  support::TemporaryHome home;
  std::vector<pv::social::RaceResult> results;
  for (const Road road : {Road::one, Road::inTwoStages}) {
    StageRide ride(3, home.path(), road);
    const pvw::RaceRide& race = ride.app->raceRide;
    for (int i = 0; i < 50000 && !race.result(); ++i) ride.pass();
    ASSERT_TRUE(race.result());
    results.push_back(*race.result());
  }
  EXPECT_NEAR(results[1].timeS, results[0].timeS, 0.1);
  EXPECT_EQ(results[1].place, results[0].place);
}

}  // namespace
