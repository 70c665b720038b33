#include "pv/training/program.h"

#include <stdlib.h>
#include <time.h>

#include "pv/base/dates.h"
#include "pv/training/plan_library.h"
#include "pv/training/workout_library.h"
#include "support.h"

namespace {

void zeros(void*, std::size_t) {}

TEST(program, theLibrarysWorkouts) {
  const struct {
    const char *id, *title;
    double minutes;
  } rows[] = {{"lib-ftp-test-20", "FTP test · 20 minutes", 68},
              {"lib-endurance-60", "Endurance 60 min", 60},
              {"lib-endurance-90", "Endurance 90 min", 90},
              {"lib-recovery-30", "Recovery spin 30 min", 30},
              {"lib-tempo-3x15", "Tempo 3 × 15 min", 73},
              {"lib-sweetspot-3x12", "Sweet spot 3 × 12 min", 70},
              {"lib-sweetspot-3x15", "Sweet spot 3 × 15 min", 79},
              {"lib-threshold-2x20", "Threshold 2 × 20 min", 74},
              {"lib-overunders-3x12", "Over-unders 3 × 12 min", 76},
              {"lib-vo2-5x4", "VO2max 5 × 4 min", 66},
              {"lib-vo2-4x8", "VO2max 4 × 8 min", 74},
              {"lib-vo2-30-15", "30 / 15s · 3 × 13", 65.25},
              {"lib-sprint-6x30", "Sprint intervals 6 × 30 s", 56},
              {"lib-lowcadence-5x6", "Low-cadence climbs 5 × 6 min", 66},
              {"lib-climbsurges-3x12", "Climb with surges 3 × 12 min", 76},
              {"lib-openers-45", "Openers 45 min", 51}};
  const std::vector<pv::Workout>& workouts = pv::libraryWorkouts();
  ASSERT_EQ(workouts.size(), std::size(rows));
  for (std::size_t i = 0; i < workouts.size(); ++i) {
    EXPECT_EQ(workouts[i].id, rows[i].id);
    EXPECT_EQ(workouts[i].title, rows[i].title);
    EXPECT_EQ(workouts[i].totalSeconds(), rows[i].minutes * 60) << rows[i].id;
    const auto read = pv::workoutFromJson(workouts[i].toJson(), zeros);  // nothing of the description is cut
    ASSERT_TRUE(read);
    EXPECT_EQ(read->toJson().dump(), workouts[i].toJson().dump());
  }
  // The sets of these two begin with their cues again.
  int cues = 0;
  for (const pv::WorkoutStep& step : pv::overUndersWorkout(3).steps) cues += step.text.has_value();
  EXPECT_EQ(cues, 2 + 3 * 2);
}

TEST(program, theBuiltInPlansComeBackFromTheirDocuments) {
  const struct {
    const char* id;
    std::size_t rides;
    std::int32_t lastDay;
  } rows[] = {{"lib-ftp-builder-4", 16, 28}, {"lib-climbing-camp-6", 23, 42}, {"lib-vo2-booster-3", 12, 21}};
  for (std::size_t i = 0; i < std::size(rows); ++i) {
    const pv::Program& plan = pv::libraryPlans().at(i);
    EXPECT_EQ(plan.id, rows[i].id);
    EXPECT_EQ(plan.entries.size(), rows[i].rides);
    EXPECT_EQ(plan.lastDay(), rows[i].lastDay);
    const auto read = pv::Program::fromJson(plan.toJson(), zeros);
    ASSERT_TRUE(read);
    EXPECT_EQ(read->toJson().dump(), plan.toJson().dump());
  }
  std::vector<std::int32_t> days;
  for (const pv::ProgramEntry& entry : pv::libraryPlans()[0].entries) days.push_back(entry.day);
  EXPECT_EQ(days, (std::vector<std::int32_t>{2, 4, 6, 7, 9, 11, 13, 14, 16, 18, 20, 21, 23, 25, 27, 28}));
}

TEST(program, damagedDocumentsAreRepaired) {
  EXPECT_FALSE(pv::Program::fromJson(pv::Json::parse(R"({"format":"pelvantir-program/2"})"), zeros));
  const auto bare = pv::Program::fromJson(pv::Json::parse(R"({"format":"pelvantir-program/1"})"), zeros);
  ASSERT_TRUE(bare);
  EXPECT_EQ(bare->id, "pg-0000000000000000");
  EXPECT_EQ(bare->title, "Program");
  EXPECT_EQ(bare->nextFreeDay(), 1);
  EXPECT_FALSE(bare->canSave());

  const std::string workout = R"({"format":"pelvantir-workout/1","steps":[{"s":60}],"title":")";
  std::string entries;
  const struct {
    const char *day, *title;
  } given[] = {{R"("day":400,)", "a"}, {R"("day":5,)", "b"},   {R"("day":-3,)", "c"},
               {R"("day":5.9,)", "d"}, {R"("day":"9",)", "e"}, {"", "f"}};
  for (const auto& [day, title] : given)
    entries += std::string("{") + day + R"("workout":)" + workout + title + R"("}},)";
  entries += R"({"day":2,"workout":{}})";
  const auto plan = pv::Program::fromJson(
      pv::Json::parse(R"({"format":"pelvantir-program/1","entries":[)" + entries + "]}"), zeros);
  ASSERT_TRUE(plan);
  std::string order;
  for (const pv::ProgramEntry& entry : plan->entries)
    order += entry.workout.title + std::to_string(entry.day) + " ";
  EXPECT_EQ(order, "c1 e1 f1 b5 d5 a366 ");
  EXPECT_EQ(plan->nextFreeDay(), 366);
}

TEST(program, whereTheRiderStands) {
  pv::Program plan;
  for (const std::int32_t day : {2, 4, 6, 7}) plan.entries.push_back({day, pv::recoveryWorkout()});
  const struct {
    std::int32_t today, day;
    bool finished;
    int next;
    std::int32_t daysUntilNext;
  } rows[] = {{98, -1, false, 0, 3}, {100, 1, false, 0, 1}, {103, 4, false, 1, 0}, {107, 8, true, -1, 0}};
  for (const auto& row : rows) {
    const pv::PlanProgress progress = plan.progress(100, row.today);
    EXPECT_EQ(progress.day, row.day);
    EXPECT_EQ(progress.finished, row.finished);
    EXPECT_EQ(progress.next ? static_cast<int>(*progress.next) : -1, row.next);
    EXPECT_EQ(progress.daysUntilNext, row.daysUntilNext);
    EXPECT_EQ(progress.nextIsToday, row.day == 4);
  }
}

TEST(program, daysAreLocal) {
  const char* before = getenv("TZ");
  const std::string zone = before ? before : "";
  setenv("TZ", "AAA-5", 1);  // five hours ahead of Greenwich
  tzset();
  constexpr std::int64_t hour = 3'600'000;
  EXPECT_EQ(pv::dayNumber(0), 0);
  EXPECT_EQ(pv::dayNumber(18 * hour), 0);
  EXPECT_EQ(pv::dayNumber(19 * hour), 1);
  EXPECT_EQ(pv::dayNumber(946'684'800'000), 10957);  // 2000
  before ? setenv("TZ", zone.c_str(), 1) : unsetenv("TZ");
  tzset();
}

}  // namespace
