#pragma once
#include <string>
#include <vector>

#include "pv/base/json.h"
#include "pv/training/ride_metrics.h"

// A made-up rider's log, for pictures: the same on every run.
namespace pvw {

struct RideRow;

struct SampleLog {
  std::vector<pv::Json> onThisPc, inAccount;
};
SampleLog sampleLog();

// One sample a second.
struct LoggedSample {
  std::string seed;  // the ride's id
  double minutes = 0, avgPowerW = 0, km = 0, ascentM = 0;
};
std::vector<pv::RideSample> sampleRideSamples(const LoggedSample& ride);
std::vector<pv::RideSample> sampleRideSamples(const RideRow& row);

}  // namespace pvw
