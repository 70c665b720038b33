#include "pv/races/bots.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstring>

#include "pv/races/field.h"
#include "race_cast.h"

namespace {

using pv::races::RaceBots;
using pv::races::RaceSetup;

std::unique_ptr<RaceBots> race(const std::vector<pv::races::Persona>& cast, float km, RaceSetup setup = {}) {
  setup.category = "B";
  setup.seed = 7;
  setup.count = 8;
  return RaceBots::create(cast, support::raceRoad(km), setup);
}

std::uint32_t mix(std::uint32_t hash, double figure) {
  std::uint32_t halves[2];
  std::memcpy(halves, &figure, sizeof figure);
  return pv::hashMix(pv::hashMix(hash, halves[0]), halves[1]);
}

std::uint32_t standing(const RaceBots& bots) {
  std::uint32_t hash = 0;
  for (const auto& bot : bots.sim().bots) {
    for (const double figure : {bot.distance, bot.speed, bot.lateral, bot.power}) hash = mix(hash, figure);
  }
  return hash;
}

// Rules, the order of draws and the compiler's flags in one number. When a rule changes on purpose, so does
// it.
TEST(races, aSeedGivesTheSameRaceOnEveryMachine) {
  const auto cast = support::eightRiders();
  const auto bots = race(cast, 10);
  ASSERT_TRUE(bots);
  std::uint32_t hash = 0;
  bots->runToEnd(7200, [&](double, const auto&) { hash = pv::hashMix(hash, standing(*bots)); });
  EXPECT_EQ(hash, 3868683233u);
}

TEST(races, nobodyRidesThroughAnybodyAndAllArrive) {
  const auto cast = support::eightRiders();
  for (const bool groupRide : {false, true}) {
    RaceSetup setup;
    setup.options.groupRide = groupRide;
    const auto bots = race(cast, 6, setup);
    ASSERT_TRUE(bots);
    const auto& riders = bots->sim().bots;
    bots->runToEnd(7200, [&](double time, const auto&) {
      for (std::size_t i = 0; i < riders.size(); ++i) {
        ASSERT_LE(std::abs(riders[i].lateral), 2.2) << time;
        for (std::size_t j = 0; j < i; ++j) {
          // 5 cm are left to rounding and to those who brake.
          const bool beside =
              std::abs(riders[i].lateral - riders[j].lateral) < lateralClearance(riders[i], riders[j]) - 0.05;
          const bool level = std::abs(riders[i].distance - riders[j].distance) <
                             lengthClearance(riders[i], riders[j]) - 0.05;
          ASSERT_FALSE(beside && level) << i << " and " << j << " at " << time;
        }
      }
    });
    EXPECT_TRUE(bots->sim().allFinished());
  }
}

// Its two lanes waited for each other: it crept along at 3 km/h, and within seconds whoever rode with it led.
TEST(races, aGroupSetsOffByItself) {
  const auto cast = support::eightRiders();
  RaceSetup setup;
  setup.options.groupRide = true;
  const auto bots = race(cast, 6, setup);
  bots->runToEnd(20, [](double, const auto&) {});
  for (const auto& bot : bots->sim().bots) EXPECT_GT(bot.speed, 5);
}

// Who caught somebody sat on his wheel to the finish, and lost minutes.
TEST(races, whoIsCaughtInATimeTrialIsPassed) {
  auto cast = support::eightRiders();
  cast[0].ftp = 180;
  cast[1].ftp = 280;
  const auto lastTime = [&](std::vector<std::string> ids, std::vector<double> starts) {
    RaceSetup setup;
    setup.riderIds = std::move(ids);
    setup.startTimes = std::move(starts);
    const auto bots = race(cast, 15, setup);
    bots->runToEnd(7200, [](double, const auto&) {});
    return bots->finishTimes().back().value_or(0);
  };
  EXPECT_NEAR(lastTime({cast[0].id, cast[1].id}, {0, 30}), lastTime({cast[1].id}, {30}), 2);
}

TEST(races, aRaceJoinedLateStandsWhereTheOthersAre) {
  const auto cast = support::eightRiders();
  const auto late = race(cast, 10), punctual = race(cast, 10);
  constexpr double start = 1.7e12;
  for (const auto& bots : {late.get(), punctual.get()}) {
    bots->syncMode = true;
    bots->syncStartMs = start;
  }
  punctual->advance(0.1, start - 5000, 0, 0, 0);
  EXPECT_EQ(punctual->sim().raceTime, 0);
  for (double t = 0; t <= 600; t += 0.125) punctual->advance(0.125, start + t * 1000, 0, 0, 0);
  int frames = 0;
  while (late->sim().raceTime < 600 && frames < 10) {
    late->advance(0.02, start + 600000, 0, 0, 0);
    ++frames;
  }
  EXPECT_EQ(frames, 5);
  EXPECT_EQ(standing(*late), standing(*punctual));

  const auto forward = race(cast, 10);
  forward->runToEnd(600, [](double, const auto&) {});
  EXPECT_EQ(standing(*forward), standing(*punctual));
}

TEST(races, timeTrialRidersStartOneByOne) {
  const auto cast = support::eightRiders();
  RaceSetup setup;
  setup.startTimes = {0, 30, 60};
  setup.riderIds = {"rider-3", "rider-5", "nobody", "rider-1"};
  const auto bots = race(cast, 2, setup);
  ASSERT_TRUE(bots);
  bots->runToEnd(45, [](double, const auto&) {});
  std::vector<pv::mp::Rider> shown;
  bots->riderStates(shown);
  ASSERT_EQ(shown.size(), 2u);
  EXPECT_GT(shown[0].distance, shown[1].distance);
  EXPECT_EQ(bots->positions()[2], std::nullopt);
  bots->runToEnd(3600, [](double, const auto&) {});
  // Each for itself: the strongest, not the first starter, is the fastest.
  const auto times = bots->finishTimes();
  for (const auto& time : times) EXPECT_TRUE(time && *time > 100 && *time < 400);
}

TEST(races, placeOfTheUser) {
  const auto cast = support::eightRiders();
  const auto bots = race(cast, 1);
  ASSERT_TRUE(bots);
  EXPECT_EQ(bots->placeOf(20).place, 1);
  EXPECT_EQ(bots->placeOf(0).place, 9);
  EXPECT_EQ(bots->placeOf(0).fieldSize, 9);
  bots->runToEnd(3600, [](double, const auto&) {});
  EXPECT_EQ(bots->placeOf(99999).place, 9);
}

// In a close race the place is decided between two ticks: one in three was too good by up to three.
TEST(races, theUsersPlaceGoesByFinishTimes) {
  const auto cast = support::eightRiders();
  const auto road = support::raceRoad(2);
  for (std::uint32_t seed = 1; seed <= 40; ++seed) {
    RaceSetup setup;
    setup.category = "B";
    setup.seed = seed;
    setup.humanInSim = false;
    const auto trial = RaceBots::create(cast, road, setup), shown = RaceBots::create(cast, road, setup);
    trial->runToEnd(3600, [](double, const auto&) {});
    const auto times = trial->finishTimes();
    // Within a hundredth of a second of one of them.
    const double aim = *times[seed % times.size()] + (seed % 2 == 0 ? 0.01 : -0.01);
    double now = 0;
    for (; now < aim; now += 0.017) shown->advance(0.017, 0, 0, 0, 0);
    const RaceBots::Finish finish = shown->finishUser(now - aim);
    EXPECT_NEAR(finish.clockS, aim, 1e-6);
    const auto ahead = std::ranges::count_if(times, [&](const auto& time) { return *time < aim; });
    EXPECT_EQ(finish.place.place, ahead + 1) << "seed " << seed;
    EXPECT_EQ(shown->userFinishS(), finish.clockS);
    shown->runToEnd(3600, [](double, const auto&) {});
    EXPECT_EQ(shown->finishTimes(), times) << "the race on the screen is the same";
  }
}

TEST(races, fieldsAreDrawnFromTheCategory) {
  auto cast = support::eightRiders();
  const auto drawn = pv::races::drawField(7, "B", 5, cast);
  EXPECT_EQ(drawn.size(), 5u);
  std::reverse(cast.begin(), cast.end());
  EXPECT_EQ(pv::races::drawField(7, "B", 5, cast), drawn);
  EXPECT_EQ(pv::races::drawField(7, "B", 2, cast).size(), 4u);
  EXPECT_EQ(pv::races::drawField(7, "B", 40, cast).size(), 8u);
  EXPECT_TRUE(pv::races::drawField(7, "A", 5, cast).empty());

  RaceSetup setup;
  setup.category = "B";
  EXPECT_FALSE(RaceBots::create(cast, support::raceRoad(0.1f), setup));
  EXPECT_TRUE(RaceBots::create(cast, support::raceRoad(0.15f), setup));
  setup.category = "A";
  EXPECT_FALSE(RaceBots::create(cast, support::raceRoad(2), setup));
}

TEST(races, draftBehindAWheel) {
  const struct {
    double gap, offset, share;
  } cases[] = {{0.5, 0, 0},      {1, 0, 0.38}, {1.8, 0, 0.38}, {3.4, 0, 0.19},
               {1, 0.45, 0.285}, {1, 0.9, 0},  {9.8, 0, 0}};
  for (const auto& [gap, offset, share] : cases) {
    EXPECT_NEAR(pv::races::draftShare(gap, offset), share, 1e-9) << gap << " " << offset;
  }
  pv::races::DraftSum two;
  two.add(0.38);
  two.add(0.38);
  EXPECT_NEAR(two.factor(), 0.55, 1e-9);
}

TEST(races, courseOfARoad) {
  pv::RouteLine road = support::raceRoad(2);
  road.surfaces = {{"cobble", 122, 233, 3}};
  const auto course = pv::races::courseProfileFromRoute(road, 20);
  ASSERT_EQ(course.sectors.size(), 1u);
  EXPECT_EQ(course.sectors[0], std::pair(105.0, 215.0));
  EXPECT_TRUE(onCobbles(course, 105));
  EXPECT_FALSE(onCobbles(course, 215));

  const auto heights = [](double at) { return at < 25 ? 0 : at < 50 ? 1.26 : 8.26; };
  const auto made =
      pv::races::buildCourseProfile(1000, heights, 2, {{300, 400}, {100, 200}, {500, 500}}, 1701);
  EXPECT_EQ(made.grades.size(), 40u);
  EXPECT_EQ(made.altitude, 1700);
  EXPECT_EQ(made.sectors.front().first, 100);
  EXPECT_EQ(made.sectors.size(), 2u);
  EXPECT_EQ(gradeAt(made, 10), 5.0);
  EXPECT_EQ(gradeAt(made, 1010), 5.0);
  EXPECT_EQ(gradeAt(made, -3), 5.0);
  EXPECT_EQ(gradeAt(made, 30), 25.0);
}

TEST(races, personasKeepTheirDefaults) {
  const pv::Json document = pv::Json::parse(
      R"({"personas": [{"id": "a", "country": "NO", "archetype": "diesel", "ftp": true,
          "kit": {"jersey": 3.9, "glasses": 0}, "profile": {"kick": "3", "terrain": "climb"}}, {"name": "none"}, 5]})");
  const auto cast = pv::races::readPersonas(document);
  ASSERT_EQ(cast.size(), 1u);
  EXPECT_EQ(cast[0].countryName, "NO");
  EXPECT_EQ(cast[0].style, "diesel");
  EXPECT_EQ(cast[0].ftp, 1);
  EXPECT_EQ(cast[0].kick, 2);
  EXPECT_EQ(cast[0].jersey, 3);
  EXPECT_FALSE(cast[0].glasses);
  EXPECT_TRUE(pv::races::readPersonas(pv::Json()).empty());
}

}  // namespace
