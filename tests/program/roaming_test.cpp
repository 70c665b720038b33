// A rider who presses whatever there is. What nobody does, what crashes and what has no way out shows by itself.
// For long: SEED=7 STEPS=5000 program_tests --gtest_filter='roaming.*'
#include <algorithm>
#include <csignal>
#include <cstdlib>
#include <cstring>
#include <deque>
#include <random>

#include "platform/clock_by_hand.h"
#include "platform/dialogs.h"
#include "platform/folders.h"
#include "platform/keys.h"
#include "program/input_router.h"
#include "program/world_change.h"
#include "program_driver.h"
#include "pv/rides/savable.h"
#include "pv/rides/store.h"
#include "sensors/scripted_sensors.h"
#include "standin/standin.h"
#include "ui/kit/draft.h"
#include "ui/ui_numbers.h"

namespace {

using support::ProgramDriver;

// The trainer falls silent now and then.
constexpr const char* devices = R"({"devices":[
    {"id":"C0DE00000001","services":["ftms"],"watts":220,"rpm":88,
     "events":[{"t":400,"do":"drop","for":20},{"t":1500,"do":"drop","for":70}]},
    {"id":"C0DE00000002","services":["heart"]}]})";

// The last deeds, readable also in the middle of a crash.
class Trail {
 public:
  // Builds the whole text anew with each deed, so that a signal handler has nothing left to do but
  // write it out. With the 26th deed the first one drops off.
  static void note(const std::string& deed) {
    constexpr std::size_t most = 25;
    static std::deque<std::string> deeds;
    deeds.push_back(deed);
    if (deeds.size() > most) deeds.pop_front();
    std::string all = "The last deeds:\n";
    for (const std::string& each : deeds) all += each + "\n";
    // strncpy fills the rest with zeros, so no tail of a longer text stays behind. The last of the
    // 4000 bytes is never written and remains the zero that ends the text.
    std::strncpy(text, all.c_str(), sizeof text - 1);
  }
  static void printWhenItCrashes() {
    for (const int signal : {SIGSEGV, SIGABRT, SIGFPE, SIGBUS, SIGILL})
      std::signal(signal, [](int caught) {
        (void)!write(STDERR_FILENO, text, std::strlen(text));
        // Back to the default action first, so that the raised signal ends the process as it would
        // have without this handler, instead of leading here again.
        std::signal(caught, SIG_DFL);
        std::raise(caught);
      });
  }
  static inline char text[4000];
};

// A variable that is set but holds no number gives 0, as atoi does, and not the default: STEPS=x
// means no steps.
int fromEnvironment(const char* name, int otherwise) {
  const char* const given = std::getenv(name);
  return given ? std::atoi(given) : otherwise;
}

// In front of a program whose server is rude.
class Rider {
 public:
  // The same seed gives the same row of choices. The sensors are in use before start() passes them
  // to the program.
  explicit Rider(unsigned seed) : random_(seed) {
    near_.findAndUse(SIZE_MAX);
    start();
  }

  // Notes what the rider has, does one deed and compares: no ride worth saving and no unsaved
  // dialog may vanish without a question.
  void doSomething() {
    if (program_->app->run.quitRequested) start();
    if (oneOf(4) == 0) beRude();
    const bool asked = !ui().impl->asked.empty();
    const std::vector<pvw::Sheet> making = unsaved();
    const std::string kept = workoutsAndPlans();
    const std::size_t saved = savedRides(), earned = earnedSeconds();
    const pvw::Sheet top = ui().topSheet();
    // A ride may go unsaved if one of these two dialogs was on top before the deed, or if
    // rollOut() held.
    const bool throwsAway = top == pvw::Sheet::DiscardRide || top == pvw::Sheet::RemoveRide ||
                            program_->app->rideSession.rollOut();
    oneOf(4) > 0 ? clickSomewhere() : doSomethingElse();
    const bool quits = program_->app->run.quitRequested;
    if (quits) start();
    // A recorder that holds less than before means that the ride has ended: 120 s before and 0
    // after need one more saved ride, while 120 and then 125 is the same ride going on.
    if (earned > riddenSeconds()) {
      Trail::note("a ride of " + std::to_string(earned) + " s has ended");
      EXPECT_TRUE(throwsAway || savedRides() > saved) << "a ride is gone, and nobody discarded it";
    }
    EXPECT_LE(savedRides(), saved + 1) << "a ride is there twice";
    // The dialogs of the old program are gone with it, so there is nothing to compare in the new
    // one.
    if (quits) return;
    // A dialog may close if a question was already armed, if the program quits or if the workouts
    // and plans have changed, which is how saving shows.
    for (const pvw::Sheet sheet : making)
      EXPECT_TRUE(asked || std::ranges::count(ui().sheets, sheet) || program_->app->run.quitRequested ||
                  workoutsAndPlans() != kept)
          << "what the rider was making is gone, and nobody asked him";
  }

  // Esc and the buttons in sight lead home from everywhere.
  bool findsHome() {
    letWorldLoad();
    // The order counts: the first of these texts that is in sight is clicked, so the buttons that
    // end or discard something come before Back.
    constexpr const char* ways[] = {"Discard ride",         "Discard", "End ride", "Finish ride",
                                    "Close without saving", "Leave",   "Back"};
    for (int i = 0; i < 40 && !isHome(); ++i) {
      const auto way = std::ranges::find_if(ways, [&](const char* text) { return program_->shows(text); });
      // Now and then Esc all the same: the list of keys says "Back", too, which is no button.
      if (way == std::end(ways) || i % 4 == 3)
        program_->key(platform::keyEscape);
      else
        program_->click(*way);
      pass(0.5);
    }
    return isHome();
  }
  std::string texts() const { return program_->canvas->texts(); }

 private:
  // Gives 0 to count - 1, so count must be above 0. The remainder of mt19937's output is the same
  // with each standard library, which the std distributions do not promise.
  int oneOf(int count) { return static_cast<int>(random_() % static_cast<unsigned>(count)); }
  template <typename Value, std::size_t count>
  const Value& oneOf(const Value (&values)[count]) {
    return values[oneOf(static_cast<int>(count))];
  }

  // It is built in real time, however fast this rider's goes.
  void letWorldLoad() {
    (void)program_->app->worldLoad.joinUntil(platform::nowSeconds() + support::patience);
    pass(0.5);
  }

  void start() {
    program_.reset();
    program_.emplace(std::vector<std::string>{"--base", server_.url(), "--social", server_.url(), "--studio",
                                              server_.url(), "--mp-url", server_.url(), "--vsync", "0"});
    program_->app->rideSession.sensors = &near_.sensors;
    Trail::note("start");
    pass(1);
  }
  std::size_t savedRides() {
    // A ride may still be on its way to the disk; without waiting it would be missed here and
    // taken for lost.
    program_->app->rideSession.saver.finishWriting();
    return pv::RideStore(pv::joinPath(platform::dataFolder(), "activities")).list().size();
  }
  std::size_t riddenSeconds() {
    const bool rides = program_->app->run.phase == pvw::Phase::riding;
    return rides ? program_->app->rideSession.recorder().samples().size() : 0;
  }
  std::size_t earnedSeconds() {  // 0: it isn't worth saving yet
    return pv::savable(program_->app->rideSession.recorder()) == pv::Savable::yes ? riddenSeconds() : 0;
  }
  bool isHome() const {
    // A program that has quit is a way out, too.
    return program_->app->run.quitRequested || program_->app->run.phase == pvw::Phase::home;
  }
  void pass(double seconds) {
    constexpr double turn = 0.05;
    // Clock and sensors move on by the same 0.05 s before each turn, so 60 s take about 1200 turns
    // and no real waiting.
    for (double t = 0; t < seconds && !program_->app->run.quitRequested; t += turn) {
      clock_.pass(turn);
      near_.pass(turn);
      // Copied before the turn, since the turn may open or close dialogs and use up the choice of
      // a room.
      const std::vector<pvw::Sheet> sheets = ui().sheets;
      const std::string room = joinedRoom();
      const pvw::Phase phase = program_->app->run.phase;
      program_->turn();
      EXPECT_TRUE(ui().sheets == sheets || ui().impl->asked.empty() || pvw::quitIsAsked(ui()))
          << "a question is armed in a dialog that has just opened";
      if (phase == pvw::Phase::loading && program_->app->run.phase == pvw::Phase::riding && !room.empty()) {
        EXPECT_EQ(program_->app->multiplayer.room().instance, room) << "the road's page said so";
      }
    }
  }

  pvw::Ui& ui() { return program_->app->ui; }
  std::string joinedRoom() {
    const pvw::Joined* joined = program_->app->choice.on(program_->app->road.id());
    return joined ? joined->room.instance : "";
  }
  std::vector<pvw::Sheet> unsaved() {
    std::vector<pvw::Sheet> all = ui().sheets;
    // What remains are the open dialogs whose record has an unsaved check that says yes; one
    // without such a check counts as having nothing to lose.
    std::erase_if(all, [&](pvw::Sheet sheet) {
      const pvw::SheetRecord* record = ui().impl->registry.find(sheet);
      return !record || !record->unsaved || !record->unsaved(*ui().impl);
    });
    return all;
  }
  std::string workoutsAndPlans() {
    const pvw::Workouts& workouts = program_->app->services.workouts;
    std::string all;
    for (const pvw::WorkoutRow& row : workouts.shelf.workoutRows) all += row.document;
    for (const pvw::PlanRow& row : workouts.planShelf.planRows) all += workouts.documentOf(row.id).dump();
    return all;
  }

  // In the middle of a text, which may be that of a button.
  void clickSomewhere() {
    std::vector<platform::RecordingCanvas::Call> texts;
    for (const auto& call : program_->canvas->calls()) {
      const float x = call.rect.x + call.rect.w / 2, y = call.rect.y + call.rect.h / 2;
      if (call.kind == platform::RecordingCanvas::Kind::text && x > 0 && y > 0 && x < 1560 && y < 1080)
        texts.push_back(call);
    }
    if (texts.empty()) return pass(0.3);
    // Refers to the copy in texts, so it stays valid when the click makes the program draw anew.
    const auto& call = texts[static_cast<std::size_t>(oneOf(static_cast<int>(texts.size())))];
    Trail::note("click \"" + call.text + "\" on page " +
                std::to_string(static_cast<int>(program_->app->ui.page)));
    platform::answerNextDialog({});  // nobody is there to close it
    program_->click(call.rect.x + call.rect.w / 2, call.rect.y + call.rect.h / 2);
    pass(0.4);
  }

  void doSomethingElse() {
    using namespace platform;
    constexpr int keys[] = {keyEscape, keyEscape, keyEnter, keyEnter, keyTab, keySpace, keyF3, 'C',
                            'H',       'L',       'N',      'B',      'M',    'F',      'T',   'U'};
    // Among them are a negative number, one with eight digits, a mark that turns the writing
    // direction and 300 letters without a blank.
    const std::string words[] = {"Ada",
                                 "200",
                                 "-5",
                                 "99999999",
                                 "ada@example.org",
                                 "long enough",
                                 "Ä 漢 \u202e x",
                                 "rtmp://127.0.0.1/live",
                                 std::string(300, 'w'),
                                 "1.5",
                                 "K7QF2M"};
    // Of 20 numbers 10 stand for a key, 4 for typing, 2 for the wheel, and one each for a dropped
    // road, a second start, a wait and closing the window.
    const int deed = oneOf(20);
    if (deed < 10) {
      const int key = oneOf(keys);
      Trail::note("key " + std::to_string(key));
      program_->key(key, oneOf(5) == 0, oneOf(8) == 0);
    } else if (deed < 14) {
      const std::string& word = oneOf(words);
      Trail::note("type " + word.substr(0, 20));
      program_->type(word);
    } else if (deed < 16) {
      Trail::note("wheel");
      program_->wheel(oneOf(2) == 0 ? -3 : 2);
    } else if (deed == 16) {
      Trail::note("drop a road");
      program_->drop({support::fixture("hill.gpx")});
      pass(1);
      // Where the drop has opened the road's page, the road is also ridden for a minute; elsewhere
      // the drop itself is the whole deed.
      if (program_->app->run.phase == pvw::Phase::home && ui().page == pvw::Page::Road) {
        pvw::startRide(*program_->app, {.road = ui().about(pvw::Page::Road)});
        letWorldLoad();
        pass(60);
      }
    } else if (deed == 17) {
      const std::string outside[] = {"",
                                     "pelvantir://ride/six-gap-choestoe?climb=2",
                                     "pelvantir://ride/ghost-pass?p=shop",
                                     "pelvantir://code/K7QF2M",
                                     "pelvantir:nonsense",
                                     support::fixture("hill.gpx")};
      const std::string& text = oneOf(outside);
      Trail::note("a second start with " + text);
      program_->window->post(pvw::startReceived, text);
    } else if (deed < 19) {
      const bool away = oneOf(3) == 0;
      Trail::note(away ? "wait, minimised" : "wait");
      program_->window->minimise(away);
      // Half of the waits take 5 s; the others take 100 s during a ride and 30 s elsewhere.
      pass(oneOf(2) == 0 ? 5 : program_->app->run.phase == pvw::Phase::riding ? 100 : 30);
      program_->window->minimise(false);
    } else {
      Trail::note("close the window");
      program_->window->happen({.kind = WindowEvent::Kind::CloseRequest});
    }
    pass(0.3);
  }

  // The next requests get what servers, and hotels in front of them, answer on a bad day.
  void beRude() {
    // Each answer is good for three or four requests, so the server recovers by itself.
    constexpr const char* answers[] = {
        R"([{"for": "", "status": 500, "times": 3}])", R"([{"for": "", "drop": true, "times": 4}])",
        R"([{"for": "", "status": 200, "body": "<html>Sign in to the hotel</html>", "times": 3}])",
        R"([{"for": "", "status": 200, "body": "{}", "times": 4}])"};
    server_.queue(oneOf(answers));
  }

  std::mt19937 random_;
  support::TemporaryHome home_;
  support::StandIn server_{""};
  platform::ClockByHand clock_{1'800'000'000'000};
  pvw::ScriptedSensors near_{pv::Json::parse(devices)};
  // Declared last and so destroyed first: the program holds the address of near_.sensors and talks
  // to server_.
  std::optional<ProgramDriver> program_;
};

TEST(roaming, everyClickHasAnOwnerAndEveryPageAWayHome) {
  Trail::printWhenItCrashes();
  Rider rider(static_cast<unsigned>(fromEnvironment("SEED", 3)));
  const int steps = fromEnvironment("STEPS", 300);
  // Stops at the first failure, and findsHome() notes nothing, so the trail printed below ends
  // with what led to it.
  for (int step = 0; step < steps && !HasFailure(); ++step) rider.doSomething();
  EXPECT_TRUE(rider.findsHome()) << rider.texts();
  if (HasFailure()) std::fputs(Trail::text, stderr);
}

}  // namespace
