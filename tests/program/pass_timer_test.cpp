#include "picture/pass_timer.h"

#include "fake_card.h"
#include "support.h"

namespace {

struct PassTimerTest : testing::Test {
  FakeCard card;
  pvw::PassTimer timer;
  PassTimerTest() { timer.setSource(&card); }

  void frame(const std::vector<std::pair<const char*, int>>& passes) {
    timer.beginFrame();
    for (const auto& [name, ms] : passes) {
      timer.mark(name);
      card.now += static_cast<std::uint64_t>(ms);
    }
    timer.endFrame();
  }
};
using pass_timer = PassTimerTest;

TEST_F(pass_timer, passesOfOneNameAreSummed) {
  frame({{"sky", 3}, {"road", 5}, {"sky", 2}, {"upscale", 7}});
  timer.collectAll();
  ASSERT_EQ(timer.lastFrame().size(), 3u);
  EXPECT_EQ(timer.lastFrame()[0].name, "sky");
  EXPECT_EQ(timer.lastFrame()[0].ms, 5);
  EXPECT_EQ(timer.sumBefore("upscale"), 10);
}

TEST_F(pass_timer, aFrameThatIsNotDoneIsReadLater) {
  card.done = false;
  frame({{"sky", 4}});
  frame({{"sky", 6}});
  EXPECT_TRUE(timer.lastFrame().empty());
  card.done = true;
  frame({{"sky", 8}});
  const auto averages = timer.takeAverages();
  ASSERT_EQ(averages.size(), 1u);
  EXPECT_EQ(averages[0].ms, 5);
  timer.collectAll();
  EXPECT_EQ(timer.takeAverages()[0].ms, 8);
  EXPECT_EQ(timer.runAverages()[0].ms, 6);
}

TEST_F(pass_timer, whatFollowsTheLastMarkBelongsToIt) {
  frame(std::vector<std::pair<const char*, int>>(40, {"many", 1}));
  timer.collectAll();
  EXPECT_EQ(timer.lastFrame()[0].ms, 40);
}

}  // namespace
