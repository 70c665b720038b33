/*
 * Turns an answer about one shared creation into its kind, its texts and printable lines. Texts
 * that riders typed pass through riderText with a length limit. A route needs only the id of its
 * road and leaves early. Another body is read as a workout first and as a program if that fails,
 * giving one line per step or per entry, and no item at all when neither reading succeeds.
 */
#include "pv/social/shared_item.h"

#include <cmath>

#include "pv/base/format.h"
#include "pv/base/text.h"
#include "pv/social/rider_text.h"
#include "pv/training/program.h"

namespace pv::social {
namespace {

int percent(double share) {
  // Rounded, not cut off: 0.29 * 100 is 28.999999999999996 in a double, which must show as 29.
  return static_cast<int>(std::lround(share * 100));
}

std::string stepLine(const WorkoutStep& step) {
  const std::string time = clockTextRounded(step.seconds) + " · ";
  if (step.free) return time + shownText(step.text.value_or("free ride"), longestTitle);
  if (step.steady()) return time + formatString("%d %%", percent(step.startPower));
  return time + formatString("%d → %d %%", percent(step.startPower), percent(step.endPower));
}

std::string dayLine(const ProgramEntry& day) {
  return formatString("Day %d · ", day.day) + shownText(day.workout.title, longestTitle) + " · " +
         day.workout.durationText();
}

}  // namespace

std::optional<SharedItem> readSharedItem(const Json& answer, const SharedItem& known, RandomSource random) {
  const Json creation = answer["creation"];
  SharedItem item;
  item.kind = jsonStringOr(creation["kind"], known.kind);
  item.title = riderText(creation["title"], longestTitle, known.title);
  item.summary = riderText(creation["summary"], longestTitle);
  item.by = riderText(creation["by"], longestName, "a rider");
  item.document = creation["body"];
  if (item.kind == "route") {
    // The creation's own "ref" wins over the "route" inside its body; with neither the road is
    // empty.
    item.road = jsonStringOr(creation["ref"], jsonStringOr(item.document["route"], ""));
    return item;
  }
  if (const std::optional<Workout> workout = workoutFromJson(item.document, random)) {
    item.steps = workout->steps;
    for (const WorkoutStep& step : item.steps) item.lines.push_back(stepLine(step));
    return item;
  }
  const std::optional<Program> plan = Program::fromJson(item.document, random);
  if (!plan) return std::nullopt;
  for (const ProgramEntry& day : plan->entries) item.lines.push_back(dayLine(day));
  return item;
}

}  // namespace pv::social
