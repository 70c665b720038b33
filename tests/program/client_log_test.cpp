#include "toolbox/client_log.h"

#include "platform/clock.h"
#include "pv/base/file.h"
#include "standin/standin.h"
#include "toolbox/network.h"
#include "wait.h"

namespace {

TEST(client_log, recordsWhatHappenedAndWhere) {
  pvw::ClientLog log;
  log.setRide("old-hill", "high");
  log.event("tap", pv::Json::object().set("t", 5).set("label", "Ride"));
  EXPECT_EQ(log.events().dump(), R"([{"t":5,"k":"tap","p":"/ride/old-hill","label":"Ride"}])");
}

TEST(client_log, theSummaryCountsWhatIsRecordedAndNoMore) {
  pvw::ClientLog log;
  const auto fps = [](double value) { return pv::Json::object().set("fps", value); };
  log.event("ride-start");
  log.event("scene-ready");
  log.event("fps", fps(60));
  log.event("fps", fps(30));
  while (log.events().size() < 1499) log.event("tap");
  log.error("the last that fits");
  log.error("one too many");
  log.event("fps", fps(1));
  EXPECT_TRUE(log.document("test")["summary"].dump().starts_with(
      R"({"events":1500,"errors":1,"shownErrors":0,"taps":0,"rides":1,"sceneReady":1,"fpsAvg":45,"fpsMin":30,)"));
}

TEST(client_log, aLongNoteIsCutBetweenCharacters) {
  pvw::ClientLog log;
  log.addNote("x" + std::string(2500, ' ').replace(1998, 2, "é"), false);  // bytes 1999 and 2000
  EXPECT_EQ(log.document("test")["notes"].at(0)["note"].asString()->size(), 1999u);
  EXPECT_EQ(log.events().at(0)["chars"].asNumber(), 2501);
}

struct Installation {
  const char* name;
  const char* before;  // install.json; null: none
  bool enabled;
  double pageLoad;
  bool sameId;
  const char* previous;
};

TEST(client_log, anInstallationIsKnownAgain) {
  const Installation rows[] = {
      {"new", nullptr, true, 1, false, ""},
      {"known", R"({"installId":"NABCDEFGHJKL","pageLoad":4.7,"sessionId":"QRSTUV"})", true, 5, true,
       "QRSTUV"},
      {"log off", R"({"installId":"NABCDEFGHJKL","pageLoad":4})", false, 5, true, ""},
      {"too short an id", R"({"installId":"NAB","pageLoad":1e300})", true, 2147483648.0, false, ""},
      {"damaged", R"({"installId":)", true, 1, false, ""},
  };
  support::forEachRow(rows, [](const Installation& row) {
    const support::TemporaryHome home;
    const std::string path = home.file("install.json");
    if (row.before) {
      ASSERT_TRUE(pv::writeFile(path, row.before));
    }
    pvw::ClientLog log;
    log.enabled = row.enabled;
    log.startSession(home.path(), pv::Json::object());
    const pv::Json journey = log.document("test")["journey"];
    EXPECT_EQ(journey["pageLoad"].asNumber(), row.pageLoad);
    EXPECT_EQ(pv::jsonStringOr(journey["prevSessionId"], ""), row.previous);
    EXPECT_EQ(log.installId() == "NABCDEFGHJKL", row.sameId);
    pv::Bytes bytes;
    ASSERT_TRUE(pv::readFile(path, bytes));
    const std::string after(bytes.begin(), bytes.end());
    EXPECT_EQ(after == (row.before ? row.before : ""), !row.enabled);
    if (row.enabled) {
      EXPECT_EQ(pv::Json::parse(after)["sessionId"].asString(), log.sessionId());
    }
  });
}

TEST(client_log, aDamagedInstallationFileIsKept) {
  const support::TemporaryHome home;
  ASSERT_TRUE(pv::writeFile(home.file("install.json"), "{"));
  pvw::ClientLog log;
  log.enabled = true;
  log.startSession(home.path(), {});
  EXPECT_EQ(pv::listFolder(home.path()).size(), 2u);
}

// --- sending ---

std::vector<std::string> reasons(support::StandIn& server) {
  std::vector<std::string> found;
  for (const pv::Json& request : server.takeLog())
    found.push_back(pv::jsonStringOr(request["json"]["reason"], "?"));
  return found;
}

TEST(client_log, theNewestDocumentGoesOutAfterAnUpload) {
  support::StandIn server("");
  server.queue(R"([{"for":"POST /api/client-log","delay":500}])");
  pvw::ClientLog log;
  EXPECT_EQ(log.send("off"), 0);
  log.enabled = true;
  log.sender.connect(server.url(), false);
  log.send("first");
  while (server.log().empty()) {  // until the first is on its way
  }
  log.send("second");
  log.send("third");
  EXPECT_TRUE(log.sender.waitIdle(support::patience));
  EXPECT_EQ(reasons(server), (std::vector<std::string>{"first", "third"}));
  EXPECT_EQ(log.sender.delivered(), 3);
}

TEST(client_log, onlyAnAnswerOfTheServerCountsAsDelivered) {
  using Outcome = pvw::LogSender::Outcome;
  support::StandIn server("");
  server.queue(R"([{"for":"POST /api/client-log","status":500},
                   {"for":"POST /api/client-log","status":200,"body":"<html>Welcome to the hotel</html>"}])");
  pvw::ClientLog log;
  log.sender.connect(server.url(), false);
  int refused = 0;
  for (int tries = 0; tries < 2; ++tries) {
    refused = log.sendNote();
    EXPECT_TRUE(log.sender.waitIdle(support::patience));
    EXPECT_EQ(log.sender.outcomeOf(refused), Outcome::failed) << tries;
  }
  log.sendNote();
  EXPECT_TRUE(log.sender.waitIdle(support::patience));
  EXPECT_EQ(log.sender.outcomeOf(refused), Outcome::delivered) << "each document holds the ones before it";
}

// "Check the connection and try again" without a try, and each try stood in the log.
TEST(client_log, aNoteIsAlwaysTriedAndKeptOnce) {
  support::StandIn server("");
  pvw::ClientLog log;
  log.enabled = true;
  log.sender.connect(server.url(), false);
  pvw::noteNetwork(pvw::Answered::no);
  for (int tries = 0; tries < 3; ++tries) log.addNote("The bridge is gone.", false);
  log.send("interval");
  EXPECT_TRUE(log.sender.waitIdle(support::patience));
  EXPECT_TRUE(server.log().empty()) << "what goes out by itself waits";
  const int note = log.sendNote();
  EXPECT_TRUE(log.sender.waitIdle(support::patience));
  EXPECT_EQ(log.sender.delivered(), note);
  EXPECT_EQ(log.document("test")["notes"].size(), 1u);
  pvw::noteNetwork(pvw::Answered::yes);
}

TEST(client_log, anUploadThatHangsIsCancelledAtTheEnd) {
  support::StandIn server("");
  constexpr double hangs = 30;  // seconds
  server.queue(R"([{"for":"POST /api/client-log","delay":30000}])");
  const double start = platform::nowSeconds();
  {
    pvw::ClientLog log;
    log.sender.connect(server.url(), false);
    log.sendNote();
    EXPECT_FALSE(log.sender.waitIdle(0.5));
  }
  EXPECT_LT(platform::nowSeconds() - start, hangs);
}

}  // namespace
