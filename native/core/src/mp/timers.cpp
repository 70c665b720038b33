/*
 * Keeps single and repeating actions for a caller who polls: nextDeadline says when to come back,
 * and runDue runs at most one action a call, returning false when nothing is due. A repeating
 * action lives in repeating_, while entries_ holds only its next due time.
 */
#include "pv/mp/timers.h"

#include <algorithm>
#include <limits>
#include <tuple>

namespace pv::mp {

void Timers::add(double due, int repeating, std::function<void()> action) {
  // The rising number settles ties: entries due at the same time run in the order they were added.
  entries_.push_back({due, ++lastNumber_, repeating, std::move(action)});
}

void Timers::after(double delay, std::function<void()> action) {
  add(clock_() + delay, 0, std::move(action));
}

int Timers::every(double firstDelay, double interval, std::function<void()> action) {
  repeating_[++lastId_] = {interval, std::move(action)};
  add(clock_() + firstDelay, lastId_, {});
  return lastId_;
}

void Timers::cancel(int& id) {
  if (id == 0) return;
  repeating_.erase(id);
  std::erase_if(entries_, [&](const Entry& entry) { return entry.repeating == id; });
  id = 0;
}

double Timers::nextDeadline() const {
  double next = std::numeric_limits<double>::infinity();
  for (const Entry& entry : entries_) next = std::min(next, entry.due);
  return next;
}

bool Timers::runDue() {
  const double now = clock_();
  const auto first =
      std::ranges::min_element(entries_, {}, [](const Entry& e) { return std::tuple(e.due, e.number); });
  if (first == entries_.end() || first->due > now + 1e-9) return false;
  // Taken out before it runs, since the action may itself add or cancel entries.
  const Entry entry = std::move(*first);
  entries_.erase(first);
  if (entry.repeating == 0) {
    entry.action();
    return true;
  }
  const auto timer = repeating_.find(entry.repeating);
  if (timer == repeating_.end()) return true;
  const double next = entry.due + timer->second.interval;
  // Missed turns are skipped, not made up: due at 10 with an interval of 1 but run at 13.5, it
  // comes next at 14.5. Adding it before the action lets a cancel inside the action remove it.
  add(next <= now ? now + timer->second.interval : next, entry.repeating, {});
  const std::function<void()> action = timer->second.action;  // which may cancel its own timer
  action();
  return true;
}

}  // namespace pv::mp
