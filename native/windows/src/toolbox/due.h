#pragma once
#include <cstdint>
#include <limits>

#include "toolbox/turn.h"

namespace pvw {

// How long an exchange waits before its next turn, in seconds. All such pauses stand here; whether anything may be
// asked at all is mayAskAgain's to say (program/open_training.h).
struct Pause {
  double afterAnswer;  // since the last turn, when all went well; also the longest one
  double afterNone;    // since the first turn that got nowhere; then twice as long each time
};

inline constexpr Pause ridesPause = {600, 30};  // rides, deletions and charts; also what groups shall not see
inline constexpr Pause numbersPause = {600, 5};  // the rider's profile
inline constexpr Pause filesPause = {600, 30};   // of rides that came without training figures
// Events, races, tours and groups: a race that a friend starts now begins in five minutes.
inline constexpr Pause listsPause = {120, 60};
inline constexpr Pause builtWorldsPause = {60, 60};  // while the start page or Studio is shown

// When an exchange with a service has its next turn: after its pause, or as soon as the network is back. One for each
// exchange; seconds of any one clock.
class Due {
 public:
  explicit Due(Pause pause) : pause_(pause) {}

  void want() { wanted_ = true; }  // the rider has changed something: at once, whatever the pause
  bool wanted() const { return wanted_; }
  bool running() const { return running_; }
  bool now(double seconds) const;
  void began();
  // gotSomewhere: something has arrived, or nothing had to.
  void ended(double seconds, Reply worst, bool gotSomewhere);
  void ended(double seconds, const TurnEnd& turn) {
    ended(seconds, turn.worst, turn.gotSomewhere);
    if (turn.cutShort && turn.gotSomewhere) want();
  }
  void cancelled(double seconds) {  // nobody knows how far it came
    ended(seconds, Reply::taken, true);
    want();
  }

 private:
  bool lineIsBack() const;
  double retryPause() const;

  Pause pause_;
  bool wanted_ = false, running_ = false;
  double endedAt_ = -std::numeric_limits<double>::infinity();
  int lost_ = 0;               // turns in a row that got nowhere
  std::uint32_t returns_ = 0;  // of the network, before the first of them
};

}  // namespace pvw
