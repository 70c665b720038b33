#include "program/events/road_heights.h"

#include "pv/base/file.h"
#include "pv/base/image.h"
#include "pv/route/road_library.h"
#include "roads/your_roads.h"
#include "standin/standin.h"
#include "wait.h"

namespace {

// Along the equator, where the ground rises by a metre for each pixel to the east.
struct Scene {
  Scene() {
    std::string gpx = "<gpx><trk><name>Equator</name><trkseg>";
    for (int i = 0; i <= 100; ++i) {
      gpx += "<trkpt lat=\"0.01\" lon=\"" + std::to_string(0.01 + i * 0.0002) + "\"/>";
    }
    EXPECT_TRUE(pv::writeFile(home.file("a.gpx"), gpx + "</trkseg></trk></gpx>"));
    id = pv::importRouteFile(pvw::routesFolder(), home.file("a.gpx"), 1).id;
    roads.reload();
  }
  void serveTile() {
    std::vector<std::uint8_t> pixels;
    for (int i = 0; i < 256 * 256; ++i) {
      pixels.insert(pixels.end(), {129, static_cast<std::uint8_t>(i % 256), 0, 255});
    }
    const std::string file = home.file("server/elevation-tiles-prod/terrarium/13/4096/4095.png");
    pv::makeParentDirs(file);
    ASSERT_TRUE(pv::writePng(file, 256, 256, pixels.data()));
  }
  // Tries the road as a new run of the program does.
  std::string fill(const std::string& server) {
    pvw::RoadHeights heights;
    heights.fill(roads.all(), pvw::routesFolder(), {server, home.file("cache/terrain")});
    heights.fill(roads.all(), pvw::routesFolder(), {server, home.file("cache/terrain")});
    std::vector<pvw::RoadHeights::Result> results;
    EXPECT_TRUE(support::within(10, [&] { return !(results = heights.take()).empty(); }));
    EXPECT_EQ(results.size(), 1u);
    EXPECT_EQ(results.at(0).id, id);
    EXPECT_EQ(heights.status(), "");
    return results.at(0).error;
  }

  support::TemporaryHome home;
  std::string id;
  pvw::YourRoads roads;
};

TEST(road_heights, aFlatRoadGetsItsClimbsFromTheServer) {
  Scene scene;
  support::StandIn server(scene.home.file("server"));
  EXPECT_EQ(scene.fill(server.url()), "A terrain tile could not be read (4096/4095).");
  EXPECT_EQ(scene.roads.all()[0].elevation, "none");

  scene.serveTile();
  EXPECT_EQ(scene.fill(server.url()), "");
  scene.roads.reload();
  EXPECT_EQ(scene.roads.all()[0].elevation, "terrain");
  EXPECT_NEAR(scene.roads.all()[0].profile.elevationGain, 116, 6);
  EXPECT_EQ(server.takeRequests().back().substr(0, 53),
            "GET /elevation-tiles-prod/terrarium/13/4096/4095.png ");
}

TEST(road_heights, aRoadOfAnOlderImportIsImportedOnceMore) {
  Scene scene;
  ASSERT_TRUE(pv::storeRouteSummaryValue(pvw::routesFolder(), scene.id, "import", 1));
  scene.roads.reload();
  EXPECT_TRUE(scene.roads.all()[0].outdated);
  pvw::RoadHeights heights;
  for (int frame = 0; frame < 2; ++frame) heights.renew(scene.roads.all(), pvw::routesFolder());
  std::vector<pvw::RoadHeights::Result> results;
  EXPECT_TRUE(support::within(10, [&] { return !(results = heights.take()).empty(); }));
  ASSERT_EQ(results.size(), 1u);
  EXPECT_EQ(results[0].error, "");
  scene.roads.reload();
  EXPECT_FALSE(scene.roads.all()[0].outdated);
}

}  // namespace
