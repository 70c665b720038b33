#pragma once
#include <atomic>
#include <functional>
#include <mutex>
#include <stop_token>
#include <string>

#include "app/errors.h"
#include "app/thread.h"

namespace pvw {

enum class WorldLoadState {
  idle,
  loading,       // the thread prepares the world
  loaded,        // the main thread takes it over in its next turn
  failed,        // the errors say why
  failureShown,  // on the loading page, until the rider leaves it
};

// A world that is prepared on a thread of its own while the window keeps drawing. The thread hands over
// through the state alone; everything else of the program stays the main thread's.
class WorldLoad {
 public:
  // Answers whether the world is ready; leaves the reason in the errors when it is not. A stop ends its
  // downloads.
  using Prepare = std::function<bool(const std::stop_token& stop)>;

  // False, and nothing happens, while a world is being loaded.
  bool start(Errors& errors, Prepare prepare);
  bool started() const { return thread_.started(); }  // and not joined
  void join() { thread_.join(); }

  WorldLoadState state() const { return state_; }
  void setState(WorldLoadState state) { state_ = state; }

  void askToStop() { stop_.request_stop(); }
  bool joinUntil(double nowSeconds) { return thread_.joinUntil(nowSeconds); }

  // What the loading page shows. From any thread.
  struct Status {
    std::string text;
    double fraction = -1;  // -1: no figure
    std::string error;     // why the world could not be loaded
  };
  Status status() const;
  void setStatus(const std::string& text, double fraction = -1);
  void setError(const std::string& text);

 private:
  std::atomic<WorldLoadState> state_ = WorldLoadState::idle;
  std::stop_source stop_;
  mutable std::mutex lock_;
  Status status_;
  Thread thread_;  // the last member: it ends before what it uses
};

}  // namespace pvw
