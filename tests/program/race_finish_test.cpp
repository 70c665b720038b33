// A tour's stage from its start pen to the result, ridden without the program around it.
#include <gtest/gtest.h>

#include <algorithm>

#include "communities.h"
#include "made_road.h"
#include "platform/clock_by_hand.h"
#include "pv/races/bots.h"
#include "pv/ride/ride_step.h"
#include "races/race_ride.h"
#include "ride/company.h"
#include "ride/ridden_road.h"
#include "rider/rider.h"
#include "social/social_hub.h"
#include "support.h"
#include "toolbox/client_log.h"
#include "toolbox/options.h"
#include "worlds/worlds.h"

namespace {

struct StageRide {
  // parts: the worlds that the road is ridden in, metres.
  StageRide(std::uint32_t seed, const std::string& folder, std::vector<double> parts = {4000}) {
    options.commentary = 1;
    race.commentary.folder = folder;
    pvw::TourStageJoin join;
    join.tourId = "t-1";
    join.category = "B";
    join.seed = seed;
    join.plan.totalDistance = 4000;
    join.plan.kind = "flat";
    std::vector<pv::races::Persona> cast;
    for (int i = 0; i < 9; ++i) {
      pv::races::Persona persona;
      persona.id = "rider-" + std::to_string(i);
      persona.name = "Rider " + std::to_string(i);
      persona.category = "B";
      persona.ftp = 240 + 5 * i;
      persona.kick = 2;
      cast.push_back(persona);
      join.riderIds.push_back(persona.id);
    }
    below.cast.use(std::move(cast));
    if (parts.size() > 1) {
      worlds.profiles["flat"] = {
          .totalDistance = 4000, .ele = {0, 0}, .track = {}, .climbs = {}, .stageLengths = parts};
      ridden.begin({.road = "flat"}, {"flat-1", "flat-2"}, parts);
    } else {
      ridden.begin({.road = "flat"});
    }
    for (const double metres : parts) roads.push_back(support::straightStage(static_cast<int>(metres)));
    ride.noFinish = true;
    ride.powerW = 225 + static_cast<float>(5 * seed);
    race.begin({.world = "flat", .race = std::move(join)}, ride, road(), worlds.profile("flat"));
  }
  const pv::RouteLine& road() const { return roads.front()->roadLine; }
  void pass() {
    constexpr double frame = 0.04;
    clock.pass(frame);
    race.holdAtStart(ride);
    pvw::stepRide(ride, company, road(), frame);
    if (ride.crossing && roads.size() > 1) {
      ride.distanceM -= road().length();
      ridden.rideOn("flat-2");
      roads.erase(roads.begin());
    } else if (ride.crossing) {
      race.finish(ride.crossing->agoS);
      pv::beginLap(ride, road());
    }
    race.follow(ride, road());
  }
  void passUntilFinished() {
    for (int i = 0; i < 50000 && !race.result(); ++i) pass();
    ASSERT_TRUE(race.result());
  }
  const pv::races::RaceSim& sim() const { return company.bots->sim(); }

  platform::ClockByHand clock{1'800'000'000'000};
  pvw::Options options;
  support::Communities below;
  pvw::ClientLog& log = below.log;
  pvw::Rider& rider = below.account;
  pvw::Worlds& worlds = below.worlds;
  pvw::Company company;
  pvw::RiddenRoad ridden;
  pvw::RideSession session;
  pvw::SocialHub& hub = below.hub;
  pvw::RaceRide race{options, rider, worlds, company, ridden, session, log, below.cast, hub};
  pv::Ride ride;
  std::vector<std::shared_ptr<pv::SceneData>> roads;  // the first is ridden
};

TEST(race_finish, beginsInTheStartPen) {
  support::TemporaryHome home;
  StageRide stage(1, home.path());
  const double grid = stage.ride.distanceM;
  for (int i = 0; i < 9 * 25; ++i) stage.pass();
  EXPECT_NEAR(stage.race.view().startIn, 1, 0.1);
  EXPECT_EQ(stage.race.view().startNote, "Stage 1 · Flat");
  EXPECT_EQ(stage.ride.distanceM, grid);
  for (int i = 0; i < 2 * 25; ++i) stage.pass();
  EXPECT_EQ(stage.race.view().startIn, 0) << "GO";
  EXPECT_GT(stage.ride.distanceM, grid);
}

// The race on the screen was run to its end at once, and the place was that of the tick before.
TEST(race_finish, theOthersComeInOneByOneAndThePlaceHolds) {
  support::TemporaryHome home;
  for (std::uint32_t seed = 1; seed <= 6; ++seed) {
    SCOPED_TRACE(seed);
    StageRide stage(seed, home.path());
    stage.passUntilFinished();
    const double finishedAt = stage.race.result()->timeS;
    EXPECT_NEAR(stage.sim().raceTime, finishedAt, 0.5) << "the screen's race goes on from here";
    for (int i = 0; i < 50000 && !stage.sim().allFinished(); ++i) stage.pass();

    const auto ahead =
        std::ranges::count_if(stage.sim().bots, [&](const auto& bot) { return bot.finishTime < finishedAt; });
    EXPECT_EQ(stage.race.result()->place, ahead + 1);
    const auto stages = stage.race.commentary.tourHistory();
    ASSERT_EQ(stages.size(), 1u);
    EXPECT_EQ(stages[0].place, ahead + 1);
  }
}

// A stage on a road in several parts was ridden alone, and the tour never got its result.
TEST(race_finish, aStageOnACourseIsRiddenOverAllOfIt) {
  support::TemporaryHome home;
  std::vector<pv::social::RaceResult> results;
  for (const std::vector<double>& parts : {std::vector<double>{4000}, {1500, 2500}}) {
    StageRide stage(3, home.path(), parts);
    stage.passUntilFinished();
    results.push_back(*stage.race.result());
  }
  EXPECT_NEAR(results[1].timeS, results[0].timeS, 0.1);
  EXPECT_EQ(results[1].place, results[0].place);
}

}  // namespace
