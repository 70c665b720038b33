#include <random>

#include "platform/clock.h"
#include "pv/base/text.h"
#include "pv/tiles/tile_doc.h"
#include "rider_pc.h"

// Years of rides as everybody has them: from a phone, from a bicycle computer and from the training log's service, in
// whichever order, on whichever PC.
namespace {

using namespace pvw;
using Pc = support::RiderPc;

enum Device { phone, computer, service };

// What each device recorded of the same rides; only the bicycle computer knows the power.
class Recordings {
 public:
  Recordings(std::mt19937& random, int rides, std::int64_t nowMs) {
    const auto upTo = [&](int most) { return static_cast<int>(random() % (most + 1)); };
    pv::Json activities = pv::Json::array();
    double restBeganS = 0;  // of the ride before, long enough to race elsewhere: 0 when there was none
    for (int i = 0; i < rides; ++i) {
      constexpr int longRestS = 3600;
      const bool inRest = restBeganS > 0;
      const double startS = inRest ? restBeganS + 130 + upTo(120)
                                   : static_cast<double>(nowMs) / 1000 - (i + 1) * 43'200.0 - upTo(3600);
      const int seconds = 900 + upTo(1500), had = 1 + upTo(6);
      const bool rests = !inRest && i + 1 < rides && random() % 3 == 0;
      const int restS = rests ? longRestS : 0, behindS = seconds * 2 / 3;
      restBeganS = rests ? startS + seconds - behindS : 0;
      const auto has = [&](Device device) { return (had >> device & 1) != 0; };
      // Started in the same moment, with the other device, or when he remembered it.
      const int late = std::array{0, upTo(90), seconds / 4}[random() % 3];
      const std::string name = std::to_string(i);
      const pv::Bytes gpx = tools::bytesOf(tools::gpxRide(
                          {startS + late, seconds - late, false, true, restS, behindS}, "cycling")),
                      fit = tools::fitRide({startS, seconds, true, true, restS, behindS});
      if (has(phone)) files[phone].push_back({name + ".gpx", gpx});
      if (has(computer)) files[computer].push_back({name + ".fit", fit});
      if (has(service)) activities.push(activity(name, startS, seconds, restS, has(computer)));
      if (has(computer))
        best.push_back({name + ".fit", fit});
      else if (has(phone))
        best.push_back({name + ".gpx", gpx});
    }
    answer = pv::Json::object().set("activities", activities).dump();
  }

  std::vector<tools::ArchiveFile> files[2], best;  // the best that there is of each, but for mere sums
  std::string answer;                              // of the service

 private:
  static pv::Json activity(const std::string& id, double startS, int seconds, int restS, bool power) {
    const std::string start = pv::tile::formatIsoTime(startS);
    pv::Json made = pv::Json::object().set("id", id).set("name", id).set("type", "Ride").set("start", start);
    made.set("startUtc", start)
        .set("movingS", seconds)
        .set("elapsedS", seconds + restS)
        .set("distanceM", seconds * 8);
    if (power) made.set("avgW", 180).set("npW", 182).set("load", 40).set("ftp", 200).set("deviceWatts", true);
    return made;
  }
};

// Two PCs of one rider, and one that he signs in on last.
struct Scene {
  Scene(unsigned seed, int rides) : random(seed), made(random, rides, platform::nowMs()) {
    server.queue(pv::Json::array()
                     .push(pv::Json::object()
                               .set("for", "GET /social/v1/integrations/intervals/activities")
                               .set("status", 200)
                               .set("times", 1000)
                               .set("body", made.answer))
                     .dump());
  }

  // Everything comes in, in any order and on any PC; now and then one of them talks to the account.
  void bringIn() {
    enum { signOneIn = service + 1, signTwoIn };
    std::vector<int> steps = {phone, computer, service, signOneIn, signTwoIn};
    std::ranges::shuffle(steps, random);
    for (const int step : steps) {
      Pc& pc = step == signOneIn ? one : step == signTwoIn ? two : any();
      story += std::to_string(step) + (&pc == &one ? " on one, " : " on two, ");
      if (step < service) pc.import(made.files[step]);
      if (step >= service && !pc.account->isSignedIn()) pc.signIn("ada");
      if (step == service) pc.trainingLog.connect("my-key");
      if (random() % 2 == 0) any().exchange();
    }
    exchange({&one, &two});
  }
  void exchange(const std::vector<Pc*>& pcs) {
    constexpr int untilAllIsSaid = 4;
    for (int round = 0; round < untilAllIsSaid; ++round)
      for (Pc* pc : pcs) pc->exchange();
  }
  Pc& any() { return random() % 2 == 0 ? one : two; }

  platform::ClockByHand clock{1'800'000'000'000};
  std::mt19937 random;
  const Recordings made;
  const support::TemporaryHome home;
  support::StandIn server{home.path()};
  Pc one{server, home.file("one"), clock}, two{server, home.file("two"), clock},
      late{server, home.file("late"), clock};
  std::string story;
};

std::string logOf(const Pc& pc) {
  const RideLog& log = pc.history.log;
  const auto withPower =
      std::ranges::count_if(log.rideRows, [](const RideRow& row) { return row.avgPowerW > 0; });
  double load = 0;  // not the fitness, which falls while the test's days pass
  for (const RideRow& row : log.rideRows) load += row.load;
  return pv::formatString("%zu rides, %td with power, load %.0f", log.rideRows.size(), withPower, load);
}

// A phone's and a computer's file of each ride gave double the fitness, and the service's sums hid the files. What was
// deleted came back: as another recording of it, with next year's archive, or from a PC that hadn't heard of it.
void everyRideOnce(unsigned seed, int rides, int deleted) {
  Scene scene(seed, rides);
  Pc best(scene.server, scene.home.file("best"), scene.clock);
  best.import(scene.made.best);
  const std::string counted = std::to_string(scene.made.best.size()), all = std::to_string(rides);
  ASSERT_TRUE(logOf(best).starts_with(counted + " rides"));
  const std::string withAll = logOf(best), expected = all + withAll.substr(counted.size());
  best.history.deleteRide(best.history.log.rideRows.front().id, RideDeletion::forGood);
  best.turn();
  const std::string withoutIt = logOf(best);
  best.import(scene.made.best);
  EXPECT_EQ(logOf(best), withoutIt) << "nobody is signed in";

  scene.late.import(scene.made.best);
  scene.bringIn();
  for (const Pc* pc : {&scene.one, &scene.two}) EXPECT_EQ(logOf(*pc), expected) << scene.story;

  scene.server.setClock(platform::nowMs());
  for (int i = 0; i < deleted; ++i) {
    Pc& pc = scene.any();
    const std::vector<RideRow>& rows = pc.history.log.rideRows;
    const RideRow row = rows[scene.random() % rows.size()];
    pc.history.deleteRide(row.id, row.imported ? RideDeletion::imported : RideDeletion::trainingLog);
    scene.exchange({&scene.one, &scene.two});
  }
  const std::string left = logOf(scene.one);
  EXPECT_TRUE(left.starts_with(std::to_string(rides - deleted) + " rides")) << left;
  Pc& changing = scene.any();
  changing.trainingLog.disconnect();
  scene.exchange({&scene.one, &scene.two});
  for (const Pc* pc : {&scene.one, &scene.two}) EXPECT_EQ(logOf(*pc), left) << scene.story;
  changing.trainingLog.connect("my-key");
  for (const Device device : {phone, computer}) scene.any().import(scene.made.files[device]);
  scene.late.signIn("ada");
  scene.exchange({&scene.one, &scene.two, &scene.late});
  for (const Pc* pc : {&scene.one, &scene.two, &scene.late}) EXPECT_EQ(logOf(*pc), left) << scene.story;

  // Who rides with her has a log of his own.
  Pc& shared = scene.any();
  const auto comes = [&](const char* name) {
    shared.signOut();
    shared.signIn(name);
  };
  comes("bo");
  shared.import(scene.made.best);
  comes("ada");
  shared.clicks.act({.kind = Action::Workout, .text = "import-remove-all"});
  scene.exchange({&scene.one, &scene.two});
  comes("bo");
  scene.exchange({&shared});
  EXPECT_EQ(logOf(shared), withAll) << scene.story;
}

TEST(recordings, ofOneRideAreOneRide) {
  for (const unsigned seed : support::seeds(3)) {
    if (testing::Test::HasFailure()) break;
    SCOPED_TRACE("seed " + std::to_string(seed));
    everyRideOnce(seed, 12, 3);
  }
}

// "Already in your log", it said of both, when the first one had come from his phone.
TEST(recordings, ofTwoRidesInOneFileBringTheSecondOne) {
  const support::TemporaryHome home;
  const support::StandIn server("");
  platform::ClockByHand clock{1'800'000'000'000};
  Pc pc(server, home.path(), clock);
  const auto file = [](const tools::MadeRide& ride) {
    return tools::ArchiveFile{"ride.gpx", tools::bytesOf(tools::gpxRide(ride, "cycling"))};
  };
  EXPECT_EQ(pc.import({file({1.6e9, 1200, false})}), 1);
  EXPECT_EQ(pc.import({file({1.6e9 + 5, 2300, false, true, 3600, 1110})}), 1)
      << "the computer wasn't stopped";
  EXPECT_EQ(pc.history.log.rideRows.size(), 1u) << "it has the first one, too";
}

// Years of rides were measured anew, by the FTP of that day; and a file that had been cut took a whole ride's place.
TEST(recordings, theSameFilesOnAnotherPcChangeNothing) {
  const support::TemporaryHome home;
  const support::StandIn server("");
  platform::ClockByHand clock{1'800'000'000'000};
  Pc one(server, home.file("one"), clock), two(server, home.file("two"), clock);
  one.signIn("ada");
  one.whose.stepFtp(10);
  one.import({{"ride.fit", tools::fitRide({1.6e9, 2400})}});
  one.exchange();
  const std::string before = logOf(one);
  one.whose.stepFtp(10);
  one.exchange();
  two.signIn("ada");
  two.exchange();
  for (const int seconds : {2400, 600}) {
    two.import({{"ride.fit", tools::fitRide({1.6e9, seconds})}});
    two.exchange();
    one.exchange();
    for (const Pc* pc : {&one, &two}) {
      EXPECT_EQ(logOf(*pc), before);
      EXPECT_EQ(pc->history.log.rideRows.at(0).durationS, 2400);
    }
  }
  Pc three(server, home.file("three"), clock);
  three.import({{"ride.fit", tools::fitRide({1.6e9, 2400})}});
  three.signIn("ada");
  for (int i = 0; i < 3; ++i) three.exchange(), one.exchange();
  for (const Pc* pc : {&one, &three}) EXPECT_EQ(logOf(*pc), before) << "he imported first and signed in then";
  three.signOut();
  for (int i = 0; i < 5; ++i) three.turn(), clock.pass(60);
  EXPECT_EQ(logOf(three), before);
  three.signIn("ada");
  for (int i = 0; i < 3; ++i) three.exchange(), one.exchange();
  for (const Pc* pc : {&one, &three}) EXPECT_EQ(logOf(*pc), before) << "signed out meanwhile";
  three.signOut();
  three.clicks.act({.kind = pvw::Action::Workout, .text = "import-remove-all"});
  three.turn();
  three.signIn("ada");
  three.import({{"ride.fit", tools::fitRide({1.6e9, 2400})}});
  for (int i = 0; i < 3; ++i) three.exchange(), one.exchange();
  for (const Pc* pc : {&one, &three}) EXPECT_EQ(logOf(*pc), before) << "it was here before";
}

// A computer's file knows no name: it replaced the one that an archive had brought, on every PC.
TEST(recordings, withoutNameLeaveTheRideItsOwn) {
  const support::TemporaryHome home;
  const support::StandIn server("");
  platform::ClockByHand clock{1'800'000'000'000};
  const auto file = [](const std::string& name) {
    std::string text = tools::gpxRide({1.6e9, 2400}, "cycling");
    text.insert(text.find("<trk>") + 5, name);
    return tools::ArchiveFile{"ride.gpx", tools::bytesOf(text)};
  };
  Pc one(server, home.file("one"), clock), two(server, home.file("two"), clock),
      three(server, home.file("three"), clock);
  one.signIn("ada");
  one.import({file("<name>Over the pass</name>")});
  one.exchange();
  two.signIn("ada");
  two.exchange();
  two.import({file("")});
  three.import({file("")});
  three.signIn("ada");
  for (int i = 0; i < 3; ++i) two.exchange(), three.exchange(), one.exchange();
  for (const Pc* pc : {&one, &two, &three}) EXPECT_EQ(pc->history.log.rideRows.at(0).name, "Over the pass");

  Pc four(server, home.file("four"), clock);
  std::string withoutPower = tools::gpxRide({1.6e9, 2400, false}, "cycling");
  withoutPower.insert(withoutPower.find("<trk>") + 5, "<name>Over the pass</name>");
  four.import({{"ride.gpx", tools::bytesOf(withoutPower)}});
  four.import({{"ride.fit", tools::fitRide({1.6e9, 2400})}});
  const RideRow& ride = four.history.log.rideRows.at(0);
  EXPECT_EQ(ride.name, "Over the pass");
  EXPECT_GT(ride.avgPowerW, 0);
}

}  // namespace
