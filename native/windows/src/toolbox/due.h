#pragma once
#include <algorithm>

namespace pvw {

// How long the program waits before it asks for something again, or sends again what waits, in seconds. All
// such pauses stand here; whether anything may be asked at all is mayAskAgain's to say (program/open_training.h).
struct Pause {
  double afterAnswer;  // since the last one
  double afterNone;    // since the last try

  // lost: tries in a row without an answer. A server that breaks off every time is asked less and less often.
  bool isOver(double seconds, int lost) const {
    constexpr int mostDoublings = 5;
    if (lost == 0) return seconds > afterAnswer;
    return seconds >= std::min(afterAnswer, afterNone * (1 << std::min(lost - 1, mostDoublings)));
  }
};

inline constexpr Pause ridesPause = {600, 30};       // rides, deletions and charts that wait
inline constexpr Pause listsPause = {300, 60};       // events, races, tours and groups
inline constexpr Pause builtWorldsPause = {60, 60};  // while the start page is shown

}  // namespace pvw
