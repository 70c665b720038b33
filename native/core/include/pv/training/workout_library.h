#pragma once
#include <vector>

#include "pv/training/workout.h"

// The workouts that every rider has from the first start. Each kind is a family: its builder makes steps,
// title and description from a few numbers. Ids begin with "lib-".
namespace pv {

// The list of the workout screens. Made once, safe from any thread, never changed.
const std::vector<Workout>& libraryWorkouts();

Workout ftpTestWorkout();
Workout enduranceWorkout(int minutes);
Workout recoveryWorkout();
Workout tempoWorkout(int count, int minutes);
Workout sweetSpotWorkout(int count, int minutes);
Workout thresholdWorkout(int count, int minutes);
Workout vo2maxWorkout(int count, int minutes);
Workout overUndersWorkout(int sets);
Workout climbSurgesWorkout(int blocks);
Workout lowCadenceWorkout(int count);
Workout thirtyFifteenWorkout();
Workout sprintWorkout();
Workout openersWorkout();
Workout summitDayWorkout();  // for plans only

}  // namespace pv
