#include "gpx/your_roads.h"

#include "pv/base/file.h"
#include "pv/route/road_share.h"
#include "support.h"

namespace {

TEST(your_roads, aSharedRoadIsKeptWithWhoSharedIt) {
  const support::TemporaryHome home;
  pv::Bytes bytes;
  ASSERT_TRUE(pv::readFile(support::fixture("hill.gpx"), bytes));
  const std::string routes = pvw::routesFolder(), gpx(bytes.begin(), bytes.end());
  pvw::YourRoads roads;
  const std::string id = pv::keepSharedRoad(routes, gpx, {"rt-0123456789abcdef", "Ada", true}, 1).id;
  roads.reload();
  ASSERT_EQ(roads.find(id), 0);
  EXPECT_EQ(roads.titleOf(id), "Hill");
  EXPECT_EQ(roads.all()[0].profile.climbs.size(), 2u);
  EXPECT_EQ(pv::keepSharedRoad(routes, gpx, {"rt-fedcba9876543210", "Bo", true}, 1).id, id);
  EXPECT_EQ(pv::readShareRecord(routes, id).sharedBy, "Ada");

  ASSERT_TRUE(pv::deleteRoute(routes, id));
  roads.reload();
  EXPECT_EQ(roads.titleOf(id), "Your road");
  EXPECT_EQ(roads.titleOf("old-hill"), "old-hill");

  // The rider's own, though another rider shares the same one.
  ASSERT_TRUE(pv::importRouteFile(routes, support::fixture("hill.gpx"), 1).ok);
  EXPECT_TRUE(pv::keepSharedRoad(routes, gpx, {"rt-0123456789abcdef", "Ada", true}, 1).ok);
  EXPECT_EQ(pv::readShareRecord(routes, id).sharedBy, "");
  EXPECT_FALSE(pv::keepSharedRoad(routes, "<html>", {"rt-0123456789abcdef", "Ada", true}, 1).ok);
}

}  // namespace
