/*
 * Builds single steps and short lists of them, which join strings into a workout. Powers are
 * shares of FTP and lengths are seconds, except that warmUp and coolDown take minutes.
 */
#include "library_steps.h"

namespace pv::library {

WorkoutStep steady(double seconds, double power, std::optional<std::string> cue, std::optional<int> cadence) {
  return {
      .seconds = seconds, .startPower = power, .endPower = power, .cadence = cadence, .text = std::move(cue)};
}

WorkoutStep ramp(double seconds, double from, double to, std::optional<std::string> cue) {
  return {.seconds = seconds, .startPower = from, .endPower = to, .text = std::move(cue)};
}

WorkoutStep freeRide(double seconds, std::string cue) {
  return {.seconds = seconds, .free = true, .text = std::move(cue)};
}

WorkoutSteps warmUp(int minutes, double endPower) {
  return {ramp(minutes * 60, 0.45, endPower, "Warm up: let the effort rise gently.")};
}

WorkoutSteps coolDown(int minutes) {
  return {ramp(minutes * 60, 0.6, 0.4, "Cool down. Spin easily.")};
}

// Rounds of one hard and one easy minute, then two more easy minutes: primer(3) lasts 8 minutes.
WorkoutSteps primer(int count) {
  WorkoutSteps steps = repeat(count, steady(60, 1, {}, 100), steady(60, 0.5), LastRecovery::Ridden);
  steps.push_back(steady(120, 0.5));
  return steps;
}

WorkoutSteps repeat(int count, WorkoutStep effort, const WorkoutStep& recovery, LastRecovery last) {
  WorkoutSteps steps;
  for (int i = 0; i < count; ++i) {
    steps.push_back(effort);
    // effort is the function's own copy, so the caller's step keeps its cue.
    effort.text.reset();
    // Three efforts get two recoveries with Left and three with Ridden.
    if (i + 1 < count || last == LastRecovery::Ridden) steps.push_back(recovery);
  }
  return steps;
}

WorkoutSteps join(std::initializer_list<WorkoutSteps> parts) {
  WorkoutSteps steps;
  for (const WorkoutSteps& part : parts) steps.insert(steps.end(), part.begin(), part.end());
  return steps;
}

}  // namespace pv::library
