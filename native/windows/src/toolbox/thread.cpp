#include "toolbox/thread.h"

#include <condition_variable>
#include <mutex>
#include <system_error>
#include <thread>

#include "platform/clock.h"
#include "platform/crash.h"

namespace pvw {

struct Thread::State {
  std::thread thread;
  std::mutex lock;
  std::condition_variable changed;
  bool ended = false;
};

Thread::Thread() : state_(std::make_unique<State>()) {}
Thread::~Thread() {
  join();
}

bool Thread::run(std::unique_ptr<Body> body) {
  state_->ended = false;
  try {
    state_->thread = std::thread([state = state_.get(), body = std::move(body)]() mutable {
      platform::prepareThreadForCrash();
      body->run();
      body.reset();
      const std::lock_guard lock(state->lock);
      state->ended = true;
      state->changed.notify_all();
    });
  } catch (const std::system_error&) {
    return false;
  }
  return true;
}

bool Thread::started() const {
  return state_->thread.joinable();
}

bool Thread::joinUntil(double nowSeconds) {
  if (!started()) return true;
  {
    const std::chrono::duration<double> left(nowSeconds - platform::nowSeconds());
    std::unique_lock lock(state_->lock);
    if (!state_->changed.wait_for(lock, left, [this] { return state_->ended; })) return false;
  }
  join();
  return true;
}

void Thread::join() {
  if (started()) state_->thread.join();
}

}  // namespace pvw
