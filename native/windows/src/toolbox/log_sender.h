#pragma once
#include <condition_variable>
#include <memory>
#include <mutex>
#include <stop_token>
#include <string>

#include "platform/http.h"
#include "pv/base/json.h"
#include "toolbox/thread.h"

namespace pvw {

// Writes and posts the session's documents on a thread of its own, so that nobody ever waits for it. Each
// document holds all that the ones before it held: one that still waits gives way to a newer one, and nothing
// is tried twice.
class LogSender {
 public:
  struct Document {
    int number = 0;    // from 1, rising
    pv::Json content;  // its own: nobody changes it any more
    bool byHand = false;  // the rider waits for it: tried whatever the network is said to be
  };
  enum class Outcome { waiting, delivered, failed };

  LogSender();
  ~LogSender();

  // Before the first document. Without a server or a network every document fails.
  void connect(const std::string& baseUrl, bool offline);
  void send(Document document);
  void stop();  // cancels what is still in flight

  int delivered() const;                // the newest document that the server took; 0 when none was
  Outcome outcomeOf(int number) const;  // of that document, or of a newer one that went in its place
  bool waitIdle(double seconds) const;  // whether nothing waits and nothing is in flight

 private:
  void run();
  int post(const Document& document);  // the status, 0 without an answer

  mutable std::mutex lock_;
  mutable std::condition_variable changed_;
  Document waiting_;  // number 0: none
  bool busy_ = false;
  int finished_ = 0, delivered_ = 0;
  std::stop_source stop_;
  std::unique_ptr<platform::HttpClient> server_;  // null: every document fails
  Thread thread_;
};

}  // namespace pvw
