#include "toolbox/jobs.h"

#include <atomic>
#include <future>
#include <stdexcept>

#include "platform/clock.h"
#include "support.h"
#include "wait.h"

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
    EXPECT_TRUE(queue.joinUntil(platform::nowSeconds() + support::patience));
    queue.post([&] { order += 'x'; });  // too late: nobody would run it
  }
  EXPECT_EQ(order, "21ab");
  EXPECT_EQ(failures, (std::vector<std::string>{"no answer", "unknown error"}));
}

// "Save" waited for a minute behind what the program did of its own accord.
TEST(jobs, whoWaitsGoesFirst) {
  std::string order;
  JobQueue queue(JobQueue::AtStop::finish);
  std::promise<void> started, posted;
  queue.postBehind([&, ready = posted.get_future()] {
    started.set_value();
    ready.wait();
    order += queue.someoneWaits() ? "gives way " : "goes on ";
  });
  queue.postBehind([&] { order += queue.someoneWaits() ? "?" : "lists"; });
  started.get_future().wait();
  queue.post([&] { order += "save "; });
  queue.post([&] { order += "sign out "; });
  posted.set_value();
  queue.askToStop();
  EXPECT_TRUE(queue.joinUntil(platform::nowSeconds() + support::patience));
  EXPECT_EQ(order, "gives way save sign out lists");
}

TEST(jobs, waitingDownloadsAreDroppedAndABusyOneIsWaitedFor) {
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
  queue.askToStop();
  EXPECT_FALSE(queue.joinUntil(platform::nowSeconds() + 0.02));
  goOn.set_value();
  EXPECT_TRUE(queue.joinUntil(platform::nowSeconds() + support::patience));
  EXPECT_EQ(ran, 1);
}

TEST(jobs, whatFollowsRunsOnceWhateverHappensToTheJob) {
  std::string order;
  const auto note = [&](const char* name) {
    return [&order, name](std::optional<int> result) {
      order += name + (result ? std::to_string(*result) : "-") + " ";
    };
  };
  std::promise<void> started, goOn;
  JobQueue queue(JobQueue::AtStop::drop);
  queue.post([] { return 1; }, note("good"));
  queue.post([]() -> int { throw std::runtime_error("no answer"); }, note("thrown"));
  queue.post([] {}, [&](const pvw::JobResult<void>& ran) { order += ran ? "ran " : "- "; });
  queue.post(
      [&, wait = goOn.get_future()] {
        started.set_value();
        wait.wait();
        return 2;
      },
      note("running"));
  queue.post([] { return 3; }, note("waiting"));
  started.get_future().wait();
  EXPECT_EQ(order, "");  // not before the main thread asks
  queue.deliver();
  EXPECT_EQ(order, "good1 thrown- ran ");
  queue.cancelResults();
  EXPECT_EQ(order, "good1 thrown- ran running- waiting- ");
  goOn.set_value();
  queue.askToStop();
  EXPECT_TRUE(queue.joinUntil(platform::nowSeconds() + support::patience));
  queue.post([] { return 4; }, note("late"));
  queue.deliver();
  EXPECT_EQ(order, "good1 thrown- ran running- waiting- late- ");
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
