#pragma once
#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "pv/base/json.h"

// The training figures of one ride.
namespace pv {

struct FitSample;

// One moment of a ride as the metrics read it.
struct RideSample {
  double t = 0;          // seconds, increasing
  double power = 0;      // watts; negative when not recorded
  double heartRate = 0;  // bpm; 0 when not recorded
  double cadence = 0;    // rpm; 0 and less are not counted
  double speed = 0;      // m/s
  double altitude = 0;   // metres; -1000 and less when not recorded
  double distance = 0;   // metres since the start
};

struct PowerCurvePoint {
  std::int32_t durationS = 0;
  double watts = 0;  // the best mean over any window so long
};

// The windows of a power curve, in its order.
inline constexpr std::array<std::int32_t, 28> powerCurveDurations = {
    1,   2,   3,   5,   8,   10,   15,   20,   30,   45,   60,   90,    120,   180,
    240, 300, 420, 600, 900, 1200, 1800, 2700, 3600, 5400, 7200, 10800, 14400, 18000};

struct RideMetrics {
  bool valid = false;
  double elapsedS = 0;   // with pauses
  double movingS = 0;    // without pauses of more than ten seconds
  double coastingS = 0;  // rolling without pedalling
  double distanceM = 0;
  double ascentM = 0;
  bool hasPower = false;
  bool hasHeartRate = false;

  double avgPowerW = 0, maxPowerW = 0, normalizedPowerW = 0;
  double intensityFactor = 0;  // normalised power as a share of the FTP
  double load = 0;             // what the fitness model adds up: by power, else by heart rate
  double powerLoad = 0, hrLoad = 0;
  double variabilityIndex = 0;
  double workKj = 0, kjAboveFtp = 0;
  std::array<double, 7> powerZoneS = {};
  double sweetSpotS = 0;
  std::vector<PowerCurvePoint> powerCurve;
  double eftpW = 0;  // the FTP that the ride speaks for; 0 when it was too short

  double avgHeartRate = 0, maxHeartRate = 0;
  std::array<double, 5> hrZoneS = {};
  double trimp = 0;             // training impulse
  double powerHrRatio = 0;      // watts per beat
  double efficiencyFactor = 0;  // the same from the normalised power
  double decouplingPct = 0;     // how much power per beat fell in the second half
  bool hasDecoupling = false;

  double avgCadence = 0;
  std::string distributionClass;  // see classifyDistribution
  double polarizationIndex = 0;
  double ftpUsedW = 0;
  bool estimated = false;  // from totals, not from samples

  double bestPower(std::int32_t durationS) const;  // -1 when the curve has no such point

  // The compact form in which ride records keep it, as "summary"."an". None when the value is not one.
  Json toJson() const;
  static std::optional<RideMetrics> fromJson(const Json& value);
};

// Not valid without samples or without an FTP. maxHr must be above 0.
RideMetrics computeRideMetrics(const std::vector<RideSample>& samples, double ftp, double maxHr,
                               double restHr);
RideMetrics estimateRideMetrics(double avgPowerW, double seconds, double distanceM, double ascentM,
                                double avgHeartRate, double ftp);

// No rider has more: a power above it is a fault of a meter or a file. One second of it would ruin the figures of
// a whole log.
inline constexpr double highestPowerW = 2500;
// Such a power counts as not recorded. For samples of any file, before anything is worked out.
void dropImpossiblePower(std::vector<RideSample>& samples);

// One sample for each second: held over short gaps, thinned out in bursts, once for a pause.
std::vector<RideSample> expandToSeconds(const std::vector<RideSample>& samples);

// The records of a FIT file, one for one.
std::vector<RideSample> rideSamples(const std::vector<FitSample>& records);
// None when the bytes are no readable FIT file; error then has the text for the rider.
[[nodiscard]] std::optional<std::vector<RideSample>> rideSamplesFromFit(std::span<const unsigned char> bytes,
                                                                        std::string& error);

// The load of so many seconds at a value (watts, beats) measured against its threshold.
double intensityLoad(double value, double seconds, double threshold);

// The climbing in a row of altitudes, blind to changes of a metre, which are noise, and to jumps: where a road begins
// again it may lie higher than at its end. Two rules are in use for a change of exactly a metre.
enum class AscentStep { MoreThanOneMetre, OneMetreOrMore };
class AscentCounter {
 public:
  explicit AscentCounter(AscentStep step) : step_(step) {}
  void add(double altitudeM, double seconds);
  double totalM() const { return total_; }

 private:
  AscentStep step_;
  std::optional<double> reference_;
  double at_ = 0;  // seconds, of the last altitude
  double total_ = 0;
};

}  // namespace pv
