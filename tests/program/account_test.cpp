#include "rider/account.h"

#include "pv/rides/places.h"
#include "pv/rides/store.h"
#include "pv/route/gpx_reader.h"
#include "standin/standin.h"

namespace {

// A connection that was kept and breaks is tried once more: no answer takes two drops.

using pvw::AccountClient;
using pvw::AccountError;

// A server and a folder; every client is a new start of the program.
struct Scene {
  // Every client gets the same folder, which is how a session passes from one start to the next.
  // The address ends in a slash here, and the client has to cope with it.
  std::unique_ptr<AccountClient> start() { return pvw::makeHttpAccount({server.url() + "/", home.path()}); }

  // Declared before the server, which needs its path when it is built.
  support::TemporaryHome home;
  support::StandIn server{home.path()};
  AccountError error;
};

TEST(account, staysSignedInAcrossStarts) {
  Scene scene;
  std::unique_ptr<AccountClient> account = scene.start();
  EXPECT_FALSE(account->isSignedIn());
  EXPECT_FALSE(account->signIn("ada@example.org", "long enough", scene.error));
  EXPECT_EQ(scene.error.message, "Invalid email or password");
  ASSERT_TRUE(account->signUp("ada@example.org", "long enough", "", scene.error)) << scene.error.message;
  const std::string token = account->sessionToken();
  EXPECT_NE(token, "");

  account = scene.start();
  // The name was left empty at sign-up, and the part of the address before the @ has taken its
  // place.
  EXPECT_EQ(account->currentUser().value_or(pvw::AccountUser{}).name, "ada");
  EXPECT_EQ(account->sessionToken(), token);
  EXPECT_TRUE(account->getSession());
  pv::Bytes kept;
  ASSERT_TRUE(pv::readFile(scene.home.file("session.bin"), kept));
  EXPECT_EQ(std::string(kept.begin(), kept.end()).find("example.org"), std::string::npos);
  // A stored session belongs to the server it came from: a client for another address finds the
  // same folder and is still signed out.
  EXPECT_FALSE(pvw::makeHttpAccount({"http://127.0.0.1:1", scene.home.path()})->isSignedIn());

  // Removes what a later start would read, while this client keeps its session and can finish its
  // requests. The answer to getProfile must not bring the stored session back.
  account->forgetStored();
  EXPECT_TRUE(account->getProfile());  // was still on its way
  EXPECT_FALSE(scene.start()->isSignedIn());
  account->signOut();
  EXPECT_FALSE(pv::isFile(scene.home.file("session.bin")));
  EXPECT_FALSE(scene.start()->isSignedIn());
}

// A session ends when the server clearly says so: a null session, a 401, or its own cookie
// expired, even on a 500. A fault, silence or a page that is not JSON says nothing about the
// session and leaves it alone.
TEST(account, whatEndsTheSession) {
  const struct {
    const char* name;
    const char* answer;
    bool stays;
  } rows[] = {
      {"nobody is signed in", R"({"status":200,"body":"null"})", false},
      {"refused", R"({"status":401})", false},
      {"a fault of the server", R"({"status":500,"body":"{}"})", true},
      {"no answer", R"({"drop":true,"times":2})", true},
      {"a gateway's page in the answer's place", R"({"status":200,"body":"<html>Welcome to the hotel"})",
       true},
      {"a cookie taken away",
       R"({"status":500,"headers":{"Set-Cookie":"pelvantir.session_token=x; MAX-AGE=0"}})", false},
  };
  Scene scene;
  const std::unique_ptr<AccountClient> account = scene.start();
  ASSERT_TRUE(account->signUp("ada@example.org", "long enough", "Ada", scene.error));
  support::forEachRow(rows, [&](const auto& row) {
    // Earlier rows may have ended the session, so each row signs in anew.
    ASSERT_TRUE(account->signIn("ada@example.org", "long enough", scene.error));
    scene.server.queue(std::string("[") + row.answer + "]");
    account->getSession();
    EXPECT_EQ(account->isSignedIn(), row.stays);
    EXPECT_EQ(scene.start()->isSignedIn(), row.stays);
    // The stored user outlives the session, so that a signed-out rider's data is still known to be
    // his.
    EXPECT_EQ(scene.start()->currentUser().value_or(pvw::AccountUser{}).name, "Ada") << "his things stay his";
  });
  ASSERT_TRUE(account->signIn("ada@example.org", "long enough", scene.error));
  scene.server.queue(R"([{"status":401,"times":2}])");
  EXPECT_FALSE(account->saveProfile(pv::Json::object(), 1).saved);
  EXPECT_FALSE(account->isSignedIn()) << "he read \"Sign in first.\", and there was no way to do so";
  // A cookie by another name must be neither taken for a session nor, further down, get in the way
  // when the real one is removed.
  scene.server.queue(R"([{"status":401,"headers":{"Set-Cookie":"balancer=3; Path=/"}}])");
  EXPECT_FALSE(account->signIn("ada@example.org", "mistyped", scene.error));
  EXPECT_FALSE(account->isSignedIn()) << "another cookie is no session";
  ASSERT_TRUE(account->signIn("ada@example.org", "long enough", scene.error));
  // Two answers, one for each getSession below: the first adds a foreign cookie, the second is the
  // last row of the table, which expires the session cookie. That row has to stay last.
  scene.server.queue(R"([{"status":500,"headers":{"Set-Cookie":"balancer=3; Path=/"}},)" +
                     std::string(std::end(rows)[-1].answer) + "]");
  account->getSession();
  account->getSession();
  EXPECT_FALSE(account->isSignedIn()) << "nor is it when the session's own is taken away";
}

// The text is taken from "message", else from "error", else made from the status. A status of 0
// means that the service was not reached, and a redirect counts as that, since it comes from the
// network in between. A 200 without a user is reported as a 500.
TEST(account, theTextOfAFailure) {
  const struct {
    const char* name;
    const char* answer;
    const char* message;
    int status;
  } rows[] = {
      {"message first", R"({"status":500,"body":"{\"error\":\"b\",\"message\":\"a\"}"})", "a", 500},
      {"else the error", R"({"status":400,"body":"{\"error\":\"b\"}"})", "b", 400},
      {"no document", R"({"status":502,"body":"<html>"})", "The server answered 502.", 502},
      {"the way to a network's sign-in", R"({"status":302,"headers":{"Location":"/"}})",
       "No connection. Check the network and try again.", 0},
      {"no connection", R"({"drop":true})", "No connection. Check the network and try again.", 0},
      {"no user in it", R"({"status":200,"body":"{}"})", "Sign-in failed.", 500},
  };
  Scene scene;
  const std::unique_ptr<AccountClient> account = scene.start();
  support::forEachRow(rows, [&](const auto& row) {
    scene.server.queue(std::string("[") + row.answer + "]");
    EXPECT_FALSE(account->signIn("a@b", "x", scene.error));
    EXPECT_EQ(scene.error.message, row.message);
    EXPECT_EQ(scene.error.status, row.status);
  });
}

TEST(account, anAccountIsDeletedWithItsPassword) {
  Scene scene;
  const std::unique_ptr<AccountClient> account = scene.start();
  EXPECT_FALSE(account->deleteAccount("long enough", scene.error));
  EXPECT_EQ(scene.error.message, "Sign in first.");
  ASSERT_TRUE(account->signUp("ada@example.org", "long enough", "Ada", scene.error));
  EXPECT_FALSE(account->deleteAccount("wrong", scene.error));
  EXPECT_EQ(scene.error.message, "That is not the password of this account.");
  EXPECT_TRUE(account->isSignedIn());
  // This answer waits for the delete request alone. A 200 is not enough to believe the account is
  // gone: the body has to be the service's own, or the rider would be signed out of an account
  // that still exists.
  scene.server.queue(
      R"([{"for":"POST /api/auth/delete-user","status":200,"body":"<html>Welcome to the hotel</html>"}])");
  EXPECT_FALSE(account->deleteAccount("long enough", scene.error)) << "the account is still there";
  EXPECT_TRUE(account->isSignedIn());
  EXPECT_TRUE(account->deleteAccount("long enough", scene.error));
  EXPECT_FALSE(account->isSignedIn());
  EXPECT_FALSE(account->signIn("ada@example.org", "long enough", scene.error));
}

TEST(account, anOlderProfileIsNotWritten) {
  Scene scene;
  const std::unique_ptr<AccountClient> account = scene.start();
  ASSERT_TRUE(account->signUp("ada@example.org", "long enough", "Ada", scene.error));
  // The second argument orders the saves. After 20, a save marked 10 is late: it is turned down as
  // a conflict, and the result carries the profile the server holds, with 250 and not 100.
  EXPECT_TRUE(account->saveProfile(pv::Json::object().set("ftp_w", 250), 20).saved);
  const pvw::ProfileSaveResult late = account->saveProfile(pv::Json::object().set("ftp_w", 100), 10);
  EXPECT_TRUE(late.conflict);
  EXPECT_FALSE(late.saved);
  EXPECT_EQ(late.profile["ftp_w"].asNumber(), 250);
  EXPECT_EQ(account->getProfile()["ftp_w"].asNumber(), 250);
}

// "Loading your profile…", for good, and nothing of his numbers ever went out.
TEST(account, aNewAccountMayHaveNoProfileYet) {
  Scene scene;
  const std::unique_ptr<AccountClient> account = scene.start();
  ASSERT_TRUE(account->signUp("ada@example.org", "long enough", "Ada", scene.error));
  const pv::Json user =
      pv::Json::object().set("id", account->currentUser()->id).set("email", "ada@example.org");
  const pv::Json body = pv::Json::object().set("user", user).set("profile", {});
  // Answers the two getProfile calls in turn. A user without a profile gives an empty object,
  // which a caller may fill and save; a 503 gives a value that tests false, so that a failure is
  // not mistaken for an empty profile.
  scene.server.queue(pv::Json::array()
                         .push(pv::Json::object().set("status", 200).set("body", body.dump()))
                         .push(pv::Json::object().set("status", 503))
                         .dump());
  EXPECT_EQ(account->getProfile().type(), pv::Json::Object);
  EXPECT_FALSE(account->getProfile()) << "silence is no empty profile";
}

// Three saved rides; the second has no activity file.
struct Rides {
  explicit Rides(const std::string& folder) : store(folder) {
    for (const char* id : {"a", "b", "c"}) {
      // The letter's character code serves as the start time, so the rides begin at 97, 98 and 99
      // and have a fixed order.
      const pv::Json record = pv::Json::object().set("id", id).set("started_at", id[0]).set("duration_s", 60);
      std::string error;
      EXPECT_TRUE(store.save(record, id[0] == 'b' ? pv::Bytes() : pv::Bytes(20, 7), error)) << error;
    }
  }
  pv::RideStore store;
};

// A strict server refuses a whole document for one byte that is not UTF-8.
TEST(account, aRoadsNameArrivesWhateverItsFilesEncodingWas) {
  Scene scene;
  const std::unique_ptr<AccountClient> account = scene.start();
  ASSERT_TRUE(account->signUp("ada@example.org", "long enough", "Ada", scene.error));
  // F6 and DF are "öß" in Latin-1 and not valid UTF-8. The literal is split before the "e" because
  // e is a hex digit and would be read as part of the escape.
  const std::string road = pv::parseGpx(
                               "<gpx><name>Gr\xF6\xDF"
                               "e</name></gpx>")
                               .name;
  pv::RideStore rides(scene.home.file("activities"));
  std::string error;
  ASSERT_TRUE(
      rides.save(pv::Json::object().set("id", "new").set("started_at", 1).set("name", road), {}, error));
  // Saved before names were read rightly.
  ASSERT_TRUE(pv::writeFile(rides.jsonPath("old"),
                            "{\"id\":\"old\",\"started_at\":2,\"name\":\"Gr\xF6\xDF"
                            "e\"}"));
  // Empties the log of the sign-up, so that what is counted below is the uploads: one request for
  // each ride, as neither has a file.
  scene.server.takeLog();
  for (const pv::Json& ride : rides.listUnsynced())
    EXPECT_TRUE(account->uploadRide(rides, ride, scene.error));
  const auto requests = scene.server.takeLog();
  EXPECT_EQ(requests.size(), 2u);
  for (const pv::Json& request : requests) EXPECT_EQ(request["json"]["name"].asString(), "Größe");
}

// An upload sends the ride and then its file, if it has one, hence two requests for "a" and one
// for "b". In the first row the two are the same request, tried again after a drop. A 204 for the
// file counts as a failure too. The failing rows for a ride must come before the one that
// succeeds, because success marks the stored ride with its owner.
TEST(account, aSavedRideIsSentWithItsFile) {
  const struct {
    const char* name;
    const char* ride;
    const char* answers;
    std::size_t requests;
    const char* error;  // "": the account holds it
  } rows[] = {
      {"no connection", "a", R"([{"drop":true,"times":2}])", 2,
       "No connection. Check the network and try again."},
      {"the ride is refused", "b", R"([{"status":500}])", 1, "The server answered 500."},
      {"the file is refused", "a", R"([{"for":"PUT /api/activities/a/fit","status":204}])", 2,
       "The ride file did not upload (204)."},
      {"in the server's words", "a",
       R"([{"for":"PUT /api/activities/a/fit","status":413,"body":"{\"message\":\"Too large.\"}"}])", 2,
       "Too large."},
      {"with its file", "a", "[]", 2, ""},
      {"without one", "b", "[]", 1, ""},
      {"another", "c", "[]", 2, ""},
  };
  Scene scene;
  const std::unique_ptr<AccountClient> account = scene.start();
  Rides rides(scene.home.file("activities"));
  EXPECT_FALSE(account->uploadRide(rides.store, *rides.store.load("a"), scene.error));
  EXPECT_EQ(scene.error.status, 401);
  ASSERT_TRUE(account->signUp("ada@example.org", "long enough", "Ada", scene.error));
  support::forEachRow(rows, [&](const auto& row) {
    scene.server.queue(row.answers);
    scene.server.takeLog();
    scene.error = {};
    account->uploadRide(rides.store, *rides.store.load(row.ride), scene.error);
    EXPECT_EQ(scene.error.message, row.error);
    EXPECT_EQ(scene.server.takeLog().size(), row.requests);
    // The owner is written once the ride and its file have both arrived. After a half-finished
    // upload it is still empty, so the ride stays due for another try.
    EXPECT_EQ(pv::rideOwner(*rides.store.load(row.ride)), *row.error ? "" : account->currentUser()->id);
  });
  EXPECT_EQ(account->getActivityFit("a", scene.error), pv::Bytes(20, 7));
  EXPECT_FALSE(account->getActivityFit("b", scene.error));
  EXPECT_EQ(scene.error.message, "This ride has no file to export.");
  // An id that would lead to another path is turned down with a 400.
  EXPECT_FALSE(account->getActivityFit("../me", scene.error));
  EXPECT_EQ(scene.error.status, 400);

  const std::optional<pvw::ActivitySyncPage> page = account->syncActivities(-1.5, scene.error);
  ASSERT_TRUE(page);
  EXPECT_EQ(page->activities.size(), 3u);
  EXPECT_EQ(page->batch, 40);
}

}  // namespace
