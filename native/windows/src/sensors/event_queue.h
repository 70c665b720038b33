#pragma once
#include <deque>
#include <mutex>
#include <string>
#include <vector>

#include "pv/base/json.h"

namespace pvw {

// Lines for the client's log, written by any thread and taken by the main one: a name, a blank and a compact
// object. When nobody takes them the oldest go.
class EventQueue {
 public:
  void push(const std::string& name, const pv::Json& object) { pushLine(name + " " + object.dump()); }
  void pushLine(std::string line);
  std::vector<std::string> take();

 private:
  static constexpr std::size_t most = 500;
  std::mutex lock_;
  std::deque<std::string> lines_;
};

}  // namespace pvw
