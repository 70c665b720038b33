// A tour's stage from its start pen to the result, ridden without the program around it.
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <random>

#include "communities.h"
#include "made_road.h"
#include "platform/clock_by_hand.h"
#include "pv/races/bots.h"
#include "pv/ride/ride_step.h"
#include "races/race_ride.h"
#include "ride/company.h"
#include "ride/ridden_road.h"
#include "rider/rider.h"
#include "social/races.h"
#include "social/social_hub.h"
#include "support.h"
#include "toolbox/client_log.h"
#include "toolbox/options.h"
#include "worlds/worlds.h"

namespace {

constexpr std::size_t simulated = 9;

// A rider with a race on the road, and all that it stands on.
struct Racer {
  Racer() {
    std::vector<pv::races::Persona> cast;
    for (std::size_t i = 0; i < simulated; ++i) {
      pv::races::Persona persona;
      persona.id = "rider-" + std::to_string(i);
      persona.name = "Rider " + std::to_string(i);
      persona.category = "B";
      persona.ftp = 240 + 5 * static_cast<double>(i);
      persona.kick = 2;
      cast.push_back(persona);
    }
    below.cast.use(std::move(cast));
    ride.noFinish = true;
  }
  const pv::RouteLine& road() const { return roads.front()->roadLine; }
  void pass(double seconds) {
    race.holdAtStart(ride);
    pvw::stepRide(ride, company, road(), seconds);
    if (ride.crossing && roads.size() > 1) {
      ride.distanceM -= road().length();
      ridden.rideOn("flat-2");
      roads.erase(roads.begin());
    } else if (ride.crossing) {
      race.finish(ride.crossing->agoS);
      if (waitsAtFinish)
        pv::stopAtEnd(ride, road());
      else
        pv::beginLap(ride, road());
      ride.hold = waitsAtFinish;
    }
    race.follow(ride, road());
  }
  const pv::races::RaceSim& sim() const { return company.bots->sim(); }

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
  bool waitsAtFinish = false;                         // for the road behind it to be loaded
  std::vector<std::shared_ptr<pv::SceneData>> roads;  // the first is ridden
};

struct Clock {
  platform::ClockByHand clock{1'800'000'000'000};
};

struct StageRide : Clock, Racer {
  // parts: the worlds that the road is ridden in, metres.
  StageRide(std::uint32_t seed, const std::string& folder, std::vector<double> parts = {4000},
            bool timeTrial = false) {
    options.commentary = 1;
    race.commentary.folder = folder;
    pvw::TourStageJoin join;
    join.tourId = "t-1";
    join.category = "B";
    join.seed = seed;
    join.plan.totalDistance = 4000;
    join.plan.kind = "flat";
    join.plan.timeTrial = timeTrial;
    if (timeTrial) join.plan.timeChecks = {2000};
    for (std::size_t i = 0; i < simulated; ++i) join.riderIds.push_back("rider-" + std::to_string(i));
    if (parts.size() > 1) {
      worlds.profiles["flat"] = {
          .totalDistance = 4000, .ele = {0, 0}, .track = {}, .climbs = {}, .stageLengths = parts};
      ridden.begin({.road = "flat"}, {"flat-1", "flat-2"}, parts);
    } else {
      ridden.begin({.road = "flat"});
    }
    for (const double metres : parts) roads.push_back(support::straightStage(static_cast<int>(metres)));
    ride.powerW = 225 + static_cast<float>(5 * seed);
    ride.startRamp = true;  // as every ride begins
    race.begin({.world = "flat", .race = std::move(join)}, ride, road(), worlds.profile("flat"));
  }
  void pass() {
    constexpr double frame = 0.04;
    clock.pass(frame);
    Racer::pass(frame);
  }
  void passUntilFinished() {
    for (int i = 0; i < 50000 && !race.result(); ++i) pass();
    ASSERT_TRUE(race.result());
  }
};

// Three people in a race of the service, each at a PC of his own.
struct ThreeInARace : Clock {
  explicit ThreeInARace(float strongestW = 300, const std::vector<double>& parts = {4000}) {
    const pvw::RouteProfile course = {
        .totalDistance = 4000, .ele = {0, 0}, .track = {}, .climbs = {}, .stageLengths = parts};
    const bool inParts = parts.size() > 1;
    for (std::size_t i = 0; i < racers.size(); ++i) {
      Racer& one = racers[i];
      for (const double metres : parts) one.roads.push_back(support::straightStage(static_cast<int>(metres)));
      if (inParts)
        one.ridden.begin({.road = "flat"}, {"flat-1", "flat-2"}, parts);
      else
        one.ridden.begin({.road = "flat"});
      one.ride.powerW = strongestW - 40 * static_cast<float>(i);
      one.options.commentary = 1;
      one.company.roomRiders = [this, i, inParts](const pv::Ride&, float, double,
                                                  std::vector<pv::mp::Rider>& riders) {
        // Each part has a room of its own, and behind the finish lies the first one.
        const auto room = [&](const Racer& racer) {
          return inParts && !racer.waitsAtFinish && racer.race.result() ? 0 : racer.roads.size();
        };
        for (std::size_t other = 0; other < racers.size(); ++other)
          if (other != i && room(racers[other]) == room(racers[i]))
            riders.push_back({.id = static_cast<std::int32_t>(other),
                              .distance = static_cast<float>(racers[other].ride.distanceM)});
      };
      pvw::RaceJoin join{"r-1", "Race", {.seed = 5, .category = "B", .count = 7}, 1.8e12 + 10'000, 10};
      one.race.begin({.world = "flat", .race = join}, one.ride, one.road(), inParts ? &course : nullptr);
    }
  }
  void pass(double seconds) {
    constexpr double frame = 0.05;
    for (double t = 0; t < seconds; t += frame) {
      clock.pass(frame);
      for (Racer& one : racers) one.pass(frame);
    }
  }
  // The strongest is the first one.
  void expectPlaces() const {
    for (std::size_t i = 0; i < racers.size(); ++i) {
      ASSERT_TRUE(racers[i].race.result());
      const double time = racers[i].race.result()->timeS;
      const auto ahead = std::ranges::count_if(racers[0].sim().bots, [&](const auto& bot) {
        return bot.mode == pv::races::BotMode::finished && bot.finishTime < time;
      });
      EXPECT_EQ(racers[i].race.result()->place, static_cast<std::int32_t>(i) + 1 + ahead);
    }
  }
  std::array<Racer, 3> racers;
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

// From far behind, a field in its pen was seen through the start house, which stood on the road behind it.
TEST(race_finish, onlyATimeTrialBeginsInTheStartHouse) {
  support::TemporaryHome home;
  for (const bool timeTrial : {false, true})
    EXPECT_EQ(StageRide(1, home.path(), {4000}, timeTrial).ride.startRamp, timeTrial);
}

// "13/16" was the place on the road of who had started last.
TEST(race_finish, aTimeTrialHasNoPlaceBeforeItsEnd) {
  support::TemporaryHome home;
  for (const bool timeTrial : {false, true}) {
    StageRide stage(1, home.path(), {4000}, timeTrial);
    for (int i = 0; i < 15 * 25; ++i) stage.pass();
    EXPECT_EQ(stage.race.view().fieldSize, timeTrial ? 0 : 10);
  }
}

// "8th of 8": the first two had passed before the rider started.
TEST(race_finish, whoStartedEarlierCountsAtATimeCheck) {
  support::TemporaryHome home;
  StageRide stage(1, home.path(), {4000}, true);
  std::string passed;
  while (!stage.race.result() && passed.empty()) {
    stage.pass();
    passed = stage.race.view().noticeText;
  }
  EXPECT_NE(passed.find(" of 10 "), std::string::npos) << passed;
}

// Who had others between himself and the simulated winner never heard of him.
TEST(race_finish, theWinnerIsToldToThoseWhoStillRide) {
  support::TemporaryHome home;
  ThreeInARace three(200);
  three.pass(600);
  for (const Racer& one : three.racers) {
    const auto& told = one.race.commentary.engine()->speaker().history();
    EXPECT_EQ(std::ranges::count(told, "winner", &pv::commentary::Utterance::topic), 1);
  }
}

// The race on the screen was run to its end at once, and the place was that of the tick before.
// While the next road was loaded everybody stood still, and nobody told who had won.
TEST(race_finish, theOthersComeInOneByOneAndThePlaceHolds) {
  support::TemporaryHome home;
  for (std::uint32_t seed = 1; seed <= 6; ++seed) {
    SCOPED_TRACE(seed);
    StageRide stage(seed, home.path());
    stage.waitsAtFinish = seed % 2 == 0;
    stage.passUntilFinished();
    const double finishedAt = stage.race.result()->timeS;
    EXPECT_NEAR(stage.sim().raceTime, finishedAt, 0.5) << "the screen's race goes on from here";
    for (int i = 0; i < 50000 && !stage.sim().allFinished(); ++i) stage.pass();
    for (int i = 0; i < 50; ++i) stage.pass();

    const auto ahead =
        std::ranges::count_if(stage.sim().bots, [&](const auto& bot) { return bot.finishTime < finishedAt; });
    EXPECT_EQ(stage.race.result()->place, ahead + 1);
    EXPECT_TRUE(stage.race.commentary.engine()->riderFinished());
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

// Each of them read "You finished 1st", or heard it; on a road in several parts also later.
TEST(race_finish, whoRaceTogetherComeInOneBehindTheOther) {
  const struct {
    const char* name;
    std::vector<double> parts;
    bool waitsAtFinish;
  } roads[] = {{"one part", {4000}, false},
               {"two parts", {1500, 2500}, false},
               {"a short last part", {3800, 200}, false},
               {"the way on isn't there yet", {1500, 2500}, true}};
  support::forEachRow(roads, [](const auto& road) {
    ThreeInARace three(300, road.parts);
    for (Racer& one : three.racers) one.waitsAtFinish = road.waitsAtFinish;
    three.pass(600);
    three.expectPlaces();
    for (std::size_t i = 0; i < 3; ++i) {
      EXPECT_EQ(three.racers[i].race.result()->field, 10);
      const auto& told = three.racers[i].race.commentary.engine()->speaker().history();
      EXPECT_EQ(std::ranges::count(told, "me-wins", &pv::commentary::Utterance::topic), i == 0);
      EXPECT_EQ(std::ranges::count(told, "winner", &pv::commentary::Utterance::topic), 0);
    }
  });
}

// Whose line was gone for less than a minute, wherever that was, and those behind him: one of them read "You finished 1st".
TEST(race_finish, aLostLineChangesNoPlace) {
  for (unsigned seed = 1; seed <= 30; ++seed) {
    SCOPED_TRACE(seed);
    std::mt19937 random(seed);
    ThreeInARace three(300, seed % 3 == 0 ? std::vector<double>{4000} : std::vector<double>{3800, 200});
    std::array<double, 3> lostAt;
    for (double& at : lostAt) at = 200 + random() % 200;
    double now = 0;
    const auto silentS = [&](std::size_t i) { return now < lostAt[i] + 45 ? now - lostAt[i] : 0; };
    for (std::size_t i = 0; i < 3; ++i) {
      pvw::Company& company = three.racers[i].company;
      company.roomRiders = [&, i, met = company.roomRiders](const pv::Ride& ride, float heading,
                                                            double seconds,
                                                            std::vector<pv::mp::Rider>& riders) {
        company.roomLost = silentS(i) > 4;
        met(ride, heading, seconds, riders);
        std::erase_if(riders, [&](const auto& other) {
          return std::max(silentS(i), silentS(static_cast<std::size_t>(other.id))) > 1;
        });
      };
    }
    for (; now < 450; now += 0.05) three.pass(0.05);
    three.expectPlaces();
  }
}

// Her line was gone from the start pen on: behind her friends she was "1st", for all who read the results.
TEST(race_finish, whoHearsOfNobodyClaimsNoPlace) {
  ThreeInARace three;
  Racer& last = three.racers[2];
  last.company.roomRiders = [&](const pv::Ride&, float, double, std::vector<pv::mp::Rider>&) {
    last.company.roomLost = true;
  };
  three.pass(600);
  EXPECT_TRUE(three.racers[0].race.result()->place);
  ASSERT_TRUE(last.race.result());
  EXPECT_FALSE(last.race.result()->place);
  EXPECT_TRUE(last.race.finished()->result.starts_with("You finished in "));
}

// Who had entered first rode against a simulated rider more than the others; so did, later, who came late.
TEST(race_finish, theFieldIsThatOfTheStart) {
  ThreeInARace three;
  Racer& first = three.racers[0];
  const auto takeList = [&](int simulatedRiders) {
    showRaces(first.hub, pv::Json::parse(pv::formatString(R"({"races": [{"id": "r-1", "title": "Race",
      "world": "flat", "startsAt": 1800000010000, "entered": "B",
      "categories": [{"id": "B", "instance": "r-1-b", "seed": 5, "bots": %d, "field": 10}]}]})",
                                                          simulatedRiders)));
  };
  three.pass(5);
  ASSERT_EQ(first.sim().bots.size(), 7u);
  takeList(6);
  three.pass(7);
  EXPECT_EQ(first.sim().bots.size(), 6u);
  EXPECT_NEAR(first.sim().raceTime, 2, 0.5);

  three.pass(30);
  takeList(5);
  three.pass(2);
  EXPECT_EQ(first.sim().bots.size(), 6u) << "the race is on";
  takeList(6);
  first.race.begin({.world = "flat", .race = pvw::RaceJoin{"r-1", "Race", {}, 1.8e12 + 10'000, 10}},
                   first.ride, first.road(), nullptr);
  takeList(5);
  three.pass(2);
  EXPECT_EQ(first.sim().bots.size(), 5u);
  EXPECT_NEAR(first.sim().raceTime, 36, 0.5);
  const auto& told = first.race.commentary.engine()->speaker().history();
  EXPECT_EQ(std::ranges::count(told, "start", &pv::commentary::Utterance::topic), 0)
      << "the flag has dropped";
}

}  // namespace
