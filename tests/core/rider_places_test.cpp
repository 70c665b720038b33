/*
 * Places other riders on the route around one's own distance and checks who is kept, where they
 * stand and how far apart they are. placeRiders thins the list it is given and fills places for
 * those who remain, so each call here gets a fresh list.
 */
#include <gtest/gtest.h>

#include "pv/mp/placement.h"
#include "pv/route/route_line.h"
#include "pv/route/traversals.h"

namespace {

using pv::mp::Rider;

pv::RouteLine climb(int metres) {
  pv::RouteLine line;
  for (int x = 0; x <= metres; x += 10)
    line.positions.push_back({static_cast<float>(x), static_cast<float>(x) / 10, 0});
  line.measure();
  return line;
}

Rider riderAt(std::int32_t id, float distance, float lateral = 0) {
  Rider rider;
  rider.id = id;
  rider.distance = distance;
  rider.lateral = lateral;
  return rider;
}

TEST(rider_places, besideTheRoadsMiddleAndUphill) {
  const pv::RouteLine route = climb(1000);
  std::vector<Rider> riders = {riderAt(1, 100, 2), riderAt(2, 5000)};
  std::vector<pv::mp::RiderPlacement> places;
  // The second rider is 4100 m ahead by the numbers. Held to the end of the road, about 1005 m, he
  // would seem only 105 m away and would stay.
  pv::mp::placeRiders({route}, 900, riders, places, 0, {0, 0, 1});
  EXPECT_TRUE(riders.empty());  // both are farther than 500 m

  riders = {riderAt(1, 600, 2)};
  pv::mp::placeRiders({route}, 575, riders, places, -1, {0, 0, 1});
  ASSERT_EQ(places.size(), 1u);
  const pv::float3 at = pv::translationOf(places[0].world);
  EXPECT_NEAR(at.z, 2, 1e-3);  // to the right of travel along +x
  EXPECT_NEAR(at.y, route.pointAt(600).y, 0.01);
  const pv::float3 ahead = pv::transformDirection(places[0].world, {1, 0, 0});
  // The rider's own forward axis climbs 0.1 for each metre, as the road does.
  EXPECT_NEAR(ahead.y / ahead.x, 0.1, 0.001);
  EXPECT_EQ(places[0].poseLod, 1);
  EXPECT_EQ(places[0].meshLod, 0);
  EXPECT_NEAR(places[0].gap, 25, 1e-3);
}

TEST(rider_places, theNearestFortyStay) {
  const pv::RouteLine route = climb(1000);
  std::vector<Rider> riders;
  for (int i = 0; i < 90; i++) riders.push_back(riderAt(i, static_cast<float>(10 * i)));
  std::vector<pv::mp::RiderPlacement> places;
  // Riders stand every 10 m. The nearest forty to 452 are those from 260 to 650, at most 198 m
  // away; the next, at 250, would be 202 m away.
  pv::mp::placeRiders({route}, 452, riders, places, 0, {1, 0, 0});
  ASSERT_EQ(riders.size(), 40u);
  for (const Rider& rider : riders) EXPECT_LE(std::abs(rider.distance - 452), 200);
}

// There and back on one road: riders who meet are close, however far apart on the route.
TEST(rider_places, ridersWhoMeetOnTheWayBackAreClose) {
  pv::RouteLine route = climb(1000);
  for (pv::float3& position : route.positions) position.y = 0;
  // Flattened, the road is 1000 m instead of about 1005, so it has to be measured again before its
  // length is used.
  route.measure();
  route.sourceSpacing = 10;
  route.sourceLength = route.length();
  const double half = route.length() / 2.0;
  pv::RoadTraversals road;
  road.segments = {{0, half}};
  // One stretch of 500 m ridden out and then back. 605 on the route is 105 m after the turn, which
  // is the place at 395, only 5 m from the rider at 400. Without the traversals only the 205 m
  // along the route are known.
  road.traversals = {{0, 1, 0, half, 0, half, true}, {0, -1, half, 0, half, 2 * half, false}};
  road.totalDistance = 2 * half;
  const auto early = static_cast<float>(half - 100), late = static_cast<float>(half + 105);
  EXPECT_NEAR(pv::mp::courseGap({route, &road}, late, early), 5, 1);
  EXPECT_NEAR(pv::mp::courseGap({route}, late, early), 205, 1);
}

}  // namespace
