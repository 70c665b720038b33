/*
 * layOutPlan rides a plan piece by piece and fills its time table, class rows, totals and sections
 * from the speed that each power gives. The sections come from runs of like slope, which
 * mergeShort joins until they are long and few enough. powerFor and isExact need only the powers
 * and serve while the table is being built; timeAt and distanceAt read the finished table in
 * opposite directions.
 */
#include <algorithm>
#include <cmath>

#include "pace_model.h"

// A plan along its road: when the rider is where, and which climbs and descents there are.
namespace pv {
namespace {

// Pieces from begin up to but not including end; kind is 1 for up, -1 for down and 0 for flat.
struct Run {
  int kind = 0;
  std::size_t begin = 0, end = 0;  // pieces

  std::size_t size() const { return end - begin; }
};

int kindOf(double grade) {
  return grade > 0.01 ? 1 : grade < -0.01 ? -1 : 0;
}

std::vector<Run> runsOf(const CourseProfile& profile, std::size_t count, double step) {
  // A whole number of steps near 50 m, and at least one: a step of 20 m gives 60 m. Each piece is
  // judged by the slope this far to both sides, so a small bump does not break up a climb.
  const double half = std::max(1.0, std::round(50 / step)) * step;
  std::vector<Run> runs;
  for (std::size_t i = 0; i < count; ++i) {
    const double middle = (static_cast<double>(i) + 0.5) * step;
    const double a = std::max(0.0, middle - half), b = std::min(profile.length, middle + half);
    const int kind = b > a ? kindOf((profile.elevationAt(b) - profile.elevationAt(a)) / (b - a)) : 0;
    // A new run starts empty, and the line after takes the piece in.
    if (runs.empty() || runs.back().kind != kind) runs.push_back({.kind = kind, .begin = i, .end = i});
    runs.back().end = i + 1;
  }
  return runs;
}

// Until none is too short to be told, nor are there too many.
void mergeShort(std::vector<Run>& runs, double step) {
  constexpr double shortestM = 300;
  constexpr std::size_t most = 40;
  // Every round removes a run, so this ends. The shortest goes into its longer neighbour: of 500,
  // 100 and 800 m, the 100 joins the 800. Equal neighbours favour the one after.
  while (runs.size() > 1) {
    const auto least = std::min_element(runs.begin(), runs.end(),
                                        [](const Run& a, const Run& b) { return a.size() < b.size(); });
    // If the shortest is long enough, all are.
    if (static_cast<double>(least->size()) * step >= shortestM && runs.size() <= most) return;
    const bool first = least == runs.begin(), last = least + 1 == runs.end();
    const bool intoPrevious = last || (!first && (least - 1)->size() > (least + 1)->size());
    if (intoPrevious) {
      (least - 1)->end = least->end;
    } else {
      (least + 1)->begin = least->begin;
    }
    // least is invalid from here on; after is the run that followed it, or the end.
    const auto after = runs.erase(least);
    // Two of the same kind may have met.
    if (after != runs.begin() && after != runs.end() && (after - 1)->kind == after->kind) {
      (after - 1)->end = after->end;
      runs.erase(after);
    }
  }
}

}  // namespace

// Needs classPower, exact and the present flags of the rows to be set. It can run again on a plan
// already laid out, since the table, the hasExact flags and the sections start afresh.
void layOutPlan(PacePlan& plan, const CourseProfile& profile, const PaceRider& rider) {
  struct Piece {
    double time = 0, work = 0;
  };
  std::vector<Piece> pieces;
  std::array<Piece, gradientClassCount> classes = {};
  double time = 0, work = 0, fourth = 0;
  // With the leading 0, entry i is the time at i steps, and there is one entry more than there are
  // pieces.
  plan.timeTable = {0};
  for (PaceClassRow& row : plan.classes) row.hasExact = false;
  forEachPiece(profile, [&](double gradient, double elevation, double length) {
    const auto c = static_cast<std::size_t>(gradientClassOf(gradient));
    const double power = plan.powerFor(gradient);
    const double seconds = secondsFor(length, speedAtPower(power, gradient, rider, airDensityAt(elevation)));
    plan.classes[c].hasExact |= plan.isExact(gradient);
    // The table and the sections count in this step, which relies on pieces of equal length.
    plan.step = length;
    time += seconds;
    work += power * seconds;
    fourth += std::pow(power, 4) * seconds;
    plan.timeTable.push_back(static_cast<float>(time));
    pieces.push_back({seconds, power * seconds});
    classes[c].time += seconds;
    classes[c].work += power * seconds;
  });
  // Without exact powers the rows stay as finish wrote them.
  for (std::size_t c = 0; c < classes.size() && !plan.exact.empty(); ++c) {
    PaceClassRow& row = plan.classes[c];
    if (!row.present) continue;
    row.time = classes[c].time;
    // A class with some exact powers no longer has a single power, so its row shows the average
    // over time.
    row.power = row.hasExact && row.time > 0 ? classes[c].work / row.time : plan.classPower[c];
  }
  plan.totalTime = time;
  // The fourth power makes hard stretches weigh more: half the time at 100 W and half at 300 W
  // gives about 253 W, while the average is 200 W.
  plan.normalisedPower = time > 0 ? std::pow(fourth / time, 0.25) : 0;
  plan.averagePower = time > 0 ? work / time : 0;
  plan.workKj = work / 1000;
  plan.intensity = rider.ftp > 0 ? plan.normalisedPower / rider.ftp : 0;
  // One hour at an intensity of 1 scores 100; two hours at 0.8 score 128.
  plan.tss = time / 3600 * plan.intensity * plan.intensity * 100;

  std::vector<Run> runs = runsOf(profile, pieces.size(), plan.step);
  mergeShort(runs, plan.step);
  plan.sections.clear();
  for (const Run& run : runs) {
    PaceSection section{.start = static_cast<double>(run.begin) * plan.step,
                        .end = static_cast<double>(run.end) * plan.step};
    section.grade = (profile.elevationAt(section.end) - profile.elevationAt(section.start)) /
                    std::max(1.0, section.end - section.start);
    // Merging may have changed the slope, so the kind is taken anew from the whole section.
    section.kind = kindOf(section.grade);
    for (std::size_t i = run.begin; i < run.end; ++i) {
      section.time += pieces[i].time;
      // Holds joules until the division by time below turns them into watts.
      section.power += pieces[i].work;
    }
    if (section.time > 0) section.power /= section.time;
    section.clock = plan.timeTable[run.end];
    plan.sections.push_back(section);
  }
}

bool PacePlan::isExact(double gradient) const {
  // wholePercent turns NaN into leastPercent, which may be a key of exact, so such gradients are
  // refused first.
  return std::isfinite(gradient) && exact.contains(wholePercent(gradient));
}

double PacePlan::powerFor(double gradient) const {
  return isExact(gradient) ? exact.at(wholePercent(gradient))
                           : classPower[static_cast<std::size_t>(gradientClassOf(gradient))];
}

double PacePlan::timeAt(double distance) const {
  if (timeTable.size() < 2) return 0;
  const double p = std::clamp(distance / step, 0.0, static_cast<double>(timeTable.size() - 1));
  const std::size_t i = std::min(static_cast<std::size_t>(p), timeTable.size() - 2);
  return timeTable[i] + (timeTable[i + 1] - timeTable[i]) * (p - static_cast<double>(i));
}

double PacePlan::distanceAt(double time) const {
  if (timeTable.size() < 2 || !(time > 0)) return 0;
  // Entry 0 is 0 and time is above it, so next is never the first entry and next[-1] exists. With
  // a step of 10 m and times 0, 2 and 5, a time of 3 is a third into the second piece: 13.3 m.
  const auto next = std::upper_bound(timeTable.begin(), timeTable.end(), time);
  if (next == timeTable.end()) return length;
  const double before = next[-1], share = *next > before ? (time - before) / (*next - before) : 0;
  return std::min(length, (static_cast<double>(next - timeTable.begin() - 1) + share) * step);
}

}  // namespace pv
