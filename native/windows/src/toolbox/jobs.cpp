/*
 * Runs posted jobs on one thread and carries their results back to the main thread. A job with a
 * way back holds a Ticket; when the job is destroyed, the ticket reports its number, and deliver
 * then runs the Return kept under it. State.lock guards the lines of jobs, Returns.lock the way
 * back. Returns.lock may be taken while State.lock is held, never the other way round.
 */
#include "toolbox/jobs.h"

#include <condition_variable>
#include <deque>
#include <exception>
#include <map>
#include <mutex>
#include <vector>

#include "toolbox/thread.h"

namespace pvw {

struct JobQueue::Returns {
  std::mutex lock;
  std::uint64_t last = 0;
  std::map<std::uint64_t, std::unique_ptr<Return>> expected;  // in the order in which they were posted
  std::vector<std::uint64_t> arrived;
  std::vector<std::string> failures;
};

struct JobQueue::State {
  explicit State(AtStop rule) : atStop(rule) {}

  const AtStop atStop;
  std::unique_ptr<Report> report;
  const std::shared_ptr<Returns> returns = std::make_shared<Returns>();

  std::mutex lock;  // guards what follows
  std::condition_variable changed;
  std::deque<std::unique_ptr<Job>> waiting, behind;
  bool held = false, stopping = false;
  bool open = false;  // the thread takes jobs
  Thread thread;

  bool isEmpty() const { return waiting.empty() && behind.empty(); }
  // The caller holds the lock and has checked that a job is there. Jobs from behind get their turn
  // only when waiting is empty.
  std::unique_ptr<Job> takeNext() {
    auto& from = waiting.empty() ? behind : waiting;
    std::unique_ptr<Job> job = std::move(from.front());
    from.pop_front();
    return job;
  }
};

// --- the way back ---

JobQueue::Ticket::~Ticket() {
  if (!returns_) return;  // moved on
  const std::lock_guard lock(returns_->lock);
  returns_->arrived.push_back(number_);
}

JobQueue::Ticket JobQueue::expect(std::unique_ptr<Return> next) {
  const std::shared_ptr<Returns>& returns = state_->returns;
  const std::lock_guard lock(returns->lock);
  returns->expected[++returns->last] = std::move(next);
  return {returns, returns->last};
}

void JobQueue::deliver() {
  std::vector<std::unique_ptr<Return>> ready;
  std::vector<std::string> failures;
  {
    Returns& returns = *state_->returns;
    const std::lock_guard lock(returns.lock);
    failures.swap(returns.failures);
    for (const std::uint64_t number : std::exchange(returns.arrived, {}))
      if (auto found = returns.expected.extract(number)) ready.push_back(std::move(found.mapped()));
  }
  if (state_->report)
    for (const std::string& failure : failures) state_->report->tell(failure);
  // Runs without the lock, because what follows may post again, and expect takes the same lock.
  for (const std::unique_ptr<Return>& next : ready) next->run(false);
}

void JobQueue::cancelResults() {
  std::map<std::uint64_t, std::unique_ptr<Return>> cancelled;
  {
    const std::lock_guard lock(state_->returns->lock);
    // Emptying the map first means that a ticket arriving later finds no entry, so nothing runs
    // twice.
    cancelled.swap(state_->returns->expected);
  }
  for (const auto& [number, next] : cancelled) next->run(true);
}

// --- the queue ---

JobQueue::JobQueue(AtStop atStop) : state_(std::make_unique<State>(atStop)) {}

JobQueue::~JobQueue() {
  askToStop();
  state_->thread.join();
}

void JobQueue::setReport(std::unique_ptr<Report> report) {
  state_->report = std::move(report);
}

void JobQueue::add(std::unique_ptr<Job> job, Place place) {
  {
    const std::lock_guard lock(state_->lock);
    // Once the thread has ended after a stop, the job is destroyed unrun; its ticket still
    // reports. While the thread is open, jobs are still accepted.
    if (state_->stopping && !state_->open) return;
    auto& line = place == Place::behind ? state_->behind : state_->waiting;
    // Two calls of postFirst, A and then B, leave B in front of A.
    line.insert(place == Place::first ? line.begin() : line.end(), std::move(job));
    if (!state_->held && !state_->open) state_->open = state_->thread.start([this] { run(); });
    if (state_->held || state_->open) {
      state_->changed.notify_all();
      return;
    }
  }
  // The job stays in its line and runs as soon as a later one gets a thread.
  fail("no thread for background work");  // the next job tries again
}

bool JobQueue::someoneWaits() const {
  const std::lock_guard lock(state_->lock);
  return !state_->waiting.empty();
}

void JobQueue::run() {
  State& state = *state_;
  std::unique_lock lock(state.lock);
  for (;;) {
    state.changed.wait(lock, [&] { return state.stopping || !state.isEmpty(); });
    if (state.stopping && state.atStop == AtStop::drop) {
      // Destroying the jobs lets their tickets report, so deliver hands out empty results for
      // them.
      state.waiting.clear();
      state.behind.clear();
    }
    if (state.isEmpty()) break;
    std::unique_ptr<Job> job = state.takeNext();
    // Released while the job runs, so that others can post and a job can post itself.
    lock.unlock();
    runOne(std::move(job));
    lock.lock();
  }
  // Set under the same lock that found the lines empty, so add cannot leave a job to a thread that
  // is about to end.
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
  // The job that threw is destroyed after this, so its failure is on record before its empty
  // result arrives.
  fail(failure);
}

void JobQueue::fail(const std::string& text) {
  const std::lock_guard lock(state_->returns->lock);
  state_->returns->failures.push_back(text);
}

// Belongs before the first post, since a thread that already runs would go on taking jobs.
void JobQueue::holdJobs() {
  const std::lock_guard lock(state_->lock);
  state_->held = true;
}

bool JobQueue::runWaiting() {
  for (bool ran = false;; ran = true) {
    std::unique_ptr<Job> job;
    {
      const std::lock_guard lock(state_->lock);
      if (state_->isEmpty()) return ran;
      job = state_->takeNext();
    }
    runOne(std::move(job));
    // Delivered after each job, so that follow-up jobs posted by a result run in this same loop.
    deliver();
  }
}

void JobQueue::askToStop() {
  const std::lock_guard lock(state_->lock);
  state_->stopping = true;
  state_->changed.notify_all();
}

bool JobQueue::joinUntil(double nowSeconds) {
  const bool ended = state_->thread.joinUntil(nowSeconds);
  // Results that made it back are delivered first; only the rest is cancelled. The thread ends
  // only if askToStop was called before.
  deliver();
  cancelResults();
  return ended;
}

}  // namespace pvw
