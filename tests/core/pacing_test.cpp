#include <gtest/gtest.h>

#include <cmath>

#include "pv/training/aero_fit.h"
#include "pv/training/pace_coach.h"
#include "pv/training/pace_plan.h"
#include "pv/training/pacing.h"

namespace {

using namespace pv;

// Flat, up at 6 %, down at 6 %, flat: 5 km each.
CourseProfile hill() {
  std::vector<float> elevations;
  for (int i = 0; i <= 1000; ++i) {
    const double x = i * 20;
    elevations.push_back(static_cast<float>(x < 5000    ? 0
                                            : x < 10000 ? (x - 5000) * 0.06
                                            : x < 15000 ? (15000 - x) * 0.06
                                                        : 0));
  }
  return buildCourseProfile(elevations, 20000);
}

TEST(pacing, classesOfSlopes) {
  const std::pair<double, int> rows[] = {{0.105, 0}, {0.065, 1},  {0.035, 2}, {0.01, 3},
                                         {-0.01, 4}, {-0.105, 7}, {-0.2, 8},  {NAN, 8}};
  for (const auto& [gradient, expected] : rows) EXPECT_EQ(gradientClassOf(gradient), expected) << gradient;
  EXPECT_EQ(wholePercent(0.155), 15);
  EXPECT_EQ(wholePercent(-0.123), -10);
  EXPECT_NEAR(gradientHistogram(hill())[6], 5000, 100);
  EXPECT_FALSE(buildCourseProfile(std::vector<float>{1}, 10).usable());
  EXPECT_EQ(buildCourseProfile(std::vector<float>{0, 10}, 1000).gradientAt(2000), 0.01);
}

TEST(pacing, plansMeetTheirGoals) {
  const CourseProfile road = hill();
  const PaceRider rider{.ftp = 250, .massKg = 84};
  const PacePlan easy = planAtEffort(road, rider, 0.7);
  EXPECT_NEAR(easy.normalisedPower, 175, 1);
  EXPECT_GT(easy.classes[2].power, easy.classes[4].power);  // harder uphill
  EXPECT_LT(easy.classes[6].power, easy.classes[4].power);
  const PacePlan timed = planForTime(road, rider, easy.totalTime - 120);
  EXPECT_NEAR(timed.totalTime, easy.totalTime - 120, 1.5);
  EXPECT_EQ(timed.message, "");
  EXPECT_LT(timed.totalTime,
            timeAtSteadyPower(road, rider, timed.normalisedPower) + 1);  // a plan beats steady riding
  const PacePlan hopeless = planForTime(road, rider, 600);
  EXPECT_TRUE(hopeless.message.starts_with("That time is faster"));
  EXPECT_FALSE(planForTime(road, {.ftp = 0}, 600).valid);

  ASSERT_EQ(easy.sections.size(), 4u);
  EXPECT_EQ(easy.sections[1].kind, 1);
  EXPECT_NEAR(easy.sections[1].start, 5000, 100);
  EXPECT_NEAR(easy.distanceAt(easy.timeAt(7000)), 7000, 1);
  EXPECT_EQ(easy.distanceAt(1e9), 20000);
}

TEST(pacing, exactPowersReplaceThePlans) {
  const CourseProfile road = hill();
  const PaceRider rider{.ftp = 250};
  const PacePlan base = planAtEffort(road, rider, 0.7);
  const PacePlan plan = applyExactPowers(base, {{6, 400}, {16, 1}, {0, 2600}}, road, rider);
  EXPECT_EQ(plan.exact.size(), 1u);
  EXPECT_GT(plan.classes[2].power, 390);
  EXPECT_LT(plan.totalTime, base.totalTime);
  EXPECT_EQ(applyExactPowers(base, {{16, 1}}, road, rider).totalTime, base.totalTime);
}

// A ride that the model itself made gives back what it was made with.
TEST(pacing, dragIsMeasuredFromARide) {
  const PaceRider truth{.ftp = 250, .massKg = 80, .crr = 0.005, .cda = 0.28};
  std::vector<AeroSample> ride;
  double distance = 0;
  for (int t = 0; t < 1200; ++t) {
    const bool climb = t >= 600;
    const double power = climb ? 300 : 150 + 100 * (t / 200);
    const double speed = speedAtPower(power, climb ? 0.08 : 0, truth, airDensityAt(0));
    distance += speed;
    const double climbed = climb ? (ride.empty() ? 0 : ride.back().altitude) + speed * 0.08 : 0;
    ride.push_back(
        {.t = double(t), .power = power, .speed = speed, .distance = distance, .altitude = climbed});
  }
  const AeroFit fit = fitAeroFromRide(ride, 80);
  EXPECT_TRUE(fit.ok) << fit.message;
  EXPECT_NEAR(fit.cda, 0.28, 0.02);
  EXPECT_NEAR(fit.crr, 0.005, 0.0015);
  EXPECT_FALSE(fitAeroFromRide(std::span(ride).first(119), 80).ok);
}

// What rounding left of nothing was taken for a measurement.
TEST(pacing, oneSpeedOnTheFlatCannotTellDragFromRolling) {
  const PaceRider truth{.ftp = 250, .massKg = 80, .crr = 0.005, .cda = 0.312};
  for (int power = 110; power <= 300; power += 10) {
    SCOPED_TRACE(power);
    const double speed = speedAtPower(power, 0, truth, airDensityAt(0));
    std::vector<AeroSample> ride;
    for (int t = 0; t < 1200; ++t)
      ride.push_back(
          {.t = double(t), .power = double(power), .speed = speed, .distance = t * speed, .altitude = 0});
    const AeroFit flat = fitAeroFromRide(ride, 80);
    EXPECT_EQ(flat.crr, 0.004);
    EXPECT_TRUE(flat.message.starts_with("This ride could not separate")) << flat.message;
  }
}

TEST(pacing, aDamagedFileKeepsWhatIsSound) {
  const Pacing read = Pacing::fromJson(Json::parse(R"({"cda": 0.1, "crr": 0.005, "fitted": true, "roads": {
      "pass": {"mode": "effort", "effortPct": 70, "coach": true,
               "exact": {"7": 2100, "16": 300, "-10": 0, "3": 210, "x": 1, "2.5": 9}},
      "flat": {"mode": "EFFORT", "goalS": 3600}}})"));
  EXPECT_EQ(read.cda, 0.32);  // beyond any rider
  EXPECT_FALSE(read.fitted);
  const ExactPowers exact = {{-10, 0}, {3, 210}};
  EXPECT_EQ(read.roads.at("pass").exact, exact);
  EXPECT_EQ(read.roads.at("flat").mode, PaceMode::Goal);

  const Pacing again = Pacing::fromJson(Json::parse(read.toJson().dump(2)));
  EXPECT_EQ(again.roads.at("pass").mode, PaceMode::Effort);
  EXPECT_TRUE(again.roads.at("pass").coach);
  EXPECT_EQ(again.roads.at("pass").exact, exact);
  EXPECT_EQ(again.roads.at("flat").goal, 3600);
}

TEST(pacing, theCoachKeepsToItsPlan) {
  const PacePlan plan = planAtEffort(hill(), {}, 0.7);
  PaceCoach coach;
  coach.start({}, 0);
  EXPECT_FALSE(coach.active());
  coach.start(plan, 2000);
  EXPECT_NEAR(coach.distance(), 2000, 1);

  coach.step({.seconds = 10, .distance = 2000});  // it waits for the rider
  EXPECT_NEAR(coach.distance(), 2000, 1);
  EXPECT_EQ(coach.speedMps(), 0);
  coach.step({.seconds = 60, .distance = 2100, .speedMps = 5});
  EXPECT_NEAR(coach.timeGap(), plan.timeAt(2100) - plan.timeAt(2000) - 60, 0.1);
  EXPECT_GT(coach.speedMps(), 4);
  const double there = coach.distance();
  coach.step({.seconds = 60, .distance = 2100, .speedMps = 5, .paused = true});
  EXPECT_EQ(coach.distance(), there);

  coach.step({.seconds = 1, .distance = 19990, .speedMps = 5});
  coach.step({.seconds = 1, .distance = 3, .speedMps = 5});  // the road begins again
  EXPECT_LT(coach.distance(), 20);
  coach.step({.seconds = plan.totalTime, .distance = 10, .speedMps = 5});
  EXPECT_TRUE(coach.active() && coach.finished() && !coach.onRoad());
}

TEST(pacing, theRaceDayPageSaysWhatTheRiderSet) {
  const PacePlan base = planAtEffort(hill(), {}, 0.7);
  const PacePlan plan = applyExactPowers(base, {{-3, 100}, {6, 260}}, hill(), {});
  const std::string page = racePlanHtml(plan, {.roadName = "Up & <down>", .rider = {}, .imperial = true});
  EXPECT_NE(page.find("<h1>Up &amp; &lt;down&gt;</h1><div>12.4 mi"), std::string::npos) << page;
  EXPECT_NE(page.find("with your own watts: +6 % 260 W, -3 % 100 W.</div>"), std::string::npos) << page;
  EXPECT_NE(page.find(">Climb</td><td>+5.9 %"), std::string::npos) << page;
  EXPECT_EQ(exactPowersText({{5, 240}, {6, 260}, {9, 300}}, 2), "+6 % 260 W  ·  +5 % 240 W");
}

}  // namespace
