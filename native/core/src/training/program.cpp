/*
 * Reads, writes and answers questions about a training program, which is a list of workouts placed
 * on days counted from 1. Reading repairs what it can: it cuts long texts, clamps days, skips
 * entries without a readable workout and sorts the rest. progress needs entries in day order,
 * because it stops at the first one that isn't past; normalised restores that order after an edit.
 */
#include "pv/training/program.h"

#include <algorithm>

#include "pv/base/number.h"
#include "pv/base/text.h"
#include "pv/training/workout_text.h"

namespace pv {
namespace {

constexpr const char* documentFormat = "pelvantir-program/1";
constexpr std::int32_t latestDay = 366;
constexpr std::size_t mostEntries = 120;

// The sort is stable, so workouts on the same day keep the order they were added in.
void sortByDay(std::vector<ProgramEntry>& entries) {
  std::stable_sort(entries.begin(), entries.end(),
                   [](const ProgramEntry& a, const ProgramEntry& b) { return a.day < b.day; });
}

}  // namespace

Json Program::toJson() const {
  Json list = Json::array();
  for (const ProgramEntry& entry : entries)
    list.push(Json::object().set("day", entry.day).set("workout", entry.workout.toJson()));
  Json document = Json::object();
  document.set("format", documentFormat).set("id", id).set("title", title);
  return document.set("about", about).set("author", author).set("entries", list);
}

// Only a wrong format gives nullopt. A document with no usable entries still gives a program,
// which canSave then refuses.
std::optional<Program> Program::fromJson(const Json& document, RandomSource random) {
  if (jsonStringOr(document["format"], "") != documentFormat) return std::nullopt;
  const auto text = [&](const char* key, const char* fallback, std::size_t limit) {
    return truncateCodePoints(jsonStringOr(document[key], fallback), limit);
  };
  Program program = {.id = jsonStringOr(document["id"], ""),
                     .title = text("title", "Program", longestTitle),
                     .about = text("about", "", longestAbout),
                     .author = text("author", "", longestAuthor),
                     .entries = {}};
  if (program.id.empty()) program.id = makeId("pg", random);
  const std::vector<Json>& items = document["entries"].items();
  // The limit counts the items looked at, not those kept: if 10 of the first 120 can't be read,
  // 110 remain however many follow.
  for (std::size_t i = 0; i < std::min(items.size(), mostEntries); ++i) {
    auto workout = workoutFromJson(items[i]["workout"], random);
    if (!workout) continue;
    // A missing day becomes 1, and the clamp turns 0 into 1 and 400 into 366.
    const std::int32_t day = toInt32(items[i]["day"].asNumber().value_or(1));
    program.entries.push_back({std::clamp(day, 1, latestDay), std::move(*workout)});
  }
  sortByDay(program.entries);
  return program;
}

Program Program::normalised() const {
  Program program = *this;
  // Trimming comes before cutting, so blanks at the front don't use up the length.
  program.title = truncateCodePoints(trimText(title, Trim::Blanks), longestTitle);
  sortByDay(program.entries);
  return program;
}

bool Program::canSave() const {
  return !entries.empty() && !trimText(title, Trim::Blanks).empty();
}

// Looks at every entry, so it doesn't depend on their order. An empty program gives 0, which makes
// 1 its next free day.
std::int32_t Program::lastDay() const {
  std::int32_t last = 0;
  for (const ProgramEntry& entry : entries) last = std::max(last, entry.day);
  return last;
}

std::int32_t Program::nextFreeDay() const {
  // Stays at 366 once that day is taken, so another entry would share it.
  return std::min(lastDay() + 1, latestDay);
}

double Program::totalSeconds() const {
  double total = 0;
  for (const ProgramEntry& entry : entries) total += entry.workout.totalSeconds();
  return total;
}

PlanProgress Program::progress(std::int32_t startDay, std::int32_t today) const {
  PlanProgress progress;
  // As doubles: a start day out of the settings may be any number.
  progress.day = toInt32(static_cast<double>(today) - startDay + 1);
  // The last day itself isn't finished yet. With a start on day 100 and today 102, progress.day is
  // 3; entries on days 2 and 4 make the second one next, one day away. Before the start the day is
  // 0 or less, and the first entry is next.
  progress.finished = lastDay() < progress.day;
  for (std::size_t i = 0; i < entries.size() && !progress.next; ++i)
    if (entries[i].day >= progress.day) progress.next = i;
  if (!progress.next) return progress;
  progress.daysUntilNext = toInt32(static_cast<double>(entries[*progress.next].day) - progress.day);
  progress.nextIsToday = progress.daysUntilNext == 0;
  return progress;
}

}  // namespace pv
