#include "ui/clicks.h"

#include <future>

#include "platform/clock_by_hand.h"
#include "platform/keys.h"
#include "program_driver.h"
#include "ui/ui_numbers.h"

namespace {

using pvw::Action;

TEST(clicks, eachIsDoneByOneOwner) {
  std::string done;
  const auto writes = [&](const char* text) { return [&done, text](const pvw::UiAction&) { done += text; }; };
  pvw::Clicks clicks({{Action::Pause, "", writes("pause ")}, {Action::Pace, "open", writes("open ")}});
  EXPECT_TRUE(clicks.act({.kind = Action::Pause, .text = "whatever it is about"}));
  EXPECT_TRUE(clicks.act({.kind = Action::Pace, .text = "open"}));
  EXPECT_FALSE(clicks.act({.kind = Action::Pace, .text = "opened"})) << "an unknown word";
  EXPECT_FALSE(clicks.act({.kind = Action::Resume}));
  EXPECT_EQ(done, "pause open ");
  EXPECT_EQ(clicks.twice(), "");

  pvw::Clicks same = clicks, mixed = clicks;
  same.add({{Action::Pace, "open", writes("")}});
  EXPECT_NE(same.twice(), "");
  mixed.add({{Action::Pace, "", writes("")}});  // it would take every unknown word
  EXPECT_NE(mixed.twice(), "");
}

// A list that a worker had made anew between press and release gave the click to the row that had moved there.
TEST(clicks, areForWhatTheRiderSaw) {
  const support::TemporaryHome home;
  platform::ClockByHand clock{1'800'000'000'000};
  support::ProgramDriver program;
  using enum support::ProgramDriver::Kind;
  const auto bring = [&program](bool& brought) {  // what a worker has ready
    std::promise<void> behind;
    program.app->worker.post([] {}, [&brought](const pvw::JobResult<void>&) { brought = true; });
    program.app->worker.post([&behind] { behind.set_value(); });
    behind.get_future().wait();
  };
  bool first = false, second = false;
  program.window->happen({.kind = ButtonDown, .x = 700, .y = 1000});
  bring(first);
  program.turn();
  program.window->happen({.kind = ButtonUp, .x = 700, .y = 1000});
  program.turn();
  EXPECT_FALSE(first);
  EXPECT_TRUE(program.until([&] { return first; }));

  for (int i = 0; i < 20; ++i) {  // or Enter would be for what the click has left
    clock.pass(0.05);
    program.turn();
  }
  program.window->happen({.kind = KeyDown, .key = platform::keyEnter});
  bring(second);
  program.turn();
  EXPECT_FALSE(second);
  EXPECT_TRUE(program.until([&] { return second; }));
}

// One without is a button that does nothing.
TEST(clicks, everyNumberHasAnOwner) {
  const support::TemporaryHome home;
  const support::ProgramDriver program;
  for (auto kind = 1; kind <= static_cast<int>(Action::RideCommand); ++kind)
    EXPECT_TRUE(program.app->clicks.knows(static_cast<Action>(kind))) << kind;
}

}  // namespace
