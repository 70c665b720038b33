// Roads of several worlds, in front of the whole program.
#include "platform/folders.h"
#include "program/events/home_actions.h"
#include "program/world_change.h"
#include "program_driver.h"
#include "pv/races/bots.h"
#include "standin/standin.h"
#include "ui/ui_numbers.h"
#include "worlds/world_files.h"
#include "worlds/world_page.h"

namespace {

// A service with "Coast to coast", in two parts of 1.2 km: every world that it has is the same one.
struct LongRoad {
  // The order counts: the world has to lie in the folder that the server was given, and the
  // account and the list of roads have to be there before the program starts and asks for them.
  LongRoad() {
    const support::Finished made = support::run(
        support::programFolder() + "/worldgen --short --world sample-pass --out " + home.file("worlds/made"));
    EXPECT_EQ(made.code, 0) << made.output;
    pvw::AccountError error;
    EXPECT_TRUE(pvw::makeHttpAccount({.base = server.url(), .folder = platform::dataFolder()})
                    ->signUp("ada@example.org", "long enough", "Ada", error))
        << error.message;
    server.queue(
        R"([{"for": "GET /social/v1/studio/worlds", "times": 9, "status": 200, "body": "{\"made\": [], \"roads\": [)"
        R"({\"id\": \"gen-long\", \"title\": \"Coast to coast\", \"stages\": [\"gen-long-1\", \"gen-long-2\"]}]}"}])");
    program.emplace(
        std::vector<std::string>{"--base", server.url(), "--social", server.url(), "--studio", server.url()});
  }
  pvw::KnownRoad known(const std::string& id) const { return program->app->knownRoads.road(id); }
  // Before the service has named its parts, a long road is taken for a world.
  bool measured(const std::string& id) {
    // The road is looked up anew on each turn, since known() returns a copy that would not change.
    // More than one part shows that the service's list has arrived; the profile and the first
    // length show that the parts' route documents have been read.
    return program->until([&] {
      const pvw::KnownRoad road = known(id);
      return road.parts.size() > 1 && road.profile && road.parts.front().lengthM > 0;
    });
  }
  // startRide only sets the loading off, so the phase is waited for. The two turns after it let
  // the ride's views take up the new state before a test reads them.
  void ride(const std::string& id, double fromM) {
    pvw::startRide(*program->app, {.road = id, .startM = fromM});
    ASSERT_TRUE(program->until([&] { return program->app->run.phase == pvw::Phase::riding; }))
        << program->canvas->texts();
    program->turns(2);
  }

  // Members go in reverse order: the program ends first, then the server it talks to, and last the
  // folder that both use.
  support::TemporaryHome home;
  support::StandIn server{home.path()};
  std::optional<support::ProgramDriver> program;
};

// The ride began at the first metre of the last part, was called by an id, and kept no place.
TEST(long_roads, areOneRoad) {
  LongRoad road;
  pvw::App& app = *road.program->app;
  ASSERT_TRUE(road.measured("gen-long"));
  // Both parts are the same world, so this one length does for either, and the whole road is twice
  // as long.
  const double part = road.known("gen-long").parts[0].lengthM;
  EXPECT_GT(part, 1000);
  // With parts of 1200 m, a start at part + 400 is 1600 m along the road. That is 400 m into the
  // second world, with 2400 - 1600 = 800 m to go.
  const struct {
    const char* name;
    std::string road, title;
    double startM;
    std::string world;
    double alongM;
  } rows[] = {
      {"within the first part", "gen-long", "Coast to coast", 500, "gen-long-1", 500},
      {"within the second one", "gen-long", "Coast to coast", part + 400, "gen-long-2", 400},
      {"just built, on no list yet", "gen-new", "Over the moor", part + 400, "gen-new-2", 400},
  };
  app.knownRoads.add("gen-new", "Over the moor", {"gen-new-1", "gen-new-2"});
  support::forEachRow(rows, [&](const auto& row) {
    ASSERT_TRUE(road.measured(row.road));
    road.ride(row.road, row.startM);
    EXPECT_EQ(app.road.world(), row.world);
    EXPECT_NEAR(app.rideState.distanceM, row.alongM, 30);
    EXPECT_EQ(app.views.ride.hud.road.title, row.title);
    EXPECT_NEAR(app.views.ride.hud.road.toGo, 2 * part - row.startM, 30);
    pvw::endRide(app, pvw::RideCounts::yes);
    // The place is kept in metres of the whole road, under the road's id: 1600 in the example, not
    // the 400 that rideState counts within the part.
    EXPECT_NEAR(pv::savedRideDistance(app.worlds.rideProgress, row.road), row.startM, 30);
  });
}

// The old length stayed on its page, and "Resume" was gone for who had stopped behind it.
TEST(long_roads, growByAPart) {
  LongRoad road;
  pvw::App& app = *road.program->app;
  ASSERT_TRUE(road.measured("gen-long"));
  const double part = road.known("gen-long").parts[0].lengthM;
  // A place behind the old end: with parts of 1200 m it is 2640 m, where the road of two parts
  // ended at 2400 and the one of three ends at 3600.
  saveRideProgress(app.worlds, "gen-long", 2.2 * part, 3 * part);
  const pv::Json document = pv::readJsonFile(road.home.file("worlds/made/route.json"));
  // Empties the log, so that a request for the catalogue from the program's start is not taken for
  // the one that the new part has to cause.
  road.server.takeLog();
  app.worlds.events.post({.kind = pvw::WorldEvent::Kind::route,
                          .worldId = "gen-long",
                          .stageDocuments = {document, document, document}});
  road.program->turns(2);
  EXPECT_NEAR(app.knownRoads.figures("gen-long").lengthM, 3 * part, 1);
  EXPECT_EQ(app.front.home.title, "Coast to coast");
  EXPECT_TRUE(road.program->until([&] {
    return std::ranges::count(road.server.takeRequests(), "GET /worlds/catalog.json bytes=0-8388607") > 0;
  })) << "the catalogue has new lengths, too";
}

// "0.0 km to go" stood there until the end.
TEST(long_roads, areMeasuredAsSoonAsThatIsPossible) {
  LongRoad road;
  pvw::App& app = *road.program->app;
  road.server.queue(R"([{"for": "GET /social/v1/worlds/gen-late-1/route.json", "delay": 20000}])");
  app.knownRoads.add("gen-late", "Late", {"gen-late-1", "gen-late-2"});
  road.ride("gen-late", 0);
  EXPECT_EQ(app.road.world(), "gen-late-1");
  // While the second part's start is unknown, what is left is counted to the end of the part that
  // is ridden.
  EXPECT_NEAR(app.views.ride.hud.road.toGo, app.stage->roadLine.length(), 30);
  const double riddenM = app.rideState.distanceM;
  EXPECT_TRUE(road.program->until([&] { return app.road.measured(); }));
  road.program->turns(2);
  // The lengths arrive in the middle of the ride and must not move the rider. The 200 m are for
  // what is ridden during the wait.
  EXPECT_NEAR(app.rideState.distanceM, riddenM, 200);
  // The limit lies between one part and two: with 1200 m each it is 1800, and close to the start
  // about 2400 are left.
  EXPECT_GT(app.views.ride.hud.road.toGo, 1.5 * app.stage->roadLine.length());
}

// They began at 0, and the place where the rider had stopped was gone.
TEST(long_roads, waitForTheirLengthsWhenTheRideBeginsFurtherOn) {
  LongRoad road;
  road.server.queue(R"([{"for": "GET /social/v1/worlds/gen-late-1/route.json", "delay": 6000}])");
  // The rows build on each other. The first one fetches the parts of gen-late, and the second
  // finds them in the same home folder with a program that is offline. Nothing has fetched
  // gen-away, so its ride is refused.
  const struct {
    const char* name;
    std::string road;
    bool online, rides;
  } rows[] = {
      {"while they are on their way", "gen-late", true, true},
      {"without a network, from this PC", "gen-late", false, true},
      {"without a network, and never seen before", "gen-away", false, false},
  };
  support::forEachRow(rows, [&](const auto& row) {
    if (!row.online) {
      road.program.reset();
      road.program.emplace(std::vector<std::string>{"--offline"});
    }
    pvw::App& app = *road.program->app;
    // Needed in each row, as a program that was just started does not know the road yet.
    app.knownRoads.add(row.road, "Late", {row.road + "-1", row.road + "-2"});
    saveRideProgress(app.worlds, row.road, 1500, 2400);
    if (row.online) {  // who went back had no world the next time
      pvw::startRide(app, {.road = row.road, .startM = 1500});
      road.program->click("Back");
      ASSERT_TRUE(road.program->until([&] { return app.run.phase == pvw::Phase::home; }));
    }
    if (row.rides) {
      road.ride(row.road, 1500);
      EXPECT_EQ(app.road.world(), row.road + "-2");
      // The road's 1500 m become 300 on the second part if the first is 1200 long, which can't be
      // worked out before that length is known.
      EXPECT_NEAR(app.rideState.distanceM, 1500 - road.known(row.road).parts[0].lengthM, 30);
      pvw::endRide(app, pvw::RideCounts::yes);
    } else {
      pvw::startRide(app, {.road = row.road, .startM = 1500});
      EXPECT_TRUE(
          road.program->sees("The lengths of this road's parts could not be read, and without them "
                             "your start can't be found. Check the network and try again."))
          << road.program->canvas->texts();
      road.program->click("Back");
      EXPECT_EQ(app.run.phase, pvw::Phase::home);
    }
    // Holds for the refused ride as well: it must leave the saved place as it was.
    EXPECT_NEAR(pv::savedRideDistance(app.worlds.rideProgress, row.road), 1500, 30);
  });
}

// Who thought better of "Start over" had lost the place where he had stopped.
TEST(long_roads, areOnlyStartedOverByWhoRidesThem) {
  LongRoad road;
  pvw::App& app = *road.program->app;
  ASSERT_TRUE(road.measured("gen-long"));
  saveRideProgress(app.worlds, "gen-long", 1500, 2400);
  // The value -1 asks for the beginning, although 1500 m are saved. The checks below follow the
  // saved place: untouched while the ride loads, and 0 once a ride from the beginning has ended
  // and counts.
  pvw::rideWorld(app, {.kind = pvw::Action::Ride, .id = "gen-long", .value = -1});
  EXPECT_EQ(app.run.phase, pvw::Phase::loading);  // from where "Back" leads to the road's page
  EXPECT_EQ(pv::savedRideDistance(app.worlds.rideProgress, "gen-long"), 1500);
  ASSERT_TRUE(road.program->until([&] { return app.run.phase == pvw::Phase::riding; }));
  EXPECT_LT(app.rideState.distanceM, 50);
  pvw::endRide(app, pvw::RideCounts::yes);
  EXPECT_EQ(pv::savedRideDistance(app.worlds.rideProgress, "gen-long"), 0);
}

// He keeps to the heights of all of it, and was missing for the whole ride.
TEST(long_roads, waitForTheirHeightsWhenTheCoachRidesAlong) {
  LongRoad road;
  pvw::App& app = *road.program->app;
  road.server.queue(R"([{"for": "GET /social/v1/worlds/gen-late-1/route.json", "delay": 3000}])");
  app.knownRoads.add("gen-late", "Late", {"gen-late-1", "gen-late-2"});
  app.pace.kept.roads["gen-late"].coach = true;
  // ride() returns two turns after the riding has begun, so the coach has to be there from the
  // start. Without him a ride from 0 does not wait for the lengths, as
  // areMeasuredAsSoonAsThatIsPossible shows.
  road.ride("gen-late", 0);
  EXPECT_TRUE(app.pace.coach.active());
}

// It was over at the end of the first part.
TEST(long_roads, waitForTheirHeightsWhenAGroupRidesAlong) {
  LongRoad road;
  pvw::App& app = *road.program->app;
  road.server.queue(R"([{"for": "GET /social/v1/worlds/gen-late-1/route.json", "delay": 3000}])");
  app.knownRoads.add("gen-late", "Late", {"gen-late-1", "gen-late-2"});
  pvw::startRide(app, {.road = "gen-late", .groupRide = true});
  ASSERT_TRUE(road.program->until([&] { return app.company.bots != nullptr; }))
      << road.program->canvas->texts();
  // More than one and a half parts can only be reached if the bots' route goes on over the joint.
  EXPECT_GT(app.company.bots->routeM(), 1.5 * app.stage->roadLine.length());
}

// The one in the middle ended before the next was joined: "Finish · lap 1" stood there, and a second ride began.
TEST(long_roads, areOneRideAlsoWithAShortPart) {
  LongRoad road;
  pvw::App& app = *road.program->app;
  app.knownRoads.add("gen-short", "Three bridges", {"gen-short-1", "gen-short-2", "gen-short-3"});
  ASSERT_TRUE(road.measured("gen-short"));
  const double part = road.known("gen-short").parts[0].lengthM;
  // Starts 100 m before the first joint. At 300 km/h, about 83 m a second, a middle part of 1200 m
  // is over in some 15 seconds.
  road.ride("gen-short", part - 100);
  app.rideState.speedPinned = true;
  app.rideState.pinnedSpeedKmh = 300;
  // The title is checked at each look, as a wrong one may stand there only for a moment. The first
  // failure ends the wait, which would otherwise go on and report it again and again.
  EXPECT_TRUE(road.program->until([&] {
    EXPECT_FALSE(app.views.ride.hud.summitTitle.starts_with("Finish")) << app.road.world();
    return app.road.world() == "gen-short-3" || testing::Test::HasFailure();
  })) << app.road.world()
      << " " << app.rideState.distanceM;
  // One session has counted the last 100 m of the first part and the whole middle one, 1300 m with
  // parts of 1200. A second ride would have begun its own sum.
  EXPECT_NEAR(app.rideSession.totals().distanceM, 100 + part, 60);
}

// They were saved for the whole road, which nobody rides: no ride ever passed them.
TEST(long_roads, areBuiltUponWhereTheyAreRidden) {
  LongRoad road;
  support::ProgramDriver& program = *road.program;
  pvw::App& app = *program.app;
  ASSERT_TRUE(road.measured("gen-long"));
  const double part = road.known("gen-long").parts[0].lengthM;
  const struct {
    const char* name;
    double startM;
    std::string world, title;
  } rows[] = {
      {"from its beginning", -1, "gen-long-1", "Coast to coast · part 1 of 2"},
      {"from a start on the second part", part + 400, "gen-long-2", "Coast to coast · part 2 of 2"},
  };
  support::forEachRow(rows, [&](const auto& row) {
    openWorldPage(app.worlds, app.ui, "gen-long");
    // Sets the start that the page would have from the rider's choice; the editor has to open the
    // part in which it lies.
    app.ui.impl->state<pvw::StartPoint>() = {"gen-long", row.startM};
    program.click("Yours · Open in the world editor");
    ASSERT_TRUE(program.until([&] { return app.run.phase == pvw::Phase::editing; }))
        << program.canvas->texts();
    EXPECT_TRUE(program.sees(row.title)) << program.canvas->texts();
    program.click("+  Add an object");
    program.click("Wine barrel");
    program.click("Click the ground to place Wine barrel.");  // a text; the ground lies below it
    program.click(780, 600);
    program.click("Save");
    EXPECT_TRUE(program.sees("Saved")) << program.canvas->texts();
    program.click("✕  Close");
    ASSERT_TRUE(program.until([&] { return app.run.phase == pvw::Phase::home; }));

    std::string saved;
    // Joining the targets of all PUT requests checks two things at once: there was exactly one,
    // and it went to the part's world and not to gen-long. Taking the log also empties it for the
    // next row.
    for (const pv::Json& request : road.server.takeLog())
      if (pv::jsonStringOr(request["method"], "") == "PUT") saved += pv::jsonStringOr(request["target"], "");
    EXPECT_EQ(saved, "/social/v1/worlds/" + row.world + "/edits");
    road.ride("gen-long", row.startM);
    EXPECT_EQ(pv::jsonStringOr(app.rideEdits.report()["source"], ""), "server");
    // Just the one barrel of this part: the object that the first row saved belongs to the other
    // world.
    EXPECT_EQ(app.rideEdits.report()["drawn"].numberOr(0), 1);
    pvw::endRide(app, pvw::RideCounts::no);
  });
}

}  // namespace
