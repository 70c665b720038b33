#pragma once
#include <cstdint>
#include <functional>
#include <map>
#include <vector>

namespace pv::mp {

// Actions that wait for their time on a clock that is handed in. Whoever owns them asks runDue for the next
// one; an action may add and cancel timers. One thread.
class Timers {
 public:
  explicit Timers(std::function<double()> clock) : clock_(std::move(clock)) {}

  void after(double delay, std::function<void()> action);
  // Answers an id for cancel. Beats that were missed are left out, not caught up.
  int every(double firstDelay, double interval, std::function<void()> action);
  void cancel(int& id);  // and sets it to 0; 0 is no timer

  double nextDeadline() const;  // infinite without a timer
  bool runDue();                // the earliest that is due; false when there is none

 private:
  struct Entry {
    double due = 0;
    std::uint64_t number = 0;  // of two that are due at once the older one runs first
    int repeating = 0;
    std::function<void()> action;
  };
  struct Repeating {
    double interval = 0;
    std::function<void()> action;
  };
  void add(double due, int repeating, std::function<void()> action);

  std::function<double()> clock_;
  std::vector<Entry> entries_;
  std::map<int, Repeating> repeating_;
  std::uint64_t lastNumber_ = 0;
  int lastId_ = 0;
};

}  // namespace pv::mp
