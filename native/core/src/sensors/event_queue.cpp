#include "pv/sensors/event_queue.h"

namespace pv {

void EventQueue::pushLine(std::string line) {
  const std::lock_guard lock(lock_);
  if (lines_.size() >= most_) lines_.pop_front();
  lines_.push_back(std::move(line));
}

std::vector<std::string> EventQueue::take() {
  const std::lock_guard lock(lock_);
  std::vector<std::string> taken(std::make_move_iterator(lines_.begin()),
                                 std::make_move_iterator(lines_.end()));
  lines_.clear();
  return taken;
}

}  // namespace pv
