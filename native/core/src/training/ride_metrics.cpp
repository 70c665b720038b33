/*
 * Works out the figures of a ride from its samples: power, heart rate, climbing and training load.
 * rideSamplesFromFit decodes a file and marks impossible powers, then computeRideMetrics spreads
 * the samples to one entry per second, so that counting entries counts seconds. addPower has to
 * run before addHeartRate, which divides the normalised power by the mean heart rate. When only
 * averages are known, estimateRideMetrics fills the same result without samples.
 */
#include "pv/training/ride_metrics.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "pv/base/number.h"
#include "pv/rides/fit.h"
#include "pv/training/training_load.h"

namespace pv {
namespace {

// Keeps a value that sits exactly on a limit on the right side of it, in spite of rounding in the
// product.
constexpr double tolerance = 1e-9;
constexpr std::array<double, 6> powerZoneEnds = {0.55, 0.75, 0.90, 1.05, 1.20, 1.50};  // shares of the FTP
constexpr std::array<double, 4> heartZoneEnds = {0.6, 0.7, 0.8, 0.9};  // shares of the highest heart rate

// Counts the ends that the value exceeds, so a value on an end belongs to the lower zone. With an
// FTP of 200, 150 W passes 110 but not 150 and lands in zone 1. A value above the last end gives
// N, so the array it indexes needs N + 1 places: seven for power, five for heart rate.
template <std::size_t N>
std::size_t zoneOf(double value, double threshold, const std::array<double, N>& ends) {
  std::size_t zone = 0;
  while (zone < N && value > ends[zone] * threshold + tolerance) ++zone;
  return zone;
}

// Sums from the start, so that the mean of any window is two look-ups.
class PowerSums {
 public:
  // The extra 0 in front lets a window start at the first second without a special case. Powers of
  // 100, 200 and 300 give 0, 100, 300 and 600, and the mean of the last two is (600 - 100) / 2 =
  // 250.
  explicit PowerSums(const std::vector<double>& power) : sums_(power.size() + 1) {
    for (std::size_t i = 0; i < power.size(); ++i) sums_[i + 1] = sums_[i] + power[i];
  }
  std::size_t seconds() const { return sums_.size() - 1; }
  double total() const { return sums_.back(); }
  // Needs 0 < window <= end <= seconds(). The indexes are unsigned, so a longer window would wrap
  // round instead of going below 0.
  double meanBefore(std::size_t end, std::size_t window) const {
    return (sums_[end] - sums_[end - window]) / static_cast<double>(window);
  }

 private:
  std::vector<double> sums_;
};

// Takes the mean of each 30 s window to the fourth power, averages these and takes the fourth
// root, so hard stretches weigh more than easy ones. If half the windows are at 100 W and half at
// 300 W, the result is about 253 W, not 200.
double normalizedPower(const PowerSums& sums) {
  const std::size_t window = 30, seconds = sums.seconds();
  // Too short for a single window, so the plain mean has to do. It divides by the length, which is
  // above 0 because computeRideMetrics returns early when there are no seconds.
  if (seconds < window) return sums.total() / static_cast<double>(seconds);
  double fourth = 0;
  for (std::size_t end = window; end <= seconds; ++end) fourth += std::pow(sums.meanBefore(end, window), 4);
  // A ride of 60 s has 60 - 30 + 1 = 31 windows.
  return std::pow(fourth / static_cast<double>(seconds - window + 1), 0.25);
}

std::vector<PowerCurvePoint> powerCurve(const PowerSums& sums) {
  std::vector<PowerCurvePoint> curve;
  for (const std::int32_t duration : powerCurveDurations) {
    const auto window = static_cast<std::size_t>(duration);
    // Stopping here relies on powerCurveDurations being in rising order. Durations longer than the
    // ride get no point, and bestPower answers -1 for them.
    if (window > sums.seconds()) break;
    double best = 0;
    for (std::size_t end = window; end <= sums.seconds(); ++end)
      best = std::max(best, sums.meanBefore(end, window));
    curve.push_back({duration, best});
  }
  return curve;
}

// Expects one power per entry of seconds, with missing values already raised to 0, and an FTP
// above 0.
void addPower(RideMetrics& m, const std::vector<RideSample>& seconds, const std::vector<double>& power) {
  const double ftp = m.ftpUsedW;
  for (std::size_t i = 0; i < power.size(); ++i) {
    const double watts = power[i];
    m.maxPowerW = std::max(m.maxPowerW, watts);
    // Each entry is one second, so watts add up as joules: 100 s at 50 W above the FTP make 5 kJ.
    if (watts > ftp) m.kjAboveFtp += (watts - ftp) / 1000;
    if (seconds[i].speed > 0.5 && watts < 1) ++m.coastingS;
    ++m.powerZoneS[zoneOf(watts, ftp, powerZoneEnds)];
    // Counted beside the zones, not instead of them, as the band lies across two: with an FTP of
    // 200 it runs from 168 to 194 W, and the zones part at 180 W.
    if (watts >= ftp * 0.84 - tolerance && watts <= ftp * 0.97 + tolerance) ++m.sweetSpotS;
  }
  const PowerSums sums(power);
  m.avgPowerW = sums.total() / m.movingS;
  m.workKj = sums.total() / 1000;
  m.normalizedPowerW = normalizedPower(sums);
  m.intensityFactor = m.normalizedPowerW / ftp;
  // An hour at FTP makes 100. An hour at 200 W with an FTP of 250 has an intensity of 0.8 and
  // makes 64.
  m.powerLoad = m.normalizedPowerW * m.movingS * m.intensityFactor / (ftp * 3600) * 100;
  if (m.avgPowerW > 0) m.variabilityIndex = m.normalizedPowerW / m.avgPowerW;
  m.powerCurve = powerCurve(sums);
  // The answer is -1 for a ride under 20 minutes, and eftpW then keeps its default. A best of 300
  // W gives 285 W.
  const double twentyMinutes = m.bestPower(1200);
  if (twentyMinutes >= 0) m.eftpW = 0.95 * twentyMinutes;

  const auto& zone = m.powerZoneS;
  // Folds the seven zones into three: up to 75 % of the FTP, up to 105 %, and above.
  const DistributionResult distribution =
      classifyDistribution(zone[0] + zone[1], zone[2] + zone[3], zone[4] + zone[5] + zone[6]);
  m.distributionClass = distribution.distributionClass;
  m.polarizationIndex = distribution.polarizationIndex;
}

// One second that has a heart rate, not one heartbeat. powerPerBeat also uses it to hold its sums.
struct Beat {
  double power = 0, rate = 0;
};

// Divides the sums instead of averaging the ratio of each second, and gives 0 for an empty list.
double powerPerBeat(std::span<const Beat> beats) {
  Beat sum;
  for (const Beat& beat : beats) {
    sum.power += beat.power;
    sum.rate += beat.rate;
  }
  return sum.rate > 0 ? sum.power / sum.rate : 0;
}

void addHeartRate(RideMetrics& m, const std::vector<RideSample>& seconds, const std::vector<double>& power,
                  double maxHr, double restHr) {
  std::vector<Beat> beats;
  // At least 1, so that equal highest and resting rates don't divide by 0.
  const double reserve = std::max(maxHr - restHr, 1.0);
  double sum = 0;
  for (std::size_t i = 0; i < seconds.size(); ++i) {
    const double rate = seconds[i].heartRate;
    if (!(rate > 0)) continue;
    beats.push_back({power[i], rate});
    sum += rate;
    m.maxHeartRate = std::max(m.maxHeartRate, rate);
    ++m.hrZoneS[zoneOf(rate, maxHr, heartZoneEnds)];
    const double effort = std::clamp((rate - restHr) / reserve, 0.0, 1.0);
    // Dividing by 60 turns a weight per minute into one per second. Resting at 50 with a highest
    // rate of 190, a minute at 120 is an effort of 0.5 and adds about 0.84.
    m.trimp += 0.64 * effort * std::exp(1.92 * effort) / 60;
  }
  if (beats.empty()) {  // every second with a heart rate was thinned out
    m.hasHeartRate = false;
    return;
  }
  const auto count = static_cast<double>(beats.size());
  m.avgHeartRate = sum / count;
  // Takes 90 % of the highest rate as the threshold, 171 for 190, and counts only the seconds that
  // had a heart rate.
  m.hrLoad = intensityLoad(m.avgHeartRate, count, 0.9 * maxHr);
  if (!m.hasPower) return;

  m.powerHrRatio = powerPerBeat(beats);
  m.efficiencyFactor = m.normalizedPowerW / m.avgHeartRate;
  // Halves of a ride with less than ten minutes of heart rate aren't compared, and hasDecoupling
  // stays unset.
  if (beats.size() < 600) return;
  const std::span<const Beat> all(beats);
  const double first = powerPerBeat(all.first(beats.size() / 2));
  if (!(first > 0)) return;
  // Positive when the second half gave less power per beat: 1.6 and then 1.52 make 5 %.
  m.decouplingPct = (first - powerPerBeat(all.subspan(beats.size() / 2))) / first * 100;
  m.hasDecoupling = true;
}

}  // namespace

// Measures from a reference height that moves only when a change counts, so small steps add up
// instead of getting lost: from 100 m, 100.6 is ignored and 101.2 then adds 1.2. A descent that
// counts moves the reference down and adds nothing.
void AscentCounter::add(double altitudeM, double seconds) {
  constexpr double jumpM = 30, jumpS = 10;  // files with few points climb as much in more time
  const double since = seconds - std::exchange(at_, seconds);
  // The first height, and a leap of more than 30 m in under 10 s, become the new reference. The
  // change is then 0, so neither counts as climbing.
  if (!reference_ || (altitudeM - *reference_ > jumpM && since < jumpS)) reference_ = altitudeM;
  const double change = altitudeM - *reference_;
  // The two modes differ only for a change of exactly one metre.
  const bool counts = step_ == AscentStep::OneMetreOrMore ? std::abs(change) >= 1 : std::abs(change) > 1;
  if (!counts) return;
  total_ += std::max(change, 0.0);
  reference_ = altitudeM;
}

// An hour at the threshold makes 100, and half an hour at 90 % of it 0.5 x 0.81 x 100 = 40.5. The
// negated tests turn away NaN as well.
double intensityLoad(double value, double seconds, double threshold) {
  if (!(threshold > 0) || !(value > 0)) return 0;
  const double share = value / threshold;
  return seconds / 3600 * share * share * 100;
}

void dropImpossiblePower(std::vector<RideSample>& samples) {
  for (RideSample& sample : samples)
    if (!(sample.power <= highestPowerW)) sample.power = -1;
}

std::vector<RideSample> expandToSeconds(const std::vector<RideSample>& samples) {
  const auto secondOf = [](double t) { return toInt64(std::floor(t + 0.5)); };
  std::vector<RideSample> seconds;
  seconds.reserve(samples.size());
  for (std::size_t i = 0; i < samples.size(); ++i) {
    const double t = samples[i].t, next = i + 1 < samples.size() ? samples[i + 1].t : t + 1;
    // Not the gap is rounded, or 40 minutes with a sample every 2.4 s would become 33.
    const std::int64_t copies = next - t > 10 ? 1 : secondOf(next) - secondOf(t);
    for (std::int64_t copy = 0; copy < copies; ++copy) seconds.push_back(samples[i]);
  }
  return seconds;
}

RideMetrics computeRideMetrics(const std::vector<RideSample>& samples, double ftp, double maxHr,
                               double restHr) {
  RideMetrics m;
  m.ftpUsedW = ftp;
  // The result stays without valid set when there are no samples or no FTP to measure against.
  if (samples.empty() || !(ftp > 0)) return m;
  const std::vector<RideSample> seconds = expandToSeconds(samples);
  if (seconds.empty()) return m;

  m.valid = true;
  m.movingS = static_cast<double>(seconds.size());
  // The last sample stands for a second of its own, so samples from 0 to 59 make 60 s.
  m.elapsedS = samples.back().t - samples.front().t + 1;
  m.distanceM = std::max(samples.back().distance - samples.front().distance, 0.0);
  AscentCounter ascent(AscentStep::MoreThanOneMetre);
  // Uses the samples as recorded, because the climbing test needs their real times. A power of 0
  // proves that there was a meter, while -1 doesn't.
  for (const RideSample& sample : samples) {
    if (sample.altitude > -1000) ascent.add(sample.altitude, sample.t);
    m.hasPower |= sample.power >= 0;
    m.hasHeartRate |= sample.heartRate > 0;
  }
  m.ascentM = ascent.totalM();

  std::vector<double> power(seconds.size());
  double cadence = 0, turning = 0;
  for (std::size_t i = 0; i < seconds.size(); ++i) {
    // Missing powers count as 0 W from here on, in the averages as well as in the zones.
    power[i] = std::max(seconds[i].power, 0.0);
    if (!(seconds[i].cadence > 0)) continue;
    cadence += seconds[i].cadence;
    ++turning;
  }
  // The mean covers only the seconds in which the cranks turned.
  if (turning > 0) m.avgCadence = cadence / turning;
  if (m.hasPower) addPower(m, seconds, power);
  if (m.hasHeartRate) addHeartRate(m, seconds, power, maxHr, restHr);
  m.load = m.hasPower ? m.powerLoad : m.hrLoad;
  return m;
}

RideMetrics estimateRideMetrics(double avgPowerW, double seconds, double distanceM, double ascentM,
                                double avgHeartRate, double ftp) {
  RideMetrics m;
  m.estimated = true;
  m.ftpUsedW = ftp;
  m.distanceM = distanceM;
  m.ascentM = ascentM;
  m.valid = seconds > 0;
  m.elapsedS = m.movingS = seconds;
  m.hasPower = avgPowerW > 0;
  // The average also stands in for the normalised power, which is why the variability index is 1
  // when there is power.
  m.avgPowerW = m.normalizedPowerW = avgPowerW;
  if (ftp > 0) m.intensityFactor = avgPowerW / ftp;
  m.workKj = avgPowerW * seconds / 1000;
  m.variabilityIndex = m.hasPower ? 1 : 0;
  m.load = m.powerLoad = intensityLoad(avgPowerW, seconds, ftp);
  m.hasHeartRate = avgHeartRate > 0;
  m.avgHeartRate = avgHeartRate;
  return m;
}

// Finds exact durations only. The -1 tells a missing duration from a best of 0 W.
double RideMetrics::bestPower(std::int32_t durationS) const {
  for (const PowerCurvePoint& point : powerCurve)
    if (point.durationS == durationS) return point.watts;
  return -1;
}

std::vector<RideSample> rideSamples(const std::vector<FitSample>& records) {
  std::vector<RideSample> samples;
  samples.reserve(records.size());
  for (const FitSample& s : records) {
    // A record without a distance would else end the ride at 0 m.
    const double distance = s.hasDistance || samples.empty() ? s.distance : samples.back().distance;
    samples.push_back({s.t, s.power, s.heartRate, s.cadence, s.speed, s.altitude, distance});
  }
  return samples;
}

std::optional<std::vector<RideSample>> rideSamplesFromFit(std::span<const unsigned char> bytes,
                                                          std::string& error) {
  const std::optional<FitActivity> activity = decodeFitActivity(bytes, error);
  if (!activity) return std::nullopt;
  std::vector<RideSample> samples = rideSamples(*activity);
  // computeRideMetrics doesn't filter powers itself, so they are marked here before anyone sees
  // the samples.
  dropImpossiblePower(samples);
  return samples;
}

}  // namespace pv
