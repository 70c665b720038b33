#pragma once
#include <array>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "pv/base/file.h"
#include "pv/base/json.h"
#include "pv/ride/power_from.h"

namespace pv {

struct RouteMap;

// What the recorder is told after every step in which the ride's clock ran.
struct RideTick {
  double rideTimeS = 0;  // by that clock
  double riddenM = 0;    // in that time
  float distanceM = 0;   // the place on the ride's roads
  float speedKmh = 0;
  float gradePct = 0;
  float altitudeM = 0;
  float powerW = 0;
  PowerFrom powerFrom = PowerFrom::simulated;
  std::optional<double> cadenceRpm = {}, heartRateBpm = {};
};

// What a ride's record says beside what was recorded.
struct RideInfo {
  std::string id;  // empty: a new one is made
  std::string routeKey;
  std::string name;
  double routeLengthM = 0;            // 0: unknown
  std::optional<double> placeM = {};  // along the route; else the last sample's
  double massKg = 84;
  std::string app = "Pelvantir Windows";  // readers of saved rides know the program by this name
  std::string version;
  std::string build;
  double startedAtFallbackS = 0;  // seconds since 1970, for a ride that never moved
};

// One riding of a stage that belongs to a collection.
struct Sitting {
  std::string collection, stage, world;
  double fromM = 0, toM = 0;
  std::optional<double> timeS = {};
};

// Records the ride in progress, a sample for each second of the ride's clock, and makes of it what is saved: a
// record and a FIT file. Pauses and standing have no samples.
// A new recording is a new recorder.
class RideRecorder {
 public:
  struct Sample {
    double rideTimeS = 0, riddenM = 0;
    float distanceM = 0;
    float altitudeM = 0;
    float powerW = 0;
    float speedMps = 0;
    double wallMs = 0;  // since 1970
    float gradePct = 0;
    std::optional<float> cadenceRpm, heartRateBpm;
  };

  void tickAt(const RideTick& tick, double nowS);  // seconds since 1970

  void addEvent(Json event);                                         // completed with time and place
  void noteSitting(const std::string& key, const Sitting& sitting);  // replaces the one of the same key

  double distance() const;  // metres
  double elapsed() const;   // seconds of the ride's clock
  const std::vector<Sample>& samples() const { return samples_; }
  bool sensorPower() const { return sensorPower_; }           // ever
  int simulatedSeconds() const { return simulatedSeconds_; }  // with more than 0 W
  std::optional<double> startedAtMs() const { return startedAtMs_; }

  // random is used up when the ride needs an id.
  using RandomBytes = std::array<unsigned char, 16>;
  Json writeSummary(const RideInfo& info, const RandomBytes& random) const;
  // The map gives the places; with fewer than two points the file has none. Empty without samples.
  Bytes fitBytes(const RouteMap& map) const;

 private:
  std::vector<Sample> samples_;
  std::optional<double> startedAtMs_;
  bool sensorPower_ = false;
  int simulatedSeconds_ = 0;
  std::vector<Json> events_;
  std::vector<std::pair<std::string, Json>> sittings_;
};

std::string rideIdFrom(RideRecorder::RandomBytes random);  // a version 4 UUID

}  // namespace pv
