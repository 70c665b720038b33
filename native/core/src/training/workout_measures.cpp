/*
 * Derives a workout's figures from its steps and follows a ride through them. Powers are fractions
 * of FTP until kilojoules multiplies them by watts. Free steps count toward the length and the
 * clock but toward no power figure. advanceWorkoutClock moves a clock that the caller owns, and
 * stepAt finds the step for a moment on that scale.
 */
#include <algorithm>
#include <cmath>

#include "pv/base/number.h"
#include "pv/base/text.h"
#include "pv/training/workout.h"

namespace pv {
namespace {

double secondsWithTarget(const Workout& workout) {
  double seconds = 0;
  for (const WorkoutStep& step : workout.steps)
    if (!step.free) seconds += step.seconds;
  return seconds;
}

// A ramp counts as a staircase with a tread every five seconds. Beyond a thousand of them nothing changes but
// the time that it takes.
double fourthPowerSeconds(const WorkoutStep& step) {
  // A ramp of 12 seconds gets 2 treads; one under 5 seconds still gets one, so the divisions by
  // treads hold.
  const double treads = std::clamp(std::floor(step.seconds / 5), 1.0, 1000.0);
  const double rise = (step.endPower - step.startPower) / treads;
  double sum = 0;
  for (double i = 0; i < treads; ++i) {
    // The power at the middle of the tread: 0.5 to 1.0 over 10 seconds gives 0.625 and 0.875.
    const double power = (i + 0.5) * rise + step.startPower;
    sum += power * power * power * power * step.seconds / treads;
  }
  return sum;
}

}  // namespace

double Workout::totalSeconds() const {
  double total = 0;
  for (const WorkoutStep& step : steps) total += step.seconds;
  return total;
}

std::string Workout::durationText() const {
  // Rounded before it is split, so 3599 seconds give "1 h 00".
  const auto minutes = static_cast<long long>(toInt64(std::round(totalSeconds() / 60)));
  return minutes >= 60 ? formatString("%lld h %02lld", minutes / 60, minutes % 60)
                       : formatString("%lld min", minutes);
}

double Workout::intensity() const {
  double sum = 0;
  for (const WorkoutStep& step : steps)
    if (!step.free) sum += fourthPowerSeconds(step);
  const double seconds = secondsWithTarget(*this);
  return seconds > 0 ? std::pow(sum / seconds, 0.25) : 0;
}

double Workout::peakTarget() const {
  double peak = 0;
  for (const WorkoutStep& step : steps)
    if (!step.free) peak = std::max({peak, step.startPower, step.endPower});
  return peak;
}

double Workout::kilojoules(double ftpWatts) const {
  double joules = 0;
  for (const WorkoutStep& step : steps)
    if (!step.free) joules += (step.startPower + step.endPower) / 2 * ftpWatts * step.seconds;
  return joules / 1000;
}

double workoutLoad(const Workout& workout) {
  const double intensity = workout.intensity();
  // Half an hour at an intensity of 0.8 gives 0.5 * 0.64 * 100 = 32.
  return secondsWithTarget(workout) / 3600 * intensity * intensity * 100;
}

std::optional<StepPosition> Workout::stepAt(double moment) const {
  double start = 0;
  for (std::size_t i = 0; i < steps.size(); ++i) {
    const WorkoutStep& step = steps[i];
    const double end = start + step.seconds;
    // A step's end belongs to the next step. From moment 0 on, a step of zero seconds is passed
    // over, so the division by its seconds is not reached.
    if (moment < end) {
      StepPosition position = {.index = i, .step = step, .target = {}, .remaining = end - moment, .next = {}};
      if (!step.free)
        position.target =
            step.startPower + (step.endPower - step.startPower) * (moment - start) / step.seconds;
      if (i + 1 < steps.size()) position.next = steps[i + 1];
      return position;
    }
    start = end;
  }
  return std::nullopt;
}

ClockEvent advanceWorkoutClock(double& clock, const Workout& workout, double seconds, double speedKmh,
                               bool paused) {
  constexpr double movingKmh = 1, longestFrameS = 1;
  if (paused) return ClockEvent::None;
  // A negative clock means not started. The frame that starts it adds no time.
  if (clock < 0) {
    if (!(speedKmh > movingKmh)) return ClockEvent::None;
    clock = 0;
    return ClockEvent::Started;
  }
  const double total = workout.totalSeconds();
  if (clock >= total) return ClockEvent::None;
  // A frame of 30 seconds moves the clock by one only. Completed comes once, because the next call
  // already finds the clock at the total.
  clock += std::min(seconds, longestFrameS);
  return clock >= total ? ClockEvent::Completed : ClockEvent::None;
}

}  // namespace pv
