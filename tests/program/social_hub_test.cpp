#include "social/social_hub.h"

#include <algorithm>

#include "program/captures/sample_rider.h"

#include "communities.h"
#include "platform/clock.h"
#include "platform/clock_by_hand.h"
#include "social/screens/event_card.h"
#include "standin/standin.h"
#include "ui/ui_impl.h"
#include "ui/ui_numbers.h"
#include "wait.h"

namespace {

using pvw::Action;

std::string copied;  // to the clipboard

// A rider of the program with a hub of their own, against the local server.
struct Rider : support::Communities {
  Rider(const support::StandIn& server, std::string name, std::string folder = "") {
    pvw::signInSample(account, {.name = name, .email = "a@b.c", .token = name.empty() ? "" : "as:" + name});
    screen.ui.impl->writeClipboard = [](const std::string& text) { copied = text; };
    hub.start(
        {.socialBase = server.url(), .studioUrl = "", .dataFolder = std::move(folder), .offline = false});
    settle();
  }
  void settle() {
    EXPECT_TRUE(support::within([this] {
      hub.pump();
      const pvw::SocialState& state = hub.state;
      return !state.busy && !state.groupsFetch.loading && !state.groupFetch.loading &&
             !state.eventsFetch.loading && !state.blocksFetch.loading && !state.races.fetch.loading;
    }));
  }
  // Answers what came of it.
  pvw::Outcome act(pvw::UiAction action) {
    const pvw::RequestNumber request = screen.ui.ask(std::move(action));
    for (const pvw::UiAction& asked : screen.ui.takeActions()) EXPECT_TRUE(clicks.act(asked));
    settle();
    return screen.ui.answerTo(request);
  }
  std::string groups() const {
    std::string names;
    for (const auto& group : hub.state.myGroups) names += group.name + "(" + group.role + ") ";
    return names;
  }
};

}  // namespace

TEST(social_hub, aPrivateGroupIsJoinedByItsInvitationAlone) {
  support::TemporaryHome home;
  support::StandIn server(home.path());
  Rider ada(server, "Ada"), tavi(server, "Tavi");
  ada.screen.ui.showPage(pvw::Page::Groups);
  ada.act({.kind = Action::CreateGroup, .text = "Chain gang", .text2 = "Steady.", .index = 0});
  EXPECT_EQ(ada.groups(), "Chain gang(owner) ");
  EXPECT_EQ(ada.screen.ui.page, pvw::Page::Group);
  const std::string id = ada.hub.state.open.group.id;

  const pvw::Outcome refused = tavi.act({.kind = Action::JoinGroup, .text = id});
  EXPECT_EQ(refused.state, pvw::Outcome::Refused);
  EXPECT_EQ(refused.text, "There is no such group.");
  EXPECT_EQ(tavi.groups(), "");

  ada.act({.kind = Action::Invitation});
  EXPECT_EQ(copied, ada.hub.state.inviteLink);
  tavi.screen.ui.showPage(pvw::Page::Train);  // he didn't wait for the answer
  tavi.act({.kind = Action::AcceptInvitation, .text = copied});
  EXPECT_EQ(tavi.groups(), "Chain gang(member) ");
  EXPECT_EQ(tavi.screen.ui.page, pvw::Page::Train);
  EXPECT_EQ(tavi.hub.state.open.group.id, id);

  server.queue(R"([{"for": "POST /social/v1/groups/)" + id + R"(/leave", "cut": 0}])");
  for (const auto expected : {pvw::Outcome::Refused, pvw::Outcome::Done})
    EXPECT_EQ(tavi.act({.kind = Action::LeaveGroup, .text = id}).state, expected) << "he has left";
  EXPECT_EQ(tavi.groups(), "");
  tavi.act({.kind = Action::AcceptInvitation, .text = copied});

  ada.act({.kind = Action::OpenGroup});
  EXPECT_EQ(ada.hub.state.inviteLink, "") << "no other could be made, when it had run out or was copied over";
  ASSERT_EQ(ada.hub.state.open.members.size(), 2u);
  EXPECT_EQ(ada.act({.kind = Action::RemoveMember, .text = ada.hub.state.open.members[1].id}).state,
            pvw::Outcome::Done);
  EXPECT_FALSE(tavi.hub.state.open.members.empty());
  tavi.act({.kind = Action::TabShown, .index = 3});
  EXPECT_EQ(tavi.groups(), "");
  tavi.act({.kind = Action::OpenGroup, .text = id});
  tavi.hub.pump();
  EXPECT_TRUE(tavi.hub.state.open.members.empty()) << "they were shown to him on";
}

TEST(social_hub, aScheduledRideIsSeenByEveryoneAndByTheGroup) {
  support::TemporaryHome home;
  const support::StandIn server(home.path());
  platform::ClockByHand slow(platform::nowMs() - 3'600'000);  // rooms open by the service's clock
  Rider ada(server, "Ada"), tavi(server, "Tavi");
  const double soon = static_cast<double>(time(nullptr)) * 1000 + 600000;
  ada.act({.kind = Action::CreateGroup, .text = "Chain gang", .index = 1});
  ada.act({.kind = Action::ScheduleRide, .text = "Inside", .text2 = "six-gap", .index = -1, .value = soon});
  EXPECT_EQ(ada.hub.state.message, "Scheduled.");
  EXPECT_TRUE(ada.hub.state.myGroups[0].nextRide.starts_with("Next ride: Inside\n"));
  ASSERT_EQ(ada.hub.state.open.rides.size(), 1u);

  ada.act(
      {.kind = Action::ScheduleRide, .text = "For all", .text2 = "six-gap", .index = -2, .value = soon + 1});
  tavi.act({.kind = Action::TabShown, .index = 4});
  ASSERT_EQ(tavi.hub.state.events.size(), 2u);
  EXPECT_FALSE(tavi.hub.state.events[0].member);
  EXPECT_TRUE(tavi.hub.state.events[1].member && tavi.hub.state.events[1].roomOpen);
  tavi.hub.state.events[0].startsAt -= 4 * 3600000.0;
  EXPECT_EQ(upcoming(tavi.hub.state).front().event, &tavi.hub.state.events[1]) << "not one that is over";
  tavi.hub.pump();
  EXPECT_FALSE(tavi.hub.state.events[0].roomOpen) << "“Join” stood beside it for a day";

  tavi.list("six-gap");
  const auto ride = tavi.hub.state.events[1];
  const auto join = [&](double opensAt) {
    tavi.act({.kind = Action::JoinEvent,
              .text = ride.world,
              .text2 = ride.instance,
              .text3 = ride.title,
              .value = opensAt});
  };
  join(roomOpensAt(ride));
  EXPECT_TRUE(tavi.choice.on("six-gap"));
  tavi.act(
      {.kind = Action::Moderation, .text = "block", .text2 = "event", .text3 = tavi.hub.state.events[1].id});
  EXPECT_FALSE(tavi.choice.on("six-gap")) << "he would have met her in the room";
  EXPECT_EQ(tavi.hub.state.message,
            "You blocked Ada. You will not see each other in groups, events or races.");
  EXPECT_TRUE(tavi.hub.state.events.empty());
  ASSERT_EQ(tavi.hub.state.blockedRiders.size(), 1u);
  tavi.act({.kind = Action::Moderation, .text = "unblock", .text2 = tavi.hub.state.blockedRiders[0].id});
  EXPECT_EQ(tavi.hub.state.events.size(), 2u);

  join(ride.startsAt);
  tavi.act({.kind = Action::Moderation, .text = "block", .text2 = "event", .text3 = ride.id});
  slow.pass(1800);
  EXPECT_FALSE(tavi.choice.on("six-gap")) << "he had joined before the room was open";
}

// A race that a friend had just started was on the group's page only when it was on, and whoever joined his new ride early
// was in the open room at its time.
TEST(social_hub, aGroupsPageBringsWhatFriendsHaveJustScheduled) {
  const support::StandIn server("");
  Rider ada(server, "Ada"), tavi(server, "Tavi");
  ada.act({.kind = Action::CreateGroup, .text = "Chain gang", .index = 1});
  const std::string group = ada.hub.state.open.group.id;
  tavi.act({.kind = Action::JoinGroup, .text = group});
  tavi.screen.ui.open(pvw::Page::Group, group);
  pvw::SocialClient service(server.url());
  double start = platform::wallMs() + 300'000;
  for (const Action how : {Action::SocialBack, Action::OpenGroup}) {
    const std::size_t rides = tavi.hub.state.events.size(), races = tavi.hub.state.races.list.size();
    ada.act({.kind = Action::ScheduleRide, .text = "Spin", .text2 = "six-gap", .index = -1, .value = start});
    const pv::Json race = pv::Json::object().set("startsAt", start).set("group", group).set("key", start);
    EXPECT_TRUE(service.requestJson("POST", "/races", race, "as:Ada").ok());
    start += 1;
    tavi.act({.kind = how, .text = how == Action::OpenGroup ? group : ""});
    EXPECT_EQ(tavi.hub.state.events.size(), rides + 1);
    EXPECT_EQ(tavi.hub.state.races.list.size(), races + 1);
  }
}

// It begins in five minutes, and open pages had their news every five minutes.
TEST(social_hub, aRaceThatAFriendStartsNowIsSeenBeforeItBegins) {
  platform::ClockByHand clock(platform::nowMs());
  const support::StandIn server("");
  Rider tavi(server, "Tavi");
  const std::size_t races = tavi.hub.state.races.list.size();
  const pv::Json race = pv::Json::object().set("startsAt", platform::wallMs() + 300'000).set("key", "now");
  EXPECT_TRUE(pvw::SocialClient(server.url()).requestJson("POST", "/races", race, "as:Ada").ok());
  clock.pass(150);
  EXPECT_TRUE(support::within([&] {
    tavi.hub.pump(true);
    return tavi.hub.state.races.list.size() > races;
  }));
}

TEST(social_hub, yesterdaysRideIsNotTheNext) {
  platform::ClockByHand clock(platform::nowMs());
  support::TemporaryHome home;
  const support::StandIn server(home.path());
  Rider ada(server, "Ada");
  ada.act({.kind = Action::CreateGroup, .text = "Chain gang"});
  const double now = static_cast<double>(time(nullptr)) * 1000, hours = 3'600'000;
  for (const auto& [title, start] :
       {std::pair{"Yesterday", now - 20 * hours}, {"Tomorrow", now + 20 * hours}})
    ada.act({.kind = Action::ScheduleRide, .text = title, .text2 = "six-gap", .index = -1, .value = start});
  EXPECT_TRUE(ada.hub.state.myGroups[0].nextRide.starts_with("Next ride: Tomorrow\n"));
  ASSERT_EQ(ada.hub.state.open.rides.size(), 1u);
  EXPECT_EQ(ada.hub.state.open.rides[0].title, "Tomorrow");
  ASSERT_EQ(ada.hub.state.events.size(), 1u) << "it stood first on the page of events for a day";

  const pvw::SocialEvent& ride = ada.hub.state.events[0];
  ada.choice.join({.world = ride.world, .room = {ride.world, ride.instance, ride.title, ""}});
  clock.pass(24 * 3600);
  ada.act({.kind = Action::TabShown, .index = 4});
  EXPECT_FALSE(ada.choice.on("six-gap")) << "who hadn't ridden then would be alone in its room";
}

TEST(social_hub, reportsCarryOneOfTheReasonsAndABoundedNote) {
  support::TemporaryHome home;
  support::StandIn server(home.path());
  Rider ada(server, "Ada");
  const auto takeReports = [&] {  // lists may still be on their way
    std::vector<pv::Json> sent = server.takeLog();
    std::erase_if(sent, [](const pv::Json& request) { return request["method"].asString() != "POST"; });
    return sent;
  };
  takeReports();
  ada.act({.kind = Action::Report, .text = "post", .text2 = "p-1", .index = 7});
  EXPECT_TRUE(takeReports().empty());
  EXPECT_EQ(ada.act({.kind = Action::Report,
                     .text = "post",
                     .text2 = "p-1",
                     .text3 = std::string(600, 'x'),
                     .index = 6})
                .state,
            pvw::Outcome::Done);
  const pv::Json sent = takeReports().at(0)["json"];
  EXPECT_EQ(pv::jsonStringOr(sent["reason"], ""), "other");
  EXPECT_EQ(pv::jsonStringOr(sent["note"], "").size(), 500u);
}

// Each try made another one.
TEST(social_hub, whatWasMadeThoughTheAnswerWasLostIsMadeOnce) {
  support::TemporaryHome home;
  support::StandIn server(home.path());
  const platform::ClockByHand fast(platform::nowMs() + 3'600'000);
  Rider ada(server, "Ada");
  const double soon = static_cast<double>(time(nullptr)) * 1000 + 600000;
  struct Row {
    const char* name;
    pvw::UiAction action;
    std::string path;
  };
  const auto made = [&](const Row& row) {
    const std::vector<std::string> requests = server.takeRequests();
    return std::ranges::count(requests, "POST /social/v1" + row.path);
  };
  const auto loseAnswer = [&](const Row& row) {
    server.takeRequests();
    server.queue(R"([{"for": "POST /social/v1)" + row.path + R"(", "cut": 0}])");
    EXPECT_EQ(ada.act(row.action).state, pvw::Outcome::Refused);
  };
  const Row group = {"a group", {.kind = Action::CreateGroup, .text = "Chain gang"}, "/groups"};
  ada.act({.kind = Action::Tour, .text = "add", .text2 = "six-gap"});
  loseAnswer(group);
  EXPECT_EQ(ada.act(group.action).state, pvw::Outcome::Done);
  EXPECT_EQ(made(group), 1);
  EXPECT_EQ(ada.groups(), "Chain gang(owner) ");
  const std::string inside = "/groups/" + ada.hub.state.open.group.id;
  const Row rows[] = {
      {"a ride of the group",
       {.kind = Action::ScheduleRide, .text = "Up", .text2 = "six-gap", .index = -1, .value = soon},
       inside + "/rides"},
      {"the same for everyone",
       {.kind = Action::ScheduleRide, .text = "Up", .text2 = "six-gap", .index = -2, .value = soon},
       "/events"},
      {"an announcement", {.kind = Action::GroupPost, .text = "Tonight at seven"}, inside + "/posts"},
      {"a tour",
       {.kind = Action::Tour, .text = "create", .text2 = "Three days", .text3 = "Hard."},
       "/tours"}};
  support::forEachRow(rows, [&](const Row& row) {
    loseAnswer(row);
    EXPECT_EQ(ada.act(row.action).state, pvw::Outcome::Done);
    EXPECT_EQ(made(row), 1);
  });
  EXPECT_FALSE(ada.hub.state.tours.openId.empty());

  // What is gone can't be removed again: that was told as a failure.
  server.queue(R"([{"for": "DELETE /social/v1)" + inside + R"(", "cut": 0}])");
  for (const auto expected : {pvw::Outcome::Refused, pvw::Outcome::Done})
    EXPECT_EQ(ada.act({.kind = Action::DeleteGroup}).state, expected);
  EXPECT_EQ(ada.groups(), "");
}

// After one such answer the owner of a world couldn't edit it until the next start.
TEST(social_hub, aServerThatRestartsSaysNothingAboutWhoEdits) {
  support::TemporaryHome home;
  support::StandIn server(home.path());
  Rider ada(server, "Ada");
  pvw::WhoEdits& known = ada.hub.state.whoEdits;
  server.queue(R"([{"for": "GET /social/v1/worlds/six-gap/edits", "status": 503},
                   {"for": "GET /social/v1/worlds/six-gap/edits", "status": 500}])");
  using enum pvw::WhoEdits::Answer;
  for (const auto expected : {unanswered, unanswered, yes}) {
    ada.clicks.act({.kind = Action::Share, .text = "who-edits", .text2 = "six-gap"});
    EXPECT_TRUE(support::within([&] { return ada.settle(), known.of("six-gap") == expected; }));
    known.forgetUnanswered();
  }
}

TEST(social_hub, onlyTheNewestAnswerCounts) {
  support::TemporaryHome home;
  support::StandIn server(home.path());
  Rider ada(server, "Ada");
  server.queue(R"([{"for": "GET /social/v1/groups/a", "status": 200, "body": "{\"group\": {\"id\": \"a\"}}"},
                   {"for": "GET /social/v1/groups/b", "status": 500}])");
  ada.clicks.act({.kind = Action::OpenGroup, .text = "a"});
  ada.act({.kind = Action::OpenGroup, .text = "b"});
  EXPECT_EQ(ada.hub.state.open.group.id, "");
  EXPECT_EQ(ada.hub.state.groupFetch.error, "The server answered 500.");
}

// On a slow line joining a group took a minute.
TEST(social_hub, whatTheRiderAsksForGoesBeforeTheLists) {
  const support::TemporaryHome home;
  support::StandIn server(home.path());
  Rider ada(server, "Ada");
  const pvw::SocialState& state = ada.hub.state;
  ASSERT_TRUE(support::within([&] {
    ada.hub.pump();
    return state.tours.fetch.loaded && state.races.fetch.loaded && state.creations.fetch.loaded;
  }));
  server.takeRequests();
  server.queue(R"([{"for": "GET", "delay": 300}])");
  ada.hub.refreshLists();
  ada.act({.kind = Action::JoinGroup, .text = "g-six-gap"});
  const std::vector<std::string> requests = server.takeRequests();
  EXPECT_LT(std::ranges::find(requests, "POST /social/v1/groups/g-six-gap/join"),
            std::ranges::find(requests, "GET /social/v1/events"));
}

TEST(social_hub, offlineNothingLoadsForEverAndActionsSaySo) {
  support::Communities rider;
  pvw::SocialHub& hub = rider.hub;
  const pvw::Clicks& clicks = rider.clicks;
  hub.start({.socialBase = "", .studioUrl = "", .dataFolder = "", .offline = true});
  hub.pump();
  EXPECT_FALSE(hub.state.groupsFetch.loading);
  clicks.act({.kind = Action::JoinGroup, .text = "a"});
  EXPECT_EQ(hub.state.message, "Pelvantir is offline (--offline): groups need the network.");
  clicks.act({.kind = Action::Moderation, .text = "block"});
  EXPECT_EQ(hub.state.message, "Reporting and blocking need the network.");
}

TEST(social_hub, theFoundersCardStaysAwayOnceItWasAnswered) {
  support::TemporaryHome home;
  const support::StandIn server(home.path());
  {
    Rider ada(server, "Ada", home.path());
    EXPECT_TRUE(ada.hub.state.showFoundersCard);
    ada.act({.kind = Action::FoundersCard});
  }
  EXPECT_FALSE(Rider(server, "Ada", home.path()).hub.state.showFoundersCard);
}

// An id from outside must not lead to another request than the one that was meant.
TEST(social_hub, anIdIsOnePartOfThePath) {
  EXPECT_EQ(pvw::idPath("/groups/", "a/../b?c", "/join"), "/groups/a%2F..%2Fb%3Fc/join");
  EXPECT_EQ(pvw::idPath("/blocks/", ".."), "/blocks/%2E%2E");
}

TEST(social_hub, theClientTellsWhatWentWrong) {
  support::TemporaryHome home;
  support::StandIn server(home.path());
  struct Row {
    const char *name, *queued;
    int status;
    const char *message, *code;
  };
  const Row rows[] = {
      {"its own words", R"("status": 403, "body": "{\"error\": {\"message\": \"No.\", \"code\": \"no\"}}")",
       403, "No.", "no"},
      {"a page", R"("status": 502, "body": "<html>")", 502, "The server answered 502.", ""},
      {"another shape", R"("status": 400, "body": "{\"error\": \"text\"}")", 400, "The server answered 400.",
       ""},
      {"nothing to say", R"("status": 204)", 204, "", ""},
      {"half an answer", R"("status": 200, "body": "{\"a\": 1}", "cut": 3)", 0,
       "No connection. Groups need the network.", "offline"},
      {"the way to a network's sign-in", R"("status": 302, "headers": {"Location": "/elsewhere"})", 0,
       "No connection. Groups need the network.", "offline"},
  };
  support::forEachRow(rows, [&](const Row& row) {
    server.queue("[{" + std::string(row.queued) + "}]");
    const pvw::SocialResult result =
        pvw::SocialClient(server.url() + "/base/").requestJson("GET", "/x", {}, "secret");
    EXPECT_EQ(result.status, row.status);
    EXPECT_EQ(result.message, row.message);
    EXPECT_EQ(result.code, row.code);
    const std::vector<pv::Json> log = server.takeLog();
    ASSERT_EQ(log.size(), 1u);
    EXPECT_EQ(pv::jsonStringOr(log[0]["target"], ""), "/base/social/v1/x");
    EXPECT_EQ(support::StandIn::header(log[0], "x-pelvantir-session"), "secret");
  });
}

// A ride's file that broke off would be kept as if it were whole.
TEST(social_hub, aTransferIsWholeOrAFailure) {
  support::TemporaryHome home;
  support::StandIn server(home.path());
  std::string raw;
  const auto transfer = [&](const char* queued, std::size_t limit) {
    server.queue("[{" + std::string(queued) + "}]");
    return pvw::transferRequest(
        server.url(),
        {.method = "GET", .path = "/f", .body = {}, .session = {}, .raw = &raw, .limit = limit});
  };
  EXPECT_TRUE(transfer(R"("status": 200, "body": "0123456789")", 10).ok());
  EXPECT_EQ(raw, "0123456789");
  EXPECT_EQ(transfer(R"("status": 200, "body": "0123456789")", 9).code, "too-long");
  EXPECT_EQ(transfer(R"("status": 200, "body": "0123456789", "cut": 5)", 10).code, "offline");
}
