// A rider rides for weeks: he follows plans, rides what they have for today or something else, starts the program anew,
// flies to the other side of the world. What the program says of his days must be true each morning and after each ride.
#include <chrono>
#include <cmath>
#include <cstdlib>
#include <ctime>
#include <map>

#include "platform/clock.h"
#include "platform/folders.h"
#include "platform/keys.h"
#include "played_days.h"
#include "program/world_change.h"
#include "pv/rides/store.h"
#include "pv/route/road_library.h"
#include "pv/training/plan_library.h"
#include "shared/ride_files.h"
#include "toolbox/rider_file.h"
#include "ui/ui_numbers.h"

namespace {

using pv::formatString;

constexpr int efforts[] = {180, 220, 260};  // watts
// Kiritimati is 14 hours ahead of UTC and Pago Pago 11 behind, so a flight between them changes
// the date by at least a day. St John's is off by half an hour.
constexpr const char* zones[] = {"UTC", "Europe/Berlin", "America/St_Johns", "Pacific/Kiritimati",
                                 "Pacific/Pago_Pago"};
// Days before a leap day, a year's end and both changes of the clock.
constexpr std::int64_t beginnings[] = {1'834'700'000'000, 1'829'900'000'000, 1'805'700'000'000,
                                       1'824'100'000'000};

// The zone holds for the whole process. Null takes TZ away again, and tzset makes the C library
// read the change.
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

// The rider, and a record of what the program should say of him. What he does is done in the
// program and noted in followed_, rides_ and the FTP values; check then compares the two. The
// program is thrown away and started anew while the notes stay. Choices come from pick, which goes
// by the seed, and trail_ tells in failure messages what led there.
class Weeks : support::PlayedDays {
 public:
  explicit Weeks(unsigned seed) : PlayedDays(seed, beginnings[seed % std::size(beginnings)]) {
    // Zone and time of day are set before beganMs_ is taken, and the road is in the library before
    // the first program starts.
    liveIn(zones[pick(std::size(zones))]);
    clock_.pass(static_cast<double>(pick(86400)));
    beganMs_ = platform::nowMs();
    road_ = pv::importRouteFile(pvw::routesFolder(), support::fixture("hill.gpx"), 0).id;
    start();
  }
  ~Weeks() {
    program_.reset();  // its threads look at the clock, too
    liveIn(nullptr);
  }

  // One day: perhaps a change, a check, perhaps a ride with another check, then on to a later day.
  void day() {
    trail_ += "\n  day " + std::to_string(++days_) + ":";
    changeSomething();
    check("in the morning");
    // pick(4) / 2 is 0, 0, 1 or 1, so he rides on about every second day, once.
    for (std::size_t rides = pick(4) / 2; rides > 0 && !testing::Test::HasFailure(); --rides) {
      ride();
      check("after a ride");
    }
    // One time in twenty he stays away for a fortnight. The clock goes on in half hours until the
    // local date is reached, because a day with a change of the clock doesn't have 24 of them.
    const auto next = today() + std::chrono::days(pick(20) == 0 ? 14 : 1);
    while (today() < next) clock_.pass(1800);
    // Up to 20 hours more, so that "in the morning" may be at nearly any hour, but still on the
    // same day.
    clock_.pass(static_cast<double>(pick(20 * 3600)));
    pass(1);
  }

 private:
  struct Ridden {
    std::int64_t beganMs = 0;
    // As the test reckons it, until checkLog puts the program's own figure here.
    double seconds = 0;
    int watts = 0;     // 0: somewhere else, by heart rate
    double ftpW = 0;   // 0: he hadn't chosen one yet
    double lostS = 0;  // at most
  };
  // The plan is the library's, even when he follows his own copy of it; the copy's id is then the
  // key in followed_.
  struct Followed {
    const pv::Program* plan;
    std::chrono::sys_days since;
  };

  pvw::Workouts& workouts() { return app().services.workouts; }
  void click(const char* text) {
    // Waits up to 25 seconds of played time for the text, then clicks in any case.
    for (int i = 0; i < 100 && !program_->shows(text); ++i) pass(0.25);
    program_->click(text);
    pass(0.5);
  }

  void changeSomething() {
    const pv::Program& plan = pv::libraryPlans()[pick(pv::libraryPlans().size())];
    const auto tell = [&](const char* command, const std::string& id) {
      trail_ += formatString(" %s %s,", command, id.c_str());
      app().ui.post({.kind = pvw::Action::Workout, .text = command, .text2 = id});
      pass(1);
    };
    // 0 and 1 start a plan, and up to 11 do so while he follows none; otherwise 2 to 11 change
    // nothing, as do 22 and 23. The other numbers stand for one change each or for two chances of
    // the same.
    const std::size_t what = pick(24);
    if (what < 2 || (followed_.empty() && what < 12)) {
      // The next plan takes the place of those that are done.
      std::erase_if(followed_,
                    [&](const auto& one) { return dayIn(one.second) > one.second.plan->lastDay(); });
      tell("plan-start", plan.id);
      // Starting a plan that he follows already begins it again at day 1.
      followed_[plan.id] = {&plan, today()};
    } else if (what == 12) {
      tell("plan-stop", plan.id);
      // He may not follow this plan at all; then the command must change nothing, just as erase
      // finds nothing.
      followed_.erase(plan.id);
    } else if (what < 15) {
      app().rider.stepFtp(pick(2) == 0 ? 3 : -3);
      app().rider.numbersChosen();
      ftpW_ = app().rider.ftpW();
      // Signed out, the choice is his alone, and the account keeps the FTP that it knew.
      if (app().rider.signedIn()) accountsFtpW_ = ftpW_;
      trail_ += formatString(" FTP %.0f,", ftpW_);
      // Rides from before he had an FTP are tied to the first that he chooses. Later choices leave
      // them alone, as they aren't 0 any more.
      for (Ridden& ride : rides_)
        if (ride.ftpW == 0) ride.ftpW = ftpW_;
    } else if (what < 17) {
      startAnew(what == 15);
    } else if (what == 17) {
      keepPlan(plan, tell);
    } else if (what == 18) {
      importHistory();
    } else if (what == 19 && !rides_.empty()) {
      importOwnRide();
    } else if (what == 20 || what == 21) {
      changeSession();
    }
  }
  // He makes an account when he comes to it, and leaves it now and then. What he has chosen and ridden stays; but what
  // his account knows of him goes before what was chosen while nobody was signed in.
  void changeSession() {
    pvw::Rider& rider = app().rider;
    const bool comes = !rider.signedIn();
    trail_ += comes ? " sign in," : " sign out,";
    pvw::Outcome outcome;
    const auto answered = [&](const pvw::Outcome& answer) { outcome = answer; };
    if (!comes) app().ui.post({.kind = pvw::Action::SignOut});
    if (comes && !hasAccount_) rider.signUp("ada@example.org", "long enough", "Ada", answered);
    if (comes && hasAccount_) rider.signIn("ada@example.org", "long enough", answered);
    hasAccount_ = true;
    // An FTP that the account knows wins: if it has 200 and he chose 203 while signed out, 200 is
    // back. If it knows none, it takes over his.
    if (comes && accountsFtpW_ > 0) ftpW_ = accountsFtpW_;
    if (comes) accountsFtpW_ = ftpW_;
    ASSERT_TRUE(program_->until([&] { return rider.signedIn() == comes; })) << outcome.text << trail_;
    // The account's numbers may come later than the sign-in itself, so they are waited for.
    EXPECT_TRUE(program_->until([&] {
      pass(1);
      return rider.ftpKnown() ? rider.ftpW() == ftpW_ : ftpW_ == 0;
    })) << rider.ftpW()
        << ", not " << ftpW_ << trail_;
  }
  // What lies on the disk at this moment is all that the next start finds: by then also what he set minutes ago.
  void loseThePower() {
    trail_ += " and the power is gone";
    const std::string home = "'" + home_.path() + "'", then = "'" + home_.path() + ".then'";
    // Goes on once no rider file is waiting and the ride has its own file on the disk; before that
    // there would be nothing to find again.
    ASSERT_TRUE(support::within([&] {
      return pvw::waitingRiderFiles(platform::dataFolder()).empty() &&
             !support::run("find " + home + " -name '*.riding'").output.empty();
    })) << trail_;
    // cp leaves out a file that is replaced meanwhile, which no loss of power does.
    support::run("until cp -a " + home + " " + then + "; do rm -r " + then + "; done");
    // Ending the program here may still write files. They go away with the old home, and the copy
    // made before takes its place, so the next start sees only what was there when the power went.
    program_.reset();
    support::run("rm -r " + home + " && mv " + then + " " + home);
    start();
  }
  void startAnew(bool elsewhere) {
    // The program goes first, since its threads could read the zone while it is being changed.
    program_.reset();
    if (elsewhere) liveIn(zones[pick(std::size(zones))]);
    trail_ += formatString(" start anew in %s,", std::getenv("TZ"));
    start();
  }

  // Who keeps the plan that he follows goes on with his own; when he deletes that one he follows none.
  template <typename Tell>
  void keepPlan(const pv::Program& plan, Tell tell) {
    // The id of his own copy, found by the plan's title, or an empty string when there is none.
    const auto own = [&] {
      const auto& rows = workouts().planShelf.planRows;
      const auto row =
          std::ranges::find_if(rows, [&](const auto& one) { return one.own && one.title == plan.title; });
      return row == rows.end() ? "" : row->id;
    };
    // With a copy there already, this turn deletes it, and with it the following, if he followed
    // the copy.
    if (const std::string kept = own(); !kept.empty()) {
      tell("pg-delete", kept);
      followed_.erase(kept);
      return;
    }
    tell("pg-keep", plan.id);
    ASSERT_NE(own(), "") << trail_;
    if (!followed_.contains(plan.id)) return;
    // The copy takes over the day of the start: on day 5 of the plan he is on day 5 of his own.
    followed_[own()] = followed_.at(plan.id);
    followed_.erase(plan.id);
  }

  // Rides from before he had the program, each file perhaps a second time.
  void importHistory() {
    constexpr std::int64_t day = 86'400'000;
    const std::size_t first = pick(6);
    trail_ += formatString(" import from %zu on,", first);
    std::vector<tools::ArchiveFile> files;
    // Ride i began 1 + 3 * i days before the test's beginning and lasts 600 + 60 * i seconds:
    // number 2 lies 7 days back and lasts 720.
    for (std::size_t i = first; i < first + 3; ++i) {
      const std::int64_t beganMs = beganMs_ - static_cast<std::int64_t>(1 + 3 * i) * day;
      const int seconds = 600 + 60 * static_cast<int>(i);
      files.push_back(
          {std::to_string(i) + ".tcx",
           tools::bytesOf(tools::tcxRide({static_cast<double>(beganMs) / 1000, seconds, false}, "Biking"))});
      // Imports overlap: from 2 on are rides 2 to 4, from 3 on 3 to 5. Those that came before must
      // not be listed twice, so they aren't noted twice either.
      if (std::ranges::find(rides_, beganMs, &Ridden::beganMs) != rides_.end()) continue;
      rides_.push_back({beganMs, static_cast<double>(seconds)});
    }
    read("export.zip", tools::zipArchive(files));
  }
  // It is there already.
  void importOwnRide() {
    const pv::RideStore store(pv::joinPath(platform::dataFolder(), "activities"));
    const std::vector<pv::Json> saved = store.list();
    if (saved.empty()) return;
    trail_ += " import an own ride,";
    const std::optional<pv::Bytes> fit = store.loadFit(pv::jsonStringOr(saved[pick(saved.size())]["id"], ""));
    ASSERT_TRUE(fit) << trail_;
    read("own.fit", *fit);
  }
  void read(const char* name, const pv::Bytes& bytes) {
    const std::string file = home_.file(name);
    ASSERT_TRUE(pv::writeFile(file, bytes.data(), bytes.size()));
    program_->drop({file});
    const pvw::ImportView& view = app().services.history.importView;
    ASSERT_TRUE(program_->until([&] { return view.state == pvw::ImportState::Done; })) << trail_;
    // A ride that is there already must not count as a failure.
    EXPECT_EQ(view.failureCount, 0) << trail_;
    program_->key(platform::keyEscape);
    pass(1);
    EXPECT_TRUE(app().ui.sheets.empty()) << trail_;
  }

  // The day of the start is day 1, and three dates later it is day 4.
  int dayIn(const Followed& one) const { return static_cast<int>((today() - one.since).count()) + 1; }

  std::string thisWeek() const {
    if (rides_.empty()) return "";
    // The difference of two weekdays is 0 to 6, so a Sunday goes back six days and a Monday none.
    const auto monday = today() - (std::chrono::weekday(today()) - std::chrono::Monday);
    double seconds = 0;
    for (const Ridden& ride : rides_) seconds += dayOf(ride.beganMs) >= monday ? ride.seconds : 0;
    // Rounded once, after adding up: 5430 seconds are 90.5 minutes and become "1 h 31". Without
    // rides the empty string fits any line, as ends_with is always true for it.
    const long minutes = std::lround(seconds / 60);
    return formatString("%ld h %02ld this week", minutes / 60, minutes % 60);
  }

  void check(const char* when) {
    SCOPED_TRACE(when + trail_);
    std::string planned;  // the plan that has a workout for today
    // ride takes today's workout from here, so a check must have run on the day before he rides.
    chosen_.clear();
    for (const pvw::PlanRow& row : workouts().planShelf.planRows) {
      ASSERT_EQ(row.following, followed_.contains(row.id)) << row.title;
      if (!row.following) continue;
      const pv::Program& plan = *followed_.at(row.id).plan;
      const int day = dayIn(followed_.at(row.id));
      // Day 7 is still in week 1, as 13 / 7 is 1; day 8 gives 14 / 7 and is in week 2.
      ASSERT_EQ(row.status, day > plan.lastDay()
                                ? "You have finished this plan."
                                : formatString("Day %d of %d · week %d", day, plan.lastDay(), (day + 6) / 7));
      const auto entry = std::ranges::find(plan.entries, day, &pv::ProgramEntry::day);
      // He may follow several plans. The first in the list with a workout for today is the one
      // that Home must name; for the others only the status is checked.
      if (entry == plan.entries.end() || !planned.empty()) continue;
      planned = "Today's workout · " + plan.title;
      // An index below 0 becomes a huge number by the cast, so at() throws instead of reading
      // outside the rows.
      const auto& todays = workouts().shelf.workoutRows.at(static_cast<std::size_t>(row.todayWorkoutIndex));
      EXPECT_EQ(todays.title, entry->workout.title);
      chosen_ = todays.id;
    }
    const pvw::History& history = app().services.history;
    // The number of rides must be right first, since checkLog takes the rows by the indices of
    // rides_.
    ASSERT_TRUE(comes([&] { return history.log.rideRows.size() == rides_.size(); }))
        << history.log.rideRows.size() << " of " << rides_.size() << " rides";
    checkLog(history.log);
    EXPECT_TRUE(comes([&] { return history.fitnessLine().ends_with(thisWeek()); }))
        << history.fitnessLine() << ", not " << thisWeek();
    app().ui.showPage(pvw::Page::Home);
    pass(0.5);
    const bool hasRidden =
        std::ranges::any_of(rides_, [](const Ridden& one) { return dayOf(one.beganMs) == today(); });
    // Any ride of today, an imported one too, takes the workout off Home, not only the planned
    // one.
    if (planned.empty() || hasRidden) {
      const std::string texts = program_->canvas->texts();
      EXPECT_EQ(texts.find("Today's workout"), std::string::npos) << texts;
    } else {
      EXPECT_TRUE(program_->shows(planned)) << planned << " in\n" << program_->canvas->texts();
    }
  }

  // Each ride counts by the FTP that he had then, or by the first that he chose. The list may be made anew meanwhile.
  bool isReadRightly(const pvw::RideLog& log) {
    const auto shown = static_cast<std::size_t>(log.todayIndex);
    // After midnight or a flight the calendar may still be the old one, which counts as not ready
    // yet.
    if (!log.calendarDays.empty() && log.calendarDays[shown].day != today().time_since_epoch().count())
      return false;
    for (std::size_t i = 0; i < rides_.size(); ++i) {
      const pvw::RideRow& row = log.rideRows[i];
      const double ftp = rides_[i].ftpW > 0 ? rides_[i].ftpW : app().rider.ftpW();
      if (row.metricsEstimated) return false;
      // Ridden at a steady power, a ride's intensity is that power by the FTP: 220 W at 200 is
      // 1.10, and 1.08 to 1.12 will do.
      if (rides_[i].watts > 0 && std::abs(row.intensityFactor - rides_[i].watts / ftp) > 0.02) return false;
    }
    return true;
  }

  void checkLog(const pvw::RideLog& log) {
    constexpr double fitnessDays = 42;
    // Newest first, as the program lists them. This must come before isReadRightly, which compares
    // the two lists by index.
    std::ranges::stable_sort(rides_, std::greater(), &Ridden::beganMs);
    const bool right = comes([&] { return isReadRightly(log); });
    double fitness = 0, best = 0;
    int rides = 0, listed = 0;
    for (std::size_t i = 0; i < rides_.size(); ++i) {
      Ridden& ride = rides_[i];
      const pvw::RideRow& row = log.rideRows[i];
      EXPECT_TRUE(right) << row.longDate << ": " << row.intensityFactor << " for " << ride.watts << " W, FTP "
                         << ride.ftpW;
      EXPECT_LE(row.durationS, ride.seconds + 3) << row.longDate;
      // After a loss of power the ride may be shorter by as much as lostS.
      EXPECT_GE(row.durationS, ride.seconds - 3 - ride.lostS) << row.longDate;
      // From here on the program's own figure counts, so that thisWeek, called after this, adds up
      // what the list shows.
      ride.seconds = row.durationS;
      const auto ago = (today() - dayOf(ride.beganMs)).count();
      if (ago < 0) continue;  // he has flown back over the date line
      ++rides;
      // A load adds 1 - exp(-1/42), about 2.35 %, on its day and fades by exp(-1/42) with each day
      // after. A load of 50 gives 1.18 today and 0.43 in 42 days.
      fitness +=
          row.load * (1 - std::exp(-1 / fitnessDays)) * std::exp(-static_cast<double>(ago) / fitnessDays);
      // His power is steady, so the best minute of a ride is simply its watts, if it lasted a
      // minute. Imported rides by heart rate have 0 and can't raise the best.
      if (ago < 42 && ride.seconds >= 60) best = std::max(best, static_cast<double>(ride.watts));
    }
    if (rides == 0) return;
    EXPECT_NEAR(log.calendarDays[static_cast<std::size_t>(log.todayIndex)].fitness, fitness, 0.01);
    // Rides dated after today are left out on both sides of this comparison.
    for (const pvw::CalendarWeek& week : log.calendarWeeks) listed += week.rides;
    EXPECT_EQ(listed, rides);
    const auto minute = std::ranges::find(log.recentTrainingBests, 60, &pv::PowerCurvePoint::durationS);
    EXPECT_NEAR(minute == log.recentTrainingBests.end() ? 0 : minute->watts, best, 3);
  }

  void ride() {
    // With a workout for today he takes it three times in four; otherwise he just rides.
    const bool asPlanned = !chosen_.empty() && pick(4) > 0;
    const int watts = efforts[pick(std::size(efforts))];
    trail_ += formatString(asPlanned ? " workout of %d W" : " ride of %d W", watts);
    if (asPlanned) workouts().selectWorkout(chosen_);
    pvw::startRide(app(), {.road = road_});
    useTrainer(watts);
    ASSERT_TRUE(program_->until([&] { return app().run.phase == pvw::Phase::riding; }));
    const std::int64_t began = platform::nowMs();
    // More than a minute, so that the ride has a best minute for checkLog to find.
    pass(70);
    EXPECT_EQ(workouts().ridden.rideWorkoutActive, asPlanned) << trail_;
    // The target is a share of the FTP, and the screen shows watts: 0.65 at 200 W is "130".
    if (const double target = workouts().ridden.rideStep.target; target > 0) {
      EXPECT_TRUE(program_->shows(formatString("%.0f", std::round(target * app().rider.ftpW())))) << trail_;
    }
    double seconds = 70;
    // Escape halts the ride, and Escape or Enter goes on with it. The rest itself must not count:
    // two rests make 70 + 30 + 30 = 130 seconds, however long they were.
    for (std::size_t rests = pick(3); rests > 0; --rests) {
      trail_ += " rest";
      program_->key(platform::keyEscape);
      pass(static_cast<double>(5 + pick(200)));
      program_->key(pick(2) == 0 ? platform::keyEscape : platform::keyEnter);
      pass(30);
      seconds += 30;
    }
    double lostS = 0;
    // One ride in nine ends by a loss of power and one by turning the program off and on. The
    // others are finished and saved by hand.
    const std::size_t end = pick(9);
    if (end == 0) {
      loseThePower();
      lostS = seconds;  // time flies here, and the thread that writes it is behind
    } else if (end == 1) {
      turnOffAndOn();
    } else {
      program_->key(platform::keyEscape);
      click("Finish ride");
      click("Save ride");
    }
    // Noted however it ended: a ride that was cut off must be in the list as well.
    rides_.push_back({began, seconds, watts, ftpW_, lostS});
    ASSERT_TRUE(program_->until([&] { return app().run.phase == pvw::Phase::home; }));
  }

  // Whether he has signed up once; from then on he comes back by signing in.
  bool hasAccount_ = false;
  std::int64_t beganMs_ = 0;
  double ftpW_ = 0, accountsFtpW_ = 0;  // 0: none was chosen
  std::string road_;
  std::map<std::string, Followed> followed_;  // by the plan's id
  std::vector<Ridden> rides_;
  std::string chosen_;  // today's workout
};

// Eight weeks of each seed that is asked for.
TEST(weeks, eachDayIsToldRightly) {
  const int days = std::getenv("PELVANTIR_SEEDS") ? 56 : 12;
  for (const unsigned seed : support::seeds(1)) {
    // After a failure the notes and the program no longer agree, so going on would only pile up
    // errors that follow from the first.
    if (HasFailure()) break;
    SCOPED_TRACE("seed " + std::to_string(seed));
    Weeks weeks(seed);
    for (int day = 0; day < days && !HasFailure(); ++day) weeks.day();
  }
}

}  // namespace
