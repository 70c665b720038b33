#pragma once
#include <memory>
#include <string>
#include <utility>

namespace pvw {

// Slow work off the main thread: one thread runs the jobs one after the other, in the order in which they
// were posted. A job takes copies in and hands its result back through a queue that the main thread empties.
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
    add(std::make_unique<JobOf<F>>(std::move(job)), false);
  }
  template <typename F>
  void postFirst(F job) {  // before those that wait
    add(std::make_unique<JobOf<F>>(std::move(job)), true);
  }

  // Called on the queue's thread with the text of what a job threw; the next job runs all the same. To be set
  // before the first job. Without it exceptions are forgotten.
  template <typename F>
  void onFailure(F report) {
    setReport(std::make_unique<ReportOf<F>>(std::move(report)));
  }

  // For captures, which need the results before they draw: no thread is started, and runWaiting runs all jobs
  // on the calling thread, also those that are posted meanwhile.
  void holdJobs();
  void runWaiting();

  bool busy() const;  // a job runs on the thread

  void askToStop();  // returns at once
  bool joinUntil(
      double nowSeconds);  // whether the thread had ended by then, on the clock of platform/clock.h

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
  struct State;

  void add(std::unique_ptr<Job> job, bool first);
  void setReport(std::unique_ptr<Report> report);
  void run();
  void runOne(std::unique_ptr<Job> job);

  std::unique_ptr<State> state_;
};

}  // namespace pvw
