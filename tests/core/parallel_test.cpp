#include "pv/base/parallel.h"

#include <atomic>
#include <mutex>
#include <set>
#include <stdexcept>
#include <thread>
#include <vector>

#include "support.h"

namespace {

TEST(parallel, callsEachIndexOnce) {
  for (const int count : {-1, 0, 1, 3, 10000}) {
    std::vector<std::atomic<int>> calls(static_cast<std::size_t>(std::max(count, 0)));
    pv::parallelFor(count, [&](int i) { ++calls[static_cast<std::size_t>(i)]; });
    for (const auto& number : calls) EXPECT_EQ(number, 1);
  }
}

TEST(parallel, aSingleCallStaysOnItsThread) {
  std::thread::id thread;
  pv::parallelFor(1, [&](int) { thread = std::this_thread::get_id(); });
  EXPECT_EQ(thread, std::this_thread::get_id());
}

TEST(parallel, anExceptionArrivesAfterAllHaveEnded) {
  std::atomic<int> running = 0;
  const auto call = [&](int i) {
    ++running;
    if (i == 5) {
      --running;
      throw std::runtime_error("five");
    }
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
    --running;
  };
  EXPECT_THROW(pv::parallelFor(100, call), std::runtime_error);
  EXPECT_EQ(running, 0);
}

}  // namespace
