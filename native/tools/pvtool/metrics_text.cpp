/*
 * Decodes the bytes of a FIT file into samples, works out the training figures from them and
 * prints those that are there. Power and heart rate get a line only when the ride has them.
 */
#include "metrics_text.h"

#include <cstdio>

#include "pv/base/format.h"
#include "pv/training/ride_metrics.h"

bool printMetrics(const pv::Bytes& fit, double ftp, std::string& error) {
  constexpr double maxHr = 185, restHr = 60;
  const auto samples = pv::rideSamplesFromFit(fit, error);
  if (!samples) return false;
  const pv::RideMetrics m = pv::computeRideMetrics(*samples, ftp, maxHr, restHr);
  // A file that can be read but gives no figures counts as success; only a failed decode answers
  // false.
  if (!m.valid) {
    std::printf("no samples\n");
    return true;
  }
  std::printf("%s moving, %.2f km, %.0f m up\n", pv::clockText(m.movingS).c_str(), m.distanceM / 1000,
              m.ascentM);
  if (m.hasPower)
    std::printf("%.0f W average, %.0f W normalised, %.0f W at most, %.0f kJ, intensity %.2f\n", m.avgPowerW,
                m.normalizedPowerW, m.maxPowerW, m.workKj, m.intensityFactor);
  if (m.hasHeartRate) std::printf("%.0f bpm average, %.0f bpm at most\n", m.avgHeartRate, m.maxHeartRate);
  std::printf("load %.1f with an FTP of %.0f W%s%s\n", m.load, m.ftpUsedW,
              m.distributionClass.empty() ? "" : ", ", m.distributionClass.c_str());
  return true;
}
