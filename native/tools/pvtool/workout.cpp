/*
 * Lists the built-in workouts and plans, prints one workout, converts it to another format or
 * plays it through as text. workoutCommand takes the action first and then the workout's name,
 * which findWorkout looks up in the library before it tries the disk. The action gets the workout
 * found and the rider's FTP, and its result is the exit code; failures go through fail(), which
 * prints the reason and answers 1.
 */
#include <cstdio>
#include <optional>
#include <string>

#include "platform/system.h"
#include "pv/base/file.h"
#include "pv/base/format.h"
#include "pv/base/text.h"
#include "pv/training/plan_library.h"
#include "pv/training/workout_files.h"
#include "pv/training/workout_library.h"
#include "pv/training/workout_text.h"
#include "shared/command.h"
#include "workouts/workout_rows.h"

namespace {

int fail(const std::string& text) {
  std::fprintf(stderr, "%s\n", text.c_str());
  return 1;
}

// Single workouts come before those inside plans, and the first match wins if an id occurs twice.
// The caller gets a copy.
std::optional<pv::Workout> inLibrary(const std::string& id) {
  for (const pv::Workout& workout : pv::libraryWorkouts())
    if (workout.id == id) return workout;
  for (const pv::Program& plan : pv::libraryPlans())
    for (const pv::ProgramEntry& entry : plan.entries)
      if (entry.workout.id == id) return entry.workout;
  return std::nullopt;
}

// A built-in workout by its id, else a workout file or document.
std::optional<pv::Workout> findWorkout(const std::string& name, std::string& error) {
  // An id wins over a file of the same name in the current folder; such a file needs a path in
  // front, as in "./name".
  if (auto workout = inLibrary(name)) return workout;
  pv::Bytes bytes;
  if (!pv::readFileLimited(name, 4'000'000, bytes)) {
    error = name + " could not be opened.";
    return std::nullopt;
  }
  const std::string text(bytes.begin(), bytes.end());
  // Text that does not give a workout as JSON goes on to the importer, which also gets the file's
  // name and puts its reason into error.
  if (auto workout = pv::workoutFromJson(pv::Json::parse(text), platform::randomBytes)) return workout;
  return pv::importWorkoutFile(text, pv::fileName(name), platform::randomBytes, error);
}

int listLibrary() {
  for (const pv::Workout& workout : pv::libraryWorkouts())
    std::printf("%-22s %-8s %5.1f %%  load %3.0f  %s\n", workout.id.c_str(), workout.durationText().c_str(),
                workout.intensity() * 100, pv::workoutLoad(workout), workout.title.c_str());
  for (const pv::Program& plan : pv::libraryPlans()) {
    std::printf("\n%s  (%s, %zu rides, %.1f hours)\n%s\n\n", plan.title.c_str(), plan.id.c_str(),
                plan.entries.size(), plan.totalSeconds() / 3600, plan.about.c_str());
    for (const pv::ProgramEntry& entry : plan.entries)
      std::printf("  day %2d  %-8s %s\n", entry.day, entry.workout.durationText().c_str(),
                  entry.workout.title.c_str());
  }
  return 0;
}

int show(const pv::Workout& workout, double ftp) {
  // The figures come ready from makeWorkoutRow, so nothing is worked out here but the share as a
  // percentage: 0.85 prints as 85 %.
  const pvw::WorkoutRow row = pvw::makeWorkoutRow(workout, ftp);
  std::printf("%s%s%s\n", row.title.c_str(), row.author.empty() ? "" : " · ", row.author.c_str());
  std::printf("%s (%.0f s), intensity %.0f %%, load %.0f, %.0f kJ, %zu steps\n\n", row.durationText.c_str(),
              row.totalSeconds, row.intensity * 100, row.load, row.kilojoules, row.bars.size());
  if (!row.about.empty()) std::printf("%s\n\n", row.about.c_str());
  for (const pvw::WorkoutRowLine& line : row.lines)
    std::printf("  %s%s%s\n", line.left.c_str(), line.right.empty() ? "" : "   ", line.right.c_str());
  for (const std::string& note : row.notes) std::printf("Note: %s\n", note.c_str());
  return 0;
}

// The ending of the target picks the format. An .erg file holds watts and so needs the FTP, an
// .mrc file holds percentages and gets none: at an FTP of 200 a step at 75 % is 150 in the one and
// 75 in the other.
int convert(const pv::Workout& workout, const std::string& target, double ftp) {
  const std::string kind = pv::fileExtension(target);
  std::string text;
  if (kind == ".zwo")
    text = pv::writeZwo(workout);
  else if (kind == ".erg")
    text = pv::writeCourseFile(workout, ftp);
  else if (kind == ".mrc")
    text = pv::writeCourseFile(workout, std::nullopt);
  else
    return fail("The file to write must end in .zwo, .erg or .mrc.");
  if (!pv::writeFileAtomically(target, text)) return fail(target + " could not be written.");
  return 0;
}

// A line whenever the ride screen would tell something new: a step, or another target within it.
int ride(const pv::Workout& workout, double ftp) {
  // Time is only counted, not waited for: an hour's workout takes about 14,400 rounds of a quarter
  // second.
  constexpr double frameS = 0.25, speedKmh = 30;
  double clock = -1;
  std::string shown;
  // The event is set inside the body, so the round that completes the workout still runs to its
  // end before the loop stops.
  for (auto event = pv::ClockEvent::None; event != pv::ClockEvent::Completed;) {
    event = pv::advanceWorkoutClock(clock, workout, frameS, speedKmh, false);
    const pvw::HudStep step = pvw::makeHudStep(workout, clock);
    if (!step.inStep) continue;
    // A negative target marks free riding, without a power to hold.
    const std::string target = step.target < 0 ? "free" : pv::targetText(ftp, step.target);
    std::string cadence, next;
    if (step.cadence) cadence = pv::formatString("%d rpm", step.cadence);
    if (step.hasNext)
      next = "then " + pv::shortDurationText(step.nextSeconds) +
             (step.nextFree ? " free" : " at " + pv::targetText(ftp, step.nextStartPower));
    // The seconds left stay out of the comparison. They change from round to round and would bring
    // a line for each quarter second. On a ramp a new line comes when the target's text changes.
    const std::string news = target + cadence + step.cue + next;
    if (news == shown) continue;
    shown = news;
    std::printf("%s  %-6s %5.0f s left  %-8s %-22s %s\n", pv::clockText(clock).c_str(), target.c_str(),
                step.remaining, cadence.c_str(), next.c_str(), step.cue.c_str());
  }
  std::printf("%s  done\n", pv::clockText(clock).c_str());
  return 0;
}

}  // namespace

int workoutCommand(tools::Arguments& arguments) {
  // Read before the first next(), which would take the option's value for the action.
  const double ftp = arguments.number("--ftp", 200);
  const std::string what = arguments.next().value_or("library");
  if (what == "library") return listLibrary();
  std::string error;
  const auto workout = findWorkout(arguments.next().value_or(""), error);
  // The workout is looked up before the action is checked, so a wrong name is reported ahead of a
  // wrong action.
  if (!workout) return fail(error);
  if (what == "show") return show(*workout, ftp);
  if (what == "convert") return convert(*workout, arguments.next().value_or(""), ftp);
  if (what == "ride") return ride(*workout, ftp);
  return fail("library, show, convert or ride?");
}
