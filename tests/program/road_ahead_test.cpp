// The world of an open road's page is made ready while the rider reads.
#include "program/events/road_ahead.h"

#include <atomic>

#include "program/world_change.h"
#include "program_driver.h"
#include "pv/base/text.h"
#include "pv/route/gpx_import.h"
#include "pv/world/files.h"
#include "standin/standin.h"
#include "ui/ui_numbers.h"
#include "worlds/store/store.h"
#include "worlds/world_page.h"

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

// A server with one world, of which it has a newer version later.
struct Publisher {
  Publisher() {
    publish("six-gap-choestoe");
    EXPECT_TRUE(
        pv::writeFile(home.file("server/worlds/catalog.json"),
                      R"({"format": "pelvantir-catalog/1", "worlds": [{"id": "made", "title": "Made"}]})"));
  }
  void publish(const std::string& like) {
    const support::Finished made = support::run(support::programFolder() + "/worldgen --short --world " +
                                                like + " --out " + home.file("server/worlds/made"));
    EXPECT_EQ(made.code, 0) << made.output;
    const pv::Json manifest = pv::readJsonFile(home.file("server/worlds/made/manifest.json"));
    version = pv::jsonStringOr(manifest["version"], "");
    package = pv::jsonStringOr(manifest["packages"].at(0)["url"], "");
  }
  std::vector<std::string> arguments() const { return {"--base", server.url()}; }

  support::TemporaryHome home;
  support::StandIn server{home.file("server")};
  std::string version, package;
};

void openMade(ProgramDriver& program) {
  pvw::App& app = *program.app;
  ASSERT_TRUE(program.until([&] { return app.worlds.list.indexOf("made") >= 0; }));
  pvw::openWorldPage(app.worlds, app.ui, app.worlds.list.indexOf("made"));
}
// Until what is made ahead has been made, or given up.
void look(ProgramDriver& program) {
  openMade(program);
  pvw::App& app = *program.app;
  ASSERT_TRUE(program.until([&] { return app.ahead.ahead != nullptr; }));
  std::atomic<bool> ended = false;
  app.stageWork.post([&] { ended = true; });
  ASSERT_TRUE(program.until([&] { return ended.load(); }));
}

// Who had looked at a road for three seconds could not ride it any more without a network.
TEST(road_ahead, aVersionThatWorksIsGivenUpOnlyForOneThatWorks) {
  const struct {
    const char* name;
    bool package, network;  // when "Ride" is clicked
    bool ridesNewer;
  } rows[] = {{"a newer version", true, true, true},
              {"its package is missing", false, true, false},
              {"no network after the look", true, false, false}};
  for (const auto& row : rows) {
    SCOPED_TRACE(row.name);
    Publisher made;
    const std::string older = made.version, olderPackage = made.package;
    {
      ProgramDriver program(made.arguments());
      openMade(program);
      ride(program);
      ASSERT_EQ(program.app->stage->worldVersion, older);
    }
    made.publish("sample-pass");
    if (!row.package) {
      ASSERT_TRUE(pv::removeFile(made.home.file("server" + made.package)));
    }
    made.server.takeLog();
    std::optional<ProgramDriver> program(made.arguments());
    look(*program);
    for (const std::string& request : made.server.takeRequests())
      EXPECT_EQ(request.find(".bin"), std::string::npos) << "looking fetched " << request;
    if (!row.network) {
      program.reset();
      program.emplace(std::vector<std::string>{"--offline"});
      openMade(*program);
    }
    ride(*program);
    EXPECT_EQ(program->app->stage->worldVersion, row.ridesNewer ? made.version : older);
    const pvw::Store& store = program->app->stores.ride();
    EXPECT_EQ(store.isCached(olderPackage), !row.ridesNewer) << "it only takes room";
  }
}

// It was kept for the ride after.
TEST(road_ahead, aSettingHoldsForTheNextRide) {
  Publisher made;
  ProgramDriver program(made.arguments());
  openMade(program);
  ride(program);
  EXPECT_EQ(program.app->stage->tier, "high");
  pvw::endRide(*program.app, pvw::RideCounts::no);
  look(program);
  program.app->ui.post({.kind = pvw::Action::Choice, .text = "dev-tier", .value = 2});
  ride(program);
  EXPECT_EQ(program.app->stage->tier, "low");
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
