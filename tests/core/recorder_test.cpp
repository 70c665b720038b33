#include "pv/rides/recorder.h"

#include "pv/rides/fit.h"
#include "pv/rides/savable.h"
#include "pv/route/route_map.h"
#include "support.h"

namespace {

constexpr double start = 1.8e9;  // seconds since 1970
using pv::PowerFrom;

// Frames at 10 m/s, sixty a second.
void ride(pv::RideRecorder& recorder, double seconds, PowerFrom from = PowerFrom::trainer,
          double watts = 200) {
  const double offset = recorder.samples().empty() ? 0 : recorder.elapsed() + 1;
  for (int frame = 0; frame < seconds * 60; ++frame) {
    const double t = offset + frame / 60.0;
    pv::RideTick tick;
    tick.rideTimeS = t;
    tick.riddenM = t * 10;
    tick.distanceM = static_cast<float>(t * 10);
    tick.speedKmh = 36;
    tick.powerW = static_cast<float>(watts);
    tick.altitudeM = static_cast<float>(100 + t * 0.5);
    tick.powerFrom = from;
    recorder.tickAt(tick, start + t);
  }
}

TEST(recorder, oneSampleASecond) {
  pv::RideRecorder recorder;
  ride(recorder, 10);
  EXPECT_EQ(recorder.samples().size(), 10u);
  EXPECT_EQ(recorder.startedAtMs(), start * 1000);
}

// The recorder was silent until the clock had caught up.
TEST(recorder, aClockThatIsSetBackSilencesNothing) {
  pv::RideRecorder recorder;
  ride(recorder, 2);
  recorder.tickAt({.rideTimeS = 2, .speedKmh = 30}, start - 3600);
  EXPECT_EQ(recorder.samples().size(), 3u);
}

TEST(recorder, whatMayBeSaved) {
  const struct {
    const char* name;
    double sensor, simulated, simulatedWatts, nowhere;  // seconds
    pv::Savable expected;
  } rows[] = {
      {"a ride", 22, 0, 0, 0, pv::Savable::yes},
      {"too short", 20, 0, 0, 0, pv::Savable::tooShort},
      {"keyboard power", 0, 60, 200, 0, pv::Savable::simulated},
      {"one second of it", 60, 1, 200, 0, pv::Savable::partlySimulated},
      {"rolling without power", 60, 5, 0, 0, pv::Savable::yes},
      {"a lost sensor", 60, 0, 0, 10, pv::Savable::yes},
      {"nothing", 0, 0, 0, 0, pv::Savable::nothingRecorded},
  };
  support::forEachRow(rows, [](const auto& row) {
    pv::RideRecorder recorder;
    ride(recorder, row.sensor);
    ride(recorder, row.simulated, PowerFrom::simulated, row.simulatedWatts);
    ride(recorder, row.nowhere, PowerFrom::lost, 0);
    EXPECT_EQ(pv::savable(recorder), row.expected);
  });
}

TEST(recorder, theRecordOfARide) {
  pv::RideRecorder recorder;
  ride(recorder, 61);
  recorder.noteSitting("a", {.collection = "c", .stage = "s", .world = "w", .toM = 100.4});
  recorder.noteSitting("a", {.collection = "c", .stage = "s", .world = "w", .toM = 200.4});
  pv::RideInfo info;
  info.routeKey = "hill";
  info.name = "Hill";
  info.routeLengthM = 1200;
  const pv::Json record = recorder.writeSummary(info, {});
  EXPECT_EQ(record["id"].asString(), "00000000-0000-4000-8000-000000000000");
  EXPECT_EQ(record["started_at"].asNumber(), start * 1000);
  EXPECT_EQ(record["distance_m"].asNumber(), 600);
  EXPECT_EQ(record["duration_s"].asNumber(), 60);
  EXPECT_EQ(record["ascent_m"].asNumber(), 30);
  EXPECT_EQ(record["progress"].asNumber(), 0.5);
  EXPECT_EQ(record["sources"].dump(), R"({"power":"sensor","hr":"none","cadence":"none"})");
  EXPECT_FALSE(record["avg_hr_bpm"]);
  EXPECT_EQ(record["summary"]["sittings"].size(), 1u);
  EXPECT_EQ(record["summary"]["sittings"].at(0)["toM"].asNumber(), 200);
}

// Positions were once written in the pixels of the map picture.
TEST(recorder, theFileHasDegrees) {
  pv::RideRecorder recorder;
  ride(recorder, 51);
  const pv::RouteMap map =
      pv::readRouteMap(pv::Json::parse(R"({"totalDistance":1000,"track":[[46.0,8.0],[46.0,8.1]]})"));
  ASSERT_EQ(map.track.size(), 2u);
  struct Last : pv::FitVisitor {
    double longitude = 0;
    bool visit(const pv::FitMessage& message) override {
      if (const auto value = message.global == 20 ? message.value(1, 4) : std::nullopt)
        longitude = *value * 180.0 / 2147483648.0;
      return true;
    }
  } last;
  std::string error;
  ASSERT_TRUE(pv::walkFit(recorder.fitBytes(map), last, error));
  EXPECT_NEAR(last.longitude, 8.05, 0.0001);
}

}  // namespace
