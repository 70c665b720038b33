/*
 * Turns the bytes of a workout file into a workout, or into an error text for the caller.
 * readByContent picks the reader, cleanSteps repairs or removes what the reader returned, and
 * checkLimits judges the result; id, cleaned texts and hash follow. The helpers report trouble by
 * throwing Failure, which importWorkoutFile catches and turns into its error argument and an empty
 * result.
 */
#include "pv/training/workout_files.h"

#include <algorithm>
#include <cmath>

#include "pv/base/file_kind.h"
#include "pv/base/text.h"
#include "pv/base/text_of_file.h"
#include "pv/training/workout_text.h"
#include "workout_readers.h"

namespace pv {
namespace {

Workout readByContent(std::string_view bytes) {
  // Checked first, so an oversized file is never converted to text.
  if (bytes.size() > largestWorkoutFile) throw Failure{tooLargeText(bytes.size())};
  const std::string text = textOfFile(bytes);
  if (!looksLikeWorkoutFile(text))
    throw Failure{"This file could not be read as a workout. Pelvantir reads ZWO, ERG and MRC files."};
  constexpr std::size_t beginning = 4000;  // as far as looksLikeWorkoutFile reads
  // The content decides, not a file name. The search ignores case and covers only the beginning.
  const bool zwo =
      toLower(std::string_view(text).substr(0, beginning)).find("<workout_file") != std::string::npos;
  return zwo ? readZwo(text) : readCourseFile(text);
}

bool bringInside(double& target) {
  // Negative, NaN and infinite targets become 0; only a finite one that is too high is lowered to
  // highestTarget.
  const double inside = target >= 0 && std::isfinite(target) ? std::min(target, highestTarget) : 0;
  return std::exchange(target, inside) != inside;
}

// Answers how many targets had to be changed.
int cleanSteps(WorkoutSteps& steps) {
  // NaN fails the comparison, so steps without a usable length go too. Rounding later can't bring
  // a length below 1 again.
  std::erase_if(steps,
                [](const WorkoutStep& step) { return !(step.seconds >= 1) || std::isinf(step.seconds); });
  int changed = 0;
  for (WorkoutStep& step : steps) {
    step.seconds = std::round(step.seconds);
    // A step can add two to the count, one for each end.
    changed += bringInside(step.startPower) + bringInside(step.endPower);
    // An unlikely cadence is dropped, not clamped, and isn't counted as a changed target.
    if (step.cadence && (*step.cadence < 20 || *step.cadence > 200)) step.cadence.reset();
    if (step.text)
      step.text = truncateCodePoints(trimText(*step.text, Trim::BlanksAndLineBreaks), longestCue);
    // Comes after trimming, so a cue of blanks counts as no cue.
    if (step.text && step.text->empty()) step.text.reset();
  }
  return changed;
}

void checkLimits(const Workout& workout) {
  if (workout.steps.empty()) throw Failure{"This workout has no steps."};
  if (workout.steps.size() > mostWorkoutSteps)
    throw Failure{formatString("This workout has more than %zu steps, which is more than Pelvantir reads.",
                               mostWorkoutSteps)};
  const double seconds = workout.totalSeconds();
  if (seconds > longestWorkoutS)
    throw Failure{formatString("This workout lasts %.0f hours; the limit is %.0f.", seconds / 3600,
                               longestWorkoutS / 3600)};
}

}  // namespace

std::string tooLargeText(std::size_t bytes) {
  return formatString("This file is %zu KB; the limit is %zu KB.", bytes / 1000, largestWorkoutFile / 1000);
}

std::optional<Workout> importWorkoutFile(std::string_view bytes, const std::string& fallbackTitle,
                                         RandomSource random, std::string& error) try {
  Workout workout = readByContent(bytes);
  if (const int changed = cleanSteps(workout.steps))
    workout.notes.push_back(formatString("%d target%s outside 0–300 %% of FTP %s brought inside it.", changed,
                                         changed == 1 ? "" : "s", changed == 1 ? "was" : "were"));
  // Runs on the cleaned steps: removed ones don't count towards the limit, and a file left with
  // none is refused.
  checkLimits(workout);
  workout.id = makeId("wk", random);
  workout.title = cleanText(workout.title, longestTitle);
  if (workout.title.empty()) workout.title = cleanText(fallbackTitle, longestTitle);
  workout.about = cleanText(workout.about, longestAbout);
  workout.author = cleanText(workout.author, longestAuthor);
  // Taken last from the cleaned steps, since cleaning may have changed lengths and targets.
  workout.hash = contentHash(workout.steps);
  return workout;
} catch (const Failure& failure) {
  error = failure.message;
  return std::nullopt;
}

}  // namespace pv
