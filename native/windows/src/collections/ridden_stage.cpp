#include "collections/ridden_stage.h"

#include "pv/base/text.h"

namespace pvw {
namespace {

constexpr double reportEveryS = 5;

}  // namespace

void RiddenStage::begin(const StageMoment& now, double fromM) {
  fromM_ = fromM;
  beganS_ = now.ridingS;
  nextReport_ = now.seconds + reportEveryS;
  key_ = now.world + pv::formatString("-%.0f", now.wallSeconds * 1000);
}

// The time is that of the whole stage: there is none before its end.
void RiddenStage::tell(const Report& report, double toM) {
  constexpr double fromStartM = 200;  // a ride begins a little behind the line
  RiddenStretch stretch{.world = last_->world, .key = key_, .fromM = fromM_, .toM = toM, .timeS = {}};
  stretch.lengthM = last_->lengthM;
  if (fromM_ <= fromStartM && toM >= last_->lengthM) stretch.timeS = last_->ridingS - beganS_;
  report(stretch);
}

void RiddenStage::follow(const StageMoment& now, const Report& report) {
  // The next lap, or the next stage of a long ride: the road behind was ridden to its end.
  const bool onward = last_ && (last_->world != now.world || last_->laps != now.laps);
  if (onward) {
    last_->ridingS = now.ridingS;
    tell(report, last_->lengthM);
  }
  if (!last_ || onward) {
    begin(now, onward ? 0 : now.alongM);
  } else if (now.seconds >= nextReport_) {
    last_ = now;
    nextReport_ = now.seconds + reportEveryS;
    return tell(report, now.alongM);
  }
  last_ = now;
}

void RiddenStage::end(Reached reached, const Report& report) {
  if (last_) tell(report, reached == Reached::end ? last_->lengthM : last_->alongM);
  last_.reset();
}

}  // namespace pvw
