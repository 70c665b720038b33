#include "pv/route/road_library.h"

#include <sys/stat.h>

#include "made_roads.h"
#include "pv/base/file.h"
#include "pv/world/files.h"
#include "support.h"

namespace {

class RoadLibrary : public testing::Test {
 protected:
  pv::RouteImportResult add(const std::string& gpx, double now = 1000, const char* name = "Old_road.gpx") {
    EXPECT_TRUE(pv::writeFile(home.file(name), gpx));
    return pv::importRouteFile(routes, home.file(name), now);
  }
  std::string nameOf(const std::string& id) { return *pv::loadRouteSummary(routes, id)["name"].asString(); }

  support::TemporaryHome home;
  const std::string routes = home.file("data/routes");
  const std::string loop = support::gpxOf(support::hillyLoop(), "");
};
using road_library = RoadLibrary;

TEST_F(road_library, keepsOneRoadWithTheRidersName) {
  const auto first = add(loop, 1000.7);
  ASSERT_TRUE(first.ok) << first.error;
  EXPECT_EQ(nameOf(first.id), "Old road");
  EXPECT_TRUE(pv::renameRoute(routes, first.id, "  Round the lake \n"));
  EXPECT_FALSE(pv::renameRoute(routes, first.id, " \t "));
  ASSERT_TRUE(pv::storeRouteSummaryValue(routes, first.id, "shareId", "abc"));

  const auto again = add(loop, 2000, "b.gpx");
  EXPECT_EQ(again.id, first.id);
  EXPECT_EQ(again.summary.dump(), pv::loadRouteSummary(routes, first.id).dump());
  EXPECT_EQ(nameOf(first.id), "Round the lake");
  EXPECT_EQ(again.summary["importedAt"].asNumber(), 1000);
  EXPECT_EQ(again.summary["shareId"].asString(), "abc");

  const auto newer = add(support::gpxOf(support::thereAndBack()), 1500);
  const auto listed = pv::listRouteSummaries(routes);
  ASSERT_EQ(listed.size(), 2u);
  EXPECT_EQ(listed[0]["id"].asString(), newer.id);

  const auto route = pv::loadRouteForRide(routes, first.id);
  ASSERT_TRUE(route);
  EXPECT_EQ(route->name, "Round the lake");
  EXPECT_TRUE(pv::deleteRoute(routes, first.id));
  EXPECT_FALSE(pv::isFolder(pv::roadFolder(routes, first.id)));
  EXPECT_FALSE(pv::loadRouteForRide(routes, first.id));
  EXPECT_EQ(pv::listRouteSummaries(routes).size(), 1u);
}

TEST_F(road_library, heightsFromATerrainModelOutliveANewImport) {
  std::string flat = loop;
  for (std::size_t at; (at = flat.find("<ele>")) != std::string::npos;) flat.replace(at, 5, "<was>");
  for (std::size_t at; (at = flat.find("</ele>")) != std::string::npos;) flat.replace(at, 6, "</was>");
  const auto first = add(flat);
  EXPECT_EQ(first.summary["elevation"].asString(), "none");
  pv::Json heights = pv::Json::array();
  for (int i = 0; i < 200; ++i) heights.push(500 + i);
  ASSERT_TRUE(pv::writeJsonAtomically(pv::roadFolder(routes, first.id) + "/terrain.json", heights));
  EXPECT_EQ(add(flat).summary["elevation"].asString(), "terrain");
  EXPECT_EQ(pv::loadRouteForRide(routes, first.id)->version, "r1t");
}

// As it was kept before passes of one road were joined: with other climbs, and without a note of its import.
TEST_F(road_library, anOlderImportsClimbsAreMadeAgain) {
  const auto kept = add(support::gpxOf(support::thereAndBack()));
  EXPECT_FALSE(pv::isOutdatedSummary(kept.summary));
  pv::Json older = pv::Json::parse(kept.summary.dump());
  older.set("import", pv::Json())
      .set("elevationGain", 900)
      .set("name", "Up the valley")
      .set("shareId", "abc");
  ASSERT_TRUE(pv::writeJsonAtomically(pv::roadFolder(routes, kept.id) + "/summary.json", older));
  EXPECT_TRUE(pv::isOutdatedSummary(pv::loadRouteSummary(routes, kept.id)));

  EXPECT_TRUE(pv::renewRouteSummary(routes, kept.id));
  const pv::Json now = pv::loadRouteSummary(routes, kept.id);
  EXPECT_FALSE(pv::isOutdatedSummary(now));
  EXPECT_NEAR(now["elevationGain"].numberOr(0), kept.summary["elevationGain"].numberOr(0), 0.01);
  EXPECT_EQ(now["importedAt"].asNumber(), 1000);
  EXPECT_EQ(now["name"].asString(), "Up the valley");
  EXPECT_EQ(now["shareId"].asString(), "abc");
  EXPECT_FALSE(pv::renewRouteSummary(routes, "gpx-0123456789abcdef"));
}

TEST_F(road_library, refusedFilesLeaveNothing) {
  EXPECT_EQ(add("<gpx/>").error, "This GPX has no track or route points with valid coordinates.");
  EXPECT_EQ(add(std::string(42'000'000, ' ')).error, "This file is 40 MB. The limit for a GPX is 25 MB.");
  EXPECT_EQ(pv::importRouteFile(routes, home.file("missing.gpx"), 0).error, "This file could not be opened.");
  EXPECT_EQ(pv::importRouteFile(routes, home.path(), 0).error, "This file could not be opened.");
  EXPECT_TRUE(pv::listFolder(routes).empty());
}

// The road was in no list any more, though its file was whole.
TEST_F(road_library, aDamagedSummaryIsMadeAnew) {
  const auto kept = add(loop);
  ASSERT_TRUE(pv::writeFile(pv::roadFolder(routes, kept.id) + "/summary.json", "{\"id\":"));
  const auto listed = pv::listRouteSummaries(routes);
  ASSERT_EQ(listed.size(), 1u);
  EXPECT_TRUE(pv::isOutdatedSummary(listed[0]));
  EXPECT_TRUE(pv::renewRouteSummary(routes, kept.id));
  EXPECT_EQ(pv::loadRouteSummary(routes, kept.id)["profile"].dump(), kept.summary["profile"].dump());
}

// A folder stands where the file would go, so that the write fails.
TEST_F(road_library, aFailedWriteKeepsWhatWasThere) {
  const std::string id = add(loop).id, folder = pv::roadFolder(routes, id);
  ASSERT_TRUE(pv::removeFile(folder + "/summary.json"));
  ASSERT_EQ(mkdir((folder + "/summary.json").c_str(), 0700), 0);
  const auto again = add(loop);
  EXPECT_FALSE(again.ok);
  EXPECT_EQ(again.error, "The route could not be saved in " + routes + ".");
  EXPECT_FALSE(pv::isFile(folder + "/route.gpx"));

  ASSERT_TRUE(pv::removeEmptyFolder(folder + "/summary.json"));
  ASSERT_TRUE(add(loop).ok);
  ASSERT_TRUE(pv::removeFile(folder + "/route.gpx"));
  ASSERT_EQ(mkdir((folder + "/route.gpx").c_str(), 0700), 0);
  EXPECT_FALSE(add(loop).ok);
  EXPECT_EQ(nameOf(id), "Old road");
}

TEST_F(road_library, idsFromOutsideReachNoOtherFolder) {
  const std::string outside = home.file("data/victim");
  ASSERT_TRUE(pv::writeFileAtomically(outside + "/summary.json", R"({"id":"gpx-../victim","name":"x"})"));
  ASSERT_TRUE(pv::writeFileAtomically(outside + "/route.gpx", loop));
  for (const char* id : {"gpx-../victim", "../victim", "", ".", "gpx-"}) {
    EXPECT_FALSE(pv::loadRouteSummary(routes, id)) << id;
    EXPECT_FALSE(pv::renameRoute(routes, id, "y")) << id;
    EXPECT_FALSE(pv::loadRouteForRide(routes, id)) << id;
    EXPECT_FALSE(pv::deleteRoute(routes, id)) << id;
  }
  EXPECT_TRUE(pv::isFile(outside + "/route.gpx"));
}

TEST_F(road_library, listsOnlyFoldersThatNameThemselves) {
  const std::string id = "gpx-0123456789abcdef", summary = pv::roadFolder(routes, id) + "/summary.json";
  for (const char* text : {R"({"id":"gpx-0123456789abcdee"})", "[1]", "{", "{}"}) {
    ASSERT_TRUE(pv::writeFileAtomically(summary, text));
    EXPECT_TRUE(pv::listRouteSummaries(routes).empty()) << text;
    EXPECT_TRUE(pv::isFile(summary));
  }
  ASSERT_TRUE(pv::writeFileAtomically(summary, "{\"id\":\"" + id + "\"}"));
  EXPECT_EQ(pv::listRouteSummaries(routes).size(), 1u);
}

}  // namespace
