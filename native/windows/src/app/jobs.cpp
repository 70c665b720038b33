#include "app/jobs.h"

#include <condition_variable>
#include <deque>
#include <exception>
#include <mutex>
#include <system_error>
#include <thread>

#include "platform/clock.h"

namespace pvw {

struct JobQueue::State {
  explicit State(AtStop rule) : atStop(rule) {}

  const AtStop atStop;
  std::unique_ptr<Report> report;

  std::mutex lock;  // guards what follows
  std::condition_variable changed;
  std::deque<std::unique_ptr<Job>> waiting;
  bool held = false, busy = false, stopping = false;
  bool running = false;  // the thread has not left its loop
  std::thread thread;
};

JobQueue::JobQueue(AtStop atStop) : state_(std::make_unique<State>(atStop)) {}

JobQueue::~JobQueue() {
  askToStop();
  if (state_->thread.joinable()) state_->thread.join();
}

void JobQueue::setReport(std::unique_ptr<Report> report) {
  state_->report = std::move(report);
}

void JobQueue::add(std::unique_ptr<Job> job, bool first) {
  std::string failure;
  {
    const std::lock_guard lock(state_->lock);
    if (state_->stopping && !state_->running) return;
    auto& waiting = state_->waiting;
    waiting.insert(first ? waiting.begin() : waiting.end(), std::move(job));
    if (!state_->held && !state_->thread.joinable()) {
      try {
        state_->thread = std::thread([this] { run(); });
        state_->running = true;
      } catch (const std::system_error& error) {
        failure = error.what();  // the next job tries again
      }
    }
  }
  state_->changed.notify_all();
  if (!failure.empty() && state_->report) state_->report->tell(failure);
}

void JobQueue::run() {
  State& state = *state_;
  std::unique_lock lock(state.lock);
  for (;;) {
    state.changed.wait(lock, [&] { return state.stopping || !state.waiting.empty(); });
    if (state.stopping && state.atStop == AtStop::drop) state.waiting.clear();
    if (state.waiting.empty()) break;
    std::unique_ptr<Job> job = std::move(state.waiting.front());
    state.waiting.pop_front();
    state.busy = true;
    lock.unlock();
    runOne(std::move(job));
    lock.lock();
    state.busy = false;
  }
  state.running = false;
  state.changed.notify_all();
}

// The job is also destroyed here, since what it holds may throw then.
void JobQueue::runOne(std::unique_ptr<Job> job) {
  std::string failure = "unknown error";
  try {
    job->run();
    job.reset();
    return;
  } catch (const std::exception& error) {
    failure = error.what();
  } catch (...) {
  }
  if (state_->report) state_->report->tell(failure);
}

void JobQueue::holdJobs() {
  const std::lock_guard lock(state_->lock);
  state_->held = true;
}

void JobQueue::runWaiting() {
  for (;;) {
    std::unique_ptr<Job> job;
    {
      const std::lock_guard lock(state_->lock);
      if (state_->waiting.empty()) return;
      job = std::move(state_->waiting.front());
      state_->waiting.pop_front();
    }
    runOne(std::move(job));
  }
}

bool JobQueue::busy() const {
  const std::lock_guard lock(state_->lock);
  return state_->busy;
}

void JobQueue::askToStop() {
  {
    const std::lock_guard lock(state_->lock);
    state_->stopping = true;
  }
  state_->changed.notify_all();
}

bool JobQueue::joinUntil(double nowSeconds) {
  State& state = *state_;
  std::unique_lock lock(state.lock);
  while (state.running) {
    const double left = nowSeconds - platform::nowSeconds();
    if (left <= 0) return false;
    state.changed.wait_for(lock, std::chrono::duration<double>(left));
  }
  lock.unlock();
  if (state.thread.joinable()) state.thread.join();
  return true;
}

}  // namespace pvw
