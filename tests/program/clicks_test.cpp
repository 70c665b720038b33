#include "ui/clicks.h"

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

// One without is a button that does nothing.
TEST(clicks, everyNumberHasAnOwner) {
  const support::TemporaryHome home;
  const support::ProgramDriver program;
  for (auto kind = 1; kind <= static_cast<int>(Action::RideCommand); ++kind)
    EXPECT_TRUE(program.app->clicks.knows(static_cast<Action>(kind))) << kind;
}

}  // namespace
