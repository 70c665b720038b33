/*
 * Jobs wait in one deque under one lock; the first add starts a thread that takes them from the
 * front and runs each with the lock released, so a job may post further jobs. A flag and a
 * condition variable end that thread, and the stop rule decides whether waiting jobs are run or
 * cleared first. When jobs are held, no thread starts and the caller of runWaiting empties the
 * same deque.
 */
#include "app/jobs.h"

#include <condition_variable>
#include <deque>
#include <exception>
#include <mutex>

#include "app/thread.h"

namespace pvw {

struct JobQueue::State {
  explicit State(AtStop rule) : atStop(rule) {}

  const AtStop atStop;
  std::unique_ptr<Report> report;

  std::mutex lock;  // guards what follows
  std::condition_variable changed;
  std::deque<std::unique_ptr<Job>> waiting;
  bool held = false, busy = false, stopping = false;
  bool open = false;  // the thread takes jobs
  Thread thread;
};

JobQueue::JobQueue(AtStop atStop) : state_(std::make_unique<State>(atStop)) {}

JobQueue::~JobQueue() {
  askToStop();
  state_->thread.join();
}

void JobQueue::setReport(std::unique_ptr<Report> report) {
  state_->report = std::move(report);
}

void JobQueue::add(std::unique_ptr<Job> job, bool first) {
  {
    const std::lock_guard lock(state_->lock);
    // After a stop, jobs are still taken while the thread is open; once run has closed it, or if
    // it never started, they are dropped without a report.
    if (state_->stopping && !state_->open) return;
    state_->waiting.insert(first ? state_->waiting.begin() : state_->waiting.end(), std::move(job));
    // The new thread blocks on the lock in run until this block ends. If the start fails, the job
    // stays in the deque and runs once a later add gets a thread.
    if (!state_->held && !state_->open) state_->open = state_->thread.start([this] { run(); });
    if (state_->held || state_->open) {
      state_->changed.notify_all();
      return;
    }
  }
  if (state_->report) state_->report->tell("no thread for background work");  // the next job tries again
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
  // Still under the lock since the empty check, so add can't slip in a job that nobody would run.
  state.open = false;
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
  const std::lock_guard lock(state_->lock);
  state_->stopping = true;
  state_->changed.notify_all();
}

bool JobQueue::joinUntil(double nowSeconds) {
  return state_->thread.joinUntil(nowSeconds);
}

}  // namespace pvw
