#include "social/tours.h"
#include "program/captures/sample_rider.h"

#include "communities.h"
#include "pv/base/file.h"
#include "social/sample_social.h"
#include "social/sample_tours.h"
#include "standin/standin.h"
#include "ui/ui_numbers.h"
#include "wait.h"

namespace {

using pvw::Action;
using pvw::Sheet;

// A rider with a hub of their own, against the local server.
struct Rider : support::Communities {
  Rider(const std::string& url, const std::string& name, std::string folder = "") {
    pvw::signInSample(account, {.name = name, .email = name, .token = "as:" + name});
    for (const char* world : {"a", "b", "x"}) list(world);
    hub.start({.socialBase = url, .studioUrl = "", .dataFolder = std::move(folder), .offline = false});
    settle();
  }
  void settle() {
    EXPECT_TRUE(support::within([this] {
      hub.pump();
      const pvw::SocialState& state = hub.state;
      return !state.busy && !state.groupsFetch.loading && !tours.fetch.loading && !tours.openFetch.loading &&
             !tours.resultsDue.running() && !tours.resultsDue.wanted();
    }));
  }
  // Answers what came of it.
  pvw::Outcome act(std::string_view verb, std::int32_t index = -1, std::string_view text = "") {
    const pvw::RequestNumber request = screen.ui.ask(
        {.kind = Action::Tour, .text = std::string(verb), .text2 = std::string(text), .index = index});
    for (const pvw::UiAction& asked : screen.ui.takeActions()) EXPECT_TRUE(clicks.act(asked));
    settle();
    return screen.ui.answerTo(request);
  }
  void finish(int stage) {
    report(stage);
    settle();
  }
  // Comes in behind one other rider, who leads from then on.
  void report(int stage) {
    const pv::tours::StageRider me{.id = "me", .timeS = 70, .gcTimeS = 70, .place = 2, .points = 30};
    pv::social::StageReport report{
        .tourId = tours.openId, .stage = stage, .category = "B", .rider = me, .field = {}, .checks = {}};
    report.field = {.kind = "flat",
                    .riders = {{.id = "b-1", .timeS = 60, .gcTimeS = 60, .place = 1}, me},
                    .combative = {}};
    reportTourStage(hub, report);
  }

  // What was joined last: the tour, its stage, the category, how many stages were ridden before.
  std::string joined() const {
    for (const pv::social::TourStage& road : tours.open.tour.stages)
      if (const pvw::Joined* joined = choice.on(road.world); joined && joined->stageJoin()) {
        const pvw::TourStageJoin& stage = *joined->stageJoin();
        return stage.tourId + " " + std::to_string(stage.stage) + " " + stage.category + " " +
               std::to_string(stage.earlier.size());
      }
    return "";
  }

  pvw::SocialTours& tours = hub.state.tours;
};

}  // namespace

TEST(tours, theNextStageIsTheFirstOneThatWasNotRidden) {
  support::TemporaryHome home;
  const support::StandIn server(home.path());
  Rider ada(server.url(), "Ada"), tavi(server.url(), "Tavi");
  EXPECT_EQ(ada.act("create", -1, "Short week").text, "A tour needs a title and at least one stage.");
  for (const char* world : {"b", "a", "x"}) ada.act("add", -1, world);
  ada.act("up", 1);
  ada.act("remove", 2);
  ada.act("tt", 1);
  ada.act("new");  // the sheet was left, and is opened anew
  EXPECT_EQ(ada.act("create", -1, "Short week").state, pvw::Outcome::Done);
  EXPECT_TRUE(ada.tours.made.stages.empty());
  ASSERT_EQ(ada.tours.open.tour.stages.size(), 2u);
  EXPECT_EQ(ada.tours.open.tour.stages[0].world, "a");
  EXPECT_TRUE(ada.tours.open.tour.stages[1].timeTrial);

  ada.act("category", 1);
  ada.act("ride");
  EXPECT_EQ(ada.joined(), ada.tours.openId + " 0 B 0");
  ada.finish(0);
  ada.act("category", 3);  // it stays for the whole tour
  ada.act("ride");
  EXPECT_EQ(ada.joined(), ada.tours.openId + " 1 B 1");
  ASSERT_EQ(ada.tours.standings.gc.size(), 2u);
  EXPECT_EQ(ada.tours.standings.gc[1].gapS, 10);
  EXPECT_EQ(ada.tours.open.boards[0].at(0).text, "1 st  ·  0:01:10");
  ada.finish(1);
  ada.choice.forgetRider();
  ada.act("ride");
  EXPECT_EQ(ada.joined(), "");

  const std::string id = ada.tours.openId;
  pvw::TourStageJoin open;
  open.tourId = id;
  ada.choice.join({.world = "a", .race = open});
  tavi.act("open", -1, id);  // not shared with her
  EXPECT_EQ(tavi.tours.openFetch.error, "There is no such tour.");
  ada.act("restart");
  EXPECT_TRUE(ada.tours.open.results.empty());
  EXPECT_FALSE(ada.choice.on("a")) << "it would have stood in the tour as its new stage 1";
  EXPECT_EQ(ada.act("delete").state, pvw::Outcome::Done);
  for (const auto& tour : ada.tours.list) EXPECT_NE(tour.id, id);
}

// It was offered for days, and ridden for nobody, or once more in place of the better result.
TEST(tours, aStageThatWasJoinedEndsWithItsTourAndWhenItIsRiddenElsewhere) {
  support::TemporaryHome home;
  support::StandIn server(home.path());
  Rider ada(server.url(), "Ada"), otherPc(server.url(), "Ada");
  for (const char* world : {"a", "b"}) ada.act("add", -1, world);
  ada.act("create", -1, "Short week");
  const std::string id = ada.tours.openId;
  const auto joinedAfter = [&](const std::string& answer) {
    ada.act("open", -1, id);
    ada.act("ride");
    EXPECT_NE(ada.joined(), "");
    if (!answer.empty())
      server.queue(R"([{"for": "GET /social/v1/tours", "status": 200, "body": ")" + answer + R"("}])");
    ada.hub.refresh({pvw::SocialList::Tours});
    ada.settle();
    return ada.joined();
  };
  EXPECT_EQ(joinedAfter(""), id + " 0 B 0");
  EXPECT_EQ(joinedAfter("{}"), id + " 0 B 0") << "no answer of the service";
  EXPECT_EQ(joinedAfter(R"({\"tours\": []})"), "");
  ada.act("ride");
  otherPc.act("open", -1, id);
  otherPc.finish(0);
  ada.hub.refresh({pvw::SocialList::Tours});
  ada.settle();
  EXPECT_EQ(ada.joined(), "");
  EXPECT_EQ(joinedAfter(""), id + " 1 B 1");
  otherPc.act("restart");
  ada.hub.refresh({pvw::SocialList::Tours});
  ada.settle();
  EXPECT_EQ(ada.joined(), "") << "stage 2 of a tour that begins anew";
}

// "Nobody has ridden a stage of this tour yet.", it said for as long as it stayed open.
TEST(tours, aPageThatStaysOpenNamesWhoRides) {
  const support::StandIn server("");
  Rider ada(server.url(), "Ada"), tavi(server.url(), "Tavi");
  for (Rider* one : {&ada, &tavi}) one->act("open", -1, "t-first");
  ada.screen.ui.openSheet(Sheet::TourDetail);
  tavi.finish(0);
  ada.hub.refresh({pvw::SocialList::Tours});
  ada.settle();
  EXPECT_EQ(ada.tours.open.boards[0].size(), 1u);
}

// An hour's ride was lost when the network was away at its end. Of who had been offline since the start, it
// went to whoever signed in next.
void sendInTheNextRun(bool offline) {
  support::TemporaryHome home;
  support::StandIn server(home.path());
  {
    Rider ada(server.url(), "Ada", home.path());
    ada.act("open", -1, "t-first");
    if (offline) {
      ada.hub.state.myId.clear();
      ada.report(0);
    } else {
      server.queue(R"([{"for": "POST /social/v1/tours/t-first/result", "status": 503}])");
      ada.finish(0);
      ada.act("ride");
      EXPECT_TRUE(ada.tours.resultWaits);
      EXPECT_EQ(ada.joined(), "") << "stage 1 was offered once more";
      server.queue(R"([{"for": "GET /social/v1/tours/t-first", "drop": true}])");
      ada.act("open", -1, "t-first");
      ada.screen.frame.community = &ada.hub.state;
      ada.screen.ui.openSheet(Sheet::TourDetail);
      ada.screen.draw();
      EXPECT_TRUE(ada.screen.canvas.shows("Your result is on its way")) << ada.screen.canvas.texts();
    }
    EXPECT_TRUE(ada.tours.open.results.empty());
  }
  {
    Rider tavi(server.url(), "Tavi", home.path());  // the same PC, another rider
    tavi.act("open", -1, "t-first");
    EXPECT_TRUE(tavi.tours.open.results.empty());
  }
  server.takeLog();
  Rider ada(server.url(), "Ada", home.path());
  ada.act("open", -1, "t-first");
  EXPECT_EQ(ada.tours.open.results.size(), 1u);
  EXPECT_EQ(ada.tours.unsent.size(), 0u);
}
TEST(tours, aResultThatDidNotArriveIsSentInTheNextRun) {
  sendInTheNextRun(false);
}
TEST(tours, onlyWhoRodeAResultSendsIt) {
  sendInTheNextRun(true);
}

TEST(tours, aListThatFailsKeepsTheOneBefore) {
  support::TemporaryHome home;
  support::StandIn server(home.path());
  Rider ada(server.url(), "Ada");
  ASSERT_EQ(ada.tours.list.size(), 1u);
  server.queue(R"([{"for": "GET /social/v1/tours", "status": 500}])");
  ada.hub.refresh({pvw::SocialList::Tours});
  ada.settle();
  EXPECT_EQ(ada.tours.list.size(), 1u);
  EXPECT_EQ(ada.tours.fetch.error, "The server answered 500.");
  server.queue(R"([{"for": "GET /social/v1/tours", "status": 404}])");  // a service without tours
  ada.hub.refresh({pvw::SocialList::Tours});
  ada.settle();
  EXPECT_TRUE(ada.tours.list.empty() && ada.tours.fetch.error.empty());
}

namespace {

struct Scene : support::UiDriver {
  explicit Scene(std::string_view sample, Sheet sheet) {
    pvw::fillSampleSocial(hub, "");
    pvw::fillSampleTours(hub, sample);
    frame.community = &hub.state;
    ui.openSheet(sheet);
    draw();
    draw();
  }
  // What the click asked of the tours: "expand 1".
  std::string asked(std::string_view label) {
    click(label);
    std::string all;
    for (const pvw::UiAction& action : ui.takeActions())
      if (action.kind == Action::Tour) all += action.text + " " + std::to_string(action.index) + action.text2;
    return all;
  }
  support::Communities below;
  pvw::SocialHub& hub = below.hub;
};

}  // namespace

TEST(tours, theDetailLeadsToTheNextStage) {
  Scene scene("tour", Sheet::TourDetail);
  EXPECT_TRUE(scene.canvas.shows("Category C  ·  the same 15 riders every stage"));
  EXPECT_EQ(scene.asked("KOM"), "jersey 2");
  scene.hasty = true;
  EXPECT_EQ(scene.asked("Delete"), "");
  EXPECT_EQ(scene.asked("Sure?"), "") << "a double click hasn't read it";
  scene.hasty = false;
  EXPECT_EQ(scene.asked("Sure?"), "delete -1");
  EXPECT_EQ(scene.asked("Ride stage 3"), "ride -1");
  EXPECT_EQ(scene.ui.topSheet(), Sheet::None);
}

// "Sure?" stood there a week later, and one click took all results away.
TEST(tours, aQuestionIsForgottenWithItsDialog) {
  Scene scene("tour", Sheet::TourDetail);
  EXPECT_EQ(scene.asked("Start again"), "");
  ASSERT_TRUE(scene.canvas.shows("Sure?"));
  scene.key(platform::keyEscape);
  scene.ui.openSheet(Sheet::TourDetail);
  scene.draw();
  EXPECT_FALSE(scene.canvas.shows("Sure?"));
  EXPECT_EQ(scene.asked("Start again"), "");
}

TEST(tours, beforeTheFirstStageTheCategoryIsChosen) {
  Scene scene("tour-new", Sheet::TourDetail);
  EXPECT_EQ(scene.asked("Cat A"), "category 0");
  EXPECT_FALSE(scene.canvas.shows("Start again") || scene.canvas.shows("Delete"));
  EXPECT_TRUE(scene.canvas.shows("Ride stage 1 to see where you stand in your peloton."));
}

// "You are not in this group." was the answer, beside "Only me".
TEST(tours, whatWasMeantForAGroupThatIsLeftBecomesTheRidersOwn) {
  const support::StandIn server("");
  Rider ada(server.url(), "Ada");
  ada.act("add", -1, "a");
  ada.act("group", -1, "g-left");
  EXPECT_EQ(ada.act("create", -1, "Short week").text, "");
  EXPECT_EQ(ada.tours.open.tour.title, "Short week");
}

TEST(tours, aRoadBecomesAStage) {
  Scene scene("", Sheet::NewTour);
  scene.hub.state.worldChoices = {{"w", "World W"}};
  EXPECT_EQ(scene.asked("Share with"), "group -1");  // behind the only group comes "Only me"
  scene.click("+  Add a stage");
  ASSERT_EQ(scene.ui.topSheet(), Sheet::AddTourStage);
  EXPECT_TRUE(scene.canvas.shows("BUILT BY YOU") && scene.canvas.shows("Built by Tavi"));
  EXPECT_EQ(scene.asked("World W"), "add -1w");
  EXPECT_EQ(scene.ui.topSheet(), Sheet::NewTour);
  EXPECT_NE(scene.asked("×"), "");
  scene.hasty = true;
  EXPECT_EQ(scene.asked("×"), "") << "a double click takes one stage, not the next one too";
}
