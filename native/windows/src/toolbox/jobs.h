#pragma once
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <type_traits>
#include <utility>
#include <variant>

namespace pvw {

// What a job hands to the main thread: nothing when it threw, was dropped or cancelled. Of a job without a result it
// says only whether it ran.
template <typename R>
using JobResult = std::optional<std::conditional_t<std::is_void_v<R>, std::monostate, R>>;

// Slow work off the main thread: one thread runs the jobs one after the other, in the order in which they
// were posted. A job takes copies in and returns a record.
class JobQueue {
 public:
  enum class AtStop {
    finish,  // jobs that wait are run first: uploads and other account work
    drop,    // they are forgotten: downloads that the next start repeats
  };
  explicit JobQueue(AtStop atStop);
  ~JobQueue();  // stops, and waits for the job that runs

  // From any thread. The first job starts the thread.
  template <typename F>
  void post(F job) {
    add(std::make_unique<JobOf<F>>(std::move(job)), Place::inOrder);
  }
  template <typename F>
  void postFirst(F job) {  // before those that wait
    add(std::make_unique<JobOf<F>>(std::move(job)), Place::first);
  }
  template <typename F>
  void postBehind(F job) {  // for when no other job waits: what the program does of its own accord
    add(std::make_unique<JobOf<F>>(std::move(job)), Place::behind);
  }
  bool someoneWaits() const;  // a job of many steps from postBehind ends early then; from any thread

  // With the way back: then(JobResult) runs on the main thread, in deliver, exactly once whatever happens to the job.
  // The queue's thread never touches what then holds.
  template <typename F, typename Then>
  void post(F job, Then then) {
    post(withReturn(std::move(job), std::move(then)));
  }
  template <typename F, typename Then>
  void postFirst(F job, Then then) {
    postFirst(withReturn(std::move(job), std::move(then)));
  }
  template <typename F, typename Then>
  void postBehind(F job, Then then) {
    postBehind(withReturn(std::move(job), std::move(then)));
  }

  // --- on the main thread ---

  void deliver();  // what has come back since the last call
  // What is still on its way comes back now, as cancelled: the rider who asked has left, or the program ends. A job that
  // runs goes on.
  void cancelResults();

  // Called by deliver with the text of what a job threw; the next job ran all the same.
  template <typename F>
  void onFailure(F report) {
    setReport(std::make_unique<ReportOf<F>>(std::move(report)));
  }

  // For captures, which need the results before they draw: no thread is started, and runWaiting runs all jobs
  // on the calling thread, also those that are posted meanwhile. False when there were none.
  void holdJobs();
  bool runWaiting();

  void askToStop();  // returns at once
  // Whether the thread had ended by then, on the clock of platform/clock.h. Every result has come back, or is cancelled.
  bool joinUntil(double nowSeconds);

 private:
  struct Job {
    virtual ~Job() = default;
    virtual void run() = 0;
  };
  template <typename F>
  struct JobOf : Job {
    explicit JobOf(F function) : f(std::move(function)) {}
    void run() override { f(); }
    F f;
  };
  struct Report {
    virtual ~Report() = default;
    virtual void tell(const std::string& text) = 0;
  };
  template <typename F>
  struct ReportOf : Report {
    explicit ReportOf(F function) : f(std::move(function)) {}
    void tell(const std::string& text) override { f(text); }
    F f;
  };
  // Runs what follows a job. Lives and dies on the main thread.
  struct Return {
    virtual ~Return() = default;
    virtual void run(bool cancelled) = 0;
  };
  template <typename Result, typename Then>
  struct ReturnOf : Return {
    ReturnOf(std::shared_ptr<Result> from, Then next) : result(std::move(from)), then(std::move(next)) {}
    void run(bool cancelled) override { then(cancelled ? Result() : std::move(*result)); }
    const std::shared_ptr<Result> result;  // the job's until its ticket is gone
    Then then;
  };
  struct Returns;
  // A job's right to one return: used when the job is destroyed, also if it never ran.
  class Ticket {
   public:
    Ticket(std::shared_ptr<Returns> returns, std::uint64_t number)
        : returns_(std::move(returns)), number_(number) {}
    Ticket(Ticket&&) = default;
    ~Ticket();

   private:
    std::shared_ptr<Returns> returns_;
    std::uint64_t number_;
  };
  struct State;

  template <typename F, typename Then>
  auto withReturn(F job, Then then) {
    using Result = JobResult<std::invoke_result_t<F&>>;
    const auto result = std::make_shared<Result>();
    Ticket ticket = expect(std::make_unique<ReturnOf<Result, Then>>(result, std::move(then)));
    return [job = std::move(job), result, ticket = std::move(ticket)]() mutable {
      if constexpr (std::is_void_v<std::invoke_result_t<F&>>) {
        job();
        result->emplace();
      } else {
        *result = job();
      }
    };
  }
  Ticket expect(std::unique_ptr<Return> next);
  enum class Place { first, inOrder, behind };
  void add(std::unique_ptr<Job> job, Place place);
  void setReport(std::unique_ptr<Report> report);
  void run();
  void runOne(std::unique_ptr<Job> job);
  void fail(const std::string& text);

  std::unique_ptr<State> state_;
};

}  // namespace pvw
