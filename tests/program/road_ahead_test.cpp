// The world of an open road's page is made ready while the rider reads.
#include "program/events/road_ahead.h"

#include "program_driver.h"
#include "pv/base/text.h"
#include "pv/route/gpx_import.h"

namespace {

using support::ProgramDriver;

// A level road due north.
std::string road(const char* name, int metres) {
  std::string gpx = std::string("<gpx><trk><name>") + name + "</name><trkseg>";
  for (int m = 0; m <= metres; m += 20)
    gpx += pv::formatString("<trkpt lat=\"%.6f\" lon=\"7\"><ele>300</ele></trkpt>", 46 + m / 111195.0);
  return gpx + "</trkseg></trk></gpx>";
}

void openRoad(ProgramDriver& program, const support::TemporaryHome& home, const char* name, int metres) {
  const std::string file = home.file(std::string(name) + ".gpx");
  ASSERT_TRUE(pv::writeFile(file, road(name, metres)));
  program.drop({file});
  ASSERT_TRUE(program.sees("THIS RIDE")) << program.canvas->texts();
}

void ride(ProgramDriver& program) {
  program.click("Ride");
  if (program.shows("Ride on simulated power (not saved)"))
    program.click("Ride on simulated power (not saved)");
  ASSERT_TRUE(program.until([&] { return program.app->run.phase == pvw::Phase::riding; }))
      << program.canvas->texts();
}

TEST(road_ahead, theRiddenWorldIsThatOfTheLastPage) {
  const support::TemporaryHome home;
  ProgramDriver program;
  const auto isBeingMade = [&] { return program.app->ahead.ahead != nullptr; };
  openRoad(program, home, "Short", 2000);
  ASSERT_TRUE(program.until(isBeingMade));
  const std::string first = program.app->ahead.world;
  openRoad(program, home, "Long", 4000);
  ASSERT_TRUE(program.until([&] { return isBeingMade() && program.app->ahead.world != first; }));
  ride(program);
  EXPECT_NEAR(program.app->stage->roadLine.length(), 4000, 100);
  EXPECT_EQ(program.app->stage->worldId, program.app->road.world());
  EXPECT_FALSE(isBeingMade());
}

TEST(road_ahead, whoOnlyLooksHasRiddenNothing) {
  const support::TemporaryHome home;
  ProgramDriver program;
  openRoad(program, home, "Short", 2000);
  ASSERT_TRUE(program.until([&] { return program.app->ahead.ahead != nullptr; }));
  program.app->ui.goHome();
  ASSERT_TRUE(program.until([&] { return program.app->ahead.ahead == nullptr; }));
  EXPECT_EQ(program.app->worlds.rideProgress.members().size(), 0u);
  EXPECT_TRUE(program.app->front.state.lastRoad.empty());
  EXPECT_EQ(program.app->stage, nullptr);
  EXPECT_EQ(program.leave(), 0);
}

TEST(road_ahead, anAbandonedWorldIsMadeByWhoNeedsIt) {
  class Page : public pvw::PrepareSink {
  } page;
  int made = 0;
  pvw::WorldOrder order;
  order.build = [&](pvw::PrepareSink& sink) {
    made++;
    sink.status("building");
    return pvw::PreparedWorld{.stage = std::make_shared<pv::SceneData>(), .manifest = {}};
  };
  pvw::WorldAhead ready("a"), waiting("b"), leftBefore("c");
  ready.make(order);
  EXPECT_NE(ready.take(page).built.stage, nullptr);
  EXPECT_EQ(waiting.take(page).built.stage, nullptr);  // the worker hasn't begun: nobody waits for it
  waiting.make(order);
  leftBefore.letGo();
  leftBefore.make(order);
  EXPECT_EQ(made, 1);

  pvw::WorldAhead leftMeanwhile("d");
  order.build = [&](pvw::PrepareSink& sink) {
    leftMeanwhile.letGo();
    sink.status("the next step");
    ADD_FAILURE() << "it went on";
    return pvw::PreparedWorld{};
  };
  leftMeanwhile.make(order);
  EXPECT_EQ(leftMeanwhile.take(page).built.stage, nullptr);
}

}  // namespace
