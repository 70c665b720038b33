#include <cmath>

#include "pv/base/text.h"
#include "pv/training/plan_library.h"
#include "pv/training/workout_text.h"
#include "rider/plan_starts.h"
#include "ui/kit/texts.h"
#include "workouts/workout_lists.h"

namespace pvw {
namespace {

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
    const double seconds = plan->totalSeconds();
    const auto hours = std::lrint(seconds / 3600);
    row.summary =
        joinDots({plural(row.weeks, "week"), plural(std::ssize(plan->entries), "ride"),
                  hours ? plural(hours, "hour") : pv::shortDurationText(60 * std::round(seconds / 60))});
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
