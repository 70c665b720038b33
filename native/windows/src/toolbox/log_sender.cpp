/*
 * Posts log documents to a server from one worker thread, so that callers only fill a slot and go
 * on. send puts a document into waiting_, run takes it out and hands it to post without holding
 * the lock, and the result comes back as the numbers finished_ and delivered_, which outcomeOf
 * compares. lock_ guards these fields, and changed_ wakes both the worker and waitIdle.
 */
#include "toolbox/log_sender.h"

#include <chrono>
#include <utility>

#include "pv/base/url.h"
#include "toolbox/network.h"
#include "toolbox/reply.h"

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
  const pv::BaseUrl server = pv::parseBaseUrl(baseUrl);
  if (offline || server.none()) return server_.reset();
  constexpr platform::HttpTimeouts timeouts{30000, 30000, 60000};
  // The token ties the client's requests to stop_, which is how stop reaches one in flight. The
  // worker reads server_ without the lock, so it has to be settled before send starts the thread.
  server_ = std::make_unique<platform::HttpClient>(server, requestAgent, timeouts, stop_.get_token());
}

void LogSender::send(Document document) {
  {
    const std::lock_guard lock(lock_);
    if (stop_.stop_requested()) return;
    document.byHand |= waiting_.byHand;  // a note in it is in the newer one as well
    waiting_ = std::move(document);
    if (!thread_.started() && !thread_.start([this] { run(); })) {
      // Without a thread nothing will ever take the document, so it counts as finished and
      // outcomeOf answers failed instead of waiting.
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
  // With delivered_ at 2 and finished_ at 4, number 3 has failed and 5 still waits.
  return finished_ >= number ? Outcome::failed : Outcome::waiting;
}

bool LogSender::waitIdle(double seconds) const {
  std::unique_lock lock(lock_);
  return changed_.wait_for(lock, std::chrono::duration<double>(seconds),
                           [this] { return waiting_.number == 0 && !busy_; });
}

int LogSender::post(const Document& document) {
  if (!server_ || (networkBackoffActive() && !document.byHand)) return 0;
  const std::string text = document.content.dump();
  platform::HttpRequest request;
  request.method = "POST";
  request.target = "/api/client-log";
  request.headers = {{"content-type", "application/json"}};
  request.body = text;  // borrowed
  std::string said;
  request.onBody = [&said](std::string_view piece) {
    constexpr std::size_t enough = 1024;  // to know a hotel's page
    // said never grows past 1024, so the difference can't wrap: after 1000 bytes, a piece of 100
    // adds 24.
    said += piece.substr(0, enough - said.size());
    return true;
  };
  const platform::HttpResult answer = server_->send(request);
  return statusOf(answer, replyOf(answer, said));
}

void LogSender::run() {
  std::unique_lock lock(lock_);
  for (;;) {
    changed_.wait(lock, [this] { return stop_.stop_requested() || waiting_.number > 0; });
    if (stop_.stop_requested()) return;
    const Document document = std::exchange(waiting_, {});
    busy_ = true;
    lock.unlock();
    const int status = post(document);
    lock.lock();
    busy_ = false;
    finished_ = document.number;
    if (status >= 200 && status < 300) delivered_ = document.number;
    changed_.notify_all();
  }
}

}  // namespace pvw
