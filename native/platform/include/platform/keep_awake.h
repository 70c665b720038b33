#pragma once
#include <memory>

namespace platform {

// Keeps the machine from going to sleep by itself while the rider only pedals. Does nothing, quietly, where no
// desktop runs. The screen is the window's: Window::setKeepScreenOn.
class KeepAwake {
 public:
  KeepAwake();
  ~KeepAwake();  // lets it sleep again
  void set(bool on);

 private:
  struct Request;
  std::unique_ptr<Request> request_;
  bool on_ = false;
};

}  // namespace platform
