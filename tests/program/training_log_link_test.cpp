#include "history/training_log_link.h"

#include "pv/rides/store.h"
#include "rider/account.h"
#include "standin/standin.h"
#include "toolbox/turn.h"

namespace {

using pvw::TrainingLogLink;

// A signed-in rider with a ride store, beside a server that knows a training log.
struct Scene {
  // An ASSERT cannot be used in a constructor, so a failed sign-up throws and ends the test here.
  Scene() {
    pvw::AccountError error;
    if (!account->signUp("ada@example.org", "long enough", "", error))
      throw std::runtime_error(error.message);
  }
  void ride(const std::string& id, const char* power) {
    std::string error;
    // A FIT file has ".FIT" at byte 8 of its header; the eight blanks before it stand for the
    // rest.
    const std::string fit = std::string(8, ' ') + ".FIT";
    const pv::Json record = pv::Json::object()
                                .set("id", id)
                                .set("name", "Évening ride")
                                .set("started_at", 4e12)
                                .set("sources", pv::Json::object().set("power", power));
    EXPECT_TRUE(rides.save(record, pv::Bytes(fit.begin(), fit.end()), error)) << error;
  }
  // Returns how many rides were taken: 0 both when nothing is pending and when the server refuses.
  static int send(TrainingLogLink& link) {
    pvw::Turn turn(1000);
    return link.uploadPending(turn);
  }
  void open(TrainingLogLink& link) {
    link.open({server.url(), home.path()}, account.get(), &rides, [this] { ++changes; });
  }

  // The server starts before the account, which needs its address, and both use the folder made
  // first.
  support::TemporaryHome home;
  support::StandIn server{home.path()};
  std::unique_ptr<pvw::AccountClient> account = pvw::makeHttpAccount({server.url() + "/", home.path()});
  pv::RideStore rides{home.file("rides")};
  int changes = 0;
};

TEST(training_log_link, measuredRidesGoThereOnce) {
  Scene scene;
  scene.ride("a", "sensor");
  scene.ride("b", "simulated");
  TrainingLogLink link;
  scene.open(link);
  link.connect("wrong");
  EXPECT_EQ(link.state().message, "The training log does not know this key.");
  EXPECT_FALSE(link.state().busy);
  // Blanks and line ends around a pasted key are dropped. Connecting also sends what is waiting,
  // so "a" is there already and the send below finds nothing; "b", with simulated power, gets no
  // note at all.
  link.connect(" my-key\n");
  EXPECT_TRUE(link.state().connected);
  EXPECT_TRUE(link.statusLine().starts_with("Connected · last upload today")) << link.statusLine();
  EXPECT_EQ((*scene.rides.load("a"))["intervals"]["id"].asString(), "ia");
  EXPECT_FALSE((*scene.rides.load("b"))["intervals"]);
  EXPECT_EQ(Scene::send(link), 0);

  scene.ride("c", "sensor");
  scene.server.queue(
      R"([{"for": "POST", "status": 413, "body": "{\"error\": {\"message\": \"Too large.\", \"code\": \"too-large\"}}"}])");
  // A ride that is too large would be refused each time, so it is marked as skipped.
  EXPECT_EQ(Scene::send(link), 0);
  EXPECT_EQ((*scene.rides.load("c"))["intervals"]["status"].asString(), "skipped");

  // It went there a second time, as what the service said behind its "200" broke off.
  scene.ride("d", "sensor");
  // The body is cut after 5 characters and cannot be read, but the 200 says that the ride arrived.
  // It counts as sent.
  scene.server.queue(R"([{"for": "POST", "status": 200, "body": "{\"intervalsId\": \"id\"}", "cut": 5}])");
  EXPECT_EQ(Scene::send(link), 1);
  EXPECT_EQ((*scene.rides.load("d"))["intervals"]["status"].asString(), "ok");
  link.disconnect();
  EXPECT_EQ(link.statusLine(), "");
}

// Connected anew, it kept them back until the next start.
TEST(training_log_link, aNewKeyTakesTheRidesThatARevokedOneWasRefused) {
  Scene scene;
  TrainingLogLink link;
  scene.open(link);
  link.connect("revoked");
  scene.ride("a", "sensor");
  // A 403 is about the key, not the ride. Unlike the 413 it must not mark the ride as skipped, so
  // that connecting with a new key sends it.
  scene.server.queue(R"([{"for": "POST", "status": 403}])");
  EXPECT_EQ(Scene::send(link), 0);
  link.connect("new");
  EXPECT_EQ((*scene.rides.load("a"))["intervals"]["status"].asString(), "ok");
}

TEST(training_log_link, activitiesComeBackAndAreKept) {
  Scene scene;
  TrainingLogLink link;
  scene.open(link);
  pvw::SocialClient client(scene.server.url());
  const auto activity = [](const char* id, const char* start, const char* type) {
    return pv::Json::object()
        .set("id", id)
        .set("start", start)
        .set("startUtc", std::string(start) + "Z")
        .set("type", type)
        .set("movingS", 60)
        .set("avgW", 200);
  };
  // The older ride comes first and a run is among them: the import drops the run and puts the
  // newest first.
  const pv::Json list = pv::Json::array()
                            .push(activity("old", "2025-01-01T10:00:00", "VirtualRide"))
                            .push(activity("new", "2026-01-01T10:00:00", "Ride"))
                            .push(activity("run", "2026-01-01T10:00:00", "Run"));
  // The server wants the body as a string within its JSON, so the list is dumped and then dumped
  // again as a string.
  scene.server.queue(
      "[{\"for\": \"GET /social/v1/integrations/intervals/activities\", \"status\": 200, \"body\": " +
      pv::Json("{\"activities\": " + list.dump() + "}").dump() + "}]");
  link.connect("my-key");
  ASSERT_EQ(link.importedRides().size(), 2u);
  EXPECT_EQ(link.importedRides()[0]["id"].asString(), "icu-new");
  // Without a normalized power from the service, the average of 200 W takes its place.
  EXPECT_EQ(link.importedRides()[0]["summary"]["an"]["np"].asNumber(), 200);
  EXPECT_FALSE(link.importedRides()[0]["summary"]["an"]["pz"]) << "the service gave no zones";
  EXPECT_EQ(scene.changes, 1);

  TrainingLogLink later;
  scene.open(later);
  EXPECT_EQ(later.importedRides().size(), 2u);  // before any request
  // An id that leads out of the folder is turned down.
  EXPECT_FALSE(later.fetchFit("../secret"));
  // The first answer is for the connection's state, the second for the list, which is a web page
  // despite its 200.
  scene.server.queue(
      R"([{"for": "GET", "status": 200, "body": "{\"intervals\": {\"connected\": true}}"}, {"for": "GET", "status": 200, "body": "<html>"}])");
  later.importActivities(true);
  EXPECT_EQ(later.importedRides().size(), 2u);  // a page in the list's place takes nothing away
  later.clearImported();
  EXPECT_FALSE(pv::isFile(scene.home.file("intervals-rides.json")));
}

}  // namespace
