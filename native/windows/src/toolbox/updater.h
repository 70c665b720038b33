#pragma once
#include <mutex>
#include <optional>
#include <stop_token>
#include <string>

#include "platform/updater.h"
#include "toolbox/thread.h"

namespace pvw {

struct UpdateStatus {
  enum State { disabled, idle, checking, upToDate, downloading, ready, failed };
  State state = disabled;
  std::string current = {};    // the running version
  std::string available = {};  // what the feed has, when that is newer
  std::string error = {};
  int percent = 0;         // of the download
  bool installed = false;  // this copy can be replaced
};
const char* updateStateName(UpdateStatus::State state);  // "up-to-date"

// Looks for a newer release, downloads it beside the running one and puts it in place when the program ends.
class Updater {
 public:
  enum class Download { No, Yes };
  UpdateStatus checkNow(const std::string& feed, Download download);  // on this thread
  void startCheck(const std::string& feed);                           // on its own; one at a time
  UpdateStatus status() const;                                        // from any thread

  // The next start is the release that is ready. False when there is none, or error says why.
  bool apply();

  // A download that is stopped goes on with the next start.
  void askToStop() { stop_.request_stop(); }
  bool joinUntil(double nowSeconds) { return thread_.joinUntil(nowSeconds); }

 private:
  void check(const std::string& feed, Download download);
  template <typename Change>
  void change(Change make);

  mutable std::mutex mutex_;
  UpdateStatus status_;
  std::optional<platform::Release> release_;  // ready; written by the check alone
  std::stop_source stop_;
  Thread thread_;
};

// For scripts: what was found, as one line. Answers the exit code.
int runUpdateCheck(const std::string& feed, Updater::Download download);

}  // namespace pvw
