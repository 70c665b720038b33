#include "pv/training/ride_metrics.h"

#include "pv/rides/fit.h"
#include "pv/training/training_load.h"
#include "support.h"

namespace {

std::vector<pv::RideSample> steady(int seconds, double power, double heartRate) {
  std::vector<pv::RideSample> samples;
  for (int i = 0; i < seconds; ++i)
    samples.push_back({.t = double(i),
                       .power = power,
                       .heartRate = heartRate,
                       .speed = 8,
                       .altitude = 100,
                       .distance = i * 8.0});
  return samples;
}

TEST(ride_metrics, threeSeconds) {
  const std::vector<pv::RideSample> samples = {
      {.t = 0, .power = 100}, {.t = 1, .power = 200}, {.t = 2, .power = 300}};
  const pv::RideMetrics m = pv::computeRideMetrics(samples, 200, 185, 60);
  EXPECT_TRUE(m.valid);
  EXPECT_EQ(m.elapsedS, 3);
  EXPECT_EQ(m.normalizedPowerW, 200);  // too short for its windows
  EXPECT_NEAR(m.load, 0.0833, 0.0001);
  EXPECT_DOUBLE_EQ(m.kjAboveFtp, 0.1);
  EXPECT_EQ(m.powerZoneS, (std::array<double, 7>{1, 0, 0, 1, 0, 1, 0}));
  EXPECT_EQ(m.sweetSpotS, 0);
  EXPECT_EQ(m.powerCurve.size(), 3u);
  EXPECT_EQ(m.bestPower(2), 250);
  EXPECT_EQ(m.bestPower(5), -1);
}

TEST(ride_metrics, pausesAndClimbing) {
  std::vector<pv::RideSample> samples = {{.t = 0, .altitude = 100},
                                         {.t = 2.6, .altitude = 100.8},
                                         {.t = 3.6, .altitude = 101.5},
                                         {.t = 903.6, .altitude = 100.2},
                                         {.t = 904.6, .altitude = 103}};
  const pv::RideMetrics m = pv::computeRideMetrics(samples, 200, 185, 60);
  EXPECT_EQ(m.movingS, 3 + 1 + 1 + 1 + 1);  // fifteen minutes count as a second
  EXPECT_DOUBLE_EQ(m.elapsedS, 905.6);
  EXPECT_NEAR(m.ascentM, 4.3, 1e-9);
}

// Of a road that only falls each lap had climbed back to its start.
TEST(ride_metrics, aJumpIsNoClimbing) {
  const auto ascent = [](double seconds) {
    return pv::computeRideMetrics({{.t = 0, .altitude = 50}, {.t = seconds, .altitude = 200}}, 200, 185, 60)
        .ascentM;
  };
  EXPECT_EQ(ascent(1), 0);
  EXPECT_EQ(ascent(300), 150) << "a file with few points";
}

TEST(ride_metrics, twentyMinutesSpeakForTheFtp) {
  EXPECT_EQ(pv::computeRideMetrics(steady(1199, 250, 0), 200, 185, 60).eftpW, 0);
  EXPECT_DOUBLE_EQ(pv::computeRideMetrics(steady(1200, 250, 0), 200, 185, 60).eftpW, 237.5);
}

TEST(ride_metrics, heartRateAlone) {
  const pv::RideMetrics m = pv::computeRideMetrics(steady(600, -1, 150), 200, 185, 60);
  EXPECT_FALSE(m.hasPower);
  EXPECT_GT(m.load, 0);
  EXPECT_EQ(m.load, m.hrLoad);
  EXPECT_EQ(m.coastingS, 0);
  EXPECT_FALSE(m.toJson()["np"]);
}

TEST(ride_metrics, decouplingNeedsTenMinutes) {
  auto samples = steady(600, 200, 140);
  for (std::size_t i = 300; i < 600; ++i) samples[i].heartRate = 160;
  const pv::RideMetrics m = pv::computeRideMetrics(samples, 200, 185, 60);
  EXPECT_NEAR(m.decouplingPct, 12.5, 1e-9);
  samples.pop_back();
  EXPECT_FALSE(pv::computeRideMetrics(samples, 200, 185, 60).hasDecoupling);
}

TEST(ride_metrics, theStoredFormKeepsThem) {
  const pv::RideMetrics m = pv::computeRideMetrics(steady(1300, 231, 151), 240, 188, 52);
  const auto again = pv::RideMetrics::fromJson(pv::Json::parse(m.toJson().dump()));
  ASSERT_TRUE(again);
  EXPECT_EQ(again->toJson().dump(), m.toJson().dump());
  EXPECT_EQ(again->powerCurve.size(), m.powerCurve.size());

  EXPECT_FALSE(pv::RideMetrics::fromJson(pv::Json::parse(R"({"v":2,"mov":10})")));
  EXPECT_FALSE(pv::RideMetrics::fromJson(pv::Json::parse(R"({"v":1})")));
  const auto bare =
      pv::RideMetrics::fromJson(pv::Json::parse(R"({"v":1,"mov":3600,"np":1,"pz":[1,2],"curve":[[1]]})"));
  ASSERT_TRUE(bare);
  EXPECT_EQ(bare->elapsedS, 3600);
  EXPECT_EQ(bare->powerZoneS[0], 0);
  EXPECT_TRUE(bare->powerCurve.empty());
}

// A last record without a distance made a ride 0 m long.
TEST(ride_metrics, aMissingDistanceKeepsTheOneBefore) {
  const pv::Bytes file = {12,   0,    0,    0,    0xFF, 0xFF, 0, 0, '.', 'F',  'I',
                          'T',  0x40, 0,    0,    20,   0,    1, 5, 4,   0x86,  // a record's distance
                          0x00, 0x10, 0x27, 0,    0,                            // 100 m
                          0x00, 0xFF, 0xFF, 0xFF, 0xFF};                        // none
  std::string error;
  const auto samples = pv::rideSamplesFromFit(file, error);
  ASSERT_TRUE(samples) << error;
  ASSERT_EQ(samples->size(), 2u);
  EXPECT_EQ(samples->back().distance, 100);
}

TEST(ride_metrics, aWeekOfHardDays) {
  const pv::TrainingLoadSeries series = pv::trainingLoadSeries({100, 100, 100, 100, 100, 100, 100}, 0, 0);
  EXPECT_NEAR(series.fitness.back(), 15.352, 0.001);
  EXPECT_NEAR(series.fatigue.back(), 63.212, 0.001);
  EXPECT_EQ(pv::formZone(series.fitness[0], series.fatigue[0]), "Optimal");
  EXPECT_EQ(pv::formZone(series.fitness[3], series.fatigue[3]), "High risk");
}

TEST(ride_metrics, howIntensityIsSpread) {
  const struct {
    const char* name;
    double low, middle, high;
  } rows[] = {{"Polarized", 0.8, 0.05, 0.15},
              {"HIIT", 0.5, 0.2, 0.3},
              {"HIIT", 0.7, 0, 0.3},
              {"Threshold", 0.4, 0.4, 0.2},
              {"Pyramidal", 0.6, 0.3, 0.1},
              {"Base", 0.9, 0.05, 0.05},
              {"", 0, 0, 0}};
  support::forEachRow(rows, [](const auto& row) {
    EXPECT_EQ(pv::classifyDistribution(row.low, row.middle, row.high).distributionClass, row.name);
  });
}

}  // namespace
