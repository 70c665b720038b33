// The whole program beside servers that fail: what the rider reads, and how often they are asked.
#include <algorithm>

#include "platform/clock.h"
#include "platform/clock_by_hand.h"
#include "platform/folders.h"
#include "program/events/home_actions.h"
#include "program_driver.h"
#include "pv/rides/store.h"
#include "pv/tiles/tile_files.h"
#include "rider/profile_form.h"
#include "shared/ride_files.h"
#include "standin/standin.h"
#include "toolbox/social_client.h"
#include "ui/ui_numbers.h"
#include "worlds/world_files.h"

namespace {

// Ada at her PC, on the start page. Time passes only in after, four pictures a second.
struct Day {
  Day() {
    pvw::AccountError error;
    EXPECT_TRUE(phone->signUp("ada@example.org", "long enough", "Ada", error)) << error.message;
  }
  void start() {
    program.reset();
    program.emplace(std::vector<std::string>{"--base", server.url(), "--social", server.url()});
    app = program->app.get();
    if (app->rider.signedIn()) return;
    app->rider.signIn("ada@example.org ", "long enough", [](const pvw::Outcome&) {});  // as it was pasted
    EXPECT_TRUE(program->until([&] { return app->rider.signedIn(); }));
  }
  void picture() {
    clock.pass(pictureS);
    program->turn();
  }
  // The clock stands still while the server answers: how long that takes is the machine's business.
  void after(double seconds) {
    for (double passed = 0; passed < seconds; passed += pictureS) {
      picture();
      bool back = false;
      app->worker.postBehind([] {}, [&back](const pvw::JobResult<void>&) { back = true; });
      while (!back) program->turn();
    }
  }
  // Notices come and go.
  bool seesWithin(double seconds, const std::string& text) {
    for (const double end = platform::nowSeconds() + seconds; platform::nowSeconds() < end;) {
      after(pictureS);
      if (program->shows(text)) return true;
    }
    return false;
  }
  std::ptrdiff_t requestsFor(const std::string& beginning) {
    return std::ranges::count_if(server.takeRequests(),
                                 [&](const std::string& line) { return line.starts_with(beginning); });
  }
  // Without training figures, as the web player leaves them.
  void rideElsewhere(const std::string& id) {
    const pv::Json ride =
        pv::Json::object().set("id", id).set("name", id).set("started_at", 1.7e12).set("duration_s", 3600);
    std::string problem;
    ASSERT_TRUE(phonesRides.save(ride, tools::fitRide({1.7e9, 600}), problem)) << problem;
    pvw::AccountError error;
    ASSERT_TRUE(phone->uploadRide(phonesRides, ride, error)) << error.message;
  }

  static constexpr double pictureS = 0.25;
  support::TemporaryHome home;
  support::StandIn server{home.path()};
  platform::ClockByHand clock{platform::nowMs()};  // the server's day: it lists no event of the past
  std::unique_ptr<pvw::AccountClient> phone = pvw::makeHttpAccount({server.url(), home.file("phone")});
  pv::RideStore phonesRides{home.file("phone/rides")};
  std::optional<support::ProgramDriver> program;
  pvw::App* app = nullptr;
};

TEST(account_day, aHotelsPageIsNoAccount) {
  Day day;
  day.start();
  day.server.queue(
      R"([{"for": "PUT /api/activities/", "status": 200, "body": "<html>Welcome</html>", "times": 2}])");
  std::string problem;
  const pv::Json ride =
      pv::Json::object().set("id", "a").set("name", "a").set("started_at", 1.7e12).set("duration_s", 600);
  ASSERT_TRUE(day.app->services.rides->save(ride, tools::fitRide({1.7e9, 600}), problem)) << problem;
  day.app->services.history.sendSavedRide();
  EXPECT_TRUE(day.seesWithin(20, "Ride saved on this PC. It will sync when you are back online."));
  EXPECT_TRUE(day.seesWithin(120, "Ride saved to your account."));
  pvw::AccountError error;
  EXPECT_TRUE(day.phone->getActivityFit("a", error)) << "and there it is: " << error.message;
}

// 235 requests a second, one for each picture.
TEST(account_day, aServerInTroubleIsAskedNowAndThen) {
  Day day;
  day.rideElsewhere("elsewhere");
  day.server.queue(R"([{"for": "GET /api/activities/elsewhere", "status": 500, "times": 100000}])");
  day.start();
  // First the list of rides has to be read, by a thread of its own.
  std::ptrdiff_t asked = 0;
  EXPECT_TRUE(support::within([&] {
    day.after(1);
    asked = day.requestsFor("GET /api/activities/elsewhere");
    return asked > 0;
  }));
  day.after(60);
  EXPECT_LE(asked + day.requestsFor("GET /api/activities/elsewhere"), 5);
}

// It was taken for another rider's, and emptied under her hands.
TEST(account_day, aNoteStaysWhenTheAddressOfItsRiderChanges) {
  Day day;
  day.start();
  day.app->ui.openSheet(pvw::Sheet::ReportProblem);
  day.after(1);
  day.program->type("The hill is missing");
  day.server.moveAddress("ada@example.org", "ada@example.com");
  day.after(605);
  EXPECT_EQ(day.app->rider.email(), "ada@example.com");
  EXPECT_TRUE(day.program->shows("The hill is missing")) << day.program->canvas->texts();
}

// The account's 185 W passed for another device's choice, and took his place.
TEST(account_day, aNumberChosenAnewAfterALostAnswerHolds) {
  Day day;
  day.start();
  day.app->rider.stepFtp(0);
  day.after(10);
  day.server.queue(R"([{"for": "PUT /api/me", "cut": 0}])");
  day.app->rider.stepFtp(-3);
  day.after(3);
  EXPECT_EQ(day.phone->getProfile()["ftp_w"].numberOr(0), 185) << "the account has taken it";
  day.start();
  day.app->rider.stepFtp(3);
  day.after(20);
  EXPECT_EQ(day.app->rider.ftpW(), 200);
  EXPECT_EQ(day.phone->getProfile()["ftp_w"].numberOr(0), 200);
}

// The first request without an answer ended each turn, and what lay on the disk waited behind it.
TEST(account_day, aSilentServerHoldsUpNoFileOfThisPc) {
  Day day;
  day.rideElsewhere("elsewhere");
  day.server.queue(R"([{"for": "GET /api/activities/elsewhere", "status": 503, "times": 100000}])");
  day.start();
  std::string problem;
  const pv::Json ride =
      pv::Json::object().set("id", "old").set("name", "old").set("started_at", 1.6e12).set("duration_s", 600);
  ASSERT_TRUE(day.app->services.rides->save(ride, tools::fitRide({1.6e9, 600}), problem)) << problem;
  day.app->services.history.markRidesForReload();
  // Its file is read by a thread of its own.
  EXPECT_TRUE(support::within([&] {
    day.after(1);
    const std::vector<pvw::RideRow>& rows = day.app->services.history.log.rideRows;
    const auto old = std::ranges::find(rows, "old", &pvw::RideRow::id);
    return old != rows.end() && old->hasMetrics && !old->metricsEstimated;
  }));
}

// It was answered after a minute, behind all files that the program fetched of its own accord.
TEST(account_day, saveWaitsForTheOneRequestOnItsWay) {
  Day day;
  for (const char* id : {"elsewhere1", "elsewhere2", "elsewhere3"}) day.rideElsewhere(id);
  day.server.queue(R"([{"for": "GET /api/activities/elsewhere", "delay": 1000, "times": 100}])");
  day.start();
  day.server.takeLog();
  ASSERT_TRUE(support::within([&] {
    day.picture();
    return std::ranges::any_of(day.server.log(), [](const pv::Json& request) {
      return pv::jsonStringOr(request["target"], "").starts_with("/api/activities/elsewhere");
    });
  }));
  pvw::Outcome outcome;
  day.app->rider.saveProfile({.name = "Ada L.", .weight = "60", .ftp = "250", .imperial = false},
                             [&](const pvw::Outcome& what) { outcome = what; });
  EXPECT_TRUE(day.program->until([&] { return outcome.state != pvw::Outcome::None; }));
  EXPECT_EQ(outcome.state, pvw::Outcome::Done) << outcome.text;
  const std::vector<std::string> requests = day.server.takeRequests();
  EXPECT_EQ(
      std::count_if(requests.begin(), std::ranges::find(requests, "PUT /api/me"),
                    [](const std::string& line) { return line.starts_with("GET /api/activities/else"); }),
      1);
}

// Who saved his weight here had the FTP again that he had before this morning's test, which he had ridden elsewhere.
TEST(account_day, aProfileThatIsSavedLeavesWhatAnotherDeviceHasChanged) {
  Day day;
  const auto choose = [&](double ftpW) {
    const auto now = platform::wallMs();
    ASSERT_TRUE(day.phone->saveProfile(pv::Json::object().set("ftp_w", ftpW), now).saved);
  };
  choose(240);
  day.start();
  day.app->ui.showPage(pvw::Page::Account);
  ASSERT_TRUE(day.program->sees("240"));
  choose(260);
  const platform::Rect caption = *day.program->canvas->placeOf("WEIGHT (KG)");
  day.program->click(caption.x + 20, caption.y + 45);
  day.program->type("61");
  day.program->click("Save");
  EXPECT_TRUE(day.program->sees("Saved. The web Player and the iPhone app show it at their next start."));
  EXPECT_TRUE(day.program->shows("260")) << day.program->canvas->texts();
  EXPECT_EQ(day.phone->getProfile()["ftp_w"].asNumber(), 260);
  EXPECT_EQ(day.phone->getProfile()["weight_kg"].asNumber(), 61);
}

// "Saved", he read, and rode on the web with the FTP of last month: the server had been in trouble a minute ago.
TEST(account_day, aProfileThatIsSavedHoldsWhatWasStillToBeSent) {
  Day day;
  day.start();
  day.after(5);
  day.server.queue(R"([{"for": "PUT /api/me", "status": 503, "times": 3}])");
  day.app->rider.stepFtp(10);
  day.after(20);
  ASSERT_FALSE(day.phone->getProfile()["ftp_w"]);
  day.app->ui.showPage(pvw::Page::Account);
  ASSERT_TRUE(day.program->sees("250"));
  day.program->click("Save");
  EXPECT_TRUE(day.program->sees("Saved. The web Player and the iPhone app show it at their next start."));
  EXPECT_EQ(day.phone->getProfile()["ftp_w"].asNumber(), 250);
}

// "No connection", he read beside the numbers that his account had told since.
TEST(account_day, aProfileThatArrivedIsNotToldToHaveFailed) {
  Day day;
  day.start();
  day.after(5);
  day.app->ui.showPage(pvw::Page::Account);
  ASSERT_TRUE(day.program->sees("WEIGHT (KG)"));
  const platform::Rect caption = *day.program->canvas->placeOf("WEIGHT (KG)");
  day.program->click(caption.x + 20, caption.y + 45);
  day.program->type("61");
  day.server.queue(R"([{"for": "PUT /api/me", "cut": 0}])");
  day.program->click("Save");
  const char* lost = "No connection. Check the network and try again.";
  ASSERT_TRUE(day.program->sees(lost)) << day.program->canvas->texts();
  day.app->rider.readProfile();
  day.after(5);
  EXPECT_EQ(day.app->rider.kg(), 61);
  EXPECT_FALSE(day.program->shows(lost));
}

// "Your profile was changed on another device", for an hour.
TEST(account_day, savesWhileAnotherDevicesClockIsAhead) {
  Day day;
  constexpr double hourMs = 3600e3;
  ASSERT_TRUE(
      day.phone->saveProfile(pv::Json::object().set("ftp_w", 240), platform::wallMs() + hourMs).saved);
  day.start();
  EXPECT_TRUE(day.program->until([&] { return day.app->rider.ftpW() == 240; }));
  pvw::Outcome outcome;
  day.app->rider.saveProfile({.name = "Ada L.", .weight = "60", .ftp = "250", .imperial = false},
                             [&](const pvw::Outcome& what) { outcome = what; });
  EXPECT_TRUE(day.program->until([&] { return outcome.state != pvw::Outcome::None; }));
  EXPECT_EQ(outcome.state, pvw::Outcome::Done) << outcome.text;
  EXPECT_EQ(day.phone->getProfile()["ftp_w"].asNumber(), 250);
}

// The next one to sign in was offered to go on where she had stopped.
TEST(account_day, theNextRiderBeginsAtTheStart) {
  Day day;
  day.start();
  const auto resumes = [&] { return pv::savedRideDistance(day.app->worlds.rideProgress, "hill"); };
  const auto isThere = [&](const std::string& name) {
    return day.program->until([&] { return day.app->rider.name() == name; });
  };
  ASSERT_TRUE(day.program->until([&] { return day.app->rider.profileKnown(); }));
  saveRideProgress(day.app->worlds, "hill", 3000, 10000);
  const std::vector<pvw::TileListEntry>& lands = day.app->studio.state.tiles;
  day.app->ui.post({.kind = pvw::Action::Studio, .text = "create", .text2 = "Hills", .text3 = "temperate"});
  ASSERT_TRUE(day.program->until([&] { return lands.size() == 1; }));
  const auto onDisk = pv::tile::listTiles(pv::joinPath(platform::dataFolder(), "tiles"), 0);
  EXPECT_EQ(onDisk.at(0).extra["rider"].asString(), day.app->rider.id()) << "whenever the power goes";
  const auto workoutIsBegun = [&] { return bool(day.app->services.workouts.drafts["workout"]); };
  day.app->ui.post(
      {.kind = pvw::Action::Workout, .text = "draft", .text2 = "workout", .text3 = R"({"title": "Hills"})"});
  ASSERT_TRUE(day.program->until(workoutIsBegun));
  const pvw::WorkoutShelf& shelf = day.app->services.workouts.shelf;
  day.app->services.workouts.selectWorkout(shelf.workoutRows.at(0).id);
  ASSERT_FALSE(shelf.selectedWorkoutId.empty());
  const auto drag = [&] { return day.app->pace.kept.cda; };
  day.app->ui.post({.kind = pvw::Action::Pace, .text = "cda", .value = -0.05});
  ASSERT_TRUE(day.program->until([&] { return drag() < 0.3; }));
  const auto kit = [&] { return wornDesign(day.app->services.kits.designs).name; };
  const auto nameKit = [&](const std::string& name) {
    day.app->ui.post({.kind = pvw::Action::Kit,
                      .text = name,
                      .text2 = day.app->services.kits.designs.worn,
                      .index = static_cast<int>(pvw::KitCommand::rename)});
    return day.program->until([&] { return kit() == name; });
  };
  ASSERT_TRUE(nameKit("Ada's"));
  constexpr std::size_t hairStyle = 6;
  const auto hair = [&] { return day.app->rider.settings().look[hairStyle]; };
  const auto agreed = [&] { return day.app->rider.settings().communityGuidelines; };
  const auto comb = [&](double style) {
    day.app->ui.post({.kind = pvw::Action::RiderLook, .index = hairStyle, .value = style});
    return day.program->until([&] { return hair() == style; });
  };
  EXPECT_TRUE(comb(3));
  day.app->ui.post({.kind = pvw::Action::Moderation, .text = "ack"});
  EXPECT_TRUE(day.program->until(agreed));
  rememberRoad(*day.app, "hill");
  day.app->rider.chooseUnits(true);
  day.app->ui.post(pvw::Action::SignOut);
  ASSERT_TRUE(isThere(""));
  EXPECT_EQ(resumes(), 3000) << "as her FTP is, until somebody else signs in";
  EXPECT_EQ(lands.size(), 1u);
  day.app->rider.signUp("bob@example.org", "long enough", "Bob", [](const pvw::Outcome&) {});
  ASSERT_TRUE(isThere("Bob"));
  EXPECT_EQ(resumes(), 0);
  EXPECT_EQ(lands.size(), 0u);
  EXPECT_FALSE(workoutIsBegun());
  EXPECT_EQ(shelf.selectedWorkoutId, "");
  EXPECT_EQ(drag(), 0.32);
  EXPECT_TRUE(nameKit("Bob's"));
  EXPECT_FALSE(agreed()) << "he hasn't read the guidelines";
  EXPECT_EQ(day.app->front.state.lastRoad, "");
  EXPECT_TRUE(comb(5));
  EXPECT_FALSE(day.app->rider.imperial());
  day.app->rider.signIn("ada@example.org", "long enough", [](const pvw::Outcome&) {});
  ASSERT_TRUE(isThere("Ada"));
  EXPECT_EQ(resumes(), 3000);
  EXPECT_EQ(lands.size(), 1u);
  EXPECT_TRUE(workoutIsBegun());
  EXPECT_EQ(drag(), 0.27);
  EXPECT_EQ(kit(), "Ada's");
  EXPECT_EQ(hair(), 3);
  EXPECT_TRUE(agreed());
  EXPECT_EQ(day.app->front.state.lastRoad, "hill");
  EXPECT_TRUE(day.program->until([&] { return day.app->rider.imperial(); }));
}

// Who had to sign in again had lost his friends' ride and its code, and opened another one beside theirs. Who signed in for
// the first time rode without his workout.
TEST(account_day, whatIsJoinedStaysWithWhoSignsIn) {
  Day day;
  day.start();
  const std::string road = "six-gap-choestoe";
  pvw::Workouts& workouts = day.app->services.workouts;
  const auto choose = [&] {
    day.app->choice.join({.world = road, .room = {road, "p-0000000000000000", "Private ride", "SAMP-LE23"}});
    workouts.selectWorkout(workouts.shelf.workoutRows.at(0).id);
  };
  const auto isChosen = [&] {
    day.after(1);
    const bool joined = day.app->choice.on(road) && day.app->choice.rideWithCode(road);
    EXPECT_EQ(joined, !workouts.shelf.selectedWorkoutId.empty());
    return joined;
  };
  const double startsAt = platform::wallMs() + 3600e3;
  const pv::Json ride =
      pv::Json::object().set("title", "Later").set("world", "marl-valley-1").set("startsAt", startsAt);
  ASSERT_TRUE(pvw::SocialClient(day.server.url())
                  .requestJson("POST", "/events", ride, day.phone->sessionToken())
                  .ok());
  day.app->socialScreens.refreshLists();
  const std::vector<pvw::SocialEvent>& events = day.app->socialScreens.state.events;
  ASSERT_TRUE(day.program->until([&] { return !events.empty(); }));
  const std::string later = events.at(0).instance;
  day.app->choice.join(
      {.world = "marl-valley-1", .room = {"marl-valley-1", later, "Later", ""}, .fromMs = startsAt});
  choose();
  day.server.queue(R"([{"for": "GET /api/auth/get-session", "status": 401}])");
  day.app->worker.post([&account = day.app->rider.account()] { account.getSession(); });
  ASSERT_TRUE(day.program->until([&] { return day.app->rider.sessionEnded(); }));
  day.after(310);  // the lists are read again
  ASSERT_TRUE(day.program->until([&] { return !events.empty() && events.at(0).instance.empty(); }));
  day.app->rider.signIn("ada@example.org", "long enough", [](const pvw::Outcome&) {});
  ASSERT_TRUE(day.program->until([&] { return day.app->rider.signedIn(); }));
  EXPECT_TRUE(isChosen());
  EXPECT_TRUE(day.app->choice.end(later)) << "a ride that begins in an hour";

  day.app->ui.post(pvw::Action::SignOut);
  ASSERT_TRUE(day.program->until([&] { return !day.app->rider.signedIn(); }));
  EXPECT_FALSE(isChosen()) << "it was hers";
  choose();
  day.app->rider.signUp("bob@example.org", "long enough", "Bob", [](const pvw::Outcome&) {});
  ASSERT_TRUE(day.program->until([&] { return day.app->rider.signedIn(); }));
  EXPECT_TRUE(isChosen());
}

// Rides of private groups stayed listed, and races kept the entries of who had left.
TEST(account_day, whoSignsOutWithoutANetworkLeavesNothing) {
  Day day;
  pvw::SocialClient service(day.server.url());
  const std::string session = day.phone->sessionToken();
  const auto post = [&](const std::string& path, const pv::Json& body) {
    const pvw::SocialResult result = service.requestJson("POST", path, body, session);
    EXPECT_TRUE(result.ok()) << result.message;
    return result.body;
  };
  const pv::Json group = post("/groups", pv::Json::object().set("name", "Quiet riders"))["group"];
  post("/groups/" + pv::jsonStringOr(group["id"], "") + "/rides",
       pv::Json::object()
           .set("title", "Secret ride")
           .set("world", "marl-valley-1")
           .set("startsAt", platform::wallMs() + 600000));
  post("/races/race-next/entry", pv::Json::object().set("category", "C"));
  day.start();
  const pvw::SocialState& state = day.app->socialScreens.state;
  const auto entered = [&] {
    return std::ranges::any_of(state.races.list, [](const auto& race) { return !race.entered.empty(); });
  };
  ASSERT_TRUE(day.program->until([&] { return !state.events.empty() && entered(); }));

  day.server.queue(R"([{"drop": true, "times": 100000}])");
  day.app->ui.post(pvw::Action::SignOut);
  ASSERT_TRUE(day.program->until([&] { return !day.app->rider.signedIn(); }));
  EXPECT_FALSE(
      day.seesWithin(10, "Your account asks you to sign in again. Until then your rides stay on this PC."));
  EXPECT_TRUE(state.events.empty());
  EXPECT_FALSE(entered());
}

}  // namespace
