/*
 * Drives the pages and sheets for groups, rides, reports and sign-in without any service. A test
 * opens a page on the sample community, clicks or types, and checks the text on the canvas or the
 * action the screen hands out. What an answer would change is written into the hub's state by hand
 * and drawn before it is looked at. Requests are closed the same way, with done or refuse and the
 * number of the action that asked.
 */
#include <ctime>
#include <utility>

#include "communities.h"
#include "platform/clock_by_hand.h"
#include "program/captures/sample_rider.h"
#include "rider/sign_in.h"
#include "social/sample_social.h"
#include "social/screens/report.h"
#include "social/screens/schedule_ride.h"
#include "social/social_ui.h"
#include "ui/ui_numbers.h"

namespace {

using pvw::Action;
using pvw::Page;
using pvw::Sheet;

// The sample community on the screen, without a service.
struct Scene : support::UiDriver {
  // The state is filled and the frame points to it before the page opens, since the first drawing
  // already reads both.
  explicit Scene(Page page) {
    pvw::fillSampleSocial(hub, "events");
    hub.state.guidelinesUrl = "https://a.example/rules";
    signInSample(rider);
    frame.community = &hub.state;
    whose = &rider;
    // The page of a group needs to know which one, the others don't: hence open with an id here
    // and showPage for the rest.
    page == Page::Group ? ui.open(Page::Group, "g-sample-1") : ui.showPage(page);
    draw();
  }
  // Takes all actions that are waiting and gives the last, so earlier ones are gone afterwards.
  // With none waiting it gives a blank one, whose kind is Action::None.
  pvw::UiAction lastAction() {
    const std::vector<pvw::UiAction> taken = ui.takeActions();
    return taken.empty() ? pvw::UiAction() : taken.back();
  }

  // Owns what the two references below refer to, and has to stay above them: members are made in
  // the order in which they're declared.
  support::Communities below;  // without a service
  pvw::SocialHub& hub = below.hub;
  pvw::Rider& rider = below.account;
};

// The half hour of a day in which it lies, on this PC's clock.
int slotAt(std::int64_t ms) {
  const std::time_t seconds = ms / 1000;
  std::tm local = {};
  localtime_r(&seconds, &local);
  // From 0 to 47: 18:20 gives 36 + 0 = 36, and 18:45 gives 36 + 1 = 37.
  return local.tm_hour * 2 + local.tm_min / 30;
}

}  // namespace

TEST(social_screens, aGroupNeedsANameOfThreeLetters) {
  Scene scene(Page::Groups);
  scene.click("Create a group");
  ASSERT_EQ(scene.ui.topSheet(), Sheet::NewGroup);
  // Six characters, but two once the spaces around them are gone, so "Create" has to do nothing.
  scene.type("   ab ");
  scene.click("Create");
  EXPECT_EQ(scene.lastAction().kind, Action::None);
  scene.type("c");
  scene.click("Open to everyone");
  scene.click("Create");
  const pvw::UiAction made = scene.lastAction();
  EXPECT_EQ(made.kind, Action::CreateGroup);
  // The "c" went to the end of what was there: "   ab c" without its outer spaces is "ab c", four
  // characters. The space inside counts.
  EXPECT_EQ(made.text.size(), 4u);
  EXPECT_EQ(made.index, 1);
}

TEST(social_screens, aReportNeedsAReason) {
  Scene scene(Page::Group);
  pvw::openReport(scene.ui, {"post", "p-1", "Announcement by Tavi", "Tavi"});
  scene.draw();
  scene.click("Report…");
  scene.click("Send report");
  EXPECT_EQ(scene.actions(), "");
  scene.click("Hate");
  scene.click("Send report");
  const pvw::UiAction sent = scene.lastAction();
  // The three parts run together: "post", "p-1" and the index 2 of the reason, not 12.
  EXPECT_EQ(sent.text + sent.text2 + std::to_string(sent.index), "postp-12");
  EXPECT_TRUE(scene.canvas.shows("Sending…"));

  scene.hub.state.message = "Not now.";
  // The number of the request tells the sheet that it was its own report that failed, so it stops
  // saying "Sending…" and shows why.
  scene.ui.refuse(sent.request, "Not now.");
  scene.draw();
  EXPECT_TRUE(scene.canvas.shows("That did not work") && scene.canvas.shows("Not now."));
}

TEST(social_screens, aVisitorIsNotPromisedTheRoomOfTheGroup) {
  Scene scene(Page::Group);
  scene.hub.state.open.rides.front().inCatalogue = true;
  scene.draw();
  EXPECT_TRUE(scene.canvas.shows("You ride in this ride's own room: only its group is in it."));
  // An empty role is that of a visitor. The ride stays as it was, so the sentence can go for no
  // other reason.
  scene.hub.state.open.group.role = "";
  scene.hub.state.open.group.admin = false;
  scene.draw();
  EXPECT_FALSE(scene.canvas.shows("You ride in this ride's own room: only its group is in it."));
}

// The keys' next button was the one that takes it from the group.
TEST(social_screens, enterKeepsASharedWorkoutAndThenLeaves) {
  Scene scene(Page::Group);
  pvw::OpenedShare& opened = scene.hub.state.opened;
  opened.item = {.kind = "workout", .title = "Over-unders", .by = "Tavi"};
  opened.loaded = opened.mayRemove = true;
  scene.ui.openSheet(Sheet::SharedItem);
  scene.draw();
  scene.key(platform::keyEnter);
  EXPECT_EQ(scene.lastAction().text, "shared-keep");
  // No service is there to answer, so the test notes that the workout is kept. From here on Enter
  // has to close the sheet without asking for anything.
  opened.kept = true;
  scene.draw();
  scene.key(platform::keyEnter);
  EXPECT_EQ(scene.lastAction().kind, Action::None);
  EXPECT_EQ(scene.ui.topSheet(), Sheet::None);
}

// Who has an account made on the way wants the same as who signs in.
TEST(social_screens, whoSignsInGoesOnWithWhatHeWanted) {
  const struct {
    const char* name;
    Sheet sheet;
    bool signsIn;
    bool goesOn;
  } rows[] = {{"signed in", Sheet::SignIn, true, true},
              {"a new account", Sheet::CreateAccount, true, true},
              {"closed the sheet", Sheet::SignIn, false, false}};
  support::forEachRow(rows, [](const auto& row) {
    Scene scene(Page::Groups);
    // Scene has signed the sample rider in. A fresh account takes that back, so that there is
    // something to require.
    scene.rider.open({.account = std::make_unique<pvw::AccountClient>()});
    scene.draw();
    // FullScreen has nothing to do with signing in: it is an action that is easy to find again
    // among those taken.
    pvw::requireSignIn(scene.ui, scene.frame, [](pvw::Ui& ui) { ui.post(pvw::Action::FullScreen); });
    scene.draw();
    scene.ui.sheets = {row.sheet};
    scene.draw();
    // The sign-in comes before the sheet closes. Closing without it is how the rider gives up what
    // he wanted.
    if (row.signsIn) signInSample(scene.rider);
    scene.ui.sheets.clear();
    scene.draw();
    // Whoever closed the sheet signs in after all, for something else: the old wish mustn't come
    // back to life with it.
    signInSample(scene.rider);  // later, for another reason
    scene.draw();
    bool wentOn = false;
    for (const pvw::UiAction& action : scene.ui.takeActions())
      wentOn |= action.kind == pvw::Action::FullScreen;
    EXPECT_EQ(wentOn, row.goesOn);
  });
}

TEST(social_screens, aScheduledRideClosesItsDialogAlone) {
  Scene scene(Page::Events);
  scene.hub.state.worldChoices = {{"a", "World A"}, {"b", "World B"}};
  pvw::openScheduleRide(scene.ui, pvw::RideAudience::Chosen);
  scene.draw();
  scene.key(platform::keyTab);
  scene.key(platform::keyTab);
  scene.type("Early spin");
  scene.click("Schedule");
  const pvw::UiAction ride = scene.lastAction();
  EXPECT_EQ(ride.kind, Action::ScheduleRide);
  // Name, world and index in one string. The world wasn't touched, so it is the first of the
  // choices, "a".
  EXPECT_EQ(ride.text + "/" + ride.text2 + "/" + std::to_string(ride.index), "Early spin/a/-2");

  // An answer with another number belongs to another request, and mustn't close a dialog that is
  // still waiting for its own.
  scene.ui.done(ride.request + 1);  // somebody else's
  scene.draw();
  EXPECT_EQ(scene.ui.topSheet(), Sheet::ScheduleRide);
  scene.ui.done(ride.request);
  scene.draw();
  EXPECT_EQ(scene.ui.topSheet(), Sheet::None);
}

// It was for everyone once its leader had left another group.
TEST(social_screens, whatIsScheduledForAGroupStaysForIt) {
  Scene scene(Page::Events);
  scene.hub.state.worldChoices = {{"a", "World A"}};
  scene.hub.state.scheduleGroups = {{"g-1", "Hill club"}, {"g-2", "Family"}};
  pvw::openScheduleRide(scene.ui, pvw::RideAudience::Chosen);
  scene.draw();
  const auto back = [&] {  // "‹", in a circle
    scene.ui.impl->sincePress = 1;
    scene.key(platform::keyEnter);
    scene.draw();
  };
  back();
  ASSERT_TRUE(scene.canvas.shows("Family")) << scene.canvas.texts();
  // Takes the groups away and keeps them for later, as if the rider had left them all while the
  // dialog was open.
  const auto groups = std::exchange(scene.hub.state.scheduleGroups, {});
  back();
  EXPECT_TRUE(scene.canvas.shows("Everyone")) << "who is in no group any more can still choose";
  scene.hub.state.scheduleGroups = groups;
  back();
  // "Family" moves from the second place to the first. The choice has to follow the group and not
  // its place in the list.
  scene.hub.state.scheduleGroups.erase(scene.hub.state.scheduleGroups.begin());
  scene.draw();
  EXPECT_TRUE(scene.canvas.shows("Family")) << scene.canvas.texts();
  scene.key(platform::keyTab);
  scene.key(platform::keyTab);
  scene.type("Early spin");
  scene.click("Schedule");
  // The id of the group goes out with the ride. Without it the ride would no longer be the
  // group's.
  EXPECT_EQ(scene.lastAction().text3, "g-2");
}

// In the evening "Today" was a time that had passed, and the sentence that said so stood in its place.
TEST(social_screens, aRideTodayBeginsAtTheNextHalfHour) {
  // 1,800,000,000 s divide evenly by 1800, so a half hour begins exactly there. It is now 20
  // minutes into it, and the next begins in 10.
  const std::int64_t evening = 1'800'000'000'000 + 20 * 60000;
  const platform::ClockByHand clock(evening);
  Scene scene(Page::Groups);
  pvw::openScheduleRide(scene.ui, pvw::RideAudience::Chosen);
  scene.draw();
  for (int i = 0; i < 36; ++i) scene.click("‹  Time");
  ASSERT_TRUE(scene.canvas.shows("Tomorrow  ·  12:00 AM")) << scene.canvas.texts();
  // Midnight today has long passed, so going back a day has to move the time as well, to the first
  // half hour still to come.
  scene.click("‹  Day");
  const std::string next = pvw::StartChoice{.day = 0, .slot = slotAt(evening) + 1}.text();
  EXPECT_TRUE(scene.canvas.shows(next)) << next << "\n" << scene.canvas.texts();
  // One step earlier is the half hour that began 20 minutes ago. It can be chosen, but the dialog
  // says that it has passed.
  scene.click("‹  Time");
  EXPECT_TRUE(scene.canvas.shows("That time has passed: pick a later one."));
  EXPECT_TRUE(scene.canvas.shows(pvw::StartChoice{.day = 0, .slot = slotAt(evening)}.text()));

  scene.click("Time  ›");
  EXPECT_FALSE(scene.canvas.shows("That time has passed: pick a later one."));
  // This PC is now an hour behind the service. The half hour that begins in 10 minutes here began
  // 50 minutes ago there, and the service's clock is the one that counts.
  scene.hub.state.races.clockBehindMs = 3'600'000;
  scene.draw();
  EXPECT_TRUE(scene.canvas.shows("That time has passed: pick a later one."))
      << "it had begun when others read of it";
}

TEST(social_screens, aLeaderWhoIsNotTheOwnerRemovesMembersOnly) {
  Scene scene(Page::Group);
  scene.click("Manage");
  EXPECT_TRUE(scene.canvas.shows("Make admin") && scene.canvas.shows("Delete this group"));
  scene.hub.state.open.group.owner = false;
  // The one member left is an admin. An admin who isn't the owner has no button for him, neither
  // to remove him nor to change his role.
  scene.hub.state.open.members = {{"u", "Tavi", "admin", false}};
  scene.draw();
  EXPECT_FALSE(scene.canvas.shows("Remove") || scene.canvas.shows("Make member") ||
               scene.canvas.shows("Delete this group"));
}

// "You can join again whenever you like", read who had left it already, though the answer to that was lost.
TEST(social_screens, aClosedGroupThatWasLeftDoesNotBecomeAnOpenOne) {
  Scene scene(Page::Group);
  pv::social::GroupSummary& group = scene.hub.state.open.group;
  // A plain member: neither owner nor admin, so "Leave group" is what he's offered.
  group.role = "member", group.admin = group.owner = false;
  scene.draw();
  scene.click("Leave group");
  // Empties the group while the question is still open. The sentence has to keep to what the group
  // was when he clicked, not to the blank one that is there now.
  scene.hub.state.open = {};  // as for everybody who isn't in it
  scene.draw();
  EXPECT_TRUE(scene.canvas.shows(
      "You will need a new invitation to come back. What you shared here is withdrawn from it."));
}
