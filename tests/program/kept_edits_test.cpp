#include "studio/kept_edits.h"

#include "program/captures/sample_rider.h"
#include "pv/base/file.h"
#include "standin/standin.h"
#include "toolbox/client_log.h"
#include "toolbox/rider_file.h"
#include "wait.h"

namespace {

using State = pvw::KeptEdits::State;

// What Ada builds in a world, without the world.
struct kept_edits : testing::Test {
  void SetUp() override {
    pvw::signInSample(ada, {.name = "Ada", .email = "ada", .token = "as:Ada"});
    edits.start({.socialBase = server.url(), .draftsFolder = home.file("drafts")});
  }
  void open() {
    edits.open({.id = "small", .title = "Small"});
    ASSERT_TRUE(until([&] { return edits.state() != State::opening; }));
    ASSERT_EQ(edits.state(), State::open) << edits.error();
  }
  void place() { edits.document()->add({.asset = "cube", .lat = 34.7, .lon = -83.9}); }
  template <typename Condition>
  bool until(Condition condition) {
    return support::within([&] {
      edits.takeResults();
      return condition();
    });
  }
  std::string status() {
    pvw::EditorView view;
    edits.fillView(view);
    return view.statusLine;
  }
  std::size_t published() {
    pvw::SocialClient client(server.url());
    return client.requestJson("GET", "/worlds/small/edits", {}, "as:Ada")
        .body["doc"]["objects"]
        .members()
        .size();
  }

  support::TemporaryHome home;
  support::StandIn server{""};
  pvw::Rider ada;
  pvw::ClientLog log;
  pvw::KeptEdits edits{ada, log};
};

}  // namespace

// The editor closed with what the earlier save had taken along.
TEST_F(kept_edits, closingDuringASavePublishesAll) {
  open();
  place();
  server.queue(R"([{"for": "PUT /social", "delay": 300}])");
  edits.save();
  place();
  edits.saveAndClose();
  place();
  EXPECT_FALSE(edits.mayClose());
  ASSERT_TRUE(until([&] { return edits.mayClose(); })) << status();
  EXPECT_EQ(published(), 3u);
  EXPECT_FALSE(edits.unsaved());
  EXPECT_TRUE(edits.listDrafts().empty());
}

TEST_F(kept_edits, aRefusedSaveClosesNothing) {
  open();
  place();
  server.queue(R"([{"for": "PUT /social", "status": 500, "body": "{}"}])");
  edits.saveAndClose();
  ASSERT_TRUE(until([&] { return status() != "Saving…"; }));
  EXPECT_TRUE(status().starts_with("Not saved: ")) << status();
  EXPECT_FALSE(edits.mayClose());
  EXPECT_TRUE(edits.unsaved());
  ASSERT_EQ(edits.listDrafts().size(), 1u);
  edits.save();
  ASSERT_TRUE(until([&] { return !edits.unsaved(); }));
  EXPECT_FALSE(edits.mayClose()) << "the wish to close has ended with the refusal";
}

// The editor closed, and all since the last save was gone.
TEST_F(kept_edits, aDraftWaitsForItsFolder) {
  ASSERT_TRUE(pv::writeFile(home.file("drafts"), "in the way"));
  open();
  place();
  edits.close();
  ASSERT_EQ(edits.listDrafts().size(), 1u);
  EXPECT_EQ(edits.listDrafts()[0].objects, 1);
  open();
  EXPECT_EQ(edits.document()->objectCount(), 1u);
  EXPECT_TRUE(edits.unsaved());
  EXPECT_EQ(status(), "Not saved: this PC can't write it");
  ASSERT_TRUE(pv::removeFile(home.file("drafts")));
  EXPECT_TRUE(pvw::finishRiderFiles());
  EXPECT_EQ(status(), "Draft on this PC");
  EXPECT_TRUE(pv::isFile(home.file("drafts/draft-small.json")));
}

// "Continue editing" led nowhere from then on, and stood before all else in the Studio.
TEST_F(kept_edits, aDraftOfAWorldThatIsGoneIsOfferedOnce) {
  open();
  place();
  edits.close();
  ASSERT_TRUE(pvw::finishRiderFiles());
  // Who isn't signed in, here or at the service, may be told the same of his own private world.
  for (const std::string token : {"", "ended elsewhere", "as:Ada"}) {
    pvw::signInSample(ada, {.name = "Ada", .email = "ada", .token = token});
    server.queue(
        R"([{"for": "GET /social", "status": 404, "body": "{\"error\": {\"code\": \"not-found\"}}"}])");
    edits.open({.id = "small", .title = "Small"});
    ASSERT_TRUE(until([&] { return edits.state() == State::failed; }));
    EXPECT_EQ(edits.listDrafts().empty(), token == "as:Ada") << token;
  }
}

TEST_F(kept_edits, aDraftOfSomebodyElsesWorldIsOfferedOnceASession) {
  open();
  place();
  edits.close();
  ASSERT_TRUE(pvw::finishRiderFiles());
  server.queue(R"([{"for": "GET /social", "status": 200, "body": "{\"canEdit\": false}"}])");
  edits.open({.id = "small", .title = "Small"});
  ASSERT_TRUE(until([&] { return edits.state() == State::failed; }));
  EXPECT_TRUE(edits.listDrafts().empty());
  for (const std::string token : {"as:Ada", "as:Ada again"}) {
    pvw::signInSample(ada, {.name = "Ada", .email = "ada", .token = token});
    if (token == "as:Ada") open();  // the world is his after all
    EXPECT_EQ(edits.listDrafts().size(), 1u) << token;
  }
}
