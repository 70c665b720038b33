#include "roads/road_heights.h"

#include "program_driver.h"
#include "pv/base/file.h"
#include "pv/base/image.h"
#include "pv/route/road_library.h"
#include "roads/your_roads.h"
#include "standin/standin.h"
#include "toolbox/client_log.h"
#include "toolbox/network.h"
#include "toolbox/options.h"
#include "wait.h"

namespace {

// Along the equator, where the ground rises by a metre for each pixel to the east.
struct Equator {
  Equator() {
    std::string gpx = "<gpx><trk><name>Equator</name><trkseg>";
    for (int i = 0; i <= 100; ++i) {
      gpx += "<trkpt lat=\"0.01\" lon=\"" + std::to_string(0.01 + i * 0.0002) + "\"/>";
    }
    EXPECT_TRUE(pv::writeFile(home.file("a.gpx"), gpx + "</trkseg></trk></gpx>"));
  }
  void serveTile() const {
    std::vector<std::uint8_t> pixels;
    for (int i = 0; i < 256 * 256; ++i) {
      pixels.insert(pixels.end(), {129, static_cast<std::uint8_t>(i % 256), 0, 255});
    }
    const std::string file = home.file("server/elevation-tiles-prod/terrarium/13/4096/4095.png");
    pv::makeParentDirs(file);
    ASSERT_TRUE(pv::writePng(file, 256, 256, pixels.data()));
  }
  support::TemporaryHome home;
};

struct Scene : Equator {
  Scene() {
    id = pv::importRouteFile(pvw::routesFolder(), home.file("a.gpx"), 1).id;
    roads.reload();
  }
  // What a new run of the program logs of the road until it is done with it. It asks in every frame, and tries once.
  std::string run(const std::string& server) {
    pvw::Options options;
    options.terrainBase = server;
    options.cacheDir = home.file("cache");
    pvw::ClientLog log;
    pvw::RoadHeights heights(options, roads, log);
    std::string told;
    const auto done = [&] {
      heights.follow();
      told.clear();
      bool ended = false;
      const pv::Json events = log.events();
      for (const pv::Json& event : events.items()) {
        const std::string kind = pv::jsonStringOr(event["k"], "");
        told += kind + " " + pv::jsonStringOr(event["why"], "") + "\n";
        ended |= kind != "gpx-terrain-start";
      }
      return ended;
    };
    EXPECT_TRUE(support::within(done));
    EXPECT_EQ(roads.status, "");
    return told;
  }

  std::string id;
  pvw::YourRoads roads;
};

TEST(road_heights, aFlatRoadGetsItsClimbsFromTheServer) {
  Scene scene;
  support::StandIn server(scene.home.file("server"));
  EXPECT_EQ(scene.run(server.url()),
            "gpx-terrain-start \ngpx-terrain-failed A terrain tile could not be read (4096/4095).\n");
  EXPECT_EQ(scene.roads.all()[0].elevation, "none");

  scene.serveTile();
  // A hotel's page once came in its place, and the road stayed flat for good.
  server.queue(R"([{"for": "GET /elevation-tiles-prod", "status": 200, "body": "<html>Sign in</html>"}])");
  EXPECT_EQ(scene.run(server.url()), "gpx-terrain-start \ngpx-terrain \n");
  EXPECT_EQ(scene.roads.all()[0].elevation, "terrain");
  EXPECT_NEAR(scene.roads.all()[0].profile.elevationGain, 116, 6);
  EXPECT_EQ(server.takeRequests().back().substr(0, 53),
            "GET /elevation-tiles-prod/terrarium/13/4096/4095.png ");
}

// Who added a road while the line was down rode it on the level until the next start.
TEST(road_heights, comeInTheSameRunOnceTheNetworkIsBack) {
  Scene scene;
  scene.serveTile();
  support::StandIn server(scene.home.file("server"));
  server.queue(R"([{"drop": true, "times": 9}])");
  pvw::noteNetwork(pvw::Answered::no);  // or it would be asked for a minute more
  pvw::Options options;
  options.terrainBase = server.url();
  options.cacheDir = scene.home.file("cache");
  pvw::ClientLog log;
  pvw::RoadHeights heights(options, scene.roads, log);
  heights.follow();  // then he rides: nobody hears how it ended
  ASSERT_TRUE(support::within([&] { return !server.log().empty(); }));
  server.forgetQueue();
  pvw::noteNetwork(pvw::Answered::yes);
  const auto climbs = [&] {
    heights.follow();
    return scene.roads.all()[0].elevation == "terrain";
  };
  EXPECT_TRUE(support::within(climbs));

  // Deleted by mistake, and added again.
  ASSERT_TRUE(pv::deleteRoute(pvw::routesFolder(), scene.id));
  scene.roads.reload();
  heights.follow();
  pv::importRouteFile(pvw::routesFolder(), scene.home.file("a.gpx"), 2);
  scene.roads.reload();
  EXPECT_TRUE(support::within(climbs));
}

// "No connection", said the start page while every other server answered, and no list was asked for any more.
TEST(road_heights, aTerrainServerThatIsAwayIsNotTheNetwork) {
  Scene scene;
  support::StandIn server(scene.home.file("server"));
  server.queue(R"([{"drop": true, "times": 9}])");
  pvw::noteNetwork(pvw::Answered::yes);
  pvw::Options options;
  options.terrainBase = server.url();
  options.cacheDir = scene.home.file("cache");
  pvw::ClientLog log;
  pvw::RoadHeights heights(options, scene.roads, log);
  heights.follow();
  ASSERT_TRUE(support::within([&] { return server.log().size() > 1; }));  // the first one has failed
  EXPECT_FALSE(pvw::networkBackoffActive());
}

// The page said "+113 m", and the ride was level: its world had been made before the heights came.
TEST(road_heights, areRiddenThoughTheyArriveWhileThePageIsOpen) {
  const Equator equator;
  equator.serveTile();
  support::StandIn server(equator.home.file("server"));
  server.queue(R"([{"for": "GET /elevation-tiles-prod", "delay": 2500}])");
  support::ProgramDriver program({"--base", server.url()});
  pvw::App& app = *program.app;
  app.options.terrainBase = server.url();
  program.drop({equator.home.file("a.gpx")});
  ASSERT_TRUE(program.sees("No elevation in the file: ridden flat")) << program.canvas->texts();
  ASSERT_TRUE(program.until([&] { return app.ahead.ahead != nullptr; }));
  EXPECT_EQ(app.roads.all()[0].elevation, "none");
  const auto estimate = [&] {
    const std::string texts = program.canvas->texts();
    const std::size_t at = texts.find("About ");
    return at == std::string::npos ? "" : texts.substr(at, texts.find('\n', at) - at);
  };
  const std::string onTheLevel = estimate();
  ASSERT_TRUE(program.sees("Elevation from the terrain model")) << program.canvas->texts();
  EXPECT_NE(estimate(), onTheLevel);
  program.click("Ride");
  program.click("Ride on simulated power (not saved)");
  ASSERT_TRUE(program.until([&] { return app.run.phase == pvw::Phase::riding; })) << program.canvas->texts();
  const pv::RouteLine& road = app.stage->roadLine;
  EXPECT_NEAR(road.pointAt(road.length()).y - road.pointAt(0).y, app.roads.all()[0].profile.elevationGain, 6);
}

TEST(road_heights, aRoadOfAnOlderImportIsImportedOnceMore) {
  Scene scene;
  ASSERT_TRUE(pv::storeRouteSummaryValue(pvw::routesFolder(), scene.id, "import", 1));
  scene.roads.reload();
  EXPECT_TRUE(scene.roads.all()[0].outdated);
  EXPECT_EQ(scene.run(""), "gpx-renewed \n");
  EXPECT_FALSE(scene.roads.all()[0].outdated);
}

}  // namespace
