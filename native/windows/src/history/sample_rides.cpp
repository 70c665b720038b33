/*
 * Builds a made-up rider's rides and their second-by-second samples from seeded pseudo-random
 * numbers. sampleLog() sets out four rides by hand and lets addHistory() fill in the older days;
 * sampleRideSamples() turns one ride's totals into curves, seeded by the ride's id. Every draw
 * moves its sequence on, so adding, dropping or reordering a draw changes what comes after it.
 */
#include "history/sample_rides.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "history/ride_rows.h"
#include "pv/base/random.h"
#include "workouts/workouts.h"

namespace pvw {
namespace {

constexpr double dayMs = 86'400'000, hourMs = 3'600'000;

class Numbers {
 public:
  explicit Numbers(std::uint32_t seed) : state_(seed) {}
  double next() {  // from 0 to below 1
    // Relies on unsigned 32-bit wrap-around. The low 8 bits, the least random of such a generator,
    // are dropped; the 24 left are divided by 2^24, so 1 is never reached.
    state_ = state_ * 1664525u + 1013904223u;
    return (state_ >> 8) / 16777216.0;
  }

 private:
  std::uint32_t state_;
};

double fraction(double value) {
  return value - std::floor(value);
}

struct Totals {
  double km, minutes, ascentM, watts;
};

// Minutes are rounded before they become seconds, so a ride lasts whole minutes: 58.4 gives 3480
// s.
pv::Json rideOf(const std::string& id, const char* name, double startedAtMs, const Totals& totals) {
  return pv::Json::object()
      .set("id", id)
      .set("name", name)
      .set("started_at", startedAtMs)
      .set("distance_m", totals.km * 1000)
      .set("duration_s", std::round(totals.minutes) * 60)
      .set("ascent_m", std::round(totals.ascentM))
      .set("avg_power_w", std::round(totals.watts))
      .set("max_power_w", std::round(totals.watts * 2.5))
      .set("avg_hr_bpm", 147)
      .set("avg_cadence_rpm", 86);
}

void addHistory(std::vector<pv::Json>& rides) {
  constexpr std::array<const char*, 5> names = {"SAMPLE · Six Gap · Choestoe", "SAMPLE · Loveland Pass",
                                                "SAMPLE · Hogpen Gap", "SAMPLE · Kuiseb",
                                                "SAMPLE · Six Gap · Stage 2"};
  constexpr int oldest = 150;
  Numbers numbers(77);
  // Starts at 3 because sampleLog() places its own rides on days 0 and 2; its rides on days 6 and
  // 33 are skipped below.
  for (int day = 3; day < oldest; ++day) {
    const bool named = day == 6 || day == 33;  // the sample rides with a place of their own
    const bool restDay = day % 7 == 1 || day % 7 == 4, holiday = day >= 61 && day <= 71;
    // The order of these tests matters: named and rest days take no number, while a holiday takes
    // one before it is skipped. Testing the holiday first would change every older ride.
    if (named || restDay || numbers.next() < 0.25 || holiday) continue;
    const double minutes = day % 7 == 0 ? numbers.next() * 60 + 95 : numbers.next() * 35 + 40;
    // Adds 0.12 W for each day nearer to today, so form seems to improve: about 18 W on day 3,
    // almost nothing on day 149.
    const double watts = numbers.next() * 55 + 165 + (oldest - day) * 0.12;
    const double ascent = (numbers.next() * 8 + 4) * minutes;
    const double startedAt = sampleClockMs - day * dayMs - (numbers.next() * 5 + 1) * hourMs;
    rides.push_back(rideOf("sample-h" + std::to_string(day), names[static_cast<std::size_t>(day % 5)],
                           startedAt, {minutes * 0.42, minutes, ascent, watts})
                        .set("synced", true)
                        .set("fit_bytes", 40000));
  }
}

}  // namespace

SampleLog sampleLog() {
  const auto ride = [](const char* id, const char* name, int daysBefore, const Totals& totals) {
    return rideOf(id, name, sampleClockMs - daysBefore * dayMs, totals);
  };
  const auto inAccount = [](pv::Json document) {
    return document.set("synced", true).set("fit_bytes", 51234);
  };
  const pv::Json upload =
      pv::Json::object().set("status", "failed").set("error", "No connection. It will be tried again later.");
  // Goes into both lists under one id, as a ride does that is on this PC and in the account.
  const pv::Json both = inAccount(ride("sample-2", "SAMPLE · Loveland Pass", 2, {15.9, 71, 788, 231}))
                            .set("intervals", pv::Json::object().set("status", "ok").set("id", "i0000"));
  SampleLog log;
  log.onThisPc = {ride("sample-1", "SAMPLE · Six Gap · Choestoe", 0, {21.4, 58, 412, 205})
                      .set("synced", false)
                      .set("intervals", upload),
                  both};
  log.inAccount = {both, inAccount(ride("sample-3", "SAMPLE · Alto de l’Angliru", 6, {12.3, 84, 1248, 246})),
                   inAccount(ride("sample-4", "SAMPLE · Hogpen Gap", 33, {11.8, 49, 402, 198}))};
  // Appended after the hand-made rides, so inAccount isn't in date order: days 2, 6 and 33 come
  // before day 3.
  addHistory(log.inAccount);
  return log;
}

std::vector<pv::RideSample> sampleRideSamples(const RideRow& row) {
  return sampleRideSamples({row.id, row.durationS / 60, row.avgPowerW, row.distanceM / 1000, row.ascentM});
}

std::vector<pv::RideSample> sampleRideSamples(const LoggedSample& ride) {
  Numbers numbers(pv::fnv1a32(ride.seed));
  // The style is 0, 1 or 2, as next() stays below 1. A ride of no length has a count of 0 and
  // gives no samples; the max() calls below then keep the divisions from zero.
  const int count = static_cast<int>(ride.minutes * 60), style = static_cast<int>(numbers.next() * 3);
  const double baseSpeed = ride.km * 1000 / std::max(count, 1), climb = ride.ascentM / std::max(count, 1);
  double heartRate = 105, altitude = 300, distance = 0;
  std::vector<pv::RideSample> samples;
  for (int i = 0; i < count; ++i) {
    const double along = static_cast<double>(i) / count;
    double effort = std::sin(12 * along) * 0.06 + 0.98;  // steady
    // Rolling effort with nine surges, each over the first 18% of a ninth of the ride.
    if (style == 0) effort = std::sin(31 * along) * 0.14 + 0.92 + (fraction(9 * along) < 0.18 ? 0.35 : 0);
    // A warm-up over the first 15%, then intervals a sixth of the ride long, hard for 55% of each.
    // Halfway, 6 * 0.35 = 2.1 leaves 0.1, which is hard.
    if (style == 1) effort = along < 0.15 ? 0.7 : fraction(6 * (along - 0.15)) < 0.55 ? 1.28 : 0.62;
    if (along > 0.93) effort *= 0.6;

    const double power = std::max(0.0, (numbers.next() * 0.14 + 0.93) * effort * ride.avgPowerW);
    // Closes 3% of the gap to a target each second, so the pulse lags behind power. 200 W aims at
    // 52 + 95 = 147, and the power part drifts up by 7.2% in an hour. The running value stays
    // unrounded: rounded, it would stop moving once the gap was about 16 beats.
    heartRate += (power * 0.26 * (1 + 0.00002 * (i + 1)) + 95 - heartRate) * 0.03;
    const double speed = (effort * 0.4 + 0.6) * baseSpeed;
    distance += speed;
    // The random factor averages 1. The road falls for about a quarter of the ride, and the 1.4
    // makes up for it, so the metres climbed come out near ascentM.
    altitude += (numbers.next() * 1.6 + 0.2) * climb * (std::sin(9 * along) > -0.4 ? 1.4 : -0.6);
    const double cadence = std::round(numbers.next() * 4 + (effort - 1) * 10 + 82);
    samples.push_back({static_cast<double>(i), std::round(power), std::round(heartRate), cadence, speed,
                       altitude, distance});
  }
  return samples;
}

}  // namespace pvw
