#include "app/jobs.h"

#include <atomic>
#include <future>
#include <stdexcept>

#include "platform/clock.h"
#include "support.h"

namespace {

using pvw::JobQueue;

TEST(jobs, runInOrderAndSurviveExceptions) {
  std::string order;
  std::vector<std::string> failures;
  {
    JobQueue queue(JobQueue::AtStop::finish);
    queue.onFailure([&](const std::string& text) { failures.push_back(text); });
    std::promise<void> posted;
    queue.post([&, ready = posted.get_future()] { ready.wait(); });  // a job may hold what cannot be copied
    queue.post([&] { order += 'a'; });
    queue.post([] { throw std::runtime_error("no answer"); });
    queue.post([&] { order += 'b'; });
    queue.post([] { throw 7; });
    queue.postFirst([&] { order += '1'; });
    queue.postFirst([&] { order += '2'; });
    posted.set_value();
    queue.askToStop();
    EXPECT_TRUE(queue.joinUntil(platform::nowSeconds() + 10));
    queue.post([&] { order += 'x'; });  // too late: nobody would run it
  }
  EXPECT_EQ(order, "21ab");
  EXPECT_EQ(failures, (std::vector<std::string>{"no answer", "unknown error"}));
}

TEST(jobs, waitingDownloadsAreDroppedAndABusyOneIsSeen) {
  std::atomic<int> ran = 0;
  std::promise<void> started, goOn;
  JobQueue queue(JobQueue::AtStop::drop);
  queue.post([&, wait = goOn.get_future()] {
    started.set_value();
    wait.wait();
    ++ran;
  });
  queue.post([&] { ++ran; });
  started.get_future().wait();
  EXPECT_TRUE(queue.busy());
  queue.askToStop();
  EXPECT_FALSE(queue.joinUntil(platform::nowSeconds() + 0.02));
  goOn.set_value();
  EXPECT_TRUE(queue.joinUntil(platform::nowSeconds() + 10));
  EXPECT_EQ(ran, 1);
}

TEST(jobs, capturesRunThemOnTheirOwnThread) {
  JobQueue queue(JobQueue::AtStop::drop);
  queue.holdJobs();
  int ran = 0;
  queue.post([&] {
    ++ran;
    queue.post([&] { ++ran; });
  });
  EXPECT_EQ(ran, 0);
  queue.runWaiting();
  EXPECT_EQ(ran, 2);
}

}  // namespace
