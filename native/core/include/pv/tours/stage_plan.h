#pragma once
#include <optional>
#include <string>
#include <vector>

#include "pv/tours/summary.h"

// What a road is worth as the stage of a tour. Distances in metres from the start.
namespace pv::tours {

// A summit that gives mountain points.
struct KomPoint {
  double summitDistance = 0;
  std::string category, name;
  bool summitFinish = false;
};

struct StagePlan {
  double totalDistance = 0, elevationGain = 0;
  std::string kind;  // "flat", "hilly", "mountain"
  bool timeTrial = false;
  std::string racedKind;           // by which it is scored: the same, or "tt"
  std::optional<double> sprintAt;  // the sprint on the way
  std::vector<KomPoint> koms;      // in riding order
  std::vector<double> timeChecks;  // of a time trial, which has nothing else
};

enum class Raced { Together, TimeTrial };
StagePlan planStage(const Summary& road, Raced raced);

// The climbs that count, in riding order.
std::vector<Climb> scoringClimbs(const Summary& road);

}  // namespace pv::tours
