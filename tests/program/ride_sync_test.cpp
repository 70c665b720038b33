#include "history/ride_sync.h"

#include <filesystem>

#include "history/history_shared.h"
#include "history/ride_importer.h"
#include "history/training_log_link.h"
#include "pv/rides/store.h"
#include "rider/account.h"
#include "standin/standin.h"

namespace {

pv::Json ride(const std::string& id) {
  return pv::Json::object()
      .set("id", id)
      .set("started_at", 1e12)
      .set("duration_s", 600)
      .set("distance_m", 5000);
}

// One PC of the rider's, with everything below a folder of its own.
struct Pc {
  Pc(const support::StandIn& server, const std::string& where, const std::vector<std::string>& imported = {})
      : folder(where), store(pv::joinPath(where, "activities")) {
    pv::Json list = pv::Json::array();
    for (const std::string& id : imported) {
      list.push(ride(id).set("_imp", "file"));
      EXPECT_TRUE(pv::writeFileAtomically(folder + "/imports/" + id + ".pvs", "samples of " + id));
    }
    EXPECT_TRUE(pv::writeFileAtomically(folder + "/imported-rides.json", list.dump()));
    imports.open(folder, {});
    account = pvw::makeHttpAccount({server.url(), folder});
  }
  void signIn() {
    pvw::AccountError error;
    ASSERT_TRUE(account->signIn("ada@example.org", "long enough", error) ||
                account->signUp("ada@example.org", "long enough", "Ada", error))
        << error.message;
    shared->userId = account->currentUser()->id;
  }
  pvw::TurnEnd sync(double seconds = 1000) {
    return pvw::runRideSync({.account = account.get(),
                             .shared = shared,
                             .imports = &imports,
                             .rides = &store,
                             .trainingLog = &trainingLog,
                             .seconds = seconds});
  }
  void remove(const std::string& id) { shared->library.markDeletedHere(id); }
  std::string rides() const {
    std::string ids;
    for (const pv::Json& row : shared->library.rows()) ids += pv::jsonStringOr(row["id"], "?") + " ";
    return ids;
  }

  std::string folder;
  pv::RideStore store;
  pvw::RideImporter imports;
  pvw::TrainingLogLink trainingLog;  // nobody has connected one
  std::unique_ptr<pvw::AccountClient> account;
  std::shared_ptr<pvw::HistoryShared> shared = std::make_shared<pvw::HistoryShared>();
};

TEST(ride_sync, ridesAndDeletionsReachTheOtherPc) {
  const support::TemporaryHome home;
  support::StandIn server(home.path());
  Pc one(server, home.file("one"), {"imp-a", "imp-b"}), two(server, home.file("two"));
  one.signIn();
  two.signIn();
  std::string error;
  ASSERT_TRUE(one.store.save(ride("own"), {}, error));
  one.sync();
  EXPECT_EQ(one.shared->syncNotice, "Ride saved to your account.");
  two.sync();
  EXPECT_EQ(two.rides(), "imp-a imp-b own ");
  pvw::AccountError failure;
  const pv::Bytes stream = two.account->getActivityStream("imp-a", failure).value_or(pv::Bytes());
  EXPECT_EQ(std::string(stream.begin(), stream.end()), "samples of imp-a");

  server.takeLog();
  one.sync();
  EXPECT_EQ(server.takeLog().size(), 1u) << "nothing has changed: it asks for changes";

  two.remove("imp-a");
  two.remove("own");
  two.sync();
  one.sync();
  EXPECT_EQ(one.rides(), "imp-b ");
  EXPECT_EQ(one.imports.rides().size(), 1u);
  EXPECT_FALSE(one.store.load("own"));
}

// The ride counted as sent, and whoever deleted "the copy on this PC" then lost it.
TEST(ride_sync, filesThatCannotBeReadJustThenAreSentLater) {
  const support::TemporaryHome home;
  support::StandIn server(home.path());
  Pc pc(server, home.file("one"), {"imp-a"});
  pc.signIn();
  std::string error;
  ASSERT_TRUE(
      pc.store.save(ride("own"), {'f', 'i', 't', ' ', 'o', 'f', ' ', 't', 'h', 'i', 's', ' ', 'r'}, error));
  const std::string files[] = {pc.store.fitPath("own"), pc.imports.samplesPath("imp-a")};
  for (const std::string& file : files) {
    std::filesystem::rename(file, file + ".kept");
    std::filesystem::create_directory(file);  // which no reader can read
  }
  pc.sync();
  for (const std::string& file : files) {
    std::filesystem::remove(file);
    std::filesystem::rename(file + ".kept", file);
  }
  pc.sync();
  pvw::AccountError failure;
  EXPECT_TRUE(pc.account->getActivityFit("own", failure));
  EXPECT_TRUE(pc.account->getActivityStream("imp-a", failure));
}

// On a full disk they were gone under both.
TEST(ride_sync, anImportKeepsItsIdUntilItsSamplesHaveTheNewOne) {
  const support::TemporaryHome home;
  support::StandIn server(home.path());
  Pc pc(server, home.file("one"), {"imp-1-2"});
  std::filesystem::create_directories(pc.imports.samplesPath("imp-1-2-2"));  // nothing can be written there
  EXPECT_FALSE(pc.imports.rename({{"imp-1-2", "imp-1-2-2"}}, ""));
  EXPECT_TRUE(pv::isFile(pc.imports.samplesPath("imp-1-2")));
}

// "Delete from the account" leaves this PC's copy, although the account reports the ride as deleted.
TEST(ride_sync, aRideDeletedInTheAccountAloneStaysHere) {
  const support::TemporaryHome home;
  support::StandIn server(home.path());
  Pc pc(server, home.file("one"));
  pc.signIn();
  std::string error;
  ASSERT_TRUE(pc.store.save(ride("own"), {}, error));
  pc.sync();
  pc.remove("own");
  pc.sync();
  EXPECT_EQ(pc.rides(), "");
  EXPECT_TRUE(pc.store.load("own"));
}

TEST(ride_sync, whatTheRiderReads) {
  const struct {
    const char* name;
    const char* answers;
    const char* message;
    std::size_t requests;
  } rows[] = {
      {"no connection", R"([{"drop":true,"times":2}])",
       "Your rides could not be synced: no connection. They are sent when you are online.", 2},
      {"no room for rides",
       R"([{"for":"POST","status":200,"body":"{\"results\":[{\"id\":\"imp-gone\",\"status\":\"deleted\"}]}"},
           {"for":"POST","status":200,"body":"{\"results\":[{\"id\":\"imp-a\",\"status\":\"error\",\"code\":\"quota\"}]}"}])",
       "Your account’s training history is full: older rides were not sent.", 4},
      {"no room for charts", R"([{"for":"PUT","status":507}])",
       "Your account’s storage is full: some rides’ charts stay on this PC only.", 4},
      {"left alone until the rider asks", "[]",
       "Your account’s storage is full: some rides’ charts stay on this PC only.", 1},
  };
  const support::TemporaryHome home;
  support::StandIn server(home.path());
  Pc pc(server, home.file("one"), {"imp-a"});
  pc.signIn();
  pc.shared->library.bindAccount(pc.shared->userId);
  pc.remove("imp-gone");
  support::forEachRow(rows, [&](const auto& row) {
    server.takeLog();
    server.queue(row.answers);
    pc.sync();
    EXPECT_EQ(pc.shared->syncMessage, row.message);
    EXPECT_EQ(server.takeLog().size(), row.requests);
  });
}

TEST(ride_sync, aDeletionThatFailsHoldsNothingUp) {
  const support::TemporaryHome home;
  support::StandIn server(home.path());
  Pc pc(server, home.file("one"), {"imp-a"});
  pc.signIn();
  pc.shared->library.bindAccount(pc.shared->userId);
  pc.remove("imp-gone");
  server.queue(R"([{"for":"POST","status":500,"body":"{\"message\":\"Busy.\"}"}])");
  pc.sync();
  EXPECT_EQ(pc.shared->syncMessage, "Deleted rides could not reach your account yet: Busy.");
  EXPECT_EQ(pc.rides(), "imp-a ");
}

// One ride that the account doesn't take kept all others of its batch away, with every exchange.
TEST(ride_sync, aBatchThatIsRefusedGoesOutInHalves) {
  const support::TemporaryHome home;
  support::StandIn server(home.path());
  Pc pc(server, home.file("one"), {"imp-a", "imp-b", "imp-c", "imp-d", "imp-e"});
  pc.signIn();
  const std::string refused =
      R"({"for":"POST /api/activities/batch","status":400,"body":"{\"message\":\"Odd ride.\"}"})";
  const std::string taken = R"({"for":"POST /api/activities/batch"})";
  //                   all five             a and b          a             b
  server.queue("[" + refused + "," + refused + "," + taken + "," + refused + "]");
  const char* message = "Your rides could not all reach your account yet: Odd ride.";
  pc.sync();
  EXPECT_EQ(pc.rides(), "imp-a imp-c imp-d imp-e ");
  EXPECT_EQ(pc.shared->syncMessage, message);

  server.takeLog();
  EXPECT_TRUE(pc.sync().gotSomewhere);
  EXPECT_EQ(server.takeLog().size(), 1u) << "it is left alone";
  EXPECT_EQ(pc.shared->syncMessage, message);
}

// It asked for the list again and again, and sent nothing.
TEST(ride_sync, aServiceThatThinksForLongAtFirstTakesAllTheSame) {
  const support::TemporaryHome home;
  support::StandIn server(home.path());
  Pc pc(server, home.file("one"), {"imp-a"});
  pc.signIn();
  server.queue(R"([{"for":"GET /api/activities/sync","delay":300}])");
  const pvw::TurnEnd end = pc.sync(0.25);
  EXPECT_TRUE(end.gotSomewhere);
  EXPECT_FALSE(end.cutShort);
  EXPECT_EQ(pc.rides(), "imp-a ");
}

}  // namespace
