/*
 * Runs the rooms in which riders see each other, first as bare sessions and then through the
 * Multiplayer class that a ride uses. Two sessions meet on a local server, lose their connection
 * and find each other again; another needs no server and fills its room with made-up riders by a
 * clock that the test sets. The rest is about who decides on the room: one that was joined holds
 * across worlds until it is left, and otherwise the rider's own kept choice counts. Work in the
 * background is waited for with a limit, and sessions are stopped before they are joined.
 */
#include "rooms/multiplayer.h"

#include "platform/clock.h"
#include "pv/base/file.h"
#include "pv/ride/ride.h"
#include "ride/company.h"
#include "rider/rider.h"
#include "standin/standin.h"
#include "wait.h"

namespace {

using pvw::MpSession;

// Rider and distance are all that differs between two calls, so the sessions meet in one room. The
// token function holds its own copy of the name, as it is called after this function has returned.
MpSession::Config roomOf(const support::StandIn& server, const std::string& rider, float distance) {
  MpSession::Config config;
  config.client.room = {server.url(), "w", "1", "main"};
  config.client.clientName = "test";
  config.client.sessionToken = [rider] { return "rider=" + rider; };
  config.local.distance = distance;
  return config;
}

// Whether a session sees the other rider at a distance.
bool sees(MpSession& session, float distance) {
  // Exactly one: a session that got itself back, or the other rider twice, does not pass.
  std::vector<pv::mp::Rider> riders;
  session.sampleRiders(0.02f, riders);
  return riders.size() == 1 && std::abs(riders[0].distance - distance) < 1;
}

TEST(multiplayer, twoRidersSeeEachOtherAlsoAfterALostConnection) {
  support::StandIn server("");
  MpSession ada, bo;
  ASSERT_TRUE(ada.start(roomOf(server, "Ada", 100)));
  ASSERT_TRUE(bo.start(roomOf(server, "Bo", 130)));
  ASSERT_TRUE(support::within([&] { return sees(ada, 130) && sees(bo, 100); }));
  ASSERT_TRUE(support::within([&] { return ada.status().near.size() == 1; }));
  EXPECT_EQ(ada.status().near[0].name, "Bo");
  EXPECT_NEAR(ada.status().near[0].gap, 30, 1);

  support::run("curl -s -X POST " + server.url() + "/_rooms/close");
  // Waited for before looking at the riders, whose places from before the loss could still pass
  // sees().
  ASSERT_TRUE(support::within([&] { return ada.status().reconnects == 1 && bo.status().reconnects == 1; }));
  EXPECT_TRUE(support::within([&] { return sees(ada, 130) && sees(bo, 100); }));

  bo.stop();
  EXPECT_EQ(bo.status().state, "off");
  EXPECT_TRUE(support::within([&] {
    std::vector<pv::mp::Rider> riders;
    ada.sampleRiders(0.02f, riders);
    return riders.empty();
  }));
  ada.stop();
  EXPECT_TRUE(ada.joinUntil(platform::nowSeconds() + support::patience));
}

TEST(multiplayer, theRoomInsideTheProgramFollowsTheFrames) {
  MpSession session;
  double clock = 0;
  MpSession::Config config;
  config.syntheticRiders = 100;
  config.local = {.distance = 50, .speed = 8};
  // Time stands still until the test changes the variable, so the places can be compared exactly:
  // 50 + 7 for the first rider and 50 + 16 for the thirteenth.
  config.frameClock = [&] { return clock; };
  ASSERT_TRUE(session.start(config));
  std::vector<pv::mp::Rider> riders;
  session.sampleRiders(0.02f, riders);
  ASSERT_EQ(riders.size(), 64u);
  EXPECT_FLOAT_EQ(riders[0].distance, 57);
  EXPECT_FLOAT_EQ(riders[12].distance, 66);
  clock = 1;
  session.pump();
  EXPECT_EQ(session.status().nearCount, 64u);
  EXPECT_EQ(session.takeEvents().at(0).name, "mp-join");
}

struct Ada : pvw::AccountClient {
  std::string cookieHeader() const override { return "rider=Ada"; }
};

// Behind a joint, friends on a private ride were in the open room, where everybody saw them.
TEST(multiplayer, theRoomThatWasJoinedHoldsForTheWholeRide) {
  support::TemporaryHome home;
  support::StandIn server("");
  pvw::Rider ada;
  ada.open({.account = std::make_unique<Ada>()});
  pvw::Company onTheRoad;
  pvw::RideChoice choice;
  choice.setOpenToOthers(false);  // she rides alone, but for this time
  pvw::Multiplayer company(choice);
  company.serverUrl = server.url();
  // Begins a ride on a world and waits until the status names a room or the company is off, in
  // which case the text stays empty.
  const auto roomOn = [&](const char* world) {
    company.beginRide(onTheRoad, {}, {.world = world, .worldVersion = "1", .signedIn = true, .rider = &ada});
    std::string room;
    support::within([&] {
      room = pv::jsonStringOr(company.statusBlock(0, 0)["room"], "");
      return !room.empty() || !company.on();
    });
    return room;
  };
  company.enterRoom({"first", "friends", "Private ride", "AB12-CD34"});
  EXPECT_EQ(roomOn("first"), "first/friends");
  // There is no endRide between the two, as when a ride passes a joint: the world in the room's
  // name changes, and "friends" has to stay.
  EXPECT_EQ(roomOn("second"), "second/friends");
  company.endRide();
  company.enterRoom({});
  EXPECT_EQ(roomOn("first"), "") << "her own choice again";
  company.endRide();
  EXPECT_TRUE(company.joinUntil(platform::nowSeconds() + support::patience));
}

TEST(multiplayer, theChoiceIsKept) {
  // Only a number switches it off here. A text is no answer, so it counts like a missing or
  // damaged file, and the choice stays on.
  support::TemporaryHome home;
  const struct {
    const char *name, *file;
    bool on;
  } rows[] = {{"never asked", "", true},
              {"off", R"({"on":0})", false},
              {"a text", R"({"on":"no"})", true},
              {"damaged", "{", true}};
  support::forEachRow(rows, [&](const auto& row) {
    const std::string path = home.file("multiplayer.json");
    if (*row.file) {
      ASSERT_TRUE(pv::writeFile(path, row.file));
    }
    pvw::RideChoice choice, nextRun;
    choice.load(home.path());
    EXPECT_EQ(choice.openToOthers(), row.on);
    // The switch has to reach the disk by itself: nextRun shares nothing with choice but the
    // folder. In the last row this also replaces the damaged file with one that can be read.
    pvw::Multiplayer(choice).toggle();
    nextRun.load(home.path());
    EXPECT_EQ(nextRun.openToOthers(), !row.on);
    (void)pv::removeFile(path);
  });
}

}  // namespace
