#include "diagnostics/log_sender.h"

#include <chrono>
#include <utility>

#include "store/store.h"

namespace pvw {

LogSender::LogSender() = default;

LogSender::~LogSender() {
  stop();
}

void LogSender::stop() {
  {
    const std::lock_guard lock(lock_);
    stop_.request_stop();
  }
  changed_.notify_all();
  thread_.join();
}

void LogSender::connect(const std::string& baseUrl, bool offline) {
  store_ = std::make_unique<Store>(baseUrl, "", stop_.get_token());
  store_->offline = offline;
}

void LogSender::send(Document document) {
  {
    const std::lock_guard lock(lock_);
    if (stop_.stop_requested()) return;
    waiting_ = std::move(document);
    if (!thread_.started() && !thread_.start([this] { run(); })) {
      finished_ = std::exchange(waiting_, {}).number;
    }
  }
  changed_.notify_all();
}

int LogSender::delivered() const {
  const std::lock_guard lock(lock_);
  return delivered_;
}

LogSender::Outcome LogSender::outcomeOf(int number) const {
  const std::lock_guard lock(lock_);
  if (delivered_ >= number) return Outcome::delivered;
  return finished_ >= number ? Outcome::failed : Outcome::waiting;
}

bool LogSender::waitIdle(double seconds) const {
  std::unique_lock lock(lock_);
  return changed_.wait_for(lock, std::chrono::duration<double>(seconds),
                           [this] { return waiting_.number == 0 && !busy_; });
}

void LogSender::run() {
  std::unique_lock lock(lock_);
  for (;;) {
    changed_.wait(lock, [this] { return stop_.stop_requested() || waiting_.number > 0; });
    if (stop_.stop_requested()) return;
    const Document document = std::exchange(waiting_, {});
    busy_ = true;
    lock.unlock();
    const int status = store_ ? store_->postJson("/api/client-log", document.content.dump()) : 0;
    lock.lock();
    busy_ = false;
    finished_ = document.number;
    if (status >= 200 && status < 300) delivered_ = document.number;
    changed_.notify_all();
  }
}

}  // namespace pvw
