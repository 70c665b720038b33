// The rider's log is read while the pages are there already.
#include <sys/stat.h>

#include <cstdio>
#include <fstream>

#include "platform/folders.h"
#include "program_driver.h"
#include "pv/rides/store.h"

namespace {

using support::ProgramDriver;

constexpr int many = 2000;

// Puts the records on the disk without the program, each a day older than the one before: with a
// count of 2, ride-0 began 24 hours ago and ride-1 48. The tests call it before they make the
// ProgramDriver, so the files are there when the program starts.
void saveRides(int count) {
  pv::RideStore store(pv::joinPath(platform::dataFolder(), "activities"));
  pv::makeParentDirs(store.jsonPath("any"));
  const double now = platform::wallMs();
  for (int i = 0; i < count; ++i) {
    const std::string id = "ride-" + std::to_string(i);
    pv::Json record = pv::Json::object().set("id", id).set("name", "Ride " + std::to_string(i));
    record.set("started_at", now - 86400000.0 * (i + 1)).set("duration_s", 3600).set("distance_m", 30000);
    ASSERT_TRUE(pv::writeFile(store.jsonPath(id), record.dump()));
  }
}

std::size_t listed(const ProgramDriver& program) {
  return program.app->services.history.log.rideRows.size();
}

TEST(log_reading, thePagesDoNotWaitForIt) {
  const support::TemporaryHome home;
  saveRides(2);
  // A disk that takes its time: whoever reads this file waits for what is written into it.
  const std::string file = pv::joinPath(platform::dataFolder(), "activities/ride-0.json"),
                    whole = home.file("whole");
  pv::Bytes record;
  ASSERT_TRUE(pv::readFile(file, record));
  ASSERT_EQ(rename(file.c_str(), whole.c_str()), 0);
  // Opening a FIFO to read it blocks until somebody opens it for writing. The record was read and
  // moved away first, since mkfifo fails on a name that exists.
  ASSERT_EQ(mkfifo(file.c_str(), 0600), 0);
  ProgramDriver program;
  program.click("Train");
  program.click("Rides");
  EXPECT_TRUE(program.app->services.history.log.cloudRidesLoading);
  {
    std::ofstream disk(file);
    // The stream is open on the pipe by now and stays so after the rename, while whoever opens the
    // name later gets the ordinary file. Had the rename come first, the stream would have opened
    // that file and left the reader blocked. The end of the block closes the stream, which gives
    // the reader its end of file.
    ASSERT_EQ(rename(whole.c_str(), file.c_str()), 0);
    disk.write(reinterpret_cast<const char*>(record.data()), static_cast<std::streamsize>(record.size()));
  }
  EXPECT_TRUE(program.sees("Ride 0")) << program.canvas->texts();
  EXPECT_EQ(listed(program), 2u);
}

TEST(log_reading, aRideThatEndsMeanwhileIsThereOnce) {
  const support::TemporaryHome home;
  saveRides(many);
  ProgramDriver program;
  std::string error;
  const pv::Json ride =
      pv::Json::object().set("id", "new").set("name", "New").set("started_at", platform::nowMs());
  ASSERT_TRUE(program.app->services.rides->save(ride, {}, error)) << error;
  program.app->services.history.markRidesForReload();
  EXPECT_TRUE(program.until([&] { return listed(program) == std::size_t{many} + 1; })) << listed(program);
  // A list that arrives late would show here, by holding the new ride twice or not at all.
  program.turns(5);
  EXPECT_EQ(listed(program), std::size_t{many} + 1);
}

// It was there until a worker had made the next list.
TEST(log_reading, aDeletedRideLeavesThePagesAtOnce) {
  const support::TemporaryHome home;
  saveRides(many);
  ProgramDriver program;
  ASSERT_TRUE(program.until([&] { return listed(program) == std::size_t{many}; }));
  pvw::History& history = program.app->services.history;
  history.deleteRide("ride-1", pvw::RideDeletion::forGood);
  EXPECT_EQ(listed(program), std::size_t{many} - 1);
  // The weeks hold indexes into rideRows, and those behind the deleted row shift by one. Comparing
  // the days finds an index that still points to the old place, and at() throws for one past the
  // end.
  for (const pvw::CalendarWeek& week : history.log.calendarWeeks)
    for (std::int32_t day = 0; day < 7; ++day)
      for (const std::int32_t ride : week.ridesByWeekday[static_cast<std::size_t>(day)])
        EXPECT_EQ(history.log.rideRows.at(static_cast<std::size_t>(ride)).day, week.weekStart + day);
}

TEST(log_reading, theWindowClosesMeanwhile) {
  const support::TemporaryHome home;
  saveRides(many);
  ProgramDriver program;
  EXPECT_EQ(program.leave(), 0);
}

}  // namespace
