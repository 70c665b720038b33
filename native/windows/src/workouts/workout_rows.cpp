/*
 * Turns a workout into the texts and numbers that the screens show. makeWorkoutRow builds a whole
 * list row, with bars for the chart and lines in which linesOf folds repeated pairs of steps
 * together. makeHudStep gives the state at one moment of a ride. The texts in watts depend on the
 * FTP handed in, so rows have to be made again when it changes.
 */
#include "workouts/workout_rows.h"

#include "pv/training/workout_text.h"

namespace pvw {
namespace {

// A ramp's two powers with an arrow between, a steady step's one.
std::string powers(const pv::WorkoutStep& step, std::optional<double> ftp) {
  const std::string start = pv::targetText(ftp, step.startPower);
  return step.steady() ? start : start + " → " + pv::targetText(ftp, step.endPower);
}

// The same powers are written twice: on the left without an FTP, on the right for the rider's. A
// free step shows its own text or "free ride" and leaves the right side empty.
WorkoutRowLine lineOf(const pv::WorkoutStep& step, double ftp) {
  const std::string duration = pv::shortDurationText(step.seconds) + " · ";
  return {.left = duration + (step.free ? step.text.value_or("free ride") : powers(step, std::nullopt)),
          .right = step.free ? "" : powers(step, ftp),
          .level = static_cast<float>((step.startPower + step.endPower) / 2),
          .free = step.free};
}

// A set of equal pairs takes one line.
std::vector<WorkoutRowLine> linesOf(const pv::WorkoutSteps& steps, double ftp) {
  constexpr std::size_t mostLines = 60;
  std::vector<WorkoutRowLine> lines;
  for (std::size_t i = 0; i < steps.size() && lines.size() < mostLines;) {
    // Two equal neighbours are not a pair of work and rest, so they stay single lines. The bounds
    // check also keeps steps[i + 1] from reading past the last step.
    const bool differ = i + 1 < steps.size() && !pv::sameStep(steps[i], steps[i + 1]);
    const std::size_t repeats = differ ? pv::countPairs(steps, i, pv::sameStep) : 0;
    WorkoutRowLine line = lineOf(steps[i], ftp);
    // With repeats at 5, one line stands for ten steps, and i moves on by 10 below. A pair that
    // occurs once is written as two lines.
    if (repeats > 1) {
      const WorkoutRowLine second = lineOf(steps[i + 1], ftp);
      line.left = std::to_string(repeats) + " × " + line.left + "  /  " + second.left;
      // A free step has no right side, and the slash stands only between two texts.
      if (!line.right.empty() && !second.right.empty()) line.right += " / ";
      line.right += second.right;
      // The effort of a set is that of its first step, where it starts, and not of the rest
      // between.
      line.level = static_cast<float>(steps[i].startPower);
    }
    lines.push_back(std::move(line));
    i += repeats > 1 ? 2 * repeats : 1;
  }
  return lines;
}

}  // namespace

WorkoutRow makeWorkoutRow(const pv::Workout& workout, double ftp) {
  WorkoutRow row;
  row.id = workout.id;
  row.title = workout.title;
  row.author = workout.author;
  row.about = workout.about;
  row.durationText = workout.durationText();
  row.totalSeconds = workout.totalSeconds();
  row.intensity = workout.intensity();
  row.peakTarget = workout.peakTarget();
  for (const pv::WorkoutStep& step : workout.steps)
    row.bars.push_back({static_cast<float>(step.seconds), static_cast<float>(step.startPower),
                        static_cast<float>(step.endPower), step.free});
  row.lines = linesOf(workout.steps, ftp);
  row.notes = workout.notes;
  row.load = pv::workoutLoad(workout);
  row.kilojoules = workout.kilojoules(ftp);
  row.document = workout.toJson().dump();
  return row;
}

HudStep makeHudStep(const pv::Workout& workout, double clock) {
  HudStep hud;
  // Before the start the clock is negative and no step is looked up; the default HudStep then says
  // that none is being ridden.
  const auto position = clock >= 0 ? workout.stepAt(clock) : std::nullopt;
  if (!position) return hud;
  hud.inStep = true;
  // -1 tells a step without a target from one with a target of 0.
  hud.target = position->target.value_or(-1);
  hud.remaining = position->remaining;
  hud.cadence = position->step.cadence.value_or(0);
  hud.cue = position->step.text.value_or("");
  // In the last step hasNext stays false and the next fields keep their zeros.
  if (!position->next) return hud;
  hud.hasNext = true;
  hud.nextSeconds = position->next->seconds;
  hud.nextStartPower = position->next->startPower;
  hud.nextFree = position->next->free;
  return hud;
}

}  // namespace pvw
