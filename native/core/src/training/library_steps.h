#pragma once
#include <initializer_list>
#include <optional>
#include <string>

#include "pv/training/workout.h"

// The parts that the built-in workouts are put together from.
namespace pv::library {

WorkoutStep steady(double seconds, double power, std::optional<std::string> cue = {},
                   std::optional<int> cadence = {});
WorkoutStep ramp(double seconds, double from, double to, std::optional<std::string> cue = {});
WorkoutStep freeRide(double seconds, std::string cue);

WorkoutSteps warmUp(int minutes, double endPower = 0.75);
WorkoutSteps coolDown(int minutes);
WorkoutSteps primer(int count);  // short efforts that wake the legs

// Efforts with a recovery between them; only the first effort keeps its cue.
enum class LastRecovery { Left, Ridden };
WorkoutSteps repeat(int count, WorkoutStep effort, const WorkoutStep& recovery,
                    LastRecovery last = LastRecovery::Left);

WorkoutSteps join(std::initializer_list<WorkoutSteps> parts);

}  // namespace pv::library
