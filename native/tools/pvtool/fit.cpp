/*
 * Reads a FIT activity, prints its metrics and then a table of its first samples, at most ten.
 */
#include "pv/rides/fit.h"

#include <cstdio>

#include "metrics_text.h"
#include "pv/base/file.h"
#include "shared/command.h"

int fitCommand(tools::Arguments& arguments) {
  const std::string path = arguments.next().value_or("");
  const double ftp = arguments.number("--ftp", 200);
  pv::Bytes bytes;
  // Worded in advance for a failed read; printMetrics gets the same string for its own errors.
  std::string error = "cannot read " + path;
  if (!pv::readFile(path, bytes) || !printMetrics(bytes, ftp, error)) {
    std::fprintf(stderr, "%s\n", error.c_str());
    return 1;
  }
  const auto samples = pv::decodeFitActivity(bytes, error);
  std::printf("\n       s        m   km/h  watts    bpm    rpm  height\n");
  for (std::size_t i = 0; i < samples->size() && i < 10; ++i) {
    const pv::FitSample& s = (*samples)[i];
    // The factor 3.6 turns metres per second into km/h: 10 is shown as 36.0.
    std::printf("%8.0f %8.1f %6.1f %6.0f %6.0f %6.0f %7.1f\n", s.t, s.distance, s.speed * 3.6, s.power,
                s.heartRate, s.cadence, s.altitude);
  }
  return 0;
}
