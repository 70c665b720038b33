#include "roads/your_roads.h"

#include "program_driver.h"
#include "pv/base/file.h"
#include "pv/base/format.h"
#include "pv/route/road_library.h"
#include "pv/route/road_share.h"
#include "pv/world/files.h"

namespace {

TEST(your_roads, aSharedRoadIsKeptWithWhoSharedIt) {
  const support::TemporaryHome home;
  pv::Bytes bytes;
  ASSERT_TRUE(pv::readFile(support::fixture("hill.gpx"), bytes));
  const std::string routes = pvw::routesFolder(), gpx(bytes.begin(), bytes.end());
  pvw::YourRoads roads;
  const std::string id = pv::keepSharedRoad(routes, gpx, {"rt-0123456789abcdef", "Ada", true}, "", 1).id;
  roads.reload();
  ASSERT_EQ(roads.find(id), 0);
  EXPECT_EQ(roads.titleOf(id), "Hill");
  EXPECT_EQ(roads.all()[0].profile.climbs.size(), 2u);
  EXPECT_EQ(pv::keepSharedRoad(routes, gpx, {"rt-fedcba9876543210", "Bo", true}, "", 1).id, id);
  EXPECT_EQ(pv::readShareRecord(routes, id).sharedBy, "Ada");

  ASSERT_TRUE(pv::deleteRoute(routes, id));
  roads.reload();
  EXPECT_EQ(roads.titleOf(id), "Your road");
  EXPECT_EQ(roads.titleOf("old-hill"), "old-hill");

  // The rider's own, though another rider shares the same one.
  ASSERT_TRUE(pv::importRouteFile(routes, support::fixture("hill.gpx"), 1).ok);
  EXPECT_TRUE(pv::keepSharedRoad(routes, gpx, {"rt-0123456789abcdef", "Ada", true}, "", 1).ok);
  EXPECT_EQ(pv::readShareRecord(routes, id).sharedBy, "");
  EXPECT_FALSE(pv::keepSharedRoad(routes, "<html>", {"rt-0123456789abcdef", "Ada", true}, "", 1).ok);
}

// It counted as another's, and stayed with his groups when he deleted it.
TEST(your_roads, anOwnRoadThatComesBackFromItsGroupIsStillHisOwn) {
  const support::TemporaryHome home;
  pv::Bytes bytes;
  ASSERT_TRUE(pv::readFile(support::fixture("hill.gpx"), bytes));
  const std::string routes = pvw::routesFolder(), gpx(bytes.begin(), bytes.end());
  const std::string id = pv::importRoute(routes, gpx, "Hill", 1).id;
  const pv::ShareRecord own = {"rt-0123456789abcdef", "", true, "ada"};
  ASSERT_TRUE(pv::deleteRoute(routes, id) && pv::writeShareRecord(routes, id, own));  // by another rider
  EXPECT_TRUE(pv::keepSharedRoad(routes, gpx, {own.shareId, "Ada", true, "ada"}, "", 1).ok);
  EXPECT_TRUE(pv::readShareRecord(routes, id, "ada").fromHere());
}

TEST(your_roads, theirPagesShowTheClimbsThatAreRidden) {
  const support::TemporaryHome home;
  const std::string routes = pvw::routesFolder();
  const pv::RouteImportResult kept = pv::importRouteFile(routes, support::fixture("hill.gpx"), 1);
  const std::string ridden = pv::heightText(kept.summary["elevationGain"].numberOr(0), false);
  pv::Json older = kept.summary;  // as an import kept it that had other climbs
  older.set("import", 1).set("elevationGain", 4321).set("name", "Sunday's hill");
  ASSERT_TRUE(pv::writeJsonAtomically(pv::roadFolder(routes, kept.id) + "/summary.json", older));

  support::ProgramDriver program({"--offline", "--units", "metric"});
  ASSERT_TRUE(program.finds("1 saved  ·  See all")) << program.canvas->texts();
  program.click("1 saved  ·  See all");
  program.click("Sunday's hill");
  EXPECT_TRUE(program.sees(ridden)) << program.canvas->texts();
  EXPECT_FALSE(program.shows(pv::heightText(4321, false)));
  EXPECT_TRUE(program.shows("Sunday's hill"));
}

}  // namespace
