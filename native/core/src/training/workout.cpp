/*
 * Writes workouts as JSON, reads them back, and gives them a hash of their steps. Reading passes
 * through stepFromJson and makeWorkout, so values out of range are clamped, cut or dropped on the
 * way in, and the hash is computed afresh instead of being taken from the document. countPairs
 * finds repeated pairs of steps by whatever comparison its caller passes.
 */
#include "pv/training/workout.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "pv/base/number.h"
#include "pv/base/sha256.h"
#include "pv/base/text.h"

namespace pv {
namespace {

constexpr const char* documentFormat = "pelvantir-workout/1";
constexpr std::size_t mostNotes = 8, longestNote = 200;

double threeDecimals(double value) {
  return std::round(value * 1000) / 1000;
}

Json stepToJson(const WorkoutStep& step) {
  Json document = Json::object();
  document.set("s", step.seconds);
  document.set("a", threeDecimals(step.startPower)).set("b", threeDecimals(step.endPower));
  if (step.free) document.set("free", true);
  if (step.cadence) document.set("c", *step.cadence);
  if (step.text) document.set("t", *step.text);
  return document;
}

double readPower(const Json& value) {
  const double power = value.asNumber().value_or(0);
  // NaN fails the comparison and becomes 0, like a negative power.
  return power > 0 ? std::min(power, highestTarget) : 0;
}

std::optional<WorkoutStep> stepFromJson(const Json& document) {
  WorkoutStep step;
  step.seconds = document["s"].asNumber().value_or(0);
  // The negated comparison also catches NaN. A step without a usable length is refused, while one
  // that is too long is only shortened.
  if (!(step.seconds >= 1) || std::isinf(step.seconds)) return std::nullopt;
  step.seconds = std::min(step.seconds, longestWorkoutS);
  step.startPower = readPower(document["a"]);
  step.endPower = readPower(document["b"]);
  step.free = document["free"].asBool().value_or(false);
  if (document["c"].type() == Json::Number) step.cadence = toInt32(*document["c"].asNumber());
  if (const auto text = document["t"].asString()) step.text = truncateCodePoints(*text, longestCue);
  return step;
}

}  // namespace

// Cadence and cues are left out, so workouts that differ only in those share a hash. A step of 300
// s at 0.68 with a target adds 300:0.680:0.680:0.
std::string contentHash(const WorkoutSteps& steps) {
  std::string text;
  for (const WorkoutStep& step : steps) {
    if (!text.empty()) text += '|';
    text += formatString("%.0f:%.3f:%.3f:%d", step.seconds, step.startPower, step.endPower, step.free);
  }
  return sha256Hex(text.data(), text.size()).substr(0, 16);
}

Workout makeWorkout(std::string id, std::string title, std::string about, std::string author,
                    WorkoutSteps steps) {
  // Has to come before the steps are moved into the result.
  std::string hash = contentHash(steps);
  return {.id = std::move(id),
          .title = std::move(title),
          .about = std::move(about),
          .author = std::move(author),
          .steps = std::move(steps),
          .notes = {},
          .hash = std::move(hash)};
}

Json Workout::toJson() const {
  Json noteList = Json::array(), stepList = Json::array();
  for (const std::string& note : notes) noteList.push(note);
  for (const WorkoutStep& step : steps) stepList.push(stepToJson(step));
  Json document = Json::object();
  document.set("format", documentFormat).set("id", id).set("title", title).set("about", about);
  document.set("author", author).set("hash", hash).set("notes", noteList).set("steps", stepList);
  return document;
}

std::optional<Workout> workoutFromJson(const Json& document, RandomSource random) {
  if (jsonStringOr(document["format"], "") != documentFormat) return std::nullopt;
  const std::vector<Json>& items = document["steps"].items();
  WorkoutSteps steps;
  // Refused items still use up places, because the limit counts the entries looked at and not the
  // steps kept.
  for (std::size_t i = 0; i < std::min(items.size(), mostWorkoutSteps); ++i)
    if (auto step = stepFromJson(items[i])) steps.push_back(std::move(*step));
  if (steps.empty()) return std::nullopt;

  const auto text = [&](const char* key, const char* fallback, std::size_t limit) {
    return truncateCodePoints(jsonStringOr(document[key], fallback), limit);
  };
  // A stored id is kept, so a workout read back is still the same one; a new id is made only when
  // there is none.
  const auto id = document["id"].asString();
  Workout workout =
      makeWorkout(id ? *id : makeId("wk", random), text("title", "Workout", longestTitle),
                  text("about", "", longestAbout), text("author", "", longestAuthor), std::move(steps));
  for (const Json& note : document["notes"].items()) {
    if (workout.notes.size() == mostNotes) break;
    if (const auto line = note.asString()) workout.notes.push_back(truncateCodePoints(*line, longestNote));
  }
  return workout;
}

// Pairs are compared with the first pair, not with their neighbour. The steps A B A B A give 2,
// because the last A has no partner; fewer than two steps from first on give 0.
std::size_t countPairs(const WorkoutSteps& steps, std::size_t first, StepComparison same) {
  std::size_t count = 0;
  for (std::size_t i = first; i + 1 < steps.size(); i += 2, ++count)
    if (!same(steps[i], steps[first]) || !same(steps[i + 1], steps[first + 1])) break;
  return count;
}

}  // namespace pv
