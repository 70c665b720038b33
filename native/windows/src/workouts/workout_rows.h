#pragma once
#include <cstdint>
#include <string>
#include <vector>

#include "pv/training/workout.h"
#include "workouts/workout_chart.h"

// Workouts and plans as the screens show them. Powers are shares of the FTP.
namespace pvw {

struct WorkoutRowLine {
  std::string left, right;
  float level = 0;  // the line's effort
  bool free = false;
};

struct WorkoutRow {
  std::string id, title, author, about, durationText;
  double totalSeconds = 0;
  double intensity = 0;
  double peakTarget = 0;
  std::vector<ChartBar> bars;
  std::vector<WorkoutRowLine> lines;  // at most 60
  std::vector<std::string> notes;
  std::int32_t source = 0;  // 0 the rider's own, 1 built-in, 2 only in a plan
  bool kept = false;        // the rider has the same one
  double load = 0;
  double kilojoules = 0;
  std::string document;
};

WorkoutRow makeWorkoutRow(const pv::Workout& workout, double ftp);

// What the ride screen tells about the step being ridden.
struct HudStep {
  bool inStep = false;
  double target = 0;     // -1 in a free step
  double remaining = 0;  // seconds
  std::int32_t cadence = 0;
  std::string cue;
  bool hasNext = false;
  double nextSeconds = 0, nextStartPower = 0;
  bool nextFree = false;
};
HudStep makeHudStep(const pv::Workout& workout, double clock);  // by advanceWorkoutClock

struct PlanRowEntry {
  std::int32_t day = 0;
  std::int32_t workoutIndex = -1;  // in workoutRows
};

struct PlanRow {
  std::string id, title, about, author, summary;
  std::int32_t lastDay = 0, weeks = 0;
  bool following = false, finished = false;
  std::int32_t day = 0;  // today's, from 1 on
  std::string status, todayText;
  std::int32_t todayWorkoutIndex = -1;
  bool own = false, kept = false;
  std::vector<PlanRowEntry> entries;
};

}  // namespace pvw
