#include "toolbox/turn.h"

#include "platform/clock.h"

namespace pvw {

void Turn::heard(Reply reply) {
  constexpr int mostFailed = 3;  // then it is the service, and not what was sent
  failedInARow_ = reply == Reply::failed ? failedInARow_ + 1 : 0;
  worst_ = std::max(worst_, failedInARow_ == mostFailed ? Reply::silent : reply);
  if (answeredAt_ == 0 && reply != Reply::silent) answeredAt_ = platform::nowSeconds();
}

bool Turn::goesOn() {
  if (!answered() || cutShort_) return false;
  gaveWay_ = othersWait_ && othersWait_();
  cutShort_ = gaveWay_ || (answeredAt_ > 0 && platform::nowSeconds() - answeredAt_ > seconds_);
  return !cutShort_;
}

}  // namespace pvw
