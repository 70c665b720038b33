#pragma once
#include <stop_token>
#include <string>

namespace pvw {

class StreamBoard;

// What a stream is started with; later changes of the settings don't touch it.
struct StreamPlan {
  std::string server, key;
  int width = 1280, height = 720, kbps = 3000;
  int silenceSeconds = 15;  // a line on which nothing arrives for so long is over
  bool goesOn = false;      // another one was live a moment ago
};

// The stream's thread: encodes the board's pictures and silence, sends them, and connects again when the line
// breaks. Returns after a stop, or with the board's state Failed and its reason.
void runStream(const StreamPlan& plan, StreamBoard& board, const std::stop_token& stop);

}  // namespace pvw
