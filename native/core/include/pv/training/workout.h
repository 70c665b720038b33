#pragma once
#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "pv/base/ids.h"
#include "pv/base/json.h"

// Structured workouts. Every power is a share of the rider's FTP: 1 is 100 %.
namespace pv {

inline constexpr double longestWorkoutS = 12 * 3600;
inline constexpr std::size_t mostWorkoutSteps = 3000;
inline constexpr double highestTarget = 3;
inline constexpr std::size_t longestTitle = 80, longestAuthor = 60, longestAbout = 1200, longestCue = 160;

// The target moves evenly from the start's power to the end's. A free step has none.
struct WorkoutStep {
  double seconds = 0;
  double startPower = 0, endPower = 0;
  bool free = false;
  std::optional<std::int32_t> cadence = {};  // rpm
  std::optional<std::string> text = {};      // the cue that the rider reads

  bool steady() const { return !free && startPower == endPower; }
  bool operator==(const WorkoutStep&) const = default;
};
using WorkoutSteps = std::vector<WorkoutStep>;

struct StepPosition {
  std::size_t index = 0;
  WorkoutStep step;
  std::optional<double> target;     // at this very moment; none in a free step
  double remaining = 0;             // seconds to the step's end
  std::optional<WorkoutStep> next;  // none in the last step
};

// One workout. Plain data; plans hold whole copies.
struct Workout {
  std::string id, title, about, author;
  WorkoutSteps steps;
  std::vector<std::string> notes;  // what an import had to change, for the rider
  std::string hash;                // contentHash of the steps: tells workouts apart that the rider has

  Json toJson() const;

  double totalSeconds() const;
  std::string durationText() const;  // "45 min", "1 h 30"
  double intensity() const;          // the targets' mean, in which hard minutes count more
  double peakTarget() const;         // 0 when every step is free
  double kilojoules(double ftpWatts) const;
  std::optional<StepPosition> stepAt(double moment) const;  // seconds from the start; none behind the end
};

// Of durations, powers and free steps only: title, cues and cadences may differ.
std::string contentHash(const WorkoutSteps& steps);

Workout makeWorkout(std::string id, std::string title, std::string about, std::string author,
                    WorkoutSteps steps);

// None when the document has another format or no usable step. Damaged members read as their defaults; a
// document without an id gets a new one each time.
[[nodiscard]] std::optional<Workout> workoutFromJson(const Json& document, RandomSource random);

// The training load: an hour at FTP is 100.
double workoutLoad(const Workout& workout);

// How often the two steps at first follow each other in a row from there: 0 when fewer than two are left.
using StepComparison = bool (*)(const WorkoutStep&, const WorkoutStep&);
std::size_t countPairs(const WorkoutSteps& steps, std::size_t first, StepComparison same);

// Equal in everything that the rider sees; the editor compares less.
inline bool sameStep(const WorkoutStep& a, const WorkoutStep& b) {
  return a == b;
}

// The clock of a workout that is being ridden: seconds since its start, negative before. It starts when the
// rider first moves, stands while the ride is paused and ends with the workout.
enum class ClockEvent { None, Started, Completed };
ClockEvent advanceWorkoutClock(double& clock, const Workout& workout, double seconds, double speedKmh,
                               bool paused);

}  // namespace pv
