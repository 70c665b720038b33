#pragma once
#include <vector>

#include "pv/training/pace_plan.h"

// What planning a road's powers works with; private to this folder.
namespace pv {

inline constexpr double gravity = 9.81;
inline constexpr double fastestMs = 25;  // nobody is planned to go faster downhill

double secondsFor(double length, double speed);

// All pieces of a road that are alike in slope, as one.
struct SlopeBin {
  double length = 0, gradientSum = 0, densitySum = 0;

  double gradient() const { return gradientSum / length; }
  double density() const { return densitySum / length; }
};

// A road by its classes of slope: a long one costs no more than a short one.
struct ClassBins {
  ClassBins(const CourseProfile& profile, const PaceRider& rider);

  double time(int gradientClass, double power) const;
  double length(int gradientClass) const;
  bool rollsFast(int gradientClass, double power) const;

  std::array<std::vector<SlopeBin>, gradientClassCount> bins;
  PaceRider rider;
};

// Fills times, totals and sections from the powers of the plan.
void layOutPlan(PacePlan& plan, const CourseProfile& profile, const PaceRider& rider);

}  // namespace pv
