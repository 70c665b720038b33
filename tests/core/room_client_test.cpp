#include <gtest/gtest.h>

#include <cmath>

#include "pv/base/text.h"
#include "pv/mp/client.h"
#include "support.h"

namespace {

using pv::mp::Client;

// A transport that writes down what it is told, and a clock that is set by hand.
struct Scene : pv::mp::Transport {
  void connect(std::uint64_t connection, const std::string& url, const pv::mp::HeaderList& headers) override {
    current = connection;
    lines.push_back("connect " + url + " " + (headers.empty() ? "" : headers[0].second));
  }
  void send(std::uint64_t, const std::string& text) override { lines.push_back(text); }
  void close(std::uint64_t, int code) override { lines.push_back("close " + std::to_string(code)); }

  // Lets the time pass, a twentieth of a second at once.
  void pass(double seconds) {
    for (const double end = now + seconds; now < end - 1e-6; now += 0.05) run();
    run();
  }
  void run() {
    while (client.runDueTimer()) {
    }
  }
  void hear(const std::string& text) { client.onMessage(current, text); }
  void welcome() {
    hear(R"({"t":"welcome","v":1,"you":7,"room":"w/main","lane":0.9,"intervalS":0.2,"q":40})");
  }
  std::string lastEvent() const { return events.empty() ? "" : events.back(); }
  std::string takeLines() {
    std::string all;
    for (const std::string& line : std::exchange(lines, {})) all += line + "\n";
    return all;
  }

  double now = 100;
  std::uint64_t current = 0;
  std::vector<std::string> lines, events;
  Client client{{.room = {"https://rooms.example//", "Alpe d'Huez #2", "a/b?c", "main"},
                 .clientName = "a\t\"b",
                 .routeM = 1234.5f,
                 .lapM = 1000,
                 .sessionToken = [this] { return token; },
                 .extraHeaders = {}},
                *this,
                [this] { return now; },
                [] { return 0.3; }};
  std::string token = "t=1";

  Scene() {
    client.eventSink = [this](const std::string& name, const Client::EventFields& fields) {
      std::string line = name;
      for (const auto& [key, value] : fields) line += " " + key + "=" + value;
      events.push_back(line);
    };
  }
};

TEST(room_client, joinsAndTellsWhereTheRiderIs) {
  Scene scene;
  scene.client.setLocalState(
      {.distance = 120.26f, .speed = 8.5f, .power = 201.4f, .cadence = 88, .heading = 1});
  scene.client.start();
  EXPECT_EQ(
      scene.takeLines(),
      "connect https://rooms.example/mp/v1/ws?world=Alpe%20d'Huez%20%232&wv=a/b?c&instance=main&pv=1 t=1\n"
      "{\"t\":\"hello\",\"v\":1,\"client\":\"a\\u0009\\\"b\",\"routeM\":1234.5}\n");
  EXPECT_EQ(scene.client.status().state, "connecting");
  scene.welcome();
  EXPECT_EQ(scene.lastEvent(), "mp-join room=w/main");
  scene.run();
  EXPECT_EQ(
      scene.takeLines(),
      "{\"t\":\"s\",\"q\":1,\"a\":40,\"d\":120.3,\"v\":8.50,\"p\":201,\"c\":88,\"h\":1.00,\"x\":0.9}\n");
  scene.pass(1.02);
  EXPECT_EQ(scene.lines.size(), 5u);
  scene.hear(R"({"t":"rate","intervalS":2})");
  EXPECT_EQ(scene.lastEvent(), "mp-rate intervalS=2");
  scene.takeLines();
  scene.client.stop();
  EXPECT_EQ(scene.takeLines(), "{\"t\":\"bye\"}\nclose 1000\n");
  scene.pass(3);
  EXPECT_EQ(scene.takeLines(), "");
}

TEST(room_client, howALinkEnds) {
  const struct {
    const char* name;
    int httpStatus, closeCode;
    const char *state, *event;
  } rows[] = {
      {"signed out meanwhile", 401, 0, "signed-out", "mp-ended state=signed-out why=401"},
      {"a private ride", 403, 0, "not-invited", "mp-ended state=not-invited why=403"},
      {"a newer world", 409, 0, "world-update", "mp-ended state=world-update why=409"},
      {"the rider joined elsewhere", 0, 4002, "elsewhere", "mp-ended state=elsewhere why=replaced"},
      {"the session was renewed", 0, 4013, "reconnecting", "mp-lost why=reauth retryS=0.3"},
      {"the server restarts", 0, 1012, "reconnecting", "mp-lost why=closed-1012 retryS=1.0"},
      {"no server", 0, 0, "reconnecting", "mp-lost why=error retryS=1.0"},
      {"a fault of the server", 503, 0, "reconnecting", "mp-lost why=error retryS=1.0"},
  };
  support::forEachRow(rows, [](const auto& row) {
    Scene scene;
    scene.client.start();
    if (row.closeCode != 0)
      scene.client.onClosed(scene.current, row.closeCode);
    else
      scene.client.onError(scene.current, row.httpStatus);
    EXPECT_EQ(scene.client.status().state, row.state);
    EXPECT_EQ(scene.lastEvent(), row.event);
  });
}

TEST(room_client, comesBackAfterLostLinksAndWaitsLongerEachTime) {
  Scene scene;
  scene.client.start();
  scene.welcome();
  scene.client.onReceiveFailed(scene.current);
  scene.pass(0.3);
  EXPECT_EQ(scene.lastEvent(), "mp-lost why=receive retryS=1.0");
  const std::uint64_t lost = scene.current;
  double wait = 1;
  for (const double next : {2, 4, 8, 15, 15}) {
    scene.pass(wait + 0.1);
    scene.client.onError(scene.current, 0);
    EXPECT_EQ(scene.lastEvent(), pv::formatString("mp-lost why=error retryS=%.1f", next));
    wait = next;
  }
  scene.pass(wait + 0.1);
  scene.client.onMessage(lost, R"({"t":"welcome","v":1})");  // of a connection that is long gone
  EXPECT_EQ(scene.client.status().state, "reconnecting");
  scene.welcome();
  EXPECT_EQ(scene.lastEvent(), "mp-reconnect room=w/main attempts=6");
  EXPECT_EQ(scene.client.status().reconnects, 1);
  scene.pass(14);
  EXPECT_EQ(scene.lastEvent(), "mp-lost why=silent retryS=1.0");
}

TEST(room_client, aRoomThatSendsItsRidersInCirclesIsLeft) {
  Scene scene;
  scene.client.start();
  for (int i = 0; i < 6; i++) {
    scene.hear(R"({"t":"redirect","instance":"b","reason":"full"})");
    EXPECT_EQ(scene.lastEvent(), "mp-redirect instance=b reason=full");
    scene.pass(0.3);
  }
  EXPECT_NE(scene.takeLines().find("&instance=b&"), std::string::npos);
  scene.hear(R"({"t":"redirect","instance":"b"})");
  EXPECT_EQ(scene.lastEvent(), "mp-lost why=redirect-loop retryS=1.0");
}

TEST(room_client, withoutASessionNothingIsSent) {
  Scene scene;
  scene.token.clear();
  scene.client.start();
  EXPECT_EQ(scene.takeLines(), "");
  EXPECT_EQ(scene.lastEvent(), "mp-ended state=signed-out why=no-session");
}

// --- the others ---

std::vector<pv::mp::Rider> sample(Scene& scene, float dt = 0) {
  std::vector<pv::mp::Rider> riders;
  scene.client.sampleRiders(dt, riders);
  return riders;
}

TEST(room_client, othersRideOnBetweenTheirSamples) {
  Scene scene;
  scene.client.start();
  scene.welcome();
  scene.hear(
      R"({"t":"roster","full":[{"n":3,"name":"A\u202eda"},{"n":4,"synthetic":true},{"name":"nobody"}]})");
  scene.hear(
      R"({"t":"b","q":1,"r":[[3,100,10,200,90,1.5,0,500],[7,1,1,1,1,1,1,1],[4,300,0,0,0,0,0,0],[5,1,2]]})");
  auto riders = sample(scene);
  ASSERT_EQ(riders.size(), 2u);  // without the user and the row that is too short
  EXPECT_FLOAT_EQ(riders[0].distance, 105);
  EXPECT_TRUE(riders[1].synthetic);
  EXPECT_EQ(riders[1].cadence, 0);

  for (int i = 0; i < 40; i++) {
    scene.now += 0.05;
    riders = sample(scene, 0.05f);
  }
  EXPECT_NEAR(riders[0].distance, 115, 2);  // no farther than 1.5 s from the last sample
  scene.client.setLocalState({.distance = 950});
  scene.run();
  const auto near = scene.client.status().near;
  ASSERT_EQ(near.size(), 2u);
  EXPECT_EQ(near[0].name, "Ada");
  EXPECT_EQ(near[1].name, "Rider");
  EXPECT_NEAR(near[0].gap, 165, 2) << "she has begun the next lap of a loop";

  scene.now += 5;
  EXPECT_TRUE(sample(scene).empty());
  scene.hear(R"({"t":"b","r":[[3,100,10,200,90,1.5,0,0]]})");
  EXPECT_EQ(sample(scene).size(), 1u);
  scene.hear(R"({"t":"roster","del":[3]})");
  EXPECT_TRUE(sample(scene).empty());
}

// On a road in several parts each is a room, and who had gone on ahead was a stranger in the next.
TEST(room_client, aRiderIsTheSameInTheNextRoom) {
  Scene scene;
  scene.client.start();
  scene.welcome();
  scene.hear(R"({"t":"roster","full":[{"n":3,"name":"Ada"},{"n":4,"name":"Ben"},{"n":5,"name":"Ben"}]})");
  scene.hear(R"({"t":"b","q":1,"r":[[3,1,1,1,1,1,1,1],[4,1,1,1,1,1,1,1],[5,1,1,1,1,1,1,1]]})");
  const auto before = sample(scene);
  ASSERT_EQ(before.size(), 3u);
  EXPECT_NE(before[1].id, before[2].id);
  scene.welcome();
  scene.hear(R"({"t":"roster","full":[{"n":3,"name":"Ben"},{"n":9,"name":"Ada"},{"n":8,"name":"Ben"}]})");
  scene.hear(R"({"t":"b","q":1,"r":[[3,1,1,1,1,1,1,1],[9,1,1,1,1,1,1,1],[8,1,1,1,1,1,1,1]]})");
  const auto after = sample(scene);
  ASSERT_EQ(after.size(), 3u);
  EXPECT_EQ(after[0].id, before[1].id);
  EXPECT_EQ(after[1].id, before[0].id);
  EXPECT_EQ(after[2].id, before[2].id);
}

TEST(room_client, damagedMessagesChangeNothing) {
  Scene scene;
  scene.client.start();
  scene.welcome();
  scene.hear(R"({"t":"b","r":[[3,100,10,200,90,1.5,0,0]]})");
  for (const char* text : {"", "[]", "{\"t\":5}", R"({"t":"b"})", R"({"t":"b","r":[5]})",
                           R"({"t":"b","r":[[4,1,1,1,1,1,1,1],["a",1,1,1,1,1,1,1]]})", R"({"t":"error"})",
                           R"({"t":"redirect"})", R"({"t":"roster","del":[3,"x"]})"})
    scene.hear(text);
  EXPECT_EQ(sample(scene).size(), 1u);
  scene.hear(R"({"t":"b","r":[[3,1e308,-1e308,0,1e308,1e308,0,1e308],[8,1e308,1e308,0,0,1e308,0,0]]})");
  for (const pv::mp::Rider& rider : sample(scene, 0.1f))
    EXPECT_TRUE(std::isfinite(rider.distance + rider.speed + rider.lateral));
}

}  // namespace
