// What a rider reads of a race: the lines beside the road, the time checks, the commentators' memory.
#include <gtest/gtest.h>

#include "pv/base/file.h"
#include "pv/tours/stage_tracker.h"
#include "races/race_commentary.h"
#include "races/race_hud.h"
#include "races/race_ride.h"
#include "races/time_checks.h"
#include "support.h"

namespace {

// The HUD's setup for three named opponents. The rider has no name here: his is the fourth
// position, index 3, which is why the tests pass four gaps and four GC times.
pvw::RaceHud::Setup threeRiders() {
  pvw::RaceHud::Setup setup;
  setup.names = {"Ann Ash", "Bo Birch", "Cy Cedar"};
  setup.plan.emplace();
  setup.plan->totalDistance = 10000;
  setup.plan->sprintAt = 6000;
  setup.plan->koms = {{.summitDistance = 4000, .category = "Cat 2", .name = "Hill"}};
  setup.routeM = 5000;  // the plan's metres are half as long
  return setup;
}

// All ride at 10 m/s for a minute, so many metres behind the first; the last place is the rider's.
pvw::HudRace rideFor(pvw::RaceHud& race, const std::vector<double>& behind, bool imperial = false) {
  // Ends at 100 s, with the first at 1000 m and each other one his gap behind that. Every second
  // is reported, so the HUD has a past to take time gaps from; at 10 m/s, 100 m are 10 s.
  for (int t = 0; t <= 100; ++t) {
    pvw::RaceMoment moment{.clock = static_cast<double>(t), .positions = {}, .riderM = 0, .lengthM = 5000};
    for (const double gap : behind) moment.positions.emplace_back(10 * t - gap);
    moment.riderM = 10 * t - behind.back();
    race.update(moment, nullptr, imperial);
  }
  pvw::HudRace hud;
  race.show(hud);
  return hud;
}

TEST(races, saysHowFarItIsAndWhoRidesTogether) {
  pvw::RaceHud race(threeRiders());
  const pvw::HudRace hud = rideFor(race, {0, 300, 310, 305});
  EXPECT_TRUE(hud.shown);
  // The rider is at 1000 - 305 = 695 m of the road, which is 1390 m of the plan: 8610 m are left,
  // and 2610 m to the summit at 4000. The sprint at 6000 comes later, so the subtitle names the
  // climb.
  EXPECT_EQ(hud.title, "8.6 km to go");
  EXPECT_EQ(hud.subtitle, "KOM cat 2 in 2.6 km");
  ASSERT_EQ(hud.rows.size(), 2u);
  EXPECT_EQ(hud.rows[0].name, "Ann Ash");
  EXPECT_EQ(hud.rows[0].detail, "");
  // The group's gap is that of its first rider, 300 m or 30 s; the riders at 300, 305 and 310 m
  // share one row, marked as the rider's.
  EXPECT_EQ(hud.rows[1].detail, "+0:30");
  EXPECT_TRUE(hud.rows[1].you);
  EXPECT_TRUE(hud.rows[1].name.ends_with("  ·  3")) << hud.rows[1].name;
  EXPECT_EQ(hud.compactTitle, "Ann Ash +0:30  ·  you in Peloton (3)");
}

TEST(races, theRiderAloneInFrontAndInMiles) {
  pvw::RaceHud race(threeRiders());
  const pvw::HudRace hud = rideFor(race, {200, 205, 210, 0}, true);
  // 1000 m of road are 2000 m of the plan, and the 8000 m left are 4.97 miles.
  EXPECT_EQ(hud.title, "5.0 mi to go");
  EXPECT_EQ(hud.rows.at(0).name, "On your own");
  EXPECT_EQ(hud.compactTitle, "You alone in front  ·  +0:20 on Peloton");
}

// "You alone in front" read the last one on the road, when all others were home. The gap to the next one ahead was that to
// the winner.
TEST(races, whoIsLeftOnTheRoadIsNotInFront) {
  pvw::RaceHud race(threeRiders());
  rideFor(race, {0, 5, 300, 200});
  // An empty position is a rider who is home. The rider's row still counts from the winner, who
  // was at 810 m at 81 s, 20 s ago, while the compact title takes the next one on the road, 100 m
  // or 10 s away.
  race.update({.clock = 101, .positions = {{}, {}, 710, 810}, .riderM = 810, .lengthM = 5000}, nullptr,
              false);
  pvw::HudRace hud;
  race.show(hud);
  EXPECT_EQ(hud.rows.at(0).detail, "+0:20");
  EXPECT_EQ(hud.compactTitle, "You on your own  ·  +0:10 on Cy Cedar");
  // The same moment with the two swapped: now the rider is the one behind.
  race.update({.clock = 101, .positions = {{}, {}, 810, 710}, .riderM = 710, .lengthM = 5000}, nullptr,
              false);
  race.show(hud);
  EXPECT_EQ(hud.compactTitle, "Cy Cedar +0:10  ·  you on your own");
}

TEST(races, inATourItTellsWhoWouldLead) {
  pvw::RaceHud::Setup setup = threeRiders();
  // In the order of the positions, the rider last. With the gaps on the road added, he has 110 +
  // 30 = 140 s against Ann Ash's 100, so he is second by 0:40; the others come to 190 s and more.
  setup.gcTimes = {100, 160, 170, 110};
  setup.jerseys = {{"gc", 0}, {"kom", 3}};
  pvw::RaceHud race(setup);
  const pvw::HudRace behind = rideFor(race, {0, 300, 310, 305});
  EXPECT_EQ(behind.footer, "Virtual GC  ·  Ann Ash  ·  you 2nd +0:40");
  EXPECT_EQ(behind.rows[0].jerseys, std::vector<std::string>{"gc"});
  // In a row shared with others, the rider's own jersey is listed apart from theirs.
  EXPECT_EQ(behind.rows[1].yourJerseys, std::vector<std::string>{"kom"});
  pvw::RaceHud other(setup);
  // Ann Ash loses 40 s on the road and comes to 140 s, so the rider's 110 s lead.
  EXPECT_EQ(rideFor(other, {400, 410, 420, 0}).footer, "Virtual GC  ·  you lead");
  // So read the last of all, when the others were home.
  race.update({.clock = 101, .positions = {{}, {}, {}, 710}, .riderM = 710, .lengthM = 5000}, nullptr, false);
  pvw::HudRace last;
  race.show(last);
  EXPECT_EQ(last.footer, "");
}

TEST(races, tellPlaceAndGapAndWhereTheNextOneIs) {
  pv::tours::StagePlan plan;
  plan.totalDistance = 9000;
  plan.timeTrial = true;
  plan.timeChecks = {3000, 6000};
  pvw::TimeChecks checks(plan, false);
  EXPECT_EQ(checks.nextLine, "Check 1 at 3.0 km  ·  nobody through yet");

  // The other starts first and is slower; the rider starts a minute later.
  const pvw::TimeChecks::Riders riders{.names = {"Ann Ash"}, .startOffsets = {0, 60}};
  // Who hasn't started has no position: the rider's is empty until 60 s.
  pv::tours::StageTracker tracker(plan, 2);
  std::vector<pv::Json> passed;
  for (int t = 0; t <= 400; ++t) {
    tracker.step(t, {9.5 * t, t < 60 ? std::nullopt : std::optional(10.0 * (t - 60))});
    for (pv::Json& check : checks.update(tracker, riders, t, false)) passed.push_back(std::move(check));
    if (t == 320) {
      // 3000 m at 9.5 m/s take 315.8 s, shown as 5:16.
      EXPECT_EQ(checks.nextLine, "Check 1 at 3.0 km  ·  best 5:16  ·  Ann Ash");
    }
  }
  // Ann Ash's passage at 316 s gives no entry, only the rider's at 360 s does. His time runs from
  // his own start, 360 - 60 = 300 s, so he is first although he came through second.
  ASSERT_EQ(passed.size(), 1u);
  EXPECT_EQ(passed[0]["place"].asNumber(), 1);
  EXPECT_EQ(checks.summary, "Check 1: 1st of 2  ·  fastest");
  EXPECT_EQ(checks.nextLine, "Check 2 at 6.0 km  ·  nobody through yet");
  pvw::HudRace hud;
  checks.show(hud, 365);
  EXPECT_EQ(hud.noticeTitle, "CHECK 1 OF 2  ·  5:00");
  EXPECT_EQ(hud.noticeText, "1st of 2  ·  −0:16 on Ann Ash");
  EXPECT_TRUE(hud.noticeGood);
  // Emptied first, so that the title stays empty only if nothing is written: the notice of 360 s
  // still shows after 5 s, but no longer after 11 s.
  hud = {};
  checks.show(hud, 371);
  EXPECT_EQ(hud.noticeTitle, "");
}

TEST(races, countsDownAndSaysGo) {
  // The pen's times are milliseconds, the answer is seconds. 0 stands for GO and lasts until just
  // before goUntilMs; from that very moment on it is -1.
  pvw::StartPen pen{.opensAtMs = 10000};
  EXPECT_EQ(pen.startIn(7500), 2.5);
  pen = {.goUntilMs = 11500};
  EXPECT_EQ(pen.startIn(11000), 0);
  EXPECT_EQ(pen.startIn(11500), -1);
}

TEST(races, aDamagedMemoryIsMovedAsideAndAStageTakesItsOldPlace) {
  support::TemporaryHome home;
  pvw::RaceCommentary commentary;
  commentary.folder = home.path();
  const std::string file = pv::joinPath(home.path(), "tour-history.json");
  // JSON that breaks off in the middle, as the first append finds it. It must neither stop the
  // append nor be lost, hence the copy under another name.
  ASSERT_TRUE(pv::writeFile(file, "{\"stages\": [{\"tour\""));
  for (const auto& [stage, place] : {std::pair(0, 4), std::pair(1, 7), std::pair(0, 2)}) {
    pv::commentary::TourHistoryStage ridden;
    ridden.tour = "t-1";
    ridden.stage = stage;
    ridden.place = place;
    commentary.appendTourHistory(ridden);
  }
  EXPECT_TRUE(pv::isFile(file + ".bad"));
  const auto stages = commentary.tourHistory();
  ASSERT_EQ(stages.size(), 2u);
  // Stage 0 was ridden twice. The second result replaces the first and goes to the end, behind
  // stage 1, so the list holds places 7 and 2.
  EXPECT_EQ(stages[1].place, 2);

  // The commentators told one rider of the other's victory.
  for (const char* rider : {"ana", "bo"}) {
    commentary.beginRace(rider);
    EXPECT_EQ(commentary.tourHistory().size(), 0u);
    // Gives this rider a stage, so that the next one's empty history shows that the two are kept
    // apart.
    commentary.appendTourHistory({});
  }
}

}  // namespace
