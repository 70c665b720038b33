#pragma once
#include <deque>
#include <mutex>
#include <string>
#include <vector>

#include "pv/base/json.h"

namespace pv {

// Lines for the client's log, written by any thread and taken by another: a name, a blank and a compact
// object. When nobody takes them the oldest go.
class EventQueue {
 public:
  explicit EventQueue(std::size_t most) : most_(most) {}

  void push(const std::string& name, const Json& object) { pushLine(name + " " + object.dump()); }
  void pushLine(std::string line);
  std::vector<std::string> take();

 private:
  std::size_t most_;
  std::mutex lock_;
  std::deque<std::string> lines_;
};

}  // namespace pv
