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
  // A degree of latitude is about 111195 m, so with 2000 metres the last point lies at 46 +
  // 0.017987 degrees. Points come every 20 m with both ends included, 101 of them for 2000; a
  // length that isn't a multiple of 20 ends at the last full step.
  for (int m = 0; m <= metres; m += 20)
    gpx += pv::formatString("<trkpt lat=\"%.6f\" lon=\"7\"><ele>300</ele></trkpt>", 46 + m / 111195.0);
  return gpx + "</trkseg></trk></gpx>";
}

// The name serves for both the file and the track, so roads of different names in one test don't
// overwrite each other. A failed ASSERT leaves this helper and not the test that called it.
void openRoad(ProgramDriver& program, const support::TemporaryHome& home, const char* name, int metres) {
  const std::string file = home.file(std::string(name) + ".gpx");
  ASSERT_TRUE(pv::writeFile(file, road(name, metres)));
  program.drop({file});
  ASSERT_TRUE(program.sees("THIS RIDE")) << program.canvas->texts();
}

// The question about simulated power is answered if it is there and passed over if not, so this
// works for a first ride and for later ones. On return the phase is riding and the tests may read
// the stage.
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
  // Kept because the world of the first page may still be in the making when the second page
  // opens. Waiting for any world at all could then be satisfied by the wrong one.
  const std::string first = program.app->ahead.world;
  openRoad(program, home, "Long", 4000);
  ASSERT_TRUE(program.until([&] { return isBeingMade() && program.app->ahead.world != first; }));
  ride(program);
  // The tolerance of 100 m leaves no doubt which road it is: the short one would be 2000 m off.
  EXPECT_NEAR(program.app->stage->roadLine.length(), 4000, 100);
  EXPECT_EQ(program.app->stage->worldId, program.app->road.world());
  // Starting the ride has to take the world over, so nothing may be left in the making.
  EXPECT_FALSE(isBeingMade());
}

TEST(road_ahead, whoOnlyLooksHasRiddenNothing) {
  const support::TemporaryHome home;
  ProgramDriver program;
  openRoad(program, home, "Short", 2000);
  ASSERT_TRUE(program.until([&] { return program.app->ahead.ahead != nullptr; }));
  program.app->ui.goHome();
  // Going home has to let go of the world. The checks after it make sure that making it left no
  // trace: no progress, no last road and no stage.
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
  // Each call writes into the same folder, so the world keeps its id while its content changes.
  // The three fields then describe the newest version; a test that needs the older one copies them
  // before it publishes again.
  void publish(const std::string& like) {
    const support::Finished made = support::run(support::programFolder() + "/worldgen --short --world " +
                                                like + " --out " + home.file("server/worlds/made"));
    EXPECT_EQ(made.code, 0) << made.output;
    const pv::Json manifest = pv::readJsonFile(home.file("server/worlds/made/manifest.json"));
    version = pv::jsonStringOr(manifest["version"], "");
    package = pv::jsonStringOr(manifest["packages"].at(0)["url"], "");
    ascentM = pv::readJsonFile(home.file("server/worlds/made/route.json"))["elevationGain"].asNumber();
  }
  std::vector<std::string> arguments() const { return {"--base", server.url()}; }

  // Has to stand before the server, whose initialiser asks it for a folder. Being destroyed in
  // reverse order, the server is gone before its folder.
  support::TemporaryHome home;
  support::StandIn server{home.file("server")};
  std::string version, package;
  std::optional<double> ascentM;
};

// Of the road that the page shows.
std::optional<double> ascentOnPage(const ProgramDriver& program) {
  // Without a profile the result is empty, which is unequal to any number, so a wait for a known
  // ascent goes on until the profile is there.
  const pvw::RouteProfile* profile = program.app->worlds.profile("made");
  return profile ? std::optional(profile->elevationGain) : std::nullopt;
}

void openWorld(ProgramDriver& program, const char* id = "made") {
  pvw::App& app = *program.app;
  ASSERT_TRUE(program.until([&] { return app.worlds.list.find(id) != nullptr; }));
  pvw::openWorldPage(app.worlds, app.ui, id);
}
// Until what is made ahead has been made, or given up.
void look(ProgramDriver& program, const char* id = "made") {
  openWorld(program, id);
  pvw::App& app = *program.app;
  ASSERT_TRUE(program.until([&] { return app.ahead.ahead != nullptr; }));
  // The marker is queued behind the job that makes the world, so once it has run that job has
  // ended too, whether it succeeded or not. This holds as long as stageWork runs its jobs one
  // after the other. The flag is atomic because the job may set it on another thread.
  std::atomic<bool> ended = false;
  app.stageWork.post([&] { ended = true; });
  ASSERT_TRUE(program.until([&] { return ended.load(); }));
}

// Who had looked at a road for three seconds could not ride it any more without a network.
TEST(road_ahead, aVersionThatWorksIsGivenUpOnlyForOneThatWorks) {
  enum class Package { comes, missing, stalls, isForNewerPrograms };
  using enum Package;
  const struct {
    const char* name;
    Package package;
    bool network;  // when "Ride" is clicked
    bool ridesNewer;
  } rows[] = {{"a newer version", comes, true, true},
              {"its package is missing", missing, true, false},
              {"its package doesn't come", stalls, true, false},
              {"it needs a newer program", isForNewerPrograms, true, false},
              {"no network after the look", comes, false, false}};
  for (const auto& row : rows) {
    SCOPED_TRACE(row.name);
    Publisher made;
    const std::string older = made.version, olderPackage = made.package;
    const std::optional<double> olderAscentM = made.ascentM;
    {
      // The older version is ridden in a program of its own, which ends with this block. What the
      // next program knows of that version it has from the disk.
      ProgramDriver program(made.arguments());
      openWorld(program);
      ride(program);
      ASSERT_EQ(program.app->stage->worldVersion, older);
    }
    made.publish("sample-pass");
    if (row.package == missing) {
      // The manifest stays and still promises the newer version, so the loss shows when the
      // package itself is asked for.
      ASSERT_TRUE(pv::removeFile(made.home.file("server" + made.package)));
    }
    if (row.package == stalls)
      made.server.queue(R"([{"for": "GET )" + made.package + R"(", "delay": 60000, "times": 9}])");
    if (row.package == isForNewerPrograms) {
      const std::string file = made.home.file("server/worlds/made/manifest.json");
      ASSERT_TRUE(pv::writeJsonAtomically(
          file, pv::readJsonFile(file).set("requires", pv::Json::array().push("snow"))));
    }
    // Drops the requests of the first ride, which fetched a package. What is taken below then
    // belongs to the look alone.
    made.server.takeLog();
    std::optional<ProgramDriver> program(made.arguments());
    look(*program);
    for (const std::string& request : made.server.takeRequests())
      EXPECT_EQ(request.find(".bin"), std::string::npos) << "looking fetched " << request;
    // The look had a network and could learn of the newer version, but didn't fetch its package. A
    // fresh program that is offline must therefore fall back on the older one, with the older
    // ascent on its page.
    if (!row.network) {
      program.reset();
      program.emplace(std::vector<std::string>{"--offline"});
      openWorld(*program);
    }
    if (row.package == comes || row.package == isForNewerPrograms) {  // else only "Ride" can find out
      EXPECT_TRUE(program->until(
          [&] { return ascentOnPage(*program) == (row.ridesNewer ? made.ascentM : olderAscentM); }));
    }
    ride(*program);
    EXPECT_EQ(program->app->stage->worldVersion, row.ridesNewer ? made.version : older);
    const pvw::Store& store = program->app->stores.ride();
    // The older package must be gone after a ride on the newer version and still be there after a
    // ride on itself. In the first row it is removed, in the other four it is kept.
    EXPECT_EQ(store.isCached(olderPackage), !row.ridesNewer) << "it only takes room";
  }
}

// Who left the program open read of the older road until the next start, and rode the newer one with its climbs.
TEST(road_ahead, aNewerVersionBringsItsRoad) {
  for (const bool wasRidden : {true, false}) {
    SCOPED_TRACE(wasRidden);
    Publisher made;
    ProgramDriver program(made.arguments());
    pvw::App& app = *program.app;
    openWorld(program);
    if (wasRidden) {
      ride(program);
      pvw::endRide(app, pvw::RideCounts::no);
    }
    made.publish("sample-pass");
    openWorld(program);
    EXPECT_TRUE(program.until([&] { return ascentOnPage(program) == made.ascentM; }));

    // A third version appears while no page is open. The ride starts from the id alone, so it has
    // to find out about the new version itself and fetch the route along with it.
    app.ui.goHome();
    made.publish("td-banff-water-start");
    pvw::startRide(app, {.road = "made"});  // as the start page does, without the road's own
    ASSERT_TRUE(program.until([&] { return app.run.phase == pvw::Phase::riding; }));
    const auto road = app.stores.ride().localCopy("/worlds/made/route.json");
    EXPECT_EQ(pv::readJsonFile(road.value_or(""))["elevationGain"].asNumber(), made.ascentM);
  }
}

// The first picture has to be there at once.
TEST(road_ahead, rideAsksForNothingWhenThePageHasMadeTheWorld) {
  Publisher made;
  ProgramDriver program(made.arguments());
  openWorld(program);
  ride(program);
  // This first ride brings the package to the disk, so the look after it can make the whole world
  // without fetching one.
  pvw::endRide(*program.app, pvw::RideCounts::no);
  look(program);
  made.server.takeLog();
  ride(program);
  for (const std::string& request : made.server.takeRequests())
    EXPECT_EQ(request.find("/worlds/made/manifest.json"), std::string::npos) << request;
}

TEST(road_ahead, aWorldThatShippedIsNotLostForANewerOne) {
  const support::TemporaryHome home;
  const std::string folder = "worlds/sample-pass/", shipped = support::programFolder() + "/content/" + folder;
  const pv::Json manifest = pv::readJsonFile(shipped + "manifest.json");
  pv::makeParentDirs(home.file("server/" + folder + "manifest.json"));
  // The server has a manifest but not the package it names, so the newer version can't be ridden.
  // Hearing of it must not displace the one that came with the program.
  ASSERT_TRUE(
      pv::writeFile(home.file("server/" + folder + "manifest.json"), R"({"version": "next", "packages":
      [{"name": "world.bin", "url": "/worlds/sample-pass/next/world.bin", "bytes": 30000000}]})"));
  support::StandIn server(home.file("server"));
  {
    ProgramDriver program({"--base", server.url()});
    look(program, "sample-pass");
    for (const std::string& request : server.takeRequests())
      EXPECT_EQ(request.find(".bin"), std::string::npos) << request;
  }
  ProgramDriver program;
  openWorld(program, "sample-pass");
  ride(program);
  EXPECT_EQ(program.app->stage->worldVersion, pv::jsonStringOr(manifest["version"], ""));
}

// It was kept for the ride after.
TEST(road_ahead, aSettingHoldsForTheNextRide) {
  Publisher made;
  ProgramDriver program(made.arguments());
  openWorld(program);
  ride(program);
  EXPECT_EQ(program.app->stage->tier, "high");
  pvw::endRide(*program.app, pvw::RideCounts::no);
  // The look makes a world ahead while the tier is still high. The choice comes after that, so the
  // ride may not use the finished world as it stands.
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
  // Made before it is taken, the first world is handed over complete. The second is taken before
  // its making begins and the third is let go before, so make must skip build for both and the
  // count stays at 1.
  ready.make(order);
  EXPECT_NE(ready.take(page).built.stage, nullptr);
  EXPECT_EQ(waiting.take(page).built.stage, nullptr);  // the worker hasn't begun: nobody waits for it
  waiting.make(order);
  leftBefore.letGo();
  leftBefore.make(order);
  EXPECT_EQ(made, 1);

  pvw::WorldAhead leftMeanwhile("d");
  // Here the page is left in the middle of the work. The next call of status must not return but
  // leave build, and make has to deal with that itself, so that take finds an empty stage.
  order.build = [&](pvw::PrepareSink& sink) {
    leftMeanwhile.letGo();
    sink.status("the next step");
    ADD_FAILURE() << "it went on";
    return pvw::PreparedWorld{};
  };
  leftMeanwhile.make(order);
  EXPECT_EQ(leftMeanwhile.take(page).built.stage, nullptr);
}

// His ride had no climbs, and was saved without a place on earth.
TEST(road_ahead, whoMakesRoomOnTheDiskFirstRidesTheSameRoad) {
  Publisher made;
  ProgramDriver program(made.arguments());
  pvw::App& app = *program.app;
  openWorld(program);
  ride(program);
  pvw::endRide(app, pvw::RideCounts::yes);
  ASSERT_TRUE(program.until([&] { return app.worlds.list.worlds.front().cached; }));
  look(program);
  // The files are removed after the world has been made ahead from them. The ride can start from
  // what is in memory, yet the session still has to get to know its road.
  app.clicks.act({.kind = pvw::Action::Storage, .text = "remove", .text2 = "made"});
  ASSERT_TRUE(program.until([&] { return !app.worlds.list.worlds.front().cached; }));
  ride(program);
  EXPECT_TRUE(program.until([&] { return app.rideSession.knowsRoad(); }, 5));
}

}  // namespace
