/*
 * Finds a power for each gradient class so that the ride meets an effort or a finishing time.
 * choose weighs time against strain for one exchange rate between them. planAtEffort and
 * planForTime try the two extreme rates first and search between them only if the wish lies there;
 * finish then turns the choice into a plan and has layOutPlan fill it. applyExactPowers puts
 * single powers over such a plan and lays it out again.
 */
#include "pv/training/pace_plan.h"

#include <algorithm>
#include <cmath>

#include "pace_model.h"

namespace pv {
namespace {

// What a second is worth against strain: the least gives nearly the fastest ride, the most the easiest.
constexpr double leastStrain = 1e-6, mostStrain = 1e8;

// Classes that the road lacks keep a power of 0 here until finish borrows one.
struct Choice {
  std::array<double, gradientClassCount> powers = {};
  double time = 0, normalisedPower = 0;
};

// The power with the least cost, by golden sections.
template <typename Cost>
double cheapest(double highest, Cost cost) {
  // With this ratio one of the two old probes is also a probe of the smaller interval, so each
  // round calls cost once. The result is sure only if the cost falls and then rises.
  const double ratio = (std::sqrt(5.0) - 1) / 2;
  double low = 0, high = highest;
  double a = high - ratio * (high - low), b = low + ratio * (high - low);
  double costA = cost(a), costB = cost(b);
  // Stops within 0.05 W, which takes 19 rounds from 375 W.
  for (int i = 0; i < 100 && high - low > 0.05; ++i) {
    if (costA < costB) {
      // The order matters: high takes the old b before b takes the old a.
      high = b, b = a, costB = costA;
      a = high - ratio * (high - low);
      costA = cost(a);
    } else {
      low = a, a = b, costA = costB;
      b = low + ratio * (high - low);
      costB = cost(b);
    }
  }
  return (low + high) / 2;
}

// The cost is a sum over the classes, so each class finds its own least cost apart from the
// others. At a strain of 1, a second at FTP counts double and a second at half of FTP counts 1.06.
Choice choose(const ClassBins& road, double strain) {
  const double ftp = road.rider.ftp;
  const auto relative = [&](double power) { return std::pow(power / ftp, 4); };
  Choice choice;
  double fourth = 0;
  for (int c = 0; c < gradientClassCount; ++c) {
    if (road.bins[static_cast<std::size_t>(c)].empty()) continue;
    // No class is planned above 150% of FTP.
    const double power =
        cheapest(1.5 * ftp, [&](double p) { return (1 + strain * relative(p)) * road.time(c, p); });
    const double time = road.time(c, power);
    choice.powers[static_cast<std::size_t>(c)] = power;
    choice.time += time;
    fourth += relative(power) * time;
  }
  if (choice.time > 0) choice.normalisedPower = ftp * std::pow(fourth / choice.time, 0.25);
  return choice;
}

// tooHard(choice) says on which side of the wish it is; found(choice) ends the search.
template <typename TooHard, typename Found>
Choice search(const ClassBins& road, TooHard tooHard, Found found) {
  double low = leastStrain, high = mostStrain;
  Choice choice;
  for (int i = 0; i < 70; ++i) {
    // The limits lie fourteen powers of ten apart, so the geometric mean halves the range evenly;
    // the first try is 10. More strain makes a ride easier, so a choice that is too hard raises
    // the lower limit. If found never agrees, the last of the 70 tries is returned.
    const double strain = std::sqrt(low * high);
    choice = choose(road, strain);
    if (found(choice)) break;
    (tooHard(choice) ? low : high) = strain;
  }
  return choice;
}

// Where the road lacks a class, the most alike one that it has sets the power.
constexpr std::array<std::array<int, gradientClassCount - 1>, gradientClassCount> alike = {
    {{1, 2, 3, 4, 5, 6, 7, 8},
     {0, 2, 3, 4, 5, 6, 7, 8},
     {1, 3, 0, 4, 5, 6, 7, 8},
     {2, 4, 1, 5, 0, 6, 7, 8},
     {3, 5, 2, 6, 1, 7, 0, 8},
     {4, 6, 3, 7, 2, 8, 1, 0},
     {5, 7, 4, 8, 3, 2, 1, 0},
     {6, 8, 5, 4, 3, 2, 1, 0},
     {7, 6, 5, 4, 3, 2, 1, 0}}};

// Gives every class a power, even those this road lacks, so that powerFor has an answer for any
// gradient.
PacePlan finish(const Choice& choice, const ClassBins& road, const CourseProfile& profile) {
  PacePlan plan;
  plan.valid = true;
  plan.length = profile.length;
  plan.classPower = choice.powers;
  for (int c = 0; c < gradientClassCount; ++c) {
    const auto i = static_cast<std::size_t>(c);
    const auto isThere = [&](int other) { return !road.bins[static_cast<std::size_t>(other)].empty(); };
    PaceClassRow& row = plan.classes[i];
    row.present = isThere(c);
    if (!row.present) {
      const auto like = std::find_if(alike[i].begin(), alike[i].end(), isThere);
      plan.classPower[i] = like == alike[i].end() ? 0 : choice.powers[static_cast<std::size_t>(*like)];
    }
    row.power = plan.classPower[i];
    if (!row.present) continue;
    row.length = road.length(c);
    row.time = road.time(c, row.power);
    // secondsFor counts no speed above fastestMs, so where every bin reaches it more power would
    // save no time.
    row.coast = c >= flatClass && road.rollsFast(c, row.power);
  }
  // Comes last because it reads the class powers and the present flags set above.
  layOutPlan(plan, profile, road.rider);
  return plan;
}

// The limit falls with the length of the ride: three hours allow 0.88 and 0.03 on top, so 0.92 is
// warned about. A message already there is kept, which is why planForTime sets its own first.
void warnIfTooHard(PacePlan& plan) {
  const double hours = plan.totalTime / 3600;
  const double holdable = hours <= 1 ? 1 : hours <= 2 ? 0.95 : hours <= 4 ? 0.88 : 0.8;
  if (plan.message.empty() && plan.intensity > holdable + 0.03) {
    plan.message =
        "This is harder than most riders can hold for that long. Check your FTP or pick a slower time.";
  }
}

// Both choose and the strain divide by the FTP, so it has to be above zero.
bool canPlan(const CourseProfile& profile, const PaceRider& rider) {
  return profile.usable() && rider.ftp > 0 && rider.massKg > 0;
}

PacePlan refused() {
  PacePlan plan;
  plan.message = "No course profile or rider data.";
  return plan;
}

}  // namespace

PacePlan planAtEffort(const CourseProfile& profile, const PaceRider& rider, double shareOfFtp) {
  if (!canPlan(profile, rider)) return refused();
  const ClassBins road(profile, rider);
  const double wanted = std::clamp(shareOfFtp, 0.3, 1.3) * rider.ftp;
  Choice choice = choose(road, leastStrain);
  // The least strain gives the hardest ride on offer. A wish at or above it gets that ride, one at
  // or below the easiest gets the easiest, and only a wish between them is searched for, to within
  // 0.05 W.
  if (wanted < choice.normalisedPower) {
    choice = choose(road, mostStrain);
    if (wanted > choice.normalisedPower) {
      choice = search(
          road, [&](const Choice& c) { return c.normalisedPower > wanted; },
          [&](const Choice& c) { return std::abs(c.normalisedPower - wanted) < 0.05; });
    }
  }
  PacePlan plan = finish(choice, road, profile);
  warnIfTooHard(plan);
  return plan;
}

PacePlan planForTime(const CourseProfile& profile, const PaceRider& rider, double goal) {
  if (!canPlan(profile, rider) || !(goal > 0)) return refused();
  const ClassBins road(profile, rider);
  const Choice fastest = choose(road, leastStrain);
  Choice choice = fastest;
  // A goal no slower than the fastest choice keeps that choice, and one slower than the easiest
  // gets the easiest. Between them the search stops within a quarter of a second.
  if (goal > fastest.time) {
    choice = choose(road, mostStrain);
    if (goal < choice.time) {
      choice = search(
          road, [&](const Choice& c) { return c.time < goal; },
          [&](const Choice& c) { return std::abs(c.time - goal) < 0.25; });
    }
  }
  PacePlan plan = finish(choice, road, profile);
  plan.goal = goal;
  // Missing the goal by less than a second brings no message.
  if (goal <= fastest.time - 1)
    plan.message =
        "That time is faster than this course can be ridden at 150% of your FTP. This is the fastest plan.";
  warnIfTooHard(plan);
  return plan;
}

PacePlan applyExactPowers(const PacePlan& base, const ExactPowers& exact, const CourseProfile& profile,
                          const PaceRider& rider) {
  PacePlan plan = base;
  // The given powers replace those of base instead of adding to them.
  plan.exact.clear();
  for (const auto& [percent, power] : exact) {
    // Entries outside these ranges are left out without a message.
    if (percent >= leastPercent && percent <= mostPercent && power >= 0 && power <= 2500)
      plan.exact[percent] = power;
  }
  if (!base.valid || plan.exact.empty()) return base;
  // Times, totals and sections are worked out anew, while goal and message stay those of base.
  layOutPlan(plan, profile, rider);
  return plan;
}

}  // namespace pv
