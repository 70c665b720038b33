#include "gpx/your_roads.h"

#include "pv/base/file.h"
#include "pv/route/road_library.h"
#include "support.h"

namespace {

TEST(your_roads, aSharedRoadIsKeptWithWhoSharedIt) {
  const support::TemporaryHome home;
  pvw::YourRoads roads;
  std::string error;
  const std::string id = roads.keepShared(support::fixture("hill.gpx"), "share-1", "Ada", error);
  ASSERT_EQ(roads.find(id), 0) << error;
  EXPECT_EQ(roads.titleOf(id), "Hill");
  EXPECT_EQ(roads.all()[0].profile.climbs.size(), 2u);
  const pv::Json summary = pv::loadRouteSummary(pvw::routesFolder(), id);
  EXPECT_EQ(summary["shareId"].asString(), "share-1");
  EXPECT_EQ(summary["sharedBy"].asString(), "Ada");
  EXPECT_EQ(summary["uploaded"].asBool(), true);

  EXPECT_EQ(roads.keepShared(home.file("missing"), "", "", error), "");
  EXPECT_EQ(error, "This file could not be opened.");
  ASSERT_TRUE(pv::deleteRoute(pvw::routesFolder(), id));
  roads.reload();
  EXPECT_EQ(roads.titleOf(id), "Your road");
  EXPECT_EQ(roads.titleOf("old-hill"), "old-hill");
}

}  // namespace
