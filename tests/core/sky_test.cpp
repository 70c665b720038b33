/*
 * Compares the sky's astronomy, time zones, time-lapses and light with known figures. Instants are
 * milliseconds in UTC, angles are degrees, and places are latitude and longitude with north and
 * east positive. The first tests check where sun, moon and stars stand; the next ones check which
 * instant a chosen light leads to and how the sky runs there. The last ones check the colours that
 * follow from the sun's height, and the reading of the star file.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <cstring>

#include "pv/sky/stars.h"
#include "pv/sky/state.h"
#include "pv/sky/time_of_day.h"

// The sky against nature: the figures are those of almanacs, not of this program.
namespace {

using namespace pv::sky;

double at(int year, int month, int day, int hour, int minute) {
  return static_cast<double>(daysFromCivil(year, month, day)) * dayMs + hour * hourMs + minute * minuteMs;
}

constexpr Place paris = {48.857, 2.352}, alps = {45, 7};

TEST(sky, theSunStandsWhereAlmanacsSay) {
  // The equinox and the solstice of 2024: the sun crosses the equator at the first and stands
  // farthest north at the second.
  EXPECT_NEAR(sunPosition(at(2024, 3, 20, 3, 6)).declination, 0, 0.01);
  EXPECT_NEAR(sunPosition(at(2024, 6, 20, 20, 51)).declination, 23.44, 0.01);
  const SunDay day = sunDay(at(2024, 6, 21, 12, 0), paris);
  EXPECT_NEAR(*day.horizon.dawn, at(2024, 6, 21, 3, 48), 2 * minuteMs);
  EXPECT_NEAR(*day.horizon.dusk, at(2024, 6, 21, 19, 58), 2 * minuteMs);
  // The height at noon is 90 - 48.857 + 23.44, about 64.6.
  EXPECT_NEAR(sunAltitude(day.noon, paris), 64.6, 0.3);
  EXPECT_LT(direction(toHorizontal(0, 0, 45, 90).azimuth, 0).x, 0) << "what has passed south is in the west";
}

TEST(sky, theMoonHasItsPhase) {
  // The lit part of the disc, from 0 to 1. The three instants below are a full moon, a first
  // quarter and a new moon.
  const auto lit = [](double instant) { return computeState(instant, paris, {}).moon.lit; };
  EXPECT_NEAR(lit(at(2024, 1, 25, 17, 54)), 1, 0.01);
  EXPECT_NEAR(lit(at(2024, 2, 16, 15, 1)), 0.5, 0.01);
  EXPECT_NEAR(lit(at(2024, 4, 8, 18, 21)), 0, 0.01);
}

TEST(sky, starsStandWhereTheyStandInNature) {
  struct Case {
    const char* name;
    double rightAscension, declination, azimuth, altitude;
  };
  const Rows rows = equatorialRows(at(2026, 1, 15, 21, 0), alps);
  for (const Case& c :
       {Case{"pole star", 37.9546, 89.2641, 359.3, 45.6}, Case{"Sirius", 101.2872, -16.7161, 154.7, 24.5},
        Case{"Betelgeuse", 88.7929, 7.4071, 161.7, 51.1}}) {
    const double a = c.rightAscension * degree, d = c.declination * degree;
    const pv::double3 star = {std::cos(d) * std::cos(a), std::cos(d) * std::sin(a), std::sin(d)};
    // Each row is one axis of the observer's frame, so three products turn the star into that
    // frame.
    const pv::double3 seen = {dot(rows[0], star), dot(rows[1], star), dot(rows[2], star)};
    // Both vectors have length 1, so their product is the cosine of the angle between them. This
    // bounds the error at 0.3 degrees and needs no special care for an azimuth near 360.
    EXPECT_GT(dot(seen, direction(c.azimuth, c.altitude)), std::cos(0.3 * degree)) << c.name;
  }
}

TEST(sky, anAuroraNeedsAHighLatitudeAndLastsOneNight) {
  // The place is on the meridian of the geomagnetic pole, 10.65 degrees from it, and 90 - 10.65 is
  // 79.35.
  EXPECT_NEAR(aurora(0, {70, -72.68}).geomagneticLatitude, 79.35, 1e-9);
  EXPECT_EQ(aurora(0, {0, 0}).strength, 0);
  const Place tromso = {69, 19};
  // Both instants belong to one night, though the date changes in UTC between them; the index must
  // not change at midnight.
  EXPECT_EQ(aurora(at(2026, 1, 15, 13, 0), tromso).kp, aurora(at(2026, 1, 16, 8, 0), tromso).kp);
  int calm = 0;
  for (int night = 0; night < 1000; night++) calm += aurora(night * dayMs, tromso).kp == 0 ? 1 : 0;
  // Of 1000 nights 15 in 100 should be calm. The margin of 50 is wide beside the usual scatter of
  // about 11.
  EXPECT_NEAR(calm, 150, 50) << "85 nights of 100 have an index of at least 1";
}

TEST(sky, theRoadsTimeZoneFollowsItsDaylightSaving) {
  struct Case {
    Place place;
    double instant, offset;
  };
  const Place newYork = {40.7, -74}, sydney = {-33.87, 151.2};
  // Offsets are in minutes. The pairs stand one minute apart around a change: New York leaves -300
  // at 07:00 UTC, which is 02:00 there. Sydney goes back at 16:00 UTC, 03:00 on its next day. At
  // longitude 100 the answer is 420, which matches 100 / 15 rounded to whole hours.
  for (const Case& c :
       {Case{paris, at(2024, 7, 1, 12, 0), 120}, Case{paris, at(2024, 1, 15, 12, 0), 60},
        Case{newYork, at(2024, 3, 10, 6, 59), -300}, Case{newYork, at(2024, 3, 10, 7, 0), -240},
        Case{newYork, at(2024, 11, 3, 5, 59), -240}, Case{newYork, at(2024, 11, 3, 6, 0), -300},
        Case{sydney, at(2024, 4, 6, 15, 59), 660}, Case{sydney, at(2024, 4, 6, 16, 0), 600},
        Case{{-41.3, 174.8}, at(2024, 12, 31, 12, 0), 780}, Case{{30, 100}, at(2024, 7, 1, 12, 0), 420}}) {
    EXPECT_EQ(roadUtcOffset(c.place, c.instant), c.offset) << c.place.latitude << " " << c.instant;
  }
  // Eight in the evening at home is eight in the evening on the road.
  EXPECT_EQ(clockInstant(Clock::rider, at(2024, 1, 15, 19, 0), 60, newYork), at(2024, 1, 16, 1, 0));
  // At 03:00 UTC it is still 22:00 on the 14th in New York, so 21:30 of that day is meant: 02:30
  // UTC on the 15th.
  EXPECT_EQ(hourOfRoadDay(at(2024, 1, 15, 3, 0), 21.5, newYork), at(2024, 1, 15, 2, 30));
}

TEST(sky, aChangeOfLightRunsBackOnlyThroughDaylight) {
  const double golden = presetTime("golden", at(2024, 6, 21, 12, 0), paris);
  // Half an hour late, the sky simply runs back. Two hours late it must go forward to the next
  // day's golden light, more than 20 hours on.
  EXPECT_EQ(targetTime("golden", golden + 30 * minuteMs, 0, paris), golden);
  EXPECT_GT(targetTime("golden", golden + 2 * hourMs, 0, paris), golden + 20 * hourMs);
  EXPECT_EQ(targetTime("golden", golden + 30000, 0, paris), golden);
  // A sky that a time-lapse left days ahead of the clock still finds the clock's hour.
  const double now = at(2024, 6, 21, 12, 0);
  EXPECT_EQ(targetTime("actual", now + 5 * dayMs, now, paris), now);
}

TEST(sky, aTimeLapseIsSlowestInTheTwilightAndEndsInTime) {
  const double start = at(2024, 6, 21, 12, 0);
  const TimeLapse evening = timeLapse(start, start + 12 * hourMs, paris, 0);
  EXPECT_EQ(timeLapseAt(evening, 0), start);
  // Exact equality, so that the lapse lands on its target and leaves no rest to jump over.
  EXPECT_EQ(timeLapseAt(evening, evening.duration), evening.end);
  double before = start;
  for (double t = 0.1; t < evening.duration; t += 0.1) {
    const double now = timeLapseAt(evening, t);
    EXPECT_GT(now, before);
    // At most half an hour of sky passes in a second, with 1.6 as headroom: 288000 ms, under five
    // minutes, in a step of 0.1 s.
    EXPECT_LE(now - before, 0.1 * 1800e3 * 1.6);
    before = now;
  }
  const Place pole = {-80, 0};  // in its long night
  // Here the sun stays more than 13 degrees down, so nothing slows the run: 12 hours at half an
  // hour a second take 24 seconds.
  EXPECT_NEAR(timeLapse(start, start + 12 * hourMs, pole, 0).duration, 24, 1e-6);
}

// --- light ---

LookRecord noonLook() {
  return {.sunAltitude = 46,
          .sun = {4, 3.5, 3},
          .sky = {1.5, 1.7, 2},
          .ground = {1, 0.9, 0.7},
          .zenith = {0.1, 0.3, 0.7},
          .horizon = {0.7, 0.8, 0.9},
          .glow = {0.9, 0.9, 0.8},
          .fog = {0.6, 0.7, 0.8},
          .exposure = 1.1};
}

TEST(sky, aLookAtItsOwnHourStaysAsItIs) {
  const LookRecord look = noonLook();
  // The sun stands at the look's own 46 degrees, so no colour may be altered. The full moon, high
  // in the sky, must add nothing by day.
  const SkyLight light = skyLight(look, {180, 46}, {0, 60, 1});
  const auto same = [](const pv::double3& a, const pv::double3& b) {
    return std::abs(a.x - b.x) + std::abs(a.y - b.y) + std::abs(a.z - b.z) < 1e-12;
  };
  EXPECT_TRUE(same(light.light, look.sun) && same(light.sky, look.sky) && same(light.ground, look.ground));
  EXPECT_TRUE(same(light.zenith, look.zenith) && same(light.horizon, look.horizon));
  EXPECT_TRUE(same(light.glow, look.glow) && same(light.fog, look.fog));
  EXPECT_NEAR(light.exposure, look.exposure, 1e-12);
}

TEST(sky, theMoonTakesOverBelowThreeDegrees) {
  const MoonRecord down = {90, -5, 1}, up = {90, 30, 1};
  EXPECT_FALSE(skyLight(noonLook(), {270, -2.9}, up).moonlit);
  // The first moon is below the horizon: the scene counts as moonlit but gets no light. The
  // second, at azimuth 90 and height 30, gives x = cos 30, about 0.87, while the sun's azimuth of
  // 270 would make it negative.
  const SkyLight dark = skyLight(noonLook(), {270, -8}, down), full = skyLight(noonLook(), {270, -20}, up);
  EXPECT_TRUE(dark.moonlit);
  EXPECT_EQ(luminance(dark.light), 0);
  EXPECT_GT(luminance(full.light), 0.02);
  EXPECT_GT(full.direction.x, 0.8) << "from the east, where the moon is";
}

TEST(sky, aStarFileThatClaimsMoreThanItHoldsIsRefused) {
  // Eight bytes of header leave 40 for stars, room for two but not for three. Byte 4 is the low
  // byte of the count.
  std::vector<unsigned char> file(8 + 40);
  std::memcpy(file.data(), "PVS1", 4);
  std::vector<Star> stars;
  file[4] = 2;
  EXPECT_TRUE(readStarCatalogue(file, stars));
  EXPECT_EQ(stars.size(), 2u);
  file[4] = 3;
  EXPECT_FALSE(readStarCatalogue(file, stars));
  // One star would fit, so only the wrong mark can cause the refusal.
  file[4] = 1;
  file[0] = 'X';
  EXPECT_FALSE(readStarCatalogue(file, stars));
}

}  // namespace
