#pragma once
#include <sys/resource.h>

#include <csignal>

namespace support {

// For as long as it lives the system refuses more of something, as a full disk or a busy machine does.
class Shortage {
 public:
  Shortage(__rlimit_resource what, rlim_t most) : what_(what), handler_(std::signal(SIGXFSZ, SIG_IGN)) {
    getrlimit(what, &before_);
    const rlimit small = {most, before_.rlim_max};
    setrlimit(what, &small);
  }
  ~Shortage() {
    setrlimit(what_, &before_);
    std::signal(SIGXFSZ, handler_);
  }

 private:
  __rlimit_resource what_;
  rlimit before_;
  sighandler_t handler_;
};

}  // namespace support
