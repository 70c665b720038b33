#include <algorithm>
#include <cmath>

#include "pv/base/text.h"
#include "pv/rides/recorder.h"
#include "pv/training/ride_metrics.h"

// The document of a saved ride. Its keys are read by the account and by other programs of the rider.
namespace pv {
namespace {

// Of the values above 0; a strap without contact sends zeros.
struct Measured {
  bool present = false;
  double sum = 0, largest = 0;
  int count = 0;

  void add(const std::optional<float>& value) {
    if (!value) return;
    present = true;
    largest = std::max<double>(largest, *value);
    if (!(*value > 0)) return;
    sum += *value;
    ++count;
  }
  const char* source() const { return present ? "sensor" : "none"; }
};

Json listOf(const std::vector<Json>& items) {
  Json list = Json::array();
  for (const Json& item : items) list.push(item);
  return list;
}

}  // namespace

std::string rideIdFrom(RideRecorder::RandomBytes random) {
  random[6] = static_cast<unsigned char>((random[6] & 0x0F) | 0x40);
  random[8] = static_cast<unsigned char>((random[8] & 0x3F) | 0x80);
  std::string id = toHex(random.data(), random.size());
  for (const std::size_t dash : {8u, 13u, 18u, 23u}) id.insert(dash, 1, '-');
  return id;
}

Json RideRecorder::writeSummary(const RideInfo& info, const RandomBytes& random) const {
  const double duration = elapsed(), metres = distance();
  AscentCounter ascent(AscentStep::MoreThanOneMetre);
  Measured heartRate, cadence;
  double power = 0, largestPower = 0;
  for (const Sample& sample : samples_) {
    ascent.add(sample.altitudeM, sample.rideTimeS);
    power += sample.powerW;
    largestPower = std::max<double>(largestPower, sample.powerW);
    heartRate.add(sample.heartRateBpm);
    cadence.add(sample.cadenceRpm);
  }
  if (!samples_.empty()) power /= static_cast<double>(samples_.size());
  const double place = samples_.empty() ? 0 : info.placeM.value_or(samples_.back().distanceM);
  const double progress = info.routeLengthM > 0 ? std::min(1.0, place / info.routeLengthM) : 0;

  Json record = Json::object();
  record.set("id", info.id.empty() ? rideIdFrom(random) : info.id);
  record.set("route_key", info.routeKey).set("world_id", info.routeKey).set("name", info.name);
  record.set("started_at", std::round(startedAtMs_.value_or(info.startedAtFallbackS * 1000)));
  record.set("duration_s", std::round(duration)).set("distance_m", std::round(metres));
  record.set("ascent_m", std::round(ascent.totalM()));
  record.set("avg_power_w", std::round(power)).set("max_power_w", std::round(largestPower));
  record.set("avg_speed_mps", duration > 0 ? std::round(metres / duration * 100) / 100 : 0);
  record.set("progress", progress);
  record.set("sources", Json::object()
                            .set("power", sensorPower_ ? "sensor" : "simulated")
                            .set("hr", heartRate.source())
                            .set("cadence", cadence.source()));
  Json summary = Json::object();
  summary.set("workKJ", std::round(power * duration / 1000));
  summary.set("timerS", std::round(duration)).set("movingS", std::round(duration)).set("massKg", info.massKg);
  summary.set("device",
              Json::object().set("app", info.app).set("version", info.version).set("build", info.build));
  if (!events_.empty()) summary.set("events", listOf(events_));
  if (!sittings_.empty()) {
    Json list = Json::array();
    for (const auto& sitting : sittings_) list.push(sitting.second);
    summary.set("sittings", list);
  }
  record.set("summary", summary);
  if (heartRate.count > 0) record.set("avg_hr_bpm", std::round(heartRate.sum / heartRate.count));
  if (heartRate.present) record.set("max_hr_bpm", std::round(heartRate.largest));
  if (cadence.count > 0) record.set("avg_cadence_rpm", std::round(cadence.sum / cadence.count));
  return record;
}

}  // namespace pv
