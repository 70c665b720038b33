#include "ride/ride_session.h"

#include "pv/base/durable_file.h"
#include "pv/rides/fit.h"
#include "ride/hud_model.h"
#include "ride/scripted_ride.h"
#include "support.h"
#include "wait.h"

namespace {

using Outcome = pvw::RideSaver::Outcome;

// A straight road of a kilometre, or as long as asked, that climbs in its middle.
pvw::ScriptedRide::Setup hill(const std::string& folder, const char* radio, float length = 1000) {
  pvw::ScriptedRide::Setup setup;
  for (float x = 0; x <= length; x += 10)
    setup.line.positions.push_back({x, x < 300 ? 0 : x < 600 ? (x - 300) * 0.05f : 15, 0});
  setup.line.measure();
  setup.document = pv::Json::parse(R"({"totalDistance":1000,"track":[[46.0,8.0],[46.0,8.013]],
    "climbs":[{"name":"The wall","startDistance":300,"summitDistance":600,"elevationGain":15}]})");
  setup.id = "hill";
  setup.title = "Hill";
  setup.radio = pv::Json::parse(radio);
  setup.folder = folder;
  return setup;
}

constexpr const char* trainer =
    R"({"devices":[{"id":"C0DE00000001","services":["ftms"],"watts":220,"rpm":88}]})";

TEST(ride_session, aClimbIsTimed) {
  support::TemporaryHome home;
  pvw::ScriptedRide scene(hill(home.path(), trainer));
  scene.pairSensors();
  scene.begin();
  while (scene.ride.distanceM < 400) scene.pass(1);
  pvw::HudModel model;
  model.fill(scene.session, scene.ride, {.now = scene.now().seconds, .readout = ""});
  EXPECT_EQ(model.hud.climbName, "The wall");
  EXPECT_TRUE(model.hud.climbFull);
  EXPECT_NEAR(model.hud.toGo, 600 - scene.ride.distanceM, 1);
  EXPECT_NEAR(model.hud.toClimb, 10, 1);
  EXPECT_EQ(model.hud.powerSource, "TRAINER");
  EXPECT_TRUE(model.summary.canSave);
  while (scene.ride.distanceM < 602) scene.pass(1);
  EXPECT_EQ(scene.session.banner().title, "The wall · summit");
}

TEST(ride_session, theNextStageBelongsToTheSameRide) {
  support::TemporaryHome home;
  const pvw::ScriptedRide::Setup setup = hill(home.path(), trainer);
  pvw::ScriptedRide scene(setup);
  scene.pairSensors();
  scene.begin();
  while (scene.ride.distanceM < 990) scene.pass(0.5);
  pvw::RideRoad next = pvw::makeRideRoad(
      "next", "Next", pv::Json::parse(R"({"totalDistance":1000,"track":[[46.0,8.013],[46.0,8.026]]})"),
      setup.line);
  next.journey = {"tour", "second"};
  scene.session.rideOn(std::move(next), {}, scene.ride);
  while (scene.ride.distanceM < 400) scene.pass(0.5);

  ASSERT_EQ(scene.session.save(scene.ride), Outcome::saved);
  const std::vector<pv::Json> saved = scene.rides.list();
  ASSERT_EQ(saved.size(), 1u);
  EXPECT_NEAR(*saved[0]["distance_m"].asNumber(), 1390, 25);
  const std::string record = saved[0].dump();
  for (const char* part :
       {R"("kind":"stage")", R"("collection":"tour","stage":"second","world":"next","fromM":0)"})
    EXPECT_NE(record.find(part), std::string::npos) << part << "\n" << record;
  std::string error;
  const auto file = pv::decodeFitActivity(*scene.rides.loadFit(*saved[0]["id"].asString()), error);
  ASSERT_TRUE(file) << error;
  EXPECT_NEAR(file->back().distance, 1390, 25);
}

TEST(ride_session, aLapThatCannotBeWrittenWaits) {
  support::TemporaryHome home;
  const std::string folder = home.file("activities");
  ASSERT_TRUE(pv::writeFile(folder, std::string_view("in the way")));
  pvw::ScriptedRide scene(hill(folder, trainer, 500));
  scene.pairSensors();
  scene.begin();
  while (scene.ride.laps < 1) scene.pass(0.05);
  EXPECT_TRUE(scene.session.banner().note.starts_with("The ride could not be saved."));
  scene.pass(60);
  EXPECT_EQ(scene.session.save(scene.ride), Outcome::failed);
  EXPECT_EQ(scene.session.saveError, "A file named “activities” is where a folder should be.");

  ASSERT_TRUE(pv::removeFile(folder));
  EXPECT_EQ(scene.session.save(scene.ride), Outcome::saved);
  EXPECT_EQ(scene.rides.list().size(), 2u);
}

// A rider on a road of 500 m, in a program that may end at any moment.
struct Cut {
  explicit Cut(const std::string& folder, const std::string& store)
      : kept(folder), scene(hill(store, trainer, 500)) {
    scene.session.saver.kept = &kept;
    scene.session.place = [this] { return pvw::RidePlace{"hill", scene.ride.distanceM, 500}; };
    scene.pairSensors();
    scene.begin();
  }
  void rideTo(int laps, double metres) {
    while (scene.ride.laps < laps || scene.ride.distanceM < metres) scene.pass(0.05);
  }

  pvw::KeptRides kept;
  pvw::ScriptedRide scene;
};

// What the next start finds: the metres of each saved ride, newest first.
std::vector<int> nextStart(const std::string& folder) {
  pv::RideStore store(folder);
  pvw::KeptRides kept(folder);
  pvw::RideSaver saver;
  saver.store = &store;
  saver.kept = &kept;
  saver.takeLeftBehind();
  std::vector<int> metres;
  for (const pv::Json& ride : store.list())
    metres.push_back(static_cast<int>(*ride["distance_m"].asNumber()));
  return metres;
}

// Until its end a ride lived in memory alone: a crash took all of it.
TEST(ride_session, aRideWhoseProgramEndsWithoutAWordIsSavedAtTheNextStart) {
  const struct {
    const char* name;
    void (*ride)(Cut&);
    std::vector<int> metres;  // at least; half a minute more were ridden
    bool blocked = false;     // nothing can be saved meanwhile
  } rows[] = {
      {"before 200 m", [](Cut& cut) { cut.rideTo(0, 190); }, {}},
      {"in the first lap", [](Cut& cut) { cut.rideTo(0, 490); }, {300}},
      {"when a lap has just been saved", [](Cut& cut) { cut.rideTo(1, 0); }, {480}},
      {"in the second lap", [](Cut& cut) { cut.rideTo(1, 250); }, {200, 480}},
      {"after a discard", [](Cut& cut) { cut.rideTo(0, 400), cut.scene.session.end(); }, {}},
      {"after the ride was saved",
       [](Cut& cut) { cut.rideTo(0, 400), (void)cut.scene.session.save(cut.scene.ride); },
       {390}},
      {"with laps that could not be written", [](Cut& cut) { cut.rideTo(2, 250); }, {200, 480, 480}, true},
  };
  support::forEachRow(rows, [](const auto& row) {
    support::TemporaryHome home;
    const std::string folder = home.file("activities"), wall = home.file("wall");
    ASSERT_TRUE(pv::writeFile(wall, "in the way"));
    {
      Cut cut(folder, row.blocked ? wall : folder);
      row.ride(cut);
    }
    for (const char* start : {"first", "second"}) {
      const std::vector<int> found = nextStart(folder);
      ASSERT_EQ(found.size(), row.metres.size()) << start;
      for (std::size_t i = 0; i < found.size(); ++i) {
        EXPECT_GE(found[i], row.metres[i]);
        EXPECT_LE(found[i], 510);
      }
      for (const pv::FolderEntry& entry : pv::listFolder(folder))
        EXPECT_FALSE(entry.name.ends_with(".riding")) << entry.name;
    }
  });
}

TEST(ride_session, theNextStartTakesNoRideOfALivingProgramAndNoneTwice) {
  support::TemporaryHome home;
  const std::string folder = home.file("activities");
  const auto keptFile = [&] {
    for (const pv::FolderEntry& entry : pv::listFolder(folder))
      if (entry.name.ends_with(".riding")) return pv::joinPath(folder, entry.name);
    return std::string();
  };
  std::string path;
  pv::Bytes before;
  {
    Cut cut(folder, folder);
    cut.rideTo(0, 300);
    ASSERT_TRUE(support::within(5, [&] { return !keptFile().empty(); }));
    path = keptFile();
    EXPECT_TRUE(nextStart(folder).empty()) << "a second program took the ride";
    ASSERT_TRUE(pv::readFile(path, before));
    ASSERT_EQ(cut.scene.session.save(cut.scene.ride), Outcome::saved);
  }
  // The program ended between the saving and the removal.
  ASSERT_TRUE(pv::writeFile(path, before.data(), before.size()));
  EXPECT_EQ(nextStart(folder).size(), 1u);
  EXPECT_FALSE(pv::isFile(path));

  // Half of a kept file is no ride, and no reason not to start.
  ASSERT_TRUE(pv::writeFile(pv::joinPath(folder, "half.riding"), before.data(), before.size() / 4));
  EXPECT_EQ(nextStart(folder).size(), 1u);
  EXPECT_TRUE(pv::isFile(pv::joinPath(folder, "half.riding.bad")));
}

TEST(ride_session, whatIsNotSavedAndWhy) {
  const struct {
    const char* name;
    const char* radio;
    double seconds;
    const char* reason;
    bool savable;
  } rows[] = {
      {"without sensors", R"({"devices":[]})", 60, "Not saved: this ride used simulated power", false},
      {"a few metres", trainer, 10, "", false},
      {"a ride", trainer, 60, "", true},
  };
  support::forEachRow(rows, [](const auto& row) {
    support::TemporaryHome home;
    pvw::ScriptedRide scene(hill(home.path(), row.radio));
    scene.pairSensors();
    scene.begin();
    scene.pass(row.seconds);
    pvw::HudModel model;
    model.fill(scene.session, scene.ride, {.now = 0, .readout = ""});
    EXPECT_EQ(model.summary.notLoggedReason, row.reason);
    EXPECT_EQ(model.summary.canSave, row.savable);
    EXPECT_EQ(scene.session.save(scene.ride), row.savable ? Outcome::saved : Outcome::notSavable);
    EXPECT_EQ(scene.rides.list().size(), row.savable ? 1u : 0u);
  });
}

// The seconds before the trainer answered were ridden on simulated power, which made the ride unsavable.
TEST(ride_session, theRiderWaitsForTheTrainer) {
  pv::Ride ride;
  ride.powerW = 200;
  pvw::SensorInput input;
  input.begin(ride, 100);
  constexpr bool coming = true;
  input.apply({}, coming, 101, ride);
  EXPECT_EQ(ride.powerW, 0);
  EXPECT_EQ(input.powerFrom(), pv::PowerFrom::nowhere);
  input.apply({}, coming, 121, ride);  // for so long only
  EXPECT_EQ(ride.powerW, 200);
  EXPECT_EQ(input.powerFrom(), pv::PowerFrom::simulated);

  pvw::SensorRoles roles;
  roles.powerW = 150;
  input.apply(roles, coming, 122, ride);
  EXPECT_EQ(ride.powerW, 150);
  input.apply({}, false, 123, ride);  // back to the ride's own
  EXPECT_EQ(ride.powerW, 200);
}

}  // namespace
