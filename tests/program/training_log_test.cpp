/*
 * Runs a rider's ride history through its life with the clock, dialogs and background work in the
 * test's hands. The first group of tests saves rides into a temporary folder, draws frames and
 * lets the held jobs run when it chooses, so that it can look at the rows before and after a
 * ride's file was read. The second group fills the history with samples and clicks through the
 * drawn pages. There a click becomes an action, the action goes to the history, and the next
 * drawing shows what came of it.
 */
#include <algorithm>
#include <ctime>

#include "history/history.h"
#include "history/training_log_link.h"
#include "platform/clock_by_hand.h"
#include "platform/dialogs.h"
#include "program/captures/sample_rider.h"
#include "pv/base/file.h"
#include "pv/base/text.h"
#include "pv/rides/store.h"
#include "shared/ride_files.h"
#include "toolbox/jobs.h"
#include "ui/ui_numbers.h"
#include "ui_driver.h"
#include "workouts/train_ui.h"

namespace {

using namespace pvw;
using platform::keyEnter;

constexpr double dayS = 86400;
// Noon on Thursday, 28 May 2026, in whichever time zone the test runs.
const double todayS = [] {
  std::tm noon{};
  // Years count from 1900 and months from 0, so 126 and 4 are May 2026. The -1 lets mktime find
  // out itself whether summer time holds, otherwise noon could become 11 or 13 o'clock.
  noon.tm_year = 126, noon.tm_mon = 4, noon.tm_mday = 28, noon.tm_hour = 12, noon.tm_isdst = -1;
  return static_cast<double>(std::mktime(&noon));
}();

// A history with rides on this PC; jobs wait until the test lets them run.
struct Log {
  explicit Log(const std::string& folder) : store(pv::joinPath(folder, "rides")) {
    // The jobs are held before the history opens, so that reading which starts on opening waits as
    // well. Without this the checks for estimated numbers would depend on how fast a thread is.
    worker.holdJobs();
    history.open({.ui = ui,
                  .dialogs = dialogs,
                  .worker = worker,
                  .rides = store,
                  .trainingLog = link,
                  .folder = folder});
  }
  // An empty fit stores a ride without the contents of a file. The frame at the end makes the
  // reload happen, so the rows are up to date when this returns.
  void save(const std::string& id, double startS, double seconds, const pv::Bytes& fit) {
    pv::Json record = pv::Json::object().set("id", id).set("name", "Ride " + id);
    record.set("started_at", startS * 1000).set("duration_s", seconds).set("distance_m", 10000);
    record.set("avg_power_w", 150);
    std::string error;
    ASSERT_TRUE(store.save(record, fit, error)) << error;
    history.markRidesForReload();
    frame();
  }
  void frame() { history.frame(mayAskAgain); }
  // Each round of jobs is followed by a frame, in which the history can take the results and ask
  // for more work. It ends when nothing waits any more.
  void runJobs() {
    while (worker.runWaiting()) frame();
  }
  std::string names() const {
    std::string all;
    for (const RideRow& row : history.log.rideRows) all += row.id + " ";
    return all;
  }

  platform::ClockByHand clock{static_cast<std::int64_t>(todayS * 1000)};
  pv::RideStore store;
  JobQueue worker{JobQueue::AtStop::drop};
  Rider rider;
  Ui ui;
  const platform::DialogOwner dialogs;
  TrainingLogLink link;
  bool mayAskAgain = true;
  // It stands last so that it is destroyed first, while the store, the worker, the link and the Ui
  // that were handed to it in open() still exist.
  History history{rider};
};

TEST(training_log, aRideIsEstimatedUntilItsFileWasRead) {
  const support::TemporaryHome home;
  double load = 0;
  {
    Log log(home.path());
    log.save("a", todayS, 1200, tools::fitRide({todayS, 1200}));
    // Three bytes are no ride file. The ride must still be listed and keep its estimate, also
    // after the jobs have run.
    log.save("broken", todayS - dayS, 1200, {1, 2, 3});
    ASSERT_EQ(log.names(), "a broken ");
    EXPECT_TRUE(log.history.log.rideRows[0].metricsEstimated);
    log.runJobs();
    EXPECT_FALSE(log.history.log.rideRows[0].metricsEstimated);
    EXPECT_TRUE(log.history.log.rideRows[1].metricsEstimated);
    load = log.history.log.rideRows[0].load;
    EXPECT_GT(load, 0);
    log.history.openRideDetail("a");
    EXPECT_EQ(log.history.log.detail.chartPower.size(), 900u);
    log.history.openRideDetail("broken");
    EXPECT_EQ(log.history.log.detail.message, "This ride’s file could not be read.");
  }
  // The first Log is gone by now, so whatever this one knows comes from the folder. No job has run
  // here when the load is compared.
  Log later(home.path());
  EXPECT_NEAR(later.history.log.rideRows[0].load, load, 0.1) << "kept in analytics.json";
  EXPECT_FALSE(later.worker.runWaiting()) << "a file that can't be read is not tried again";
  later.history.deleteRide("a", RideDeletion::thisPc);
  later.frame();
  EXPECT_EQ(later.names(), "broken ");
  EXPECT_EQ(later.history.log.detail.rideId, "");
}

// They were missing until the ride was opened once more.
TEST(training_log, anOpenRideIsComparedWithThoseThatAreReadMeanwhile) {
  const support::TemporaryHome home;
  Log log(home.path());
  log.save("before", todayS - dayS, 1200, tools::fitRide({todayS - dayS, 1200}));
  log.save("a", todayS, 1200, tools::fitRide({todayS, 1200}));
  log.history.openRideDetail("a");
  EXPECT_TRUE(log.history.log.detail.recentBests.empty());
  log.runJobs();
  EXPECT_FALSE(log.history.log.detail.recentBests.empty());
}

TEST(training_log, theCalendarAddsUp) {
  const support::TemporaryHome home;
  Log log(home.path());
  log.save("today", todayS, 3600, {});
  // Two hours before noon is still the same Thursday. With today's 3600 s it makes the 5400 s and
  // two rides of the week; tomorrow's ride lies in the same week but isn't counted.
  log.save("earlier_today", todayS - 7200, 1800, {});
  log.save("last_week", todayS - 8 * dayS, 3600, {});
  log.save("tomorrow", todayS + dayS, 3600, {});
  const RideLog& shown = log.history.log;
  ASSERT_EQ(shown.calendarWeeks.size(), 2u);
  const CalendarWeek& week = shown.calendarWeeks[0];
  EXPECT_EQ(week.label, "25 – 31 May 2026");
  EXPECT_EQ(week.rides, 2);
  EXPECT_EQ(week.durationS, 5400);
  // The weekdays start with Monday at 0, so Thursday is 3. The lists hold positions in rideRows,
  // not ids.
  const auto& thursday = week.ridesByWeekday[3];
  ASSERT_EQ(thursday.size(), 2u);
  EXPECT_EQ(shown.rideRows[static_cast<std::size_t>(thursday[0])].id, "earlier_today") << "the oldest first";
  ASSERT_EQ(shown.calendarDays.size(), 21u);
  const CalendarDay& today = shown.calendarDays[static_cast<std::size_t>(shown.todayIndex)];
  EXPECT_EQ(today.label, "Thu 28 May 2026");
  EXPECT_FLOAT_EQ(today.load, static_cast<float>(week.load));
  EXPECT_FLOAT_EQ(today.fitness, static_cast<float>(week.fitness));
}

// The numbers are days since 1 January 1970, each a Monday. A month or year is named once when
// both ends share it, and a week over New Year bears the year in which it ends.
TEST(training_log, weeksAreNamedAfterTheirDays) {
  EXPECT_EQ(weekLabel(20206), "28 Apr – 4 May 2025");
  EXPECT_EQ(weekLabel(20213), "5 – 11 May 2025");
  EXPECT_EQ(weekLabel(20451), "29 Dec – 4 Jan 2026");
}

// --- the screens ---

struct Screens {
  explicit Screens(LogTab tab) {
    signInSample(rider);
    history.installSamples("history");
    driver.frame.history = &history;
    driver.whose = &rider;
    driver.ui.impl->state<TrainUi>().logTab = tab;
    driver.ui.showPage(Page::TrainingLog);
    driver.draw();
  }
  // As the program does after a frame.
  std::string asked() {
    // Gives each action as kind:text:value, so opening a ride reads "58:open:0 ". The kind is a
    // plain number here: whoever renumbers the actions has to change the expected texts. An empty
    // text means that nothing was asked.
    std::string text;
    for (const UiAction& action : driver.ui.takeActions()) {
      clicks.act(action);
      text +=
          pv::formatString("%d:%s:%.0f ", static_cast<int>(action.kind), action.text.c_str(), action.value);
    }
    driver.draw();
    return text;
  }

  Rider rider;
  History history{rider};
  Clicks clicks{history.clicks()};
  support::UiDriver driver;
};

TEST(training_log, aRideOpensFromTheCalendarAndIsDeletedOnlyOnPurpose) {
  Screens screens(LogTab::Calendar);
  support::UiDriver& rider = screens.driver;
  rider.click("SAMPLE · Alto de l’Angliru");
  ASSERT_EQ(rider.ui.topSheet(), Sheet::RideDetail);
  EXPECT_EQ(screens.asked(), "58:open:0 ");
  EXPECT_TRUE(rider.canvas.placeOf("NORMALISED POWER"));
  rider.click("Power");
  EXPECT_TRUE(rider.canvas.placeOf("VARIABILITY"));
  rider.click("Delete…");
  ASSERT_EQ(rider.ui.topSheet(), Sheet::RemoveRide);
  rider.key(keyEnter);
  EXPECT_EQ(rider.ui.topSheet(), Sheet::RideDetail);
  EXPECT_EQ(screens.asked(), "") << "the focus was on Cancel";
  rider.click("Delete…");
  rider.click("Delete from account");
  EXPECT_EQ(screens.asked(), "62:sample-3:1 ");
  EXPECT_EQ(rider.ui.topSheet(), Sheet::None);
}

// "Remove them" stands where the first click was.
TEST(training_log, aDoubleClickRemovesNoImports) {
  Screens screens(LogTab::Rides);
  support::UiDriver& rider = screens.driver;
  screens.history.importView.rideCount = 1200;
  rider.ui.openSheet(Sheet::ImportHistory);
  rider.draw();
  const platform::Rect label = *rider.canvas.placeOf("Remove all imported rides");
  // Both clicks go to the place that was measured before the first one. Clicking by the label
  // would look for the text again and miss what now lies under the pointer.
  for (int i = 0; i < 2; ++i) rider.click(label.x, label.y + label.h / 2);
  EXPECT_EQ(screens.asked(), "");
  rider.draw(1);
  rider.click("Remove them");
  EXPECT_EQ(screens.asked(), "58:import-remove-all:0 ");
}

TEST(training_log, aLongListDrawsOnlyWhatIsSeen) {
  Screens screens(LogTab::Rides);
  std::vector<RideRow>& rides = screens.history.log.rideRows;
  // It has to be a copy, because assign() may not be given a reference into the vector that it
  // overwrites.
  const RideRow ride = rides.front();
  rides.assign(3000, ride);
  rides.back().name = "the first ride of all";
  support::UiDriver& rider = screens.driver;
  rider.draw();
  EXPECT_LT(std::ranges::count(rider.canvas.texts(), '\n'), 150);
  rider.pointAt(700, 700);
  for (int i = 0; i < 60; ++i) rider.ui.wheel(-50), rider.draw();
  EXPECT_TRUE(rider.canvas.placeOf("the first ride of all"));
}

// The list stood where it had been left, far below the ride that he came from.
TEST(training_log, whoHasRiddenSeesHisNewRide) {
  Screens screens(LogTab::Rides);
  std::vector<RideRow>& rides = screens.history.log.rideRows;
  rides.resize(100, RideRow(rides.front()));
  rides.front().name = "the new ride";
  support::UiDriver& rider = screens.driver;
  rider.pointAt(700, 700);
  // Scrolls far enough that the new ride is out of sight. The assertion below makes sure of it, or
  // the test would pass without the list ever having moved.
  for (int i = 0; i < 20; ++i) rider.ui.wheel(-5), rider.draw();
  ASSERT_FALSE(rider.canvas.placeOf("the new ride"));
  for (const Page page : {Page::Ride, Page::Home, Page::TrainingLog}) rider.ui.showPage(page), rider.draw();
  EXPECT_TRUE(rider.canvas.placeOf("the new ride"));
}

}  // namespace
