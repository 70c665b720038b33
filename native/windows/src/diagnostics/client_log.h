#pragma once
#include <mutex>
#include <string>

#include "pv/base/json.h"

namespace pvw {

// What happened in this run of the program, as time-stamped records: for the diagnostics and problem reports.
// From any thread.
class ClientLog {
 public:
  ClientLog();

  // Records {"t": milliseconds, "k": kind, "p": where the rider is} with the members of fields behind them.
  // The log takes fields over: nobody may change that document afterwards.
  void event(const std::string& kind, pv::Json fields = pv::Json::object());
  void error(const std::string& text);  // the event "error" with its text

  // The ride that later records and reports belong to.
  void setRide(const std::string& world, const std::string& tier);
  void clearRide();

  pv::Json events() const;  // an array of its own

 private:
  void add(const std::string& kind, const pv::Json& fields);

  mutable std::mutex lock_;
  double start_ = 0;  // seconds
  std::string path_ = "/";
  pv::Json ride_;
  pv::Json events_ = pv::Json::array();
};

}  // namespace pvw
