#include "rooms/rooms_ui.h"
#include "program/captures/sample_rider.h"

#include "communities.h"
#include "pv/route/road_library.h"
#include "ride/ride_choice.h"
#include "rooms/screens/riding.h"
#include "standin/standin.h"
#include "ui/ui_numbers.h"
#include "wait.h"

namespace {

using pvw::Action, pvw::RoomsUi, pvw::Sheet;

// One for all riders: it holds what was copied last, by whomever.
std::string copied;  // to the clipboard

// A program on one PC, as far as riding together knows it.
struct Rider : support::Communities {
  // Refers to the screen of the base class, which is made before it; rooms and then clicks build
  // on it in this order.
  pvw::Ui& ui = screen.ui;
  RoomsUi rooms{choice, account, worlds, roads, knownRoads, ui, log};
  const pvw::Clicks clicks{rooms.clicks()};

  Rider(const support::StandIn& server, const std::string& name, const std::string& folder = "",
        bool offline = false)
      : Communities(folder) {
    pvw::signInSample(account, {.name = name, .email = name, .token = "rider=" + name});
    list("six-gap-choestoe");
    choice.setOpenToOthers(false);
    ui.impl->writeClipboard = [](const std::string& text) { copied = text; };
    rooms.start(server.url(), offline);
  }
  // Without a joined ride this gives an empty target, which the tests read as false.
  pv::social::RideTarget room(const std::string& world) const {
    const pvw::Joined* joined = choice.on(world);
    return joined ? joined->room : pv::social::RideTarget();
  }
  // Answers what the rider reads.
  std::string ask(const char* command, const std::string& about = {}) {
    // Returns the text of the answer: empty where it worked, otherwise the message for the rider.
    const pvw::RequestNumber request = ui.ask({.kind = Action::Room, .text = command, .text2 = about});
    for (const pvw::UiAction& asked : ui.takeActions()) EXPECT_TRUE(clicks.act(asked));
    // These two commands wait for the server; the others are expected to be answered at once and
    // get no time.
    const bool waits = std::string_view("friends join").find(command) != std::string_view::npos;
    support::within(waits ? support::patience : 0, [&] {
      rooms.update();
      return ui.answerTo(request).state != pvw::Outcome::Waiting;
    });
    return ui.answerTo(request).text;
  }
};

TEST(rooms_ui, aPrivateRideIsJoinedByItsCode) {
  const support::TemporaryHome home;
  support::StandIn server("");
  Rider ada(server, "Ada"), bo(server, "Bo");
  ada.choice.load(home.path());
  ada.choice.setOpenToOthers(false);
  EXPECT_EQ(ada.ask("friends", "six-gap-choestoe"), "");
  const pv::social::RideTarget ride = ada.room("six-gap-choestoe");
  ASSERT_EQ(ride.code.size(), 9u);
  EXPECT_FALSE(ada.choice.openToOthers()) << "the next ride is as she likes it";
  ada.ask("copy", "six-gap-choestoe");
  EXPECT_TRUE(copied.ends_with("Join with a code → " + ride.code));

  (void)ada.choice.take("six-gap-choestoe");  // she rides, and the program ends
  // Loading does not bring the joined ride back by itself, but the friends' ride is remembered:
  // asking again leads to the same room and code.
  ada.choice.load(home.path());
  EXPECT_FALSE(ada.room("six-gap-choestoe"));
  EXPECT_EQ(ada.ask("friends", "six-gap-choestoe"), "");
  EXPECT_EQ(ada.room("six-gap-choestoe").instance, ride.instance) << "she came back among strangers";
  EXPECT_EQ(ada.room("six-gap-choestoe").code, ride.code);

  EXPECT_EQ(bo.ask("join", "no such code"), "No ride has this code. Codes work for a day.");
  // The code works in small letters, too.
  EXPECT_EQ(bo.ask("join", pv::toLower(ride.code)), "");
  EXPECT_EQ(bo.room("six-gap-choestoe").title, "Ada’s ride");
  EXPECT_EQ(bo.ui.about(pvw::Page::Route), "six-gap-choestoe");
  EXPECT_EQ(bo.room("six-gap-choestoe").instance, ride.instance);
}

// Who had joined in its last hour gave his friends a code that worked no more, for a day.
TEST(rooms_ui, aRideWhoseCodeIsOverIsNotOfferedAgain) {
  support::StandIn server("");
  Rider ada(server, "Ada"), bo(server, "Bo");
  ada.ask("friends", "six-gap-choestoe");
  const std::string code = ada.room("six-gap-choestoe").code;
  ASSERT_EQ(bo.ask("join", code), "");
  (void)bo.choice.take("six-gap-choestoe");
  // The server now disowns the remembered code, so asking for friends has to make a new ride with
  // a code of its own.
  server.queue(R"([{"for": "POST /social/v1/rides/private/resolve", "status": 404}])");
  EXPECT_EQ(bo.ask("friends", "six-gap-choestoe"), "");
  EXPECT_TRUE(bo.room("six-gap-choestoe"));
  EXPECT_NE(bo.room("six-gap-choestoe").code, code);
}

TEST(rooms_ui, aRideOnTheRidersOwnRoadBringsTheRoadAlong) {
  const support::TemporaryHome home;
  support::StandIn server("");
  // Each has a folder of their own, so Ada's road can reach Bo only by way of the ride.
  Rider ada(server, "Ada", home.file("ada")), bo(server, "Bo", home.file("bo"));
  EXPECT_EQ(ada.ask("friends", "gpx-0123456789abcdef"), "The road is not on this PC any more.");
  const std::string road = pv::importRouteFile(ada.roads.folder(), support::fixture("hill.gpx"), 1).id;
  // The file was written past the list of roads, which learns of it by reading the folder again.
  ada.roads.reload();
  EXPECT_EQ(ada.ask("friends", road), "");

  EXPECT_EQ(bo.ask("join", ada.room(road).code), "");
  EXPECT_TRUE(bo.room(road));
  EXPECT_EQ(bo.ui.page, pvw::Page::Road);
  ASSERT_EQ(bo.roads.all().size(), 1u);
  EXPECT_EQ(bo.roads.all()[0].sharedBy, "Ada");
}

// The stage was ridden in its place.
TEST(rooms_ui, aGroupsRideWithoutARoomLeavesWhatWasJoinedThere) {
  support::StandIn server("");
  Rider ada(server, "Ada");
  ada.choice.join({.world = "six-gap-choestoe", .race = pvw::TourStageJoin{}});
  // The ride comes without a room; the stage joined before must go all the same, once updates have
  // run.
  ada.rooms.joinGroup(
      {}, {.ride = pv::Json::object().set("id", "r-1").set("world", "six-gap-choestoe"), .member = false});
  EXPECT_TRUE(support::within([&] { return ada.rooms.update(), !ada.choice.on("six-gap-choestoe"); }));
  EXPECT_EQ(ada.ui.about(pvw::Page::Route), "six-gap-choestoe");
}

// It took the stage away that the rider had opened meanwhile, or him from his page although he had cancelled.
TEST(rooms_ui, anAnswerThatComesTooLateChangesNothing) {
  support::StandIn server("");
  Rider ada(server, "Ada"), bo(server, "Bo");
  ada.ask("friends", "six-gap-choestoe");
  const std::string code = ada.room("six-gap-choestoe").code;
  bo.rooms.update();
  bo.screen.frame.room = &bo.rooms.view();
  bo.screen.frame.choice = &bo.choice;
  const auto act = [&] {
    for (const pvw::UiAction& asked : bo.ui.takeActions()) EXPECT_TRUE(bo.clicks.act(asked));
  };
  const struct {
    const char* name;
    Sheet sheet;
    const char* button;
    std::function<void()> then;
  } rows[] = {
      {"a stage", Sheet::Riding, "With friends",
       [&] { bo.choice.join({.world = "six-gap-choestoe", .race = pvw::TourStageJoin{}}); }},
      {"on his own", Sheet::Riding, "With friends", [&] { bo.screen.click("On my own"); }},
      {"cancelled", Sheet::JoinRide, "Join", [&] { bo.screen.click("Cancel"); }},
      {"left", Sheet::JoinRide, "Join", [&] { bo.screen.key(platform::keyEscape); }},
  };
  support::forEachRow(rows, [&](const auto& row) {
    // The rows share one Bo, so what the row before left behind has to go first.
    bo.choice.forgetRider();
    bo.ui.closeSheets();
    pvw::openJoinDialog(bo.ui, row.sheet, "six-gap-choestoe");
    bo.screen.draw();
    if (row.sheet == Sheet::JoinRide) bo.screen.type(code);
    server.queue(R"([{"for": "POST /social/v1/rides/private", "delay": 300}])");
    // Empties the log, so that the wait below ends with this row's request and not with an older
    // one.
    server.takeLog();
    bo.screen.click(row.button);
    act();
    ASSERT_TRUE(support::within([&] { return !server.log().empty(); }));
    // The request is already at the server when the rider changes his mind; the second act()
    // passes on what that click asked for.
    row.then();
    act();
    // The condition is never true: this updates and draws for the full time, so that the held-back
    // answer comes in while its effects would show.
    support::within(0.6, [&] { return bo.rooms.update(), bo.screen.draw(), false; });
    EXPECT_FALSE(bo.room("six-gap-choestoe"));
    EXPECT_EQ(bo.ui.page, pvw::Page::Home);
    EXPECT_FALSE(bo.screen.canvas.shows("That did not work. Try again."));
    EXPECT_EQ(bo.ask("join", code), "") << "the next one is asked for at once";
    bo.ui.goHome();
  });
}

TEST(rooms_ui, offlineNothingIsAskedFor) {
  support::StandIn server("");
  Rider ada(server, "Ada", "", true);
  EXPECT_EQ(ada.ask("join", "ABCDEFGH"),
            "Pelvantir is offline (--offline): riding together needs the network.");
  ada.ask("open", "six-gap-choestoe");
  EXPECT_TRUE(ada.choice.openToOthers());
  // Riding a road of one's own alone does not touch the setting for others; with a stage, as
  // below, it does.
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
  // The dialog stays open while its requests are unanswered, so three buttons can be clicked in a
  // row.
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
  // The code goes on as it was typed, with its blank and in small letters.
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
