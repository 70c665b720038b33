#pragma once
#include <optional>
#include <string>
#include <vector>

#include "pv/base/json.h"
#include "pv/tours/stage_tracker.h"

// How a stage ended for everybody in it, as it is kept and sent.
namespace pv::tours {

inline constexpr const char* riderId = "me";  // the rider's own id among those of the simulated ones

struct StageRider {
  std::string id;
  std::optional<double> timeS;    // none: did not finish
  std::optional<double> gcTimeS;  // that counts for the general classification
  int place = 0;                  // 1 for the winner, 0 without a finish
  double bonusS = 0;              // taken off the time
  int points = 0, kom = 0;
  double frontS = 0;
};

struct StageResult {
  std::string kind;  // by which it was scored
  std::vector<StageRider> riders;
  std::optional<std::string> combative;
};

// None for what is no result; documents come from the service.
std::optional<StageResult> readStageResult(const Json& field);

// The times that riders had on the way, for the service.
struct CheckTimes {
  std::vector<double> positions;  // of the time checks
  std::vector<std::string> riderIds;
  std::vector<Times> times;  // for each check
};
Json writeStageResult(const StageResult& result, const CheckTimes& checks);

}  // namespace pv::tours
