/*
 * Checks the rules behind the social features: race categories and start times, the choice of
 * room, ride codes, shared routes, world builds and stage profiles. Most tests run a table of
 * inputs through functions that return plain values. Others parse small JSON answers like those of
 * the service, where missing or impossible fields must lead to a default, a dropped entry or no
 * result at all.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "pv/races/persona.h"
#include "pv/social/race.h"
#include "pv/social/ride_room.h"
#include "pv/social/share.h"
#include "pv/social/world_build.h"
#include "pv/tours/summary.h"

namespace {

using namespace pv::social;

TEST(social, aRiderReadsTheCategoryOfTheRoundedFigure) {
  const struct {
    double watts, kg;
    const char* bare;
    const char* rounded;
  } cases[] = {{399.6, 100, "B", "A"}, {400, 100, "A", "A"}, {319, 100, "C", "C"}, {200, 80, "C", "C"},
               {249, 100, "D", "D"},   {2000, 70, "A", ""},  {200, 24, "A", ""}};
  for (const auto& [watts, kg, bare, rounded] : cases) {
    EXPECT_EQ(pv::races::categoryForWkg(watts, kg), bare) << watts;
    EXPECT_EQ(raceCategoryFor(watts, kg).value_or(""), rounded) << watts;
  }
  // Zero by zero has no ratio, yet the answer must be a category.
  EXPECT_EQ(pv::races::categoryForWkg(0, 0), "D");
}

TEST(social, racesOfTheService) {
  // Only A and D are kept. B has no seed, and C's seed of 4294967296 is one more than 32 bits can
  // hold; D's is the largest that fits.
  const pv::Json answer = pv::Json::parse(
      R"({"id": "r1", "startsAt": "1700000000000", "onDemand": 1, "distanceM": "inf", "result": {"place": 3},
          "categories": [{"id": "A", "seed": 25, "entrants": 3}, {"id": "B"}, {"id": "C", "seed": 4294967296},
                         {"id": "D", "seed": 4294967295, "bots": 1e300}]})");
  const auto race = readRace(answer);
  ASSERT_TRUE(race);
  EXPECT_EQ(race->title, "Race");
  // The room opens 15 minutes before the start, which arrived as text.
  EXPECT_EQ(race->roomOpensAt, 1700000000000 - 900000);
  EXPECT_EQ(race->distanceM, 0);
  EXPECT_TRUE(race->onDemand);
  // A place alone is not enough to make a result.
  EXPECT_FALSE(race->result);
  ASSERT_EQ(race->categories.size(), 2u);
  EXPECT_EQ(race->categories[0].bots, 5);
  // Three entrants and five bots.
  EXPECT_EQ(race->categories[0].field, 8);
  // 1e300 bots are held at the largest 32-bit int instead of overflowing.
  EXPECT_EQ(race->categories[1].field, 2147483647);
  EXPECT_FALSE(readRace(pv::Json::parse(R"({"id": "r1", "startsAt": "soon"})")));
  EXPECT_FALSE(readRace(pv::Json()));
}

TEST(social, whenARaceMayStart) {
  // A whole minute, in milliseconds.
  constexpr double now = 1700000040000, minute = 60000;
  const struct {
    std::optional<double> when;
    int scheduled;
    const char* answer;
  } cases[] = {{std::nullopt, 0, "when"},
               {std::nan(""), 0, "when"},
               {now, 0, "past"},
               {now + 1.5 * minute - 1, 0, "too-soon"},
               {now + 2 * minute, 0, ""},
               {now + 7 * 1440 * minute + minute, 0, "too-far"},
               {now + 10 * minute, 3, "too-many"}};
  for (const auto& [when, scheduled, answer] : cases) EXPECT_EQ(checkRaceStart(when, now, scheduled), answer);
  // The default adds five minutes and rounds up to a whole minute: 600001 gives 900001, which
  // becomes 960000.
  EXPECT_EQ(defaultRaceStart(600000), 900000);
  EXPECT_EQ(defaultRaceStart(600001), 960000);
}

TEST(social, whichRoomARideTakes) {
  // The prefix gpx- marks a rider's own road, which gets a quiet room without a name unless a
  // joined ride is there.
  const std::string own = "gpx-0123456789abcdef";
  const RideTarget friends = {"alps", "room-1", "Evening ride", ""};
  const RideTarget onOwn = {own, "room-2", "", "AB12-CD34"};
  const struct {
    std::optional<RideTarget> joined;
    std::string world;
    int simRiders;
    const char* wanted;
    RoomChoice room;
  } cases[] = {{{}, "alps", 0, "", {"main", false, false}},
               {{}, "alps", 99, "", {"sim-40", false, false}},
               {{}, own, 5, "", {"", true, false}},
               {onOwn, own, 0, "", {"room-2", false, true}},
               {friends, "alps", 5, "", {"room-1", false, true}},
               {friends, "coast", 0, "", {"main", false, false}},
               {friends, "alps", 0, "dev", {"dev", false, false}}};
  // A wanted room wins over a joined ride, and a joined ride counts only in its own world: on the
  // coast the friends' room is ignored. Simulated riders are held at 40, so 99 leads to sim-40.
  for (const auto& [joined, world, simRiders, wanted, room] : cases) {
    const RoomChoice chosen = chooseRoomInstance(joined, world, simRiders, wanted);
    EXPECT_EQ(chosen.instance, room.instance);
    EXPECT_EQ(chosen.quiet, room.quiet) << room.instance;
    EXPECT_EQ(chosen.joinedRide, room.joinedRide) << room.instance;
  }
  // The label takes the title first, then the code, and only then falls back on riding alone.
  EXPECT_EQ(rideModeLabel(friends, "alps", true), "Evening ride");
  EXPECT_EQ(rideModeLabel(onOwn, own, true), "With friends · AB12-CD34");
  EXPECT_EQ(rideModeLabel({}, own, true), "On my own");
  EXPECT_EQ(rideModeLabel(RideTarget{"alps", "", "Three valleys · Stage 2", ""}, "alps", true),
            "Three valleys · Stage 2");
  EXPECT_EQ(joinWithDots("", "Coast", 3), "Coast · 3 riding now");
}

TEST(social, rideCodes) {
  const struct {
    const char* typed;
    bool full;
    const char* sent;
  } cases[] = {
      {"ab12 cd-34", true, "AB12-CD34"}, {"ab12cd3", false, "AB12CD3"}, {"ab12cd3é", true, "AB12CD3"}};
  for (const auto& [typed, full, sent] : cases) {
    EXPECT_EQ(isFullRideCode(typed), full) << typed;
    // Blanks, dashes and foreign letters are removed and the rest made upper case. The dash
    // returns only with all eight characters, so seven go out without it.
    EXPECT_EQ(formatRideCode(normalizeRideCode(typed)), sent);
  }
  const pv::Json answer = pv::Json::parse(R"({"instance": "i", "world": "alps"})");
  // No rider's name came with the answer, so a general title stands in. An empty answer gives no
  // target even with a code.
  EXPECT_EQ(rideTargetFromResolvedCode(answer, "").title, "A rider’s ride");
  EXPECT_FALSE(rideTargetFromResolvedCode(pv::Json(), "AB12-CD34"));
  EXPECT_FALSE(rideTargetFromGroupRide(answer, false));
}

TEST(social, whatIsShared) {
  const pv::Json road = pv::Json::parse(R"({"id": "gpx-1", "totalDistance": 1200, "track": [[46.5, 7.25]]})");
  // The whole text is compared, so the order of the members and the form of the numbers count too.
  // Version, ascent and elevation are missing from the road and take defaults; the position is the
  // track's first point.
  EXPECT_EQ(
      pv::routeShareBody(road, "Loop", "1.2 km").dump(),
      R"({"title":"Loop","summary":"1.2 km","body":{"format":"pelvantir-route/1","route":"gpx-1","version":"r1",)"
      R"("distanceM":1200,"ascentM":0,"elevation":"","lat":46.5,"lon":7.25}})");
  EXPECT_EQ(pv::workoutSummary("1:00:00", 0.784), "1:00:00 · intensity 78 %");
  // A figure that is not a number must not reach the text.
  EXPECT_EQ(pv::workoutSummary("1:00:00", std::nan("")), "1:00:00 · intensity 0 %");
}

TEST(social, buildsOfAWorld) {
  const struct {
    const char* answer;
    WorldBuildState state;
    const char* progress;
    const char* action;
    const char* credits;
  } cases[] = {
      {"null", WorldBuildState::canBeBuilt, "", "Build its world", ""},
      {R"({"mine": true, "credits": 1, "generation": {"status": "failed"}})", WorldBuildState::canBeBuilt, "",
       "Try again", "Complimentary during early access: 1 build left."},
      {R"({"mine": true, "credits": 0})", WorldBuildState::canBeBuilt, "", "",
       "You have used your complimentary builds."},
      {R"({"generation": {"status": "failed"}})", WorldBuildState::ownersOnly, "", "", ""},
      {R"({"generation": {"status": "running", "step": "sky"}})", WorldBuildState::building, "Building", "",
       ""},
      {R"({"generation": {"status": "queued", "ahead": 3}})", WorldBuildState::building,
       "Waiting: 3 ahead of yours", "", ""},
      {R"({"generation": {"status": "ready", "world": "w"}})", WorldBuildState::ready, "", "", ""},
  };
  for (const auto& row : cases) {
    const WorldBuild build = readWorldBuild(true, true, pv::Json::parse(row.answer), {});
    EXPECT_EQ(build.state, row.state) << row.answer;
    EXPECT_EQ(build.progress, row.progress);
    EXPECT_EQ(build.action, row.action);
    EXPECT_EQ(build.creditsNote, row.credits);
  }
  // Signed out wins, although the null answer alone would allow a build.
  EXPECT_EQ(readWorldBuild(false, true, pv::Json(), {}).state, WorldBuildState::signedOut);
  // Only the part before the dot is shown; the year falls away.
  EXPECT_EQ(worldBuildLabel(false, "Survey 10 m · 2021").text, "Built by Pelvantir · Survey 10 m terrain");
}

TEST(social, profilesOfStages) {
  const pv::tours::Summary road = {.totalDistance = 200, .step = 100, .climbs = {}, .ele = {10, 20, 40}};
  // Heights stand 100 m apart, with straight lines between: 150 is halfway from 20 to 40, so 30.
  // Before the start and past the end the nearest height holds.
  const std::pair<double, double> heights[] = {{-5, 10}, {0, 10}, {50, 15}, {150, 30}, {200, 40}, {900, 40}};
  for (const auto& [at, height] : heights) EXPECT_EQ(elevationAt(road, at), height) << at;
  // The distance is one mile, so the second number is the climb in metres per mile: 30 is still
  // hilly, 31 a mountain.
  EXPECT_EQ(pv::tours::stageKind(1609.344, 10), "flat");
  EXPECT_EQ(pv::tours::stageKind(1609.344, 30), "hilly");
  EXPECT_EQ(pv::tours::stageKind(1609.344, 31), "mountain");
  // No distance gives no rate, and the answer must be flat rather than a division by zero.
  EXPECT_EQ(pv::tours::stageKind(0, 31), "flat");
}

}  // namespace
