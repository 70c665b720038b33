#include "history/ride_importer.h"

#include "history/history.h"
#include "history/training_log_link.h"
#include "platform/dialogs.h"
#include "pv/base/file.h"
#include "pv/rides/store.h"
#include "rider/rider.h"
#include "shared/ride_files.h"
#include "support.h"
#include "toolbox/jobs.h"
#include "ui/clicks.h"
#include "ui/ui_numbers.h"
#include "wait.h"

namespace {

using pvw::ImportState;
using pvw::RideImporter;

void waitUntilDone(const RideImporter& importer) {
  EXPECT_TRUE(support::within([&] { return importer.status().state != ImportState::Running; }));
}

std::string writeExport(const support::TemporaryHome& home) {
  const pv::Bytes archive = tools::exampleExport();
  EXPECT_TRUE(pv::writeFile(home.file("export.zip"), archive.data(), archive.size()));
  return home.file("export.zip");
}

// One second of nonsense, believed by an earlier version, had ruined the fitness chart.
TEST(ride_importer, oldRidesWithImpossiblePowerGetTheirFiguresAnew) {
  const support::TemporaryHome home;
  const std::string list = home.file("data/imported-rides.json");
  {
    RideImporter importer;
    importer.open(home.file("data"), {});
    ASSERT_EQ(importer.start({writeExport(home)}, {}, {}), pvw::ImportStart::Started);
    waitUntilDone(importer);
  }
  pv::Bytes bytes;
  ASSERT_TRUE(pv::readFile(list, bytes));
  const pv::Json rides = pv::Json::parse(bytes.data(), bytes.size());
  pv::Json ride = rides.at(0);
  const std::string before = ride.dump();
  ride.set("max_power_w", 4294950742.0).set("avg_power_w", 2386123.0);
  ride["summary"]["an"].set("load", 6331257323520.0);
  ASSERT_TRUE(pv::writeFile(list, rides.dump()));
  for (int start = 0; start < 2; ++start) {
    RideImporter importer;
    importer.open(home.file("data"), {});
    EXPECT_EQ(importer.rides().at(0).dump(), before) << "so the account hears of it once";
  }
}

TEST(ride_importer, ridesStayUntilTheyAreRemoved) {
  const support::TemporaryHome home;
  const std::string path = writeExport(home);
  {
    std::atomic<int> changes = 0;
    RideImporter importer;
    importer.open(home.file("data"), [&] { ++changes; });
    EXPECT_EQ(importer.start({}, {}, {}), pvw::ImportStart::NothingToDo);
    ASSERT_EQ(importer.start({path}, {}, {}), pvw::ImportStart::Started);
    waitUntilDone(importer);
    EXPECT_EQ(importer.status().result.imported, 4);
    importer.dismiss();
    EXPECT_EQ(importer.status().state, ImportState::Idle);
    ASSERT_EQ(importer.start({path}, {}, {}), pvw::ImportStart::Started);  // waits for the first one's thread
    EXPECT_GE(changes, 1);
  }
  RideImporter importer;
  importer.open(home.file("data"), {});
  const std::vector<pv::Json> rides = importer.rides();
  ASSERT_EQ(rides.size(), 4u);
  EXPECT_GT(rides[0]["started_at"].asNumber(), rides[1]["started_at"].asNumber());
  const std::string id = *rides[0]["id"].asString();
  EXPECT_EQ(importer.loadSamples(id)->size(), 1500u);
  EXPECT_FALSE(importer.loadSamples("../imports/" + id));
  EXPECT_TRUE(importer.remove(id));
  EXPECT_FALSE(importer.remove(id));
  EXPECT_FALSE(importer.loadSamples(id));
  importer.removeAll();
  EXPECT_TRUE(importer.rides().empty());
  EXPECT_FALSE(pv::isFolder(home.file("data/imports")));
}

TEST(ride_importer, removingAllDuringAnImportKeepsTheStreamsOfItsRides) {
  const support::TemporaryHome home;
  RideImporter importer;
  importer.open(home.file("data"), {});
  std::vector<tools::ArchiveFile> files;
  for (int i = 0; i < 60; ++i)
    files.push_back({std::to_string(i) + ".fit", tools::fitRide({1.7e9 + i * 9e4, 600})});
  const pv::Bytes archive = tools::zipArchive(files);
  ASSERT_TRUE(pv::writeFile(home.file("all.zip"), archive.data(), archive.size()));
  ASSERT_EQ(importer.start({home.file("all.zip")}, {}, {}), pvw::ImportStart::Started);
  while (importer.status().state == ImportState::Running && importer.status().progress.imported < 5)
    std::this_thread::yield();
  importer.removeAll();
  waitUntilDone(importer);
  for (const pv::Json& ride : importer.rides()) EXPECT_TRUE(importer.loadSamples(*ride["id"].asString()));
}

// An archive, and a file that is dropped while it is read.
void startWithTwo(RideImporter& importer, const support::TemporaryHome& home) {
  importer.open(home.file("data"), {});
  const pv::Bytes ride = tools::fitRide({1.6e9, 600});
  ASSERT_TRUE(pv::writeFile(home.file("ride.fit"), ride.data(), ride.size()));
  ASSERT_EQ(importer.start({writeExport(home)}, {}, {}), pvw::ImportStart::Started);
  ASSERT_EQ(importer.start({home.file("ride.fit")}, {}, {}), pvw::ImportStart::Started);
}

TEST(ride_importer, filesThatAreDroppedMeanwhileAreReadNext) {
  const support::TemporaryHome home;
  RideImporter importer;
  startWithTwo(importer, home);
  waitUntilDone(importer);
  EXPECT_EQ(importer.rides().size(), 5u);
  EXPECT_EQ(importer.status().result.imported, 5);
}

// What was still to be read when she signed in went to whoever signed in next.
TEST(ride_importer, whoSignsInDuringAnImportGetsAllOfIt) {
  const support::TemporaryHome home;
  RideImporter importer;
  startWithTwo(importer, home);
  importer.giveTo("ada");
  waitUntilDone(importer);
  EXPECT_EQ(importer.rides("ada").size(), 5u);
  EXPECT_EQ(importer.rides("bo").size(), 0u);
}

TEST(ride_importer, aListThatDoesNotParseIsMovedAside) {
  const support::TemporaryHome home;
  ASSERT_TRUE(pv::writeFile(home.file("imported-rides.json"), "[{\"id\":\"imp-1-2\"},"));
  RideImporter importer;
  importer.open(home.path(), {});
  EXPECT_TRUE(importer.rides().empty());
  EXPECT_TRUE(pv::isFile(home.file("imported-rides.json.bad")));
}

TEST(ride_importer, theHistoryShowsWhatAnImportBrought) {
  const support::TemporaryHome home;
  pvw::Rider rider;
  pvw::History history(rider);
  pvw::Ui ui;
  const platform::DialogOwner dialogs;
  pvw::JobQueue worker{pvw::JobQueue::AtStop::drop};
  pv::RideStore rides{home.file("rides")};
  pvw::TrainingLogLink link;
  history.open({.ui = ui,
                .dialogs = dialogs,
                .worker = worker,
                .rides = rides,
                .trainingLog = link,
                .folder = home.file("data")});
  constexpr bool mayAskAgain = true;
  const pvw::Clicks clicks(history.clicks());
  const auto click = [&](const char* word) { clicks.act({.kind = pvw::Action::Workout, .text = word}); };
  platform::answerNextDialog({writeExport(home)});
  click("import-choose");
  const pvw::ImportView& view = history.importView;
  EXPECT_TRUE(support::within([&] { return history.frame(mayAskAgain), view.state == ImportState::Done; }));
  EXPECT_EQ(view.imported, 4);
  EXPECT_EQ(view.leftOutTotal, 3);
  ASSERT_EQ(view.failures.size(), 1u);
  EXPECT_EQ(view.failures[0].first, "7.tcx.gz");

  history.sampleMode = true;
  click("import-remove-all");  // the rider's own rides are safe from a picture
  history.sampleMode = false;
  click("import-reset");
  history.frame(mayAskAgain);
  EXPECT_EQ(view.state, ImportState::Idle);
  EXPECT_EQ(view.rideCount, 4);
  click("import-remove-all");
  history.frame(mayAskAgain);
  EXPECT_EQ(view.rideCount, 0);
}

}  // namespace
