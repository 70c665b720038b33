#pragma once
#include <functional>
#include <string>

#include "platform/dialogs.h"
#include "ui/outcomes.h"

namespace pv {
class RideStore;
}

namespace pvw {

class JobQueue;
class TrainingLogLink;

// What the program lends the history. Whatever is missing is skipped.
struct HistoryHost {
  pv::RideStore* rideStore = nullptr;
  TrainingLogLink* trainingLog = nullptr;
  bool offline = false;  // no request is ever posted

  JobQueue* worker = nullptr;  // makes the requests, and reads the rides' files
  std::function<void(RequestNumber request, Outcome outcome)> answer;  // to the screen that asked

  std::function<void(const std::string& text)> onNotice;  // for the rider, wherever he is

  // Whether the network is there and no ride is disturbed: what isn't urgent waits for it. Missing: always.
  std::function<bool()> mayAskAgain;

  std::function<platform::DialogOwner()> dialogOwner;

  // Clocks, so that tests bring their own: seconds from any origin, and milliseconds since 1970.
  std::function<double()> seconds;
  std::function<double()> wallMs;
};

}  // namespace pvw
