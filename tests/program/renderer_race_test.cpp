/*
 * Rides a user through a simulated race on a straight road and checks draft, place and field size.
 * A start is only handed over; the field comes into being in the next update, which knows the
 * road, and that is also where a race that cannot be held leaves its warning. The helper then
 * repeats update, the ride's own step and advance for as many frames as the time asks.
 */
#include "renderer/race.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "pv/races/bots.h"
#include "pv/ride/ride_step.h"
#include "pv/route/route_line.h"

namespace {

pv::RouteLine straightRoad(int metres) {
  pv::RouteLine line;
  for (int x = 0; x <= metres; x += 10) line.positions.push_back({static_cast<float>(x), 0, 0});
  line.measure();
  return line;
}

pvw::RaceStart raceOfSix() {
  pvw::RaceStart start;
  start.category = "B";
  for (int i = 0; i < 6; ++i) {
    pv::races::Persona rider;
    rider.id = "rider-" + std::to_string(i);
    rider.category = "B";
    rider.ftp = 260;
    start.personas.push_back(rider);
  }
  return start;
}

// The steps of a frame that concern a race, in their order. Answers the best draft on the way.
float ride(pvw::RendererRace& race, pv::Ride& ride, const pv::RouteLine& road, double seconds,
           pvw::RenderLog& log) {
  // A 32nd of a second is exact in binary, so the sum gathers no rounding error: 60 s are exactly
  // 1920 frames.
  constexpr double frame = 1 / 32.0;
  float draft = 0;
  for (double t = 0; t < seconds; t += frame) {
    race.update(ride, road, frame, log);
    pv::advanceRide(ride, road, frame);
    race.advance(ride, frame, 0);
    draft = std::max(draft, ride.draftShare);
  }
  return draft;
}

TEST(renderer_race, draftPlaceAndFieldUntilTheRaceIsCleared) {
  const pv::RouteLine road = straightRoad(5000);
  pvw::RenderLog log;
  pvw::RendererRace race;
  pv::Ride user;
  user.powerW = 215;
  user.distanceM = 12;  // behind the grid
  race.start(raceOfSix());
  EXPECT_GT(ride(race, user, road, 60, log), 0.2);
  EXPECT_EQ(race.riders.size(), 6u);
  // The six bots and the user.
  EXPECT_EQ(race.fieldSize, 7);
  EXPECT_GE(race.place, 1);

  user.hold = true;  // nobody moves while the start is awaited
  const double before = race.bots->sim().raceTime;
  ride(race, user, road, 2, log);
  EXPECT_EQ(race.bots->sim().raceTime, before);
  user.hold = false;

  race.start(raceOfSix());
  // No update has run since the start, so clear has to drop the waiting start as well as the old
  // field; otherwise the next update would bring riders back.
  race.clear();
  ride(race, user, road, 1, log);
  EXPECT_TRUE(race.riders.empty());
  EXPECT_EQ(race.place, 0);
  EXPECT_EQ(race.fieldSize, 0);
  EXPECT_EQ(user.draftShare, 0);
  EXPECT_TRUE(log.warnings.empty());
}

TEST(renderer_race, aRideGoesOnAloneWithoutAField) {
  pvw::RenderLog log;
  pvw::RendererRace race;
  pv::Ride user;
  race.start(raceOfSix());
  ride(race, user, straightRoad(120), 1, log);
  EXPECT_EQ(log.warnings.size(), 1u);
  EXPECT_FALSE(race.bots);
  // The log is kept from the first half, so a count of 2 below means one more warning, not two new
  // ones.
  race.start({});  // no cast
  ride(race, user, straightRoad(5000), 1, log);
  EXPECT_EQ(log.warnings.size(), 2u);
}

}  // namespace
