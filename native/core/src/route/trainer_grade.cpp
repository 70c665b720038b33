/*
 * Works out the slope a trainer should imitate, as a fraction scaled by the difficulty. Without a
 * route line it is the set percentage; with one it is the grade ahead plus the surface's extra
 * rolling resistance.
 */
#include "pv/route/trainer_grade.h"

#include "pv/route/grade_ahead.h"

namespace pv {

double surfaceFactor(const RouteLine& line, float distanceM) {
  if (line.surfaces.empty()) return 1;
  const double at = line.sourceDistance(distanceM);
  // The ranges must be sorted by start, since the search stops at the first one that begins later.
  for (const RoadSurfaceRange& range : line.surfaces) {
    if (at < range.from) break;
    if (at < range.to) return range.resistanceFactor;
  }
  return 1;
}

double trainerGrade(const TrainerGradeInput& input) {
  if (!input.line) return input.setGradePercent / 100.0 * input.difficulty;
  const double grade = gradeAhead(*input.line, input.distanceM, static_cast<float>(input.speedMps),
                                  input.leadSeconds, input.looped);
  // Extra resistance expressed as percent of slope: a factor of 1.5 with a crr of 0.004 adds 0.2.
  const double rough = (surfaceFactor(*input.line, input.distanceM) - 1) * input.crr * 100;
  return (grade + rough) / 100 * input.difficulty;
}

}  // namespace pv
