#pragma once
#include <array>
#include <map>
#include <string>
#include <vector>

#include "pv/training/course_profile.h"

// How hard to ride where: the power for each class of slope that brings a rider over a road in a given time,
// or in the least time for a given effort. Steady riding without wind; watts, seconds and metres.
namespace pv {

struct PaceRider {
  double ftp = 200;
  double massKg = 84;  // with the bicycle
  double crr = 0.004;  // rolling resistance
  double cda = 0.32;   // drag area, m²

  bool operator==(const PaceRider&) const = default;
};

struct PaceClassRow {
  bool present = false;  // on this road
  bool coast = false;    // faster than anybody pedals
  double power = 0, length = 0, time = 0;
  bool hasExact = false;
};

struct PaceSection {
  int kind = 0;  // 1 a climb, -1 a descent, 0 flat
  double start = 0, end = 0;
  double grade = 0;
  double time = 0, power = 0;
  double clock = 0;  // planned time at its end
};

using ExactPowers = std::map<int, double>;  // by whole percents

struct PacePlan {
  bool valid = false;
  std::string message;  // for the rider; may be empty
  double totalTime = 0;
  double goal = 0;  // 0: an effort was given
  double normalisedPower = 0, averagePower = 0;
  double intensity = 0, tss = 0, workKj = 0;
  double length = 0;
  std::array<PaceClassRow, gradientClassCount> classes = {};
  std::array<double, gradientClassCount> classPower = {};  // also of classes that the road doesn't have
  std::vector<float> timeTable;                            // elapsed at every step, from 0 to the finish
  double step = 10;
  std::vector<PaceSection> sections;
  ExactPowers exact;

  double timeAt(double distance) const;
  double distanceAt(double time) const;
  // The exact power for a slope, else its class's.
  double powerFor(double gradient) const;
  bool isExact(double gradient) const;
};

PacePlan planAtEffort(const CourseProfile& profile, const PaceRider& rider, double shareOfFtp);
PacePlan planForTime(const CourseProfile& profile, const PaceRider& rider, double goal);
// The rider's own powers at some slopes; what is no power is left out.
PacePlan applyExactPowers(const PacePlan& base, const ExactPowers& exact, const CourseProfile& profile,
                          const PaceRider& rider);

double timeAtSteadyPower(const CourseProfile& profile, const PaceRider& rider, double power);
double speedAtPower(double power, double gradient, const PaceRider& rider, double airDensity);
double airDensityAt(double elevation);

}  // namespace pv
