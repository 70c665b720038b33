#pragma once
#include <cstdint>
#include <deque>
#include <string>
#include <vector>

namespace pvw {

using RequestNumber = std::uint32_t;  // 0: nothing was asked for

// What became of something that a screen asked for.
struct Outcome {
  enum State { None, Waiting, Done, Refused } state = None;
  std::string text = {};  // for the rider: why it was refused, or what was done
  std::string made = {};  // the id of what came out of it
};

// The outcomes that screens may still ask for. A request gets one.
class Outcomes {
 public:
  RequestNumber next() { return ++last_; }
  void set(RequestNumber request, Outcome outcome);
  const Outcome& of(RequestNumber request);
  // Once a frame, when all screens are drawn: the texts that none of them has asked for.
  std::vector<std::string> takeUnheard();

 private:
  struct Known {
    RequestNumber request;
    Outcome outcome;
    bool heard = false;
  };
  RequestNumber last_ = 0;
  std::deque<Known> known_;  // the newest last; old ones are forgotten
};

}  // namespace pvw
