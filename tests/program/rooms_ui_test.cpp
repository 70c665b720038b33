#include "rooms/rooms_ui.h"
#include "program/captures/sample_rider.h"

#include "ride/ride_choice.h"
#include "rooms/screens/riding.h"
#include "standin/standin.h"
#include "ui_driver.h"
#include "wait.h"

namespace {

using pvw::Action, pvw::RoomsUi, pvw::Sheet;

// A program on one PC, as far as riding together knows it.
struct Rider {
  pvw::Rider account;
  pvw::Ui ui;
  pvw::RideChoice choice;
  RoomsUi rooms{choice};
  std::vector<std::string> worlds = {"six-gap-choestoe"};
  std::string opened, copied;
  pvw::Clicks clicks{rooms.clicks(ui)};

  Rider(const support::StandIn& server, const std::string& name, bool offline = false) {
    pvw::RoomsHost& host = rooms.host;
    pvw::signInSample(account, {.name = name, .email = name, .token = "rider=" + name});
    host.rider = &account;
    host.worlds = [this] { return worlds; };
    host.openWorld = [this](const std::string& world, pvw::RoomsHost::RoadList) { opened = world; };
    choice.setOpenToOthers(false);
    host.copyText = [this](const std::string& text) { copied = text; };
    rooms.start(server.url(), offline);
  }
  pv::social::RideTarget room(const std::string& world) const {
    const pvw::Joined* joined = choice.on(world);
    return joined ? joined->room : pv::social::RideTarget();
  }
  // Answers what the rider reads.
  std::string ask(const char* command, const std::string& about = {}) {
    const pvw::RequestNumber request = ui.ask({.kind = Action::Room, .text = command, .text2 = about});
    for (const pvw::UiAction& asked : ui.takeActions()) EXPECT_TRUE(clicks.act(asked));
    const bool waits = std::string_view("friends join group-ride").find(command) != std::string_view::npos;
    support::within(waits ? 5 : 0, [&] {
      rooms.update();
      return ui.answerTo(request).state != pvw::Outcome::Waiting;
    });
    return ui.answerTo(request).text;
  }
};

TEST(rooms_ui, aPrivateRideIsJoinedByItsCode) {
  support::StandIn server("");
  Rider ada(server, "Ada"), bo(server, "Bo");
  EXPECT_EQ(ada.ask("friends", "six-gap-choestoe"), "");
  const pv::social::RideTarget ride = ada.room("six-gap-choestoe");
  ASSERT_EQ(ride.code.size(), 9u);
  EXPECT_FALSE(ada.choice.openToOthers()) << "the next ride is as she likes it";
  ada.ask("copy", "six-gap-choestoe");
  EXPECT_TRUE(ada.copied.ends_with("Join with a code → " + ride.code));

  EXPECT_EQ(bo.ask("join", "no such code"), "No ride has this code. Codes work for a day.");
  EXPECT_EQ(bo.ask("join", pv::toLower(ride.code)), "");
  EXPECT_EQ(bo.room("six-gap-choestoe").title, "Ada’s ride");
  EXPECT_EQ(bo.opened, "six-gap-choestoe");
  EXPECT_EQ(bo.room("six-gap-choestoe").instance, ride.instance);
}

TEST(rooms_ui, aRideOnTheRidersOwnRoadBringsTheRoadAlong) {
  support::StandIn server("");
  const std::string road = "gpx-0123456789abcdef";
  Rider ada(server, "Ada"), bo(server, "Bo");
  EXPECT_EQ(ada.ask("friends", road), "The road could not be shared.");
  ada.rooms.roads.publishRoad = [](auto&, auto&, auto&) { return pvw::SharedRoad{"rt-1", ""}; };
  ada.ask("friends", road);
  const std::string code = ada.room(road).code;

  const char* unknown = "This ride is on a world this version of Pelvantir does not have.";
  EXPECT_EQ(bo.ask("join", code), unknown);
  std::string kept = "gpx-another", asked;
  bo.rooms.roads.keepRoad = [&](auto&, auto&, const pvw::RoomDesk::Offer& offer) {
    asked = offer.creation + " " + offer.sharedBy;
    return pvw::SharedRoad{kept, ""};
  };
  EXPECT_EQ(bo.ask("join", code), unknown);
  kept = road;
  EXPECT_EQ(bo.ask("join", code), "");
  EXPECT_TRUE(bo.room(road));
  EXPECT_EQ(asked, "rt-1 Ada");
}

// The stage was ridden in its place.
TEST(rooms_ui, aGroupsRideWithoutARoomLeavesWhatWasJoinedThere) {
  support::StandIn server("");
  Rider ada(server, "Ada");
  ada.choice.join({.world = "six-gap-choestoe", .race = pvw::TourStageJoin{}});
  ada.rooms.host.groupRide = [](const std::string& id) {
    return pvw::GroupRideToJoin{pv::Json::object().set("id", id).set("world", "six-gap-choestoe"), false};
  };
  EXPECT_EQ(ada.ask("group-ride", "r-1"), "");
  EXPECT_EQ(ada.opened, "six-gap-choestoe");
  EXPECT_FALSE(ada.choice.on("six-gap-choestoe"));
}

TEST(rooms_ui, offlineNothingIsAskedFor) {
  support::StandIn server("");
  Rider ada(server, "Ada", true);
  EXPECT_EQ(ada.ask("join", "ABCDEFGH"),
            "Pelvantir is offline (--offline): riding together needs the network.");
  ada.ask("open", "six-gap-choestoe");
  EXPECT_TRUE(ada.choice.openToOthers());
  ada.ask("alone", "gpx-0123456789abcdef");
  EXPECT_TRUE(ada.choice.openToOthers());
  ada.ask("alone", "six-gap-choestoe");
  EXPECT_FALSE(ada.choice.openToOthers());
  EXPECT_TRUE(server.takeLog().empty());
}

TEST(rooms_ui, theSheetsAskForWhatTheRiderChose) {
  support::UiDriver driver;
  pvw::RoomView view;
  view.signedIn = true;
  const pvw::RideChoice choice;
  driver.frame.room = &view;
  driver.frame.choice = &choice;
  pvw::openJoinDialog(driver.ui, Sheet::Riding, "w");
  driver.draw();
  for (const char* button : {"Open ride", "On my own", "With friends"}) driver.click(button);
  std::string asked;
  for (const pvw::UiAction& action : driver.ui.takeActions())
    asked += action.text + " " + action.text2 + "\n";
  EXPECT_EQ(asked, "open w\nalone w\nfriends w\n");

  for (const char* code : {"abcd 123", "abcd 1234"}) {
    driver.ui.closeSheets();
    pvw::openJoinDialog(driver.ui, Sheet::JoinRide);
    driver.draw();
    driver.type(code);
    driver.click("Join");
  }
  const std::vector<pvw::UiAction> joined = driver.ui.takeActions();
  ASSERT_EQ(joined.size(), 1u);  // the first code lacks a letter
  EXPECT_EQ(joined[0].text2, "abcd 1234");
  driver.ui.done(joined[0].request);
  driver.draw();
  EXPECT_EQ(driver.ui.topSheet(), Sheet::None);
  // The sheet closed itself when it was opened again.
  pvw::openJoinDialog(driver.ui, Sheet::JoinRide);
  driver.draw();
  driver.draw();
  EXPECT_EQ(driver.ui.topSheet(), Sheet::JoinRide);
}

}  // namespace
