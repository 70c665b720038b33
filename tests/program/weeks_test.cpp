// A rider rides for weeks: he follows plans, rides what they have for today or something else, starts the program anew,
// flies to the other side of the world. What the program says of his days must be true each morning and after each ride.
#include <chrono>
#include <cstdlib>
#include <ctime>
#include <map>
#include <random>

#include "platform/clock.h"
#include "platform/clock_by_hand.h"
#include "platform/folders.h"
#include "platform/keys.h"
#include "program/world_change.h"
#include "program_driver.h"
#include "pv/route/road_library.h"
#include "pv/training/plan_library.h"
#include "sensors/scripted_sensors.h"
#include "ui/ui_numbers.h"

namespace {

using pv::formatString;

constexpr const char* trainer = R"({"devices":[{"id":"C0DE00000001","services":["ftms"],"watts":220}]})";
constexpr const char* zones[] = {"UTC", "Europe/Berlin", "America/St_Johns", "Pacific/Kiritimati",
                                 "Pacific/Pago_Pago"};
// Days before a leap day, a year's end and both changes of the clock.
constexpr std::int64_t beginnings[] = {1'834'700'000'000, 1'829'900'000'000, 1'805'700'000'000,
                                       1'824'100'000'000};

void liveIn(const char* zone) {
  zone ? setenv("TZ", zone, 1) : unsetenv("TZ");
  tzset();
}

// By the calendar where the rider is now.
std::chrono::sys_days dayOf(std::int64_t ms) {
  const std::time_t seconds = ms / 1000;
  std::tm local = {};
  localtime_r(&seconds, &local);
  using namespace std::chrono;
  return year(local.tm_year + 1900) / month(static_cast<unsigned>(local.tm_mon + 1)) /
         day(static_cast<unsigned>(local.tm_mday));
}
std::chrono::sys_days today() {
  return dayOf(platform::nowMs());
}

class Weeks {
 public:
  explicit Weeks(unsigned seed) : random_(seed) {
    liveIn(zones[pick(std::size(zones))]);
    clock_.pass(static_cast<double>(pick(86400)));
    road_ = pv::importRouteFile(pvw::routesFolder(), support::fixture("hill.gpx"), 0).id;
    start();
  }
  ~Weeks() {
    program_.reset();  // its threads look at the clock, too
    liveIn(nullptr);
  }

  void day() {
    trail_ += "\n  day " + std::to_string(++days_) + ":";
    changeSomething();
    check("in the morning");
    for (std::size_t rides = pick(4) / 2; rides > 0 && !testing::Test::HasFailure(); --rides) {
      ride();
      check("after a ride");
    }
    const auto next = today() + std::chrono::days(pick(20) == 0 ? 14 : 1);
    while (today() < next) clock_.pass(1800);
    clock_.pass(static_cast<double>(pick(20 * 3600)));
    pass(1);
  }

 private:
  struct Ridden {
    std::int64_t beganMs = 0;
    double seconds = 0;  // as saved
  };

  std::size_t pick(std::size_t count) { return random_() % count; }
  pvw::App& app() { return *program_->app; }
  pvw::Workouts& workouts() { return app().services.workouts; }
  void pass(double seconds) {
    constexpr double turn = 0.25;
    for (double t = 0; t < seconds; t += turn) {
      clock_.pass(turn);
      near_.pass(turn);
      program_->turn();
    }
  }
  void click(const char* text) {
    for (int i = 0; i < 100 && !program_->shows(text); ++i) pass(0.25);
    program_->click(text);
    pass(0.5);
  }
  void start() {
    program_.reset();
    program_.emplace(std::vector<std::string>{"--offline", "--vsync", "0"});
    ASSERT_TRUE(program_->until([&] { return workouts().ready && app().services.history.ready; }));
    pass(1);
  }

  void changeSomething() {
    const pv::Program& plan = pv::libraryPlans()[pick(pv::libraryPlans().size())];
    const auto follow = [&](const char* command) {
      trail_ += formatString(" %s %s,", command, plan.title.c_str());
      app().ui.post({.kind = pvw::Action::Workout, .text = command, .text2 = plan.id});
      pass(1);
    };
    const std::size_t what = pick(20);
    if (what < 2 || (followed_.empty() && what < 12)) {
      // The next plan takes the place of those that are done.
      std::erase_if(followed_, [&](const auto& one) { return dayIn(*one.first) > one.first->lastDay(); });
      follow("plan-start");
      followed_[&plan] = today();
    } else if (what == 12) {
      follow("plan-stop");
      followed_.erase(&plan);
    } else if (what < 15) {
      trail_ += " other FTP,";
      app().rider.stepFtp(pick(2) == 0 ? 3 : -3);
      app().rider.numbersChosen();
    } else if (what < 17) {
      program_.reset();
      if (what == 15) liveIn(zones[pick(std::size(zones))]);
      trail_ += formatString(" start anew in %s,", std::getenv("TZ"));
      start();
    }
  }

  int dayIn(const pv::Program& plan) const {
    return static_cast<int>((today() - followed_.at(&plan)).count()) + 1;
  }

  std::string thisWeek() const {
    if (rides_.empty()) return "";
    const auto monday = today() - (std::chrono::weekday(today()) - std::chrono::Monday);
    double seconds = 0;
    for (const Ridden& ride : rides_) seconds += dayOf(ride.beganMs) >= monday ? ride.seconds : 0;
    const long minutes = std::lround(seconds / 60);
    return formatString("%ld h %02ld this week", minutes / 60, minutes % 60);
  }

  void check(const char* when) {
    SCOPED_TRACE(when + trail_);
    std::string planned;  // the plan that has a workout for today
    chosen_.clear();
    for (const pv::Program& plan : pv::libraryPlans()) {
      const pvw::PlanRow& row = *std::ranges::find(workouts().planShelf.planRows, plan.id, &pvw::PlanRow::id);
      ASSERT_EQ(row.following, followed_.contains(&plan)) << plan.title;
      if (!row.following) continue;
      const int day = dayIn(plan);
      ASSERT_EQ(row.status, day > plan.lastDay()
                                ? "You have finished this plan."
                                : formatString("Day %d of %d · week %d", day, plan.lastDay(), (day + 6) / 7));
      const auto entry = std::ranges::find(plan.entries, day, &pv::ProgramEntry::day);
      if (entry == plan.entries.end() || !planned.empty()) continue;
      planned = "Today's workout · " + plan.title;
      const auto& todays = workouts().shelf.workoutRows.at(static_cast<std::size_t>(row.todayWorkoutIndex));
      EXPECT_EQ(todays.title, entry->workout.title);
      chosen_ = todays.id;
    }
    const pvw::History& history = app().services.history;
    const auto comes = [&](auto isThere) {
      return program_->until([&] {
        pass(0.25);
        return isThere();
      });
    };
    ASSERT_TRUE(comes([&] { return history.log.rideRows.size() == rides_.size(); }))
        << history.log.rideRows.size() << " of " << rides_.size() << " rides";
    if (!rides_.empty()) rides_.back().seconds = history.log.rideRows.front().durationS;
    EXPECT_TRUE(comes([&] { return history.fitnessLine().ends_with(thisWeek()); }))
        << history.fitnessLine() << ", not " << thisWeek();
    app().ui.showPage(pvw::Page::Home);
    pass(0.5);
    if (planned.empty() || (!rides_.empty() && dayOf(rides_.back().beganMs) == today())) {
      EXPECT_FALSE(program_->shows("Today's workout")) << program_->canvas->texts();
    } else {
      EXPECT_TRUE(program_->shows(planned)) << planned << " in\n" << program_->canvas->texts();
    }
  }

  void ride() {
    const bool asPlanned = !chosen_.empty() && pick(4) > 0;
    trail_ += asPlanned ? " workout" : " ride";
    if (asPlanned) workouts().selectWorkout(chosen_);
    pvw::startRide(app(), {.road = road_});
    near_.findAndUse(SIZE_MAX);
    app().rideSession.sensors = &near_.sensors;
    ASSERT_TRUE(program_->until([&] { return app().run.phase == pvw::Phase::riding; }));
    const std::int64_t began = platform::nowMs();
    pass(70);
    EXPECT_EQ(workouts().ridden.rideWorkoutActive, asPlanned) << trail_;
    if (const double target = workouts().ridden.rideStep.target; target > 0) {
      EXPECT_TRUE(program_->shows(formatString("%.0f", target * app().rider.ftpW()))) << trail_;
    }
    program_->key(platform::keyEscape);
    click("Finish ride");
    click("Save ride");
    rides_.push_back({began});
    ASSERT_TRUE(program_->until([&] { return app().run.phase == pvw::Phase::home; }));
  }

  const support::TemporaryHome home_;
  std::mt19937 random_;
  platform::ClockByHand clock_{beginnings[pick(std::size(beginnings))]};
  pvw::ScriptedSensors near_{pv::Json::parse(trainer)};
  std::string road_, trail_;
  int days_ = 0;
  std::map<const pv::Program*, std::chrono::sys_days> followed_;  // since when
  std::vector<Ridden> rides_;
  std::string chosen_;  // today's workout
  std::optional<support::ProgramDriver> program_;
};

// PELVANTIR_SEEDS=100 tries the hundred seeds behind the first one, for eight weeks each.
TEST(weeks, eachDayIsToldRightly) {
  const char* more = std::getenv("PELVANTIR_SEEDS");
  const unsigned first = more ? 2 : 1, count = more ? std::strtoul(more, nullptr, 10) : 1;
  const int days = more ? 56 : 12;
  for (unsigned seed = first; seed < first + count && !HasFailure(); ++seed) {
    SCOPED_TRACE("seed " + std::to_string(seed));
    Weeks weeks(seed);
    for (int day = 0; day < days && !HasFailure(); ++day) weeks.day();
  }
}

}  // namespace
