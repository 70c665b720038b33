#include <algorithm>
#include <charconv>
#include <cmath>

#include "pv/base/text.h"
#include "pv/training/plan_library.h"
#include "ui/kit/texts.h"
#include "workouts/workout_lists.h"

namespace pvw {
namespace {

// The entries of the other plans, damaged ones included: another version may read them.
std::vector<std::string> startsWithout(const std::string& planStart, const std::string& id) {
  std::vector<std::string> starts = pv::splitText(planStart, ';');
  std::erase_if(starts,
                [&](const std::string& entry) { return entry.empty() || entry.starts_with(id + "="); });
  return starts;
}

std::string joined(const std::vector<std::string>& starts) {
  constexpr std::size_t mostFollowed = 20;
  std::string text;
  for (std::size_t i = starts.size() - std::min(starts.size(), mostFollowed); i < starts.size(); ++i)
    text += (text.empty() ? "" : ";") + starts[i];
  return text;
}

void addProgress(PlanRow& row, const pv::Program& plan, const pv::PlanProgress& progress,
                 const WorkoutLists& lists) {
  row.following = true;
  row.finished = progress.finished;
  row.day = progress.day;
  if (progress.finished) {
    row.status = "You have finished this plan.";
    return;
  }
  row.status = pv::formatString("Day %d of %d · week %d", row.day, row.lastDay, (row.day + 6) / 7);
  if (!progress.next) return;
  const pv::Workout& next = plan.entries[*progress.next].workout;
  if (progress.nextIsToday) {
    row.todayText = "Today: " + next.title;
    row.todayWorkoutIndex = lists.indexOfEntry(next);
  } else {
    row.todayText =
        "Rest today. Next: " + next.title +
        pv::formatString(" in %d day%s.", progress.daysUntilNext, progress.daysUntilNext == 1 ? "" : "s");
  }
}

}  // namespace

std::int32_t planStartDay(const std::string& planStart, const std::string& id) {
  for (const std::string& entry : pv::splitText(planStart, ';')) {
    if (!entry.starts_with(id + "=")) continue;
    std::int32_t day = 0;
    const char* const end = entry.data() + entry.size();
    const auto [stop, error] = std::from_chars(entry.data() + id.size() + 1, end, day);
    if (error == std::errc() && stop == end) return day;
  }
  return -1;
}

std::string withPlanStarted(const std::string& planStart, const std::string& id, std::int32_t today) {
  std::vector<std::string> starts = startsWithout(planStart, id);
  starts.push_back(id + "=" + std::to_string(today));
  return joined(starts);
}

std::string withPlanStopped(const std::string& planStart, const std::string& id) {
  return joined(startsWithout(planStart, id));
}

std::vector<PlanRow> makePlanRows(const WorkoutLists& lists, const std::string& planStart,
                                  std::int32_t today) {
  std::vector<PlanRow> rows;
  for (const pv::Program* plan : lists.allPlans()) {
    PlanRow row;
    row.id = plan->id;
    row.title = plan->title;
    row.about = plan->about;
    row.author = plan->author;
    row.lastDay = plan->lastDay();
    row.weeks = (row.lastDay + 6) / 7;
    const auto hours = std::lrint(plan->totalSeconds() / 3600);
    row.summary = joinDots(
        {plural(row.weeks, "week"), plural(std::ssize(plan->entries), "ride"), plural(hours, "hour")});
    row.own = rows.size() >= pv::libraryPlans().size();
    row.kept = !row.own && lists.hasPlan(*plan);
    for (const pv::ProgramEntry& entry : plan->entries)
      row.entries.push_back({entry.day, lists.indexOfEntry(entry.workout)});
    const std::int32_t start = planStartDay(planStart, plan->id);
    if (start >= 0) addProgress(row, *plan, plan->progress(start, today), lists);
    rows.push_back(std::move(row));
  }
  return rows;
}

}  // namespace pvw
