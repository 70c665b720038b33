#pragma once
#include <functional>
#include <memory>
#include <string>

namespace platform {

// One running program a user: whoever has the name listens, and a later start hands over what it was asked to
// do.
class Instance {
 public:
  Instance();
  ~Instance();  // releases

  // Whether this process has the name now. When the system offers no way to tell, it counts as the first.
  bool acquire(const std::string& name);

  // Calls received with each text handed over ("" when there was none), on a thread of its own: it may only
  // queue an event. What came since acquire() is not lost.
  void listen(std::function<void(const std::string&)> received);

  // A start from now on is a first one. Waits for received to return.
  void release();

 private:
  struct State;
  std::unique_ptr<State> state_;
};

// Gives the text to the process that has the name; false when nobody answers to it. One that is there but
// busy for longer than timeoutMs still counts and reads the text later.
[[nodiscard]] bool handOver(const std::string& name, const std::string& text, int timeoutMs);

}  // namespace platform
