#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "pv/commentary/engine.h"
#include "pv/commentary/race_link.h"
#include "pv/commentary/words.h"
#include "race_cast.h"
#include "support.h"

namespace {

using namespace pv::commentary;
using pv::races::BotMode;

TEST(commentary, numbersAsTheyAreSpoken) {
  EXPECT_EQ(numberWord(0) + numberWord(20) + numberWord(21), "notwenty21");
  EXPECT_EQ(ordinal(2) + ordinal(21) + ordinal(112) + ordinal(23), "second21st112th23rd");
  EXPECT_EQ(joinNames({"A", "B", "C"}), "A, B and C");
  struct Row {
    double value;
    bool imperial;
    const char* text;
  };
  const Row distances[] = {{949.9, false, "950 metres"},    {950, false, "1 kilometre"},
                           {1050, false, "1.1 kilometres"}, {9500, false, "10 kilometres"},
                           {-30, false, "0 metres"},        {600, true, "650 yards"},
                           {1000, true, "half a mile"},     {1006, true, "three-quarters of a mile"},
                           {1530, true, "1 mile"},          {2414, true, "1.5 miles"},
                           {15289, true, "10 miles"}};
  for (const Row& row : distances) EXPECT_EQ(distanceText(row.value, row.imperial), row.text) << row.value;
  const Row durations[] = {{0.4, false, "0 seconds"},  {1.2, false, "one second"},
                           {59.6, false, "a minute"},  {63, false, "a minute 5"},
                           {118, false, "2 minutes"},  {3598, false, "over an hour"},
                           {-75, false, "a minute 15"}};
  for (const Row& row : durations) EXPECT_EQ(durationText(row.value), row.text) << row.value;
  EXPECT_EQ(rateText(-12, true), "19 seconds a mile");
}

Pack packOf(const char* lines) {
  return readPack({pv::Json::parse(std::string(R"({"lines": [)") + lines + "]}")});
}

TEST(commentary, linesAreChosenByWhatIsKnown) {
  const Pack pack = packOf(R"(
    {"id": "range", "topic": "t", "text": "r", "when": {"n": [3, 3]}},
    {"id": "word", "topic": "t", "text": "{who} {a|a}. {who}!"},
    {"id": "leader", "topic": "l", "text": "{leader}"}, {"id": "leader2", "topic": "l", "text": "{leader}"},
    {"id": "leader3", "topic": "l", "text": "{leader}"},
    {"id": "vague", "topic": "a.t", "text": "v"}, {"id": "exact", "topic": "a.t", "text": "e", "when": {"b": true}})");
  Speaker speaker(pack, 1, {});
  EXPECT_FALSE(speaker.say(0, "t", {{"who", ""}}, {{"n", "3"}}));
  EXPECT_EQ(speaker.say(0, "t", {}, {{"n", 3.0}})->lineId, "range");
  EXPECT_FALSE(speaker.say(0, "t", {}, {{"n", 3.0}}));  // once in a race
  EXPECT_EQ(speaker.say(0, "t", {{"who", "ann"}}, {})->turns[0].text, "Ann a. Ann!");
  EXPECT_EQ(speaker.say(0, "a.t", {}, {{"b", true}})->lineId, "exact");
  EXPECT_TRUE(speaker.say(0, "l", {{"leader", "x"}}, {}) && speaker.say(0, "l", {{"leader", "x"}}, {}));
  EXPECT_FALSE(speaker.say(0, "l", {{"leader", "x"}}, {}));  // worn out

  Speaker later(pack, 1, {{"leader", 2}, {"leader2", 2}, {"leader3", 1}});
  EXPECT_EQ(later.say(0, "l", {{"leader", "x"}}, {})->lineId, "leader3");  // heard least
}

TEST(commentary, memoryReadsWhatItWrote) {
  TourHistoryStage stage = readHistoryStage(pv::Json::parse(
      R"({"tour": "t", "stage": 2.9, "place": true, "of": "3", "moves": [{"kind": "attack", "caught": 1, "lastedM": 2000, "climb": "Old Hill"}]})"));
  EXPECT_EQ(stage.stage, 2);
  EXPECT_EQ(stage.place, 1);
  EXPECT_EQ(stage.of, 0);
  EXPECT_EQ(moveText(stage.moves[0], false), "attacked on Old Hill and was caught after 2 kilometres");
  EXPECT_FALSE(writeHistoryStage(stage)["efforts"]);
  stage.efforts.emplace();
  EXPECT_EQ(readHistoryStage(writeHistoryStage(stage)).efforts->size(), 0u);

  std::vector<TourHistoryStage> stages;
  for (int i = 0; i < 402; ++i)
    addToHistory(stages, {.tour = "t",
                          .stage = i % 401,
                          .world = {},
                          .jerseys = {},
                          .winner = {},
                          .moves = {},
                          .efforts = {}});
  EXPECT_EQ(stages.size(), 400u);
  EXPECT_EQ(stages.back().stage, 0);
  EXPECT_EQ(effortText({.name = "", .hardS = 320, .attacks = 2}, false),
            "spent 5 minutes 20 well above threshold");
}

// Five riders and "me" on a flat road of 20 km, told second by second. Every topic has one line a time.
class Race {
 public:
  explicit Race(std::vector<pv::commentary::Climb> climbs = {}, const std::string& when = "{}",
                std::vector<double> heights = {}) {
    std::string lines;
    for (const char* topic :
         {"start",        "attack",       "counter",   "dig",       "break-formed", "break-caught",
          "attack-climb", "me-dropped",   "me-attack", "me-bridge", "me-caught",    "togo-10",
          "winner",       "me-finish",    "q.attack",  "a.attack",  "f.attack",     "r.attack",
          "climb-start",  "r.climb-open", "bridge",    "dropped",   "r.dropped",    "q.climb",
          "a.climb",      "f.climb",      "q.solo",    "a.solo",    "f.solo"}) {
      for (int i = 0; i < 3; ++i) {
        const char* voice = std::string(topic).starts_with("a.") ? "colour" : "play";
        const char* text = topic == std::string("break-caught") ? "{held}"
                           : topic == std::string("f.solo")     ? "{heldTime}"
                                                                : "x";
        lines += std::string(lines.empty() ? "" : ",") + R"({"id": ")" + topic + std::to_string(i) +
                 R"(", "topic": ")" + topic + R"(", "voice": ")" + voice + R"(", "text": ")" + text +
                 R"(", "when": )" + when + "}";
      }
    }
    pack_ = packOf(lines.c_str());
    Setup setup;
    setup.riderNames = {"Ann A", "Bo B", "Cy C", "Di D", "Ed E", "You"};
    setup.riders.assign(
        5, RiderInfo{.archetype = "diesel", .countryName = "Home", .age = 30, .kg = 70, .ftp = 250});
    setup.riders.emplace_back();
    setup.route.lengthM = 20000;
    setup.route.climbs = std::move(climbs);
    setup.route.profileStepM = 500;
    setup.route.elevations = std::move(heights);
    engine_.emplace(std::move(setup), pack_);
    for (std::size_t i = 0; i < 6; ++i) at_.emplace_back(100.0 - 2.0 * static_cast<double>(i));
  }

  // speeds: metres a second for each rider; attacker: who is in that mode
  void ride(int seconds, std::vector<double> speeds, int attacker = -1) {
    for (int s = 0; s < seconds; ++s) {
      Engine::States states(6, BotMode::ride);
      states[5].reset();
      if (attacker >= 0) states[static_cast<std::size_t>(attacker)] = BotMode::attack;
      for (std::size_t i = 0; i < 6; ++i) {
        if (!at_[i]) continue;
        *at_[i] += speeds[i];
        if (*at_[i] < 20000) continue;
        finishTimes_[i] = time_ + 1 - (*at_[i] - 20000) / speeds[i];
        at_[i].reset();
      }
      for (const Utterance& line : engine_->update(++time_, at_, states, Engine::Watts(6), finishTimes_))
        said.push_back(line.topic);
    }
  }
  bool wasSaid(const char* topic) const { return timesSaid(topic) > 0; }
  long timesSaid(const char* topic) const { return std::count(said.begin(), said.end(), topic); }
  const Engine& engine() const { return *engine_; }

  std::vector<std::string> said;

 private:
  Pack pack_;
  std::optional<Engine> engine_;
  pv::races::Positions at_;
  Engine::FinishTimes finishTimes_ = Engine::FinishTimes(6);
  double time_ = 0;
};

const std::vector<double> together(6, 10);

TEST(commentary, anAttackIsToldAskedAboutAndEnded) {
  Race race;
  race.ride(70, together);
  race.ride(8, {16, 10, 10, 10, 10, 10}, 0);
  race.ride(12, {10, 10, 10, 10, 10, 10}, 0);
  EXPECT_EQ(race.said, (std::vector<std::string>{"start", "attack", "q.attack", "a.attack"}));
  race.ride(10, {4, 10, 10, 10, 10, 10});
  race.ride(20, together);
  EXPECT_EQ(race.said.back(), "f.attack");
}

TEST(commentary, aBreakNeedsTimeAndAGap) {
  Race race;
  race.ride(70, together);
  race.ride(40, {15, 15, 10, 10, 10, 10});
  EXPECT_TRUE(race.wasSaid("break-formed"));
  EXPECT_FALSE(race.wasSaid("break-caught"));
  race.ride(36, {5, 5, 10, 10, 10, 10});
  race.ride(60, together);
  EXPECT_FALSE(race.wasSaid("break-caught")) << "it rode on, 22 m before the others";
  race.ride(4, {5, 5, 10, 10, 10, 10});
  race.ride(20, together);
  EXPECT_TRUE(race.wasSaid("break-caught"));
}

// "The bunch is back after 3 minutes 35" was told to one who had been away for ten, at first not far.
TEST(commentary, aBreakCountsFromWhereItGotAway) {
  const std::vector<double> faster = {13, 10, 10, 10, 10, 10};
  Race race;
  race.ride(70, together);
  race.ride(20, faster);
  race.ride(200, together);
  EXPECT_FALSE(race.wasSaid("break-formed"));
  race.ride(20, faster);
  race.ride(60, together);
  race.ride(14, {1, 10, 10, 10, 10, 10});
  race.ride(40, together);
  std::vector<std::string> ends;
  for (const Utterance& line : race.engine().speaker().history())
    if (line.topic == "break-caught" || line.topic == "f.solo") ends.push_back(line.turns[0].text);
  EXPECT_EQ(ends, (std::vector<std::string>{"3.1 kilometres", "5 minutes 15"}));
}

// "Jumped, looked around, and sat up again" was told of who was riding away.
TEST(commentary, whoGetsAwayHasNotSatUp) {
  const std::vector<double> slowly = {11.6, 10, 10, 10, 10, 10}, inCompany = {15, 15, 10, 10, 10, 10};
  for (const auto& speeds : {slowly, inCompany}) {
    Race race;
    race.ride(70, together);
    race.ride(25, speeds, 0);
    race.ride(20, together);
    EXPECT_FALSE(race.wasSaid("dig"));
    EXPECT_EQ(race.wasSaid("attack"), speeds == slowly);
  }
}

// "A dig, quickly closed" was told of who had been alone in front for minutes.
TEST(commentary, onlyWhoHasCompanyTriesToLeaveIt) {
  for (const int attacker : {0, 1}) {
    Race race;
    race.ride(70, together);
    race.ride(40, {15, 10, 10, 10, 10, 10});
    race.ride(20, together, attacker);
    race.ride(20, together);
    EXPECT_EQ(race.wasSaid("dig"), attacker == 1);
  }
}

// "It's over for the break" was told when one who had lost it came back, and the bunch was a minute behind.
TEST(commentary, aStragglerIsNoBunch) {
  Race race;
  race.ride(70, together);
  race.ride(40, {15, 15, 10, 10, 10, 15});
  race.ride(20, {10, 10, 10, 10, 10, 4});
  race.ride(30, together);
  EXPECT_TRUE(race.wasSaid("break-formed"));
  race.ride(20, {10, 10, 10, 10, 10, 16});
  race.ride(30, together);
  EXPECT_FALSE(race.wasSaid("break-caught"));
}

// "They've got our rider back" was told when the bunch behind fell apart, and twice when they had.
TEST(commentary, theRiderIsCaughtOnceAndBySomebody) {
  for (const double first : {10, 15}) {  // alone, or with company
    Race race;
    race.ride(70, together);
    race.ride(40, {first, 10, 10, 10, 10, 15});
    race.ride(60, {10, 10, 10, 9, 8, 10});
    EXPECT_EQ(race.timesSaid("me-caught"), 0);
    race.ride(40, {first == 15 ? 5.0 : 10.0, 10, 10, 10, 10, 5});
    race.ride(40, together);
    EXPECT_EQ(race.timesSaid("me-caught"), 1);
  }
}

// "The bunch is back. That was brave" was told to one whose break had strung out, 40 seconds before the bunch.
TEST(commentary, nobodyIsCaughtByHisOwnBreak) {
  Race race;
  race.ride(70, together);
  race.ride(12, {10, 10, 10, 10, 10, 16});
  race.ride(12, {16, 10, 10, 10, 10, 10});
  race.ride(24, {15, 10, 10, 10, 10, 15});
  race.ride(24, {10, 20, 10, 10, 10, 10});  // the third one joins them, and rides on
  race.ride(30, together);
  EXPECT_TRUE(race.wasSaid("me-attack"));
  EXPECT_FALSE(race.wasSaid("me-caught"));
  race.ride(60, {5, 5, 10, 10, 10, 5});
  race.ride(20, together);
  EXPECT_EQ(race.timesSaid("me-caught"), 1);
}

// "Our rider is across!" was told of one who sat in the bunch while it caught a break.
TEST(commentary, onlyWhoRidesAcrossIsAcross) {
  const std::vector<double> caught = {5, 5, 10, 10, 10, 10}, across = {10, 10, 10, 10, 10, 15};
  for (const auto& speeds : {caught, across}) {
    Race race;
    race.ride(70, together);
    race.ride(40, {15, 15, 10, 10, 10, 10});
    race.ride(40, speeds);
    race.ride(20, together);
    EXPECT_EQ(race.wasSaid("me-bridge"), speeds == across);
  }
  // "Our rider makes it to the group in front!" was told of one who came within 25 m, and no nearer.
  // Nor is it told of one who had only lost the wheel, however far somebody else is ahead.
  for (const double first : {10, 15}) {
    Race near;
    near.ride(70, together);
    near.ride(40, {first, 10, 10, 10, 10, 10});
    near.ride(20, {10, 10, 10, 10, 10, 8});
    near.ride(20, across);
    EXPECT_FALSE(near.wasSaid("me-bridge"));
  }
  Race race;
  race.ride(70, together);
  race.ride(40, {15, 15, 10, 10, 10, 10});
  race.ride(38, across);
  race.ride(60, together);
  EXPECT_FALSE(race.wasSaid("me-bridge"));
  race.ride(2, across);
  EXPECT_TRUE(race.wasSaid("me-bridge"));
}

TEST(commentary, theRidersOwnRace) {
  Race race;
  race.ride(70, together);
  race.ride(12, {10, 10, 10, 10, 10, 16});
  EXPECT_TRUE(race.wasSaid("me-attack"));
  race.ride(1940, together);
  EXPECT_TRUE(race.wasSaid("togo-10"));
  EXPECT_TRUE(race.engine().riderFinished());
  ASSERT_EQ(race.engine().moves().size(), 2u);
  EXPECT_EQ(race.engine().moves()[0].kind, "win");
  EXPECT_FALSE(race.engine().moves()[1].caught);
}

// "Our rider attacks!" was told of the last one who held on to the others while two behind him let go.
TEST(commentary, whoHoldsOnDoesNotAttack) {
  Race race;
  race.ride(70, together);
  race.ride(10, {11, 11, 11, 10, 10, 10});
  race.ride(20, {10, 10, 10, 7, 7, 10});
  EXPECT_FALSE(race.wasSaid("me-attack"));

  Race last;
  last.ride(70, together);
  last.ride(30, {10, 10, 10, 10, 10, 7}, 4);
  EXPECT_FALSE(last.wasSaid("attack"));
}

// "Pratoverde leaves our rider and the others behind!" was told to the one whose wheel he was on.
TEST(commentary, whoIsAheadIsNotLeftBehind) {
  for (const bool ahead : {false, true}) {
    Race race({}, R"({"withMe": true})");
    race.ride(70, together);
    race.ride(15, {10, 10, 10, 10, 10, ahead ? 11.0 : 10.0});
    race.ride(20, {10, 7, 7, 7, 7, ahead ? 10.0 : 7.0}, 0);
    EXPECT_EQ(race.wasSaid("attack"), !ahead);
  }
}

// "Trying to get across alone" was told of who had just lost the break.
TEST(commentary, onlyWhoComesFromBehindBridges) {
  const std::vector<double> dropped = {10, 6, 10, 10, 10, 10}, across = {10, 10, 14, 10, 10, 10};
  for (const auto& speeds : {dropped, across}) {
    Race race;
    race.ride(70, together);
    race.ride(40, {15, 15, 10, 10, 10, 10});
    race.ride(30, speeds);
    EXPECT_EQ(race.wasSaid("bridge"), speeds == across);
  }
}

// "Our rider is back in the bunch!" was told 25 m behind it, of some who never came nearer.
TEST(commentary, whoIsBackHasClosedTheGap) {
  const std::vector<double> back = {12, 10, 10, 10, 10, 10};
  Race race;
  race.ride(70, together);
  race.ride(50, {8, 10, 10, 10, 10, 10});
  race.ride(36, back);
  race.ride(60, together);
  EXPECT_TRUE(race.wasSaid("dropped"));
  EXPECT_FALSE(race.wasSaid("r.dropped"));
  race.ride(10, back);
  race.ride(10, together);
  EXPECT_TRUE(race.wasSaid("r.dropped"));
}

// "They go over the top together. Nobody dared." was told of climbs on which somebody had.
TEST(commentary, aClimbIsToldAsItWas) {
  const std::vector<pv::commentary::Climb> hill = {
      {.name = "The hill", .category = "3", .startM = 0, .endM = 2000}};
  for (const int attacker : {-1, 0}) {
    Race race(hill);
    race.ride(70, together);
    ASSERT_GE(race.said.size(), 2u);
    EXPECT_EQ(race.said[0], "start");
    EXPECT_EQ(race.said[1], "climb-start");
    race.ride(20, together, attacker);
    race.ride(120, together);
    EXPECT_EQ(race.wasSaid("r.climb-open"), attacker < 0);
  }
  Race mine(hill);
  mine.ride(70, together);
  mine.ride(12, {10, 10, 10, 10, 10, 16});
  mine.ride(12, {10, 10, 10, 10, 10, 4});
  mine.ride(100, together);
  EXPECT_TRUE(mine.wasSaid("me-caught"));
  EXPECT_FALSE(mine.wasSaid("r.climb-open"));
  Race apart(hill);
  apart.ride(70, together);
  apart.ride(20, {10, 10, 10, 10, 7, 7});
  apart.ride(120, together);
  EXPECT_FALSE(apart.wasSaid("r.climb-open"));
  // "Cy opened it up, and two are left in front", who had long been away. And "on the climb" where it was level.
  const std::vector<double> steep = {0, 25, 50, 75, 100}, levelAtFirst = {0, 0, 0, 0, 50};
  for (const auto& heights : {steep, levelAtFirst}) {
    Race race(hill, "{}", heights);
    race.ride(70, together);
    race.ride(25, {15, 15, 10, 10, 10, 10});
    race.ride(8, {10, 10, 15, 10, 10, 10}, 2);
    race.ride(90, together);
    EXPECT_EQ(race.wasSaid("attack-climb"), heights == steep);
    EXPECT_EQ(race.wasSaid("attack"), heights != steep);
    EXPECT_FALSE(race.wasSaid("r.climb-open"));
  }
  // The second one who tries within three minutes isn't told.
  Race twice({{.name = "The hill", .category = "3", .startM = 1200, .endM = 2400}});
  twice.ride(70, together);
  twice.ride(20, together, 0);
  twice.ride(60, together);
  twice.ride(20, together, 1);
  twice.ride(100, together);
  EXPECT_EQ(twice.timesSaid("dig"), 1);
  EXPECT_TRUE(twice.wasSaid("climb-start"));
  EXPECT_FALSE(twice.wasSaid("r.climb-open"));
}

// "They even gained 4 minutes" was told of a break that had been caught on that climb.
TEST(commentary, onlyTheBreakOfTheBottomIsCountedAtTheTop) {
  for (const bool caught : {false, true}) {
    Race race({{.name = "The hill", .category = "3", .startM = 1500, .endM = 4000}});
    race.ride(70, together);
    race.ride(40, {15, 15, 10, 10, 10, 10});
    race.ride(60, together);
    EXPECT_TRUE(race.wasSaid("a.climb"));
    if (caught) race.ride(40, {5, 5, 10, 10, 10, 10});
    race.ride(20, together);
    if (caught) race.ride(40, {10, 10, 15, 15, 10, 10});
    race.ride(200, together);
    EXPECT_EQ(race.wasSaid("break-caught"), caught);
    EXPECT_EQ(race.wasSaid("f.climb"), !caught);
  }
}

// "Kerekvari is well and truly clear now" was told to the one on whose wheel he sat.
TEST(commentary, nobodyIsClearOfWhoRidesWithHim) {
  for (const bool withMe : {false, true}) {
    Race race;
    race.ride(70, together);
    race.ride(20, {16, 10, 10, 10, 10, 10}, 0);
    race.ride(20, {10, 10, 10, 10, 10, withMe ? 16.0 : 10.0});
    race.ride(60, together);
    EXPECT_TRUE(race.wasSaid("attack"));
    EXPECT_EQ(race.wasSaid("f.attack"), !withMe);
  }
  Race race;  // out of a break that has long been away
  race.ride(70, together);
  race.ride(50, {15, 15, 10, 10, 10, 10});
  race.ride(12, {14, 10, 10, 10, 10, 10}, 0);
  race.ride(30, together);
  EXPECT_TRUE(race.wasSaid("attack"));
  EXPECT_FALSE(race.wasSaid("f.attack") || race.wasSaid("r.attack"));
}

// "Flat road" was told on climbs of 8 %, when the road came down again behind them.
TEST(commentary, upAndDownIsNotFlat) {
  for (const double hillM : {0.0, 40.0}) {
    Race race({}, R"({"roadAhead": "flat"})", {0, hillM, 0, hillM, 0});
    race.ride(10, together);
    EXPECT_EQ(race.wasSaid("start"), hillM == 0);
  }
}

// "Does the break survive this climb?" was asked when it had been caught at its foot.
TEST(commentary, nobodyAsksAfterABreakThatIsOver) {
  for (const bool caught : {false, true}) {
    Race race({{.name = "The hill", .category = "3", .startM = 3300, .endM = 8000}});
    race.ride(180, together);
    race.ride(8, {16, 10, 10, 10, 10, 10}, 0);  // is asked about: the next question comes minutes later
    race.ride(12, together, 0);
    race.ride(10, {4, 10, 10, 10, 10, 10});
    race.ride(10, together);
    race.ride(40, {15, 15, 10, 10, 10, 10});
    race.ride(42, together);
    race.ride(22, caught ? std::vector<double>{1, 1, 10, 10, 10, 10} : together);
    race.ride(80, together);
    EXPECT_TRUE(race.wasSaid("climb-start"));
    EXPECT_EQ(race.wasSaid("q.climb"), !caught);
  }
}

// Who crossed within the same second was put in the order of the start list: a wrong winner in one race of six.
TEST(commentary, theOrderAtTheLineIsThatOfTheFinishTimes) {
  const Pack pack = packOf(R"(
    {"id": "w", "topic": "winner", "voice": "play", "text": "{rider} wins"},
    {"id": "m", "topic": "me-wins", "voice": "play", "text": "you win"},
    {"id": "f", "topic": "me-finish", "voice": "play", "text": "you are {place}"})");
  const auto cast = support::eightRiders();
  const auto road = support::raceRoad(2);
  int told = 0;
  for (std::uint32_t seed = 1; seed <= 40; ++seed) {
    pv::races::RaceSetup race;
    race.category = "B";
    race.seed = seed;
    race.humanInSim = false;
    const auto trial = pv::races::RaceBots::create(cast, road, race),
               shown = pv::races::RaceBots::create(cast, road, race);
    trial->runToEnd(3600, [](double, const auto&) {});
    const auto times = trial->finishTimes();
    const double aim = *times[seed % times.size()] + (seed % 2 == 0 ? 0.01 : -0.01);

    pv::commentary::Setup setup;
    setRiders(setup, shown->personas(), {});
    setup.route.lengthM = road.length();
    Engine engine(std::move(setup), pack);
    std::string said;
    int place = 0;
    for (double now = 0, second = 1; now < aim + 60; now += 0.017) {
      shown->advance(0.017, 0, 0, 0, 0);
      if (place == 0 && now + 0.017 >= aim) place = shown->finishUser(now + 0.017 - aim).place.place;
      if (shown->sim().raceTime < second) continue;
      second = std::floor(shown->sim().raceTime) + 1;
      const Moment moment = momentOf(*shown, road.length() * now / aim);
      for (const Utterance& line : engine.update(shown->sim().raceTime, moment.positions, moment.states,
                                                 moment.watts, moment.finishTimes))
        said += line.turns.at(0).text + "\n";
    }
    const auto wins = std::ranges::count(engine.moves(), "win", &Move::kind);
    EXPECT_EQ(wins, place == 1 ? 1 : 0) << "seed " << seed;
    EXPECT_EQ(said.find("You win") != std::string::npos, place == 1) << "seed " << seed << "\n" << said;
    if (said.find("You are") == std::string::npos) continue;  // others had the word
    ++told;
    EXPECT_NE(said.find("You are " + ordinal(place)), std::string::npos) << "seed " << seed << "\n" << said;
  }
  EXPECT_GT(told, 20);
}

// The lines that ship: nothing that could never be said, and both voices for every question.
TEST(commentary, theShippedLinesAreSound) {
  const auto pack = loadPack(support::sourceFolder() + "/assets/commentary");
  ASSERT_TRUE(pack);
  std::set<std::string> ids;
  for (const Line& line : pack->lines) {
    EXPECT_TRUE(ids.insert(line.id).second) << line.id;
    for (const Turn& turn : line.turns)
      EXPECT_TRUE(pack->voices.contains(turn.voice) && !turn.text.empty()) << line.id;
    // "4 minutes in the wind, and the attack is over": who was away himself took it for his own.
    const auto tells = [&](const char* word) { return std::ranges::count(line.gaps, word) > 0; };
    EXPECT_TRUE(tells("surname") || !tells("lasted")) << line.id;
  }
  for (const auto& [topic, lines] : pack->topics) {
    const bool answered = !topic.starts_with("q.") || pack->topics.contains("a." + topic.substr(2));
    EXPECT_TRUE(answered) << topic;
  }
}

}  // namespace
