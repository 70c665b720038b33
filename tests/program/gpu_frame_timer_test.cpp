#include "picture/gpu_frame_timer.h"

#include "fake_card.h"
#include "support.h"

namespace {

struct GpuFrameTimerTest : testing::Test {
  FakeCard card;
  pvw::GpuFrameTimer timer;
  GpuFrameTimerTest() { timer.setSource(&card); }

  void frames(std::initializer_list<std::uint64_t> ms) {
    for (const std::uint64_t time : ms) {
      timer.beginFrame();
      card.now += time;
      timer.endFrame();
    }
  }
};
using gpu_frame_timer = GpuFrameTimerTest;

TEST_F(gpu_frame_timer, readsAFrameThreeFramesLater) {
  frames({10, 20, 30});
  EXPECT_EQ(timer.lastMs(), 0);
  EXPECT_FALSE(timer.takeMean());
  frames({40, 50});
  EXPECT_EQ(timer.lastMs(), 20);
  EXPECT_EQ(timer.takeMean(), 15);
  EXPECT_FALSE(timer.takeMean());
}

TEST_F(gpu_frame_timer, leavesOutWhatIsNotDone) {
  frames({10, 20, 30, 40});
  card.done = false;
  frames({50});
  EXPECT_EQ(timer.lastMs(), 10);
  card.done = true;
  frames({60});
  EXPECT_EQ(timer.lastMs(), 30);
  EXPECT_EQ(timer.takeMean(), 20);
}

}  // namespace
