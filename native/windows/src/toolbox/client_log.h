#pragma once
#include <mutex>
#include <string>

#include "pv/base/json.h"
#include "toolbox/log_sender.h"

namespace pvw {

// What happened in this run of the program: time-stamped events, the rider's notes, and on which machine.
// Each document that goes to the backend holds all of it, so a lost one loses nothing. From any thread.
//
// Passwords, keys, sessions and tokens never come in here: payloads are made member by member.
class ClientLog {
 public:
  ClientLog();

  // Gives the session and this installation their names. folder holds install.json, which is only written
  // when the log is on. Main thread, once, as are the two members below.
  void startSession(const std::string& folder, const pv::Json& device);
  bool enabled = false;  // whether documents go out without the rider's wish
  LogSender sender;

  // Records {"t": milliseconds, "k": kind, "p": where the rider is} with the members of fields behind them.
  // The log takes fields over: nobody may change that document afterwards.
  void event(const std::string& kind, pv::Json fields = pv::Json::object());
  void error(const std::string& text);  // the event "error" with its text
  void addNote(const std::string& text, bool duringRide);  // once, however often it is sent

  // The ride that later records and reports belong to.
  void setRide(const std::string& world, const std::string& tier);
  void clearRide();

  // Queues all that is known now. Answers the document's number, 0 when the log is off.
  int send(const std::string& reason);
  int sendNote();  // whether the log is on or off

  pv::Json document(const std::string& reason);  // as it goes out, a copy; takes the next number
  pv::Json events() const;                       // an array of its own
  std::string sessionId() const;
  std::string installId() const;

 private:
  void add(const std::string& kind, const pv::Json& fields);
  void count(const std::string& kind, const pv::Json& fields);
  pv::Json summary() const;
  pv::Json build(const std::string& reason);
  int queue(const std::string& reason, bool byHand);

  mutable std::mutex lock_;
  double start_ = 0;  // seconds
  std::string startedAt_, sessionId_, installId_;
  std::string path_ = "/";
  pv::Json device_, journey_, ride_;
  pv::Json events_ = pv::Json::array(), notes_ = pv::Json::array();
  int number_ = 0;  // of documents built

  int errors_ = 0, rides_ = 0, scenesReady_ = 0, fpsSamples_ = 0;
  double fpsTotal_ = 0, fpsLeast_ = 0;
};

// Letters and digits that cannot be mistaken for each other.
std::string randomId(std::size_t length);

}  // namespace pvw
