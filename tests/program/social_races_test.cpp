// Races on the service, from the list to the result, against the local server.
#include <gtest/gtest.h>

#include "communities.h"
#include "platform/clock.h"
#include "platform/clock_by_hand.h"
#include "program/captures/sample_rider.h"
#include "social/races.h"
#include "social/sample_social.h"
#include "social/social_ui.h"
#include "standin/standin.h"
#include "ui/ui_numbers.h"
#include "wait.h"

namespace {

using pvw::Action;

// One rider at her own screen, signed in to the local server. A test clicks on the screen, and
// waitFor carries the clicks to the service and the answers back, so nothing moves between two
// waits unless the test moves it by hand.
struct Racer : support::Communities {
  // Account and numbers are set before the hub starts, so the first list is asked for by a rider
  // who already has a category. It returns settled: a test can read races.list at once.
  Racer(const support::StandIn& server, const std::string& name, double ftpW) {
    pvw::signInSample(account, {.name = name, .email = name, .token = "as:" + name});
    account.change([&](pvw::RiderSettings& settings) {
      settings.ftpW = ftpW;
      // The weight is the same for everybody here, so ftpW alone decides the category: 250 / 70 is
      // 3.57 W/kg, 200 / 70 is 2.86, and 0 stands for a rider who has set nothing.
      settings.riderKg = 70;
    });
    list("marl-valley-1");
    hub.start({.socialBase = server.url(), .studioUrl = "", .dataFolder = "", .offline = false});
    // The screen keeps pointers to the hub's state and to the account: what changes in either is
    // seen at the next draw, without being handed over again.
    screen.frame.community = &hub.state;
    screen.whose = &account;
    settle();
  }
  // Each turn pumps the hub, performs the clicks made since the last one, draws, and then asks.
  // The drawing comes before done(), so that reads() sees the state as it is now and not the
  // picture of the turn before.
  template <typename Done>
  void waitFor(Done done) {
    EXPECT_TRUE(support::within([&] {
      hub.pump();
      for (const pvw::UiAction& action : screen.ui.takeActions()) clicks.act(action);
      screen.draw();
      // While the hub is busy or the list is loading, done() isn't called at all. A text that is
      // there just for that time can't be waited for with this.
      return !hub.state.busy && !hub.state.races.fetch.loading && done();
    })) << hub.state.message
        << "\n"
        << screen.canvas.texts();
  }
  // Goes through at least one whole turn, so a click made just before is performed here and its
  // answer awaited, whether it was accepted or refused.
  void settle() {
    waitFor([] { return true; });
  }
  bool reads(std::string_view text) const { return screen.canvas.placeOf(text).has_value(); }
};

TEST(social_races, aRiderEntersJoinsAndFinishes) {
  support::TemporaryHome home;
  const support::StandIn server(home.path());
  Racer ada(server, "Ada", 250);  // 3.57 W/kg
  ada.screen.ui.showPage(pvw::Page::Events);
  ada.waitFor([&] { return ada.reads("Your category: B"); });
  openRace(ada.screen.ui, "race-next");
  ada.waitFor([&] { return ada.reads("Enter category B"); });

  // 3.57 W/kg puts her in B. The page lets her pick A all the same; it is the entry that has to
  // fail.
  ada.screen.click("A   0 + 15");  // not hers
  ada.waitFor([&] { return ada.reads("Enter category A"); });
  ada.screen.click("Enter category A");
  ada.settle();
  // A refusal leaves no text to wait for here, so the list itself is asked: an empty category
  // means not entered.
  EXPECT_EQ(ada.hub.state.races.list.at(0).entered, "");

  ada.screen.click("B   0 + 15");
  ada.waitFor([&] { return ada.reads("Enter category B"); });
  ada.screen.click("Enter category B");
  ada.waitFor([&] { return ada.reads("Join the race") && ada.reads("You are in category B."); });
  ada.screen.click("Join the race");
  ada.settle();
  // A copy, because the list may be filled anew in the waits below while race.id is still needed.
  const pvw::ListedRace race = ada.hub.state.races.list.at(0);
  const pvw::Joined* joined = ada.choice.on(race.world);
  // Both are pointers and are followed in the next lines, so the test has to stop here if either
  // is null.
  ASSERT_TRUE(joined && joined->raceJoin());
  EXPECT_EQ(joined->raceJoin()->id, race.id);
  // The label read "0 + 15" before anybody had entered. With her in it 14 are left, and those and
  // she make the field of 15 in the result below.
  EXPECT_EQ(joined->raceJoin()->field.count, 14);
  // Each category rides in a room of its own: the id of the race and the small letter, here
  // "race-next-b".
  EXPECT_EQ(joined->room.instance, race.id + "-b");
  EXPECT_EQ(ada.screen.ui.about(pvw::Page::Route), race.world);

  ada.screen.ui.showPage(pvw::Page::Events);
  openRace(ada.screen.ui, race.id);
  // 725 s are 12 minutes and 5 seconds, which the page has to write as "12:05", and place 3 as
  // "3rd".
  postRaceResult(ada.hub, race.id, {.timeS = 725, .place = 3, .field = 15});
  ada.waitFor([&] { return ada.reads("You finished 3rd of 15 in 12:05"); });
  EXPECT_FALSE(ada.reads("Join the race"));
}

// The answer came between the two clicks, and the second one withdrew her.
TEST(social_races, aDoubleClickEntersAndStaysIn) {
  // Not a Racer: no hub is started, so the test itself decides when the answer is there, exactly
  // between the two clicks.
  support::Communities ada;
  ada.screen.hasty = true;
  pvw::fillSampleSocial(ada.hub, "race");
  pvw::signInSample(ada.account);
  pvw::SocialRaces& races = ada.hub.state.races;
  races.openId = "race-2";
  ada.screen.frame.community = &ada.hub.state;
  ada.screen.whose = &ada.account;
  ada.screen.ui.openSheet(pvw::Sheet::RaceDetail);
  ada.screen.draw();
  // Gives the text of the last action the click led to, or "" if it led to none. Taking the
  // actions each time keeps the first click's out of the second one's result.
  const auto clicked = [&](const char* label) {
    ada.screen.click(label);
    const std::vector<pvw::UiAction> actions = ada.screen.ui.takeActions();
    return actions.empty() ? "" : actions.back().text;
  };
  EXPECT_EQ(clicked("Enter category B"), "enter");
  // Stands in for the answer of the service: the next drawing offers "Withdraw" where she had just
  // clicked to enter.
  races.list.at(1).entered = "B";
  ada.screen.draw();
  // The button is drawn already, but a click that follows so closely is the second half of the
  // double click and must do nothing.
  EXPECT_EQ(clicked("Withdraw"), "");
  // Once time has gone by on the screen the same click counts, so withdrawing is put off and not
  // taken away.
  ada.screen.draw(1);
  EXPECT_EQ(clicked("Withdraw"), "withdraw");
}

// Each set off by the clock of his own PC, and who was early won.
TEST(social_races, startByTheClockOfTheService) {
  support::TemporaryHome home;
  const support::StandIn server(home.path());
  constexpr double hourMs = 3'600'000;
  for (const double wrongByMs : {hourMs, -hourMs}) {
    // Set before the rider exists, so her sign-in and her first list already run by the wrong
    // clock: one hour fast in the first turn, one hour slow in the second.
    const platform::ClockByHand clock(platform::nowMs() + static_cast<std::int64_t>(wrongByMs));
    Racer ada(server, "Ada", 250);
    ada.screen.ui.showPage(pvw::Page::Events);
    openRace(ada.screen.ui, "race-next");
    // The server outlives the turn. In the second one Ada is entered already and reads "Join the
    // race" at once, so either text has to do.
    ada.waitFor([&] { return ada.reads("Enter category B") || ada.reads("Join the race"); });
    if (ada.reads("Enter category B")) ada.screen.click("Enter category B");
    ada.waitFor([&] { return ada.reads("Join the race"); });
    ada.screen.click("Join the race");
    ada.settle();
    const pvw::RaceJoin* race = ada.choice.joinedRace();
    ASSERT_TRUE(race);
    // The list keeps the time of the service, the joined race that of this PC. With a PC one hour
    // fast, a start at T has to be waited for until its clock shows T + 3,600,000 ms. The 10 s
    // leave room for the time the answers take.
    EXPECT_NEAR(race->startsAtMs, ada.hub.state.races.list.at(0).startsAt + wrongByMs, 10'000);
  }
}

// Who had joined waited in the pen and raced alone, for a result that nobody took.
TEST(social_races, aJoinedRaceEndsWithTheRace) {
  support::TemporaryHome home;
  support::StandIn server(home.path());
  Racer ada(server, "Ada", 250);
  const std::string world = "marl-valley-1";
  // Can be called again and again: it enters her if she isn't entered yet, and joins in any case.
  // Each row and the end of the test begin with it.
  const auto join = [&] {
    openRace(ada.screen.ui, "race-next");
    ada.waitFor([&] { return ada.reads("Enter category B") || ada.reads("Join the race"); });
    if (ada.reads("Enter category B")) ada.screen.click("Enter category B");
    ada.waitFor([&] { return ada.reads("Join the race"); });
    ada.screen.click("Join the race");
    ada.settle();
    // An ASSERT in a lambda leaves the lambda alone, not the test around it.
    ASSERT_TRUE(ada.choice.on(world));
  };
  const struct {
    // told is the notice the rider gets. Where it is empty she has to be still in the race: no
    // answer, or one without a list of races, says nothing about the race, while a list that came
    // and is empty says that it's gone.
    const char *name, *answer, *told;
  } rows[] = {
      {"silence", R"([{"for": "GET /social/v1/races", "drop": true}])", ""},
      {"a sign-in page", R"([{"for": "GET /social/v1/races", "status": 200, "body": "{}"}])", ""},
      {"cancelled", R"([{"for": "GET /social/v1/races", "status": 200, "body": "{\"races\": []}"}])",
       "Evening race was cancelled, or is not open to you any more."},
  };
  support::forEachRow(rows, [&](const auto& row) {
    join();
    server.queue(row.answer);
    ada.hub.refresh({pvw::SocialList::Races});
    ada.settle();
    // Reads the first character of told: she is out of the race in exactly the rows that have
    // something to tell her.
    EXPECT_EQ(ada.choice.on(world) == nullptr, *row.told != 0);
    EXPECT_EQ(ada.screen.ui.impl->notices.first(), row.told);
  });

  // The cancelled row has taken the race from her, so she joins once more before it is put off.
  join();
  support::run("curl -s -X POST " + server.url() + "/_races/start?in=3000");
  ada.hub.refresh({pvw::SocialList::Races});
  ada.settle();
  // 3000 s are 3,000,000 ms. 100 s less are asked for, so a slow run doesn't fail, and the old
  // start time would still be too early to pass.
  EXPECT_GT(ada.choice.joinedRace()->startsAtMs, platform::wallMs() + 2'900'000)
      << "it was put off, and is still hers then";
}

// It counted two riders and named one; who came in behind her never stood among its results.
TEST(social_races, aPageThatStaysOpenNamesWhoEnters) {
  support::TemporaryHome home;
  const support::StandIn server(home.path());
  Racer ada(server, "Ada", 250), bo(server, "Bo", 250);
  // Both have the page open before anybody enters. Ada's isn't opened again below, so the name has
  // to reach a page that was filled without it.
  for (Racer* one : {&ada, &bo}) {
    openRace(one->screen.ui, "race-next");
    one->waitFor([&] { return one->reads("Enter category B"); });
  }
  bo.screen.click("Enter category B");
  bo.waitFor([&] { return bo.reads("Join the race"); });
  // Bo's entry changes nothing on Ada's side by itself: she hears of it with her next look at the
  // list.
  ada.hub.refresh({pvw::SocialList::Races});
  ada.waitFor([&] { return ada.reads("Bo"); });
}

// Its page went on "Loading…", and later said so again with each look at the list.
TEST(social_races, aPageWhoseRaceIsCancelledSaysSo) {
  support::TemporaryHome home;
  support::StandIn server(home.path());
  Racer ada(server, "Ada", 250);
  openRace(ada.screen.ui, "race-next");
  ada.waitFor([&] { return ada.reads("Enter category B"); });
  server.queue(R"([{"for": "GET /social/v1/races?", "status": 200, "body": "{\"races\": []}"}])");
  ada.hub.refresh({pvw::SocialList::Races});
  ada.waitFor([&] { return ada.reads("This race is not there any more."); });
  // Drawn straight after asking, without a pump between: this is the moment when the list is being
  // fetched and the page could fall back to "Loading…".
  ada.hub.refresh({pvw::SocialList::Races});
  ada.screen.draw();
  EXPECT_FALSE(ada.reads("Loading…"));
}

// "You are in category B.", she read above "Enter category B", and could not join before the list came through.
TEST(social_races, whoHasEnteredJoinsThoughTheListIsLost) {
  support::TemporaryHome home;
  support::StandIn server(home.path());
  Racer ada(server, "Ada", 250);
  openRace(ada.screen.ui, "race-next");
  ada.waitFor([&] { return ada.reads("Enter category B"); });
  // The list stays lost for 100 requests, more than the test should need, so what the page says
  // has to come from the answer to the entry itself.
  server.queue(R"([{"for": "GET /social/v1/races?", "drop": true, "times": 100}])");
  ada.screen.click("Enter category B");
  ada.waitFor([&] { return ada.reads("You are in category B."); });
  ada.settle();
  EXPECT_TRUE(ada.reads("Join the race")) << ada.screen.canvas.texts();
}

// Another race's page said that she was in it.
TEST(social_races, anAnswerIsReadOnItsOwnRacesPageOnly) {
  support::TemporaryHome home;
  support::StandIn server(home.path());
  Racer ada(server, "Ada", 250);
  ada.screen.ui.showPage(pvw::Page::Events);
  openRace(ada.screen.ui, "race-next");
  ada.waitFor([&] { return ada.reads("Enter category B"); });
  // The answer is held back, so that the other race's page is open before it comes.
  server.queue(R"([{"for": "POST /social/v1/races/race-next/entry", "delay": 200}])");
  ada.screen.click("Enter category B");
  // Handed over by hand. waitFor would go on until the hub isn't busy any more, and by then the
  // answer would be there with the first page still open.
  for (const pvw::UiAction& action : ada.screen.ui.takeActions()) ada.clicks.act(action);
  openRace(ada.screen.ui, "race-wednesday");
  ada.waitFor([&] { return !ada.hub.state.races.list.at(0).entered.empty(); });
  // She is in "race-next" by now, yet this page is that of "race-wednesday", which she can still
  // enter. The message about the entry mustn't stand here either.
  EXPECT_TRUE(ada.reads("Enter category B"));
  EXPECT_EQ(ada.hub.state.message, "");
}

// The rider was missing from the list when the service was away at that moment.
TEST(social_races, aResultWaitsUntilTheServiceHasIt) {
  support::TemporaryHome home;
  support::StandIn server(home.path());
  Racer ada(server, "Ada", 250);
  ada.screen.ui.showPage(pvw::Page::Events);
  openRace(ada.screen.ui, "race-next");
  ada.waitFor([&] { return ada.reads("Enter category B"); });
  ada.screen.click("Enter category B");
  ada.waitFor([&] { return ada.reads("You are in category B."); });
  server.queue(R"([{"for": "POST /social/v1/races/race-next/result", "status": 503}])");
  postRaceResult(ada.hub, "race-next", {.timeS = 725, .place = 3, .field = 15});
  ada.waitFor([&] {
    // Neither running nor wanted: the try that met the 503 is over, and no other is due. Asking
    // sooner would find the result unsent just because it was still on its way.
    const pvw::Due& due = ada.hub.state.tours.resultsDue;
    return !due.running() && !due.wanted();
  });
  EXPECT_EQ(ada.hub.state.tours.unsent.size(), 1u);
  ada.hub.refreshLists();  // as every few minutes
  // Nothing is drawn since the wait above, so this is what she reads while her result is still
  // unsent.
  EXPECT_TRUE(ada.reads("You finished 3rd of 15 in 12:05")) << "nobody rides it a second time";
  EXPECT_FALSE(ada.reads("Join the race"));
  // The refreshed lists bring the result along again, and it leaves the queue once the service has
  // taken it.
  ada.waitFor([&] { return ada.hub.state.tours.unsent.size() == 0; });
}

// Who set FTP and weight from here read the same request again for minutes.
TEST(social_races, theCategoryFollowsTheRidersNumbers) {
  support::TemporaryHome home;
  support::StandIn server(home.path());
  Racer tavi(server, "Tavi", 0);
  tavi.screen.ui.showPage(pvw::Page::Events);
  openRace(tavi.screen.ui, "race-next");
  tavi.waitFor(
      [&] { return tavi.reads("Set your FTP and weight in Your numbers: they choose your category."); });
  // Changes the FTP as another page would and lets one turn draw it. The race page stays open, so
  // it has to follow by itself.
  const auto weigh = [&](double ftpW) {
    tavi.account.change([&](pvw::RiderSettings& settings) { settings.ftpW = ftpW; });
    tavi.waitFor([] { return true; });
  };
  weigh(250);
  EXPECT_TRUE(tavi.reads("Enter category B"));
  tavi.screen.click("A   0 + 15");
  tavi.settle();
  // 200 / 70 is 2.86 W/kg and would choose C, but a category picked by hand stays as long as the
  // page is open.
  weigh(200);
  EXPECT_TRUE(tavi.reads("Enter category A")) << "the rider's own pick";

  // Opening the page anew drops the pick, and the numbers choose again.
  openRace(tavi.screen.ui, "race-next");
  tavi.waitFor([&] { return tavi.reads("Enter category C"); });
  server.queue(R"([{"for": "GET /social/v1/races", "delay": 100}])");
  tavi.hub.forgetRider();  // somebody signs in there, and his numbers come before the list
  tavi.account.change([](pvw::RiderSettings& settings) { settings.ftpW = 250; });
  // One pump while the list is still held back: the new numbers are seen before there is a race to
  // apply them to, and the category has to be right when it comes.
  tavi.hub.pump();
  tavi.settle();
  EXPECT_TRUE(tavi.reads("Enter category B")) << tavi.screen.canvas.texts();
}

// It chose category A, whoever the rider was.
TEST(social_races, enterDoesWhatThereIsToDo) {
  support::TemporaryHome home;
  const support::StandIn server(home.path());
  Racer ada(server, "Ada", 250);
  ada.screen.ui.showPage(pvw::Page::Events);
  openRace(ada.screen.ui, "race-next");
  ada.waitFor([&] { return ada.reads("Enter category B"); });
  // No button is focused first: Enter alone has to take the category the page offers her.
  ada.screen.key(platform::keyEnter);
  ada.waitFor([&] { return !ada.hub.state.races.list.at(0).entered.empty(); });

  ada.screen.ui.closeSheets();
  openScheduleRace(ada.screen.ui, "");
  ada.screen.draw();
  ada.screen.click("Start the race");
  ada.waitFor([&] { return ada.reads("Race scheduled. You are in category B."); });
  // The same key on the same kind of page now joins, because she is in the race already.
  ada.screen.key(platform::keyEnter);
  ada.settle();
  EXPECT_TRUE(ada.choice.on("marl-valley-1"));
}

// It was there afterwards, with the rider in it, and nobody said so.
TEST(social_races, whoCancelsWhileARaceIsScheduledHasNone) {
  support::TemporaryHome home;
  support::StandIn server(home.path());
  Racer ada(server, "Ada", 250);
  const std::size_t before = ada.hub.state.races.list.size();
  server.queue(R"([{"for": "POST /social/v1/races", "delay": 200}])");
  openScheduleRace(ada.screen.ui, "");
  ada.screen.draw();
  ada.screen.click("Start the race");
  // By hand again, so that the request is on its way and "Cancel" is clicked before the delayed
  // answer.
  for (const pvw::UiAction& action : ada.screen.ui.takeActions()) ada.clicks.act(action);
  ada.screen.draw();
  ada.screen.click("Cancel");
  ada.waitFor([&] { return ada.reads("Race cancelled."); });
  // Asks the service anew: the race has to be gone there, not just from this rider's own list.
  ada.hub.refresh({pvw::SocialList::Races});
  ada.settle();
  EXPECT_EQ(ada.hub.state.races.list.size(), before);
}

// A minute later it was another race: the first one stood on everybody's list, without its host.
TEST(social_races, aRaceNowWhoseAnswerWasLostIsScheduledOnce) {
  support::TemporaryHome home;
  support::StandIn server(home.path());
  platform::ClockByHand clock{platform::nowMs()};
  Racer ada(server, "Ada", 250);
  const std::size_t before = ada.hub.state.races.list.size();
  // The request reaches the service and its answer is lost: she reads that there's no connection,
  // though the race may exist.
  server.queue(R"([{"for": "POST /social/v1/races", "cut": 0}])");
  openScheduleRace(ada.screen.ui, "");
  ada.screen.draw();
  ada.screen.click("Start the race");
  ada.waitFor([&] { return ada.reads("No connection. Groups need the network."); });
  // Lets the start of a race "now" move on. The second request still has to be known as the first
  // one repeated.
  clock.pass(90);
  ada.screen.click("Start the race");
  ada.waitFor([&] { return ada.reads("Race scheduled. You are in category B."); });
  // One more than before: two would be the lost race and its repetition side by side.
  EXPECT_EQ(ada.hub.state.races.list.size(), before + 1);
}

// Follows a race from its scheduling to its end with two riders: the host is taken to its page and
// entered without a click, the other finds it in his list, and cancelling needs two clicks.
TEST(social_races, aScheduledRaceOpensWithTheRiderInIt) {
  support::TemporaryHome home;
  const support::StandIn server(home.path());
  Racer ada(server, "Ada", 250), tavi(server, "Tavi", 0);
  openScheduleRace(ada.screen.ui, "");
  ada.screen.draw();
  ada.screen.click("Start the race");
  ada.waitFor([&] {
    return ada.screen.ui.topSheet() == pvw::Sheet::RaceDetail &&
           ada.reads("You scheduled this race  ·  open to everyone");
  });
  ada.waitFor([&] { return ada.reads("Race scheduled. You are in category B."); });

  tavi.screen.ui.showPage(pvw::Page::Events);
  ada.hub.refresh({});
  tavi.hub.refresh({pvw::SocialList::Races});
  tavi.waitFor([&] { return tavi.reads("Ada’s race"); });

  // The first click changes the button to "Cancel for everybody?" and leaves the sheet open. The
  // second one cancels and closes it.
  ada.screen.click("Cancel race");
  ada.settle();
  EXPECT_FALSE(ada.screen.ui.sheets.empty()) << "asks first";
  ada.screen.click("Cancel for everybody?");
  ada.waitFor([&] { return ada.screen.ui.sheets.empty(); });
  EXPECT_EQ(ada.hub.state.races.list.size(), 2u);
}

}  // namespace
