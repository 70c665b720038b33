#pragma once
#include "pv/route/route_line.h"

namespace pv {

// What decides how steep the road feels.
struct TrainerGradeInput {
  const RouteLine* line = nullptr;  // none: no stage is loaded, and setGradePercent counts
  float distanceM = 0;
  double speedMps = 0;
  float leadSeconds = 2;  // trainers take a moment to answer
  bool looped = false;
  double crr = 0.004;
  float setGradePercent = 0;
  double difficulty = 1;  // 0 to 1, the rider's choice
};

// The grade that a smart trainer is told, as a fraction: the road a little ahead, with rough ground as a
// steeper road.
double trainerGrade(const TrainerGradeInput& input);

// How many times the ordinary rolling resistance the road has at a line distance: 1 on asphalt.
double surfaceFactor(const RouteLine& line, float distanceM);

}  // namespace pv
