#pragma once
#include <algorithm>
#include <functional>
#include <string>

#include "toolbox/reply.h"

namespace pvw {

// How a turn ended, for its Due.
struct TurnEnd {
  Reply worst = Reply::taken;
  bool gotSomewhere = false;  // something has arrived, or nothing had to, or others had to be let by
  bool cutShort = false;      // all was well, and there was no time for the rest
};

// One turn of an exchange: what waits goes out one after the other, for as long as the service answers and nobody else
// waits. On the worker.
class Turn {
 public:
  // othersWait: for the worker, and the rider with them; may be empty.
  explicit Turn(double seconds, std::function<bool()> othersWait = {})
      : seconds_(seconds), othersWait_(std::move(othersWait)) {}

  void heard(Reply reply);
  bool goesOn();  // false from the first time on

  Reply worst() const { return worst_; }
  bool answered() const { return worst_ < Reply::signedOut; }  // by a service that knows the rider
  TurnEnd end(bool gotSomewhere) const { return {worst_, gotSomewhere || gaveWay_, cutShort_}; }

 private:
  const double seconds_;
  const std::function<bool()> othersWait_;
  double answeredAt_ = 0;  // a service that thinks for long at first must not use up the turn; 0: not yet
  int failedInARow_ = 0;
  Reply worst_ = Reply::taken;
  bool cutShort_ = false, gaveWay_ = false;
};

// Puts what ended the last turn to the end, or the others would never have theirs.
template <typename List, typename IdOf>
void beginBehind(List& waiting, const std::string& last, IdOf idOf) {
  const auto found = std::ranges::find(waiting, last, idOf);
  if (found != waiting.end()) std::rotate(waiting.begin(), found + 1, waiting.end());
}

}  // namespace pvw
