#pragma once
#include <cstdint>
#include <optional>

#include "picture/pass_timer.h"

namespace pvw {

// How long the card works on each whole frame of a ride. A frame is read three frames later and never waited
// for: one that is not done by then is left out. Without a source every call does nothing. Main thread.
class GpuFrameTimer {
 public:
  static constexpr std::uint32_t slotCount = 4;
  static constexpr std::uint32_t stampCount = slotCount * 2;

  void setSource(StampSource* source) { source_ = source; }

  void beginFrame();
  void endFrame();

  double lastMs() const { return lastMs_; }  // 0 before the first
  std::optional<double> takeMean();          // of the frames since the last call

 private:
  StampSource* source_ = nullptr;
  std::uint32_t frame_ = 0;  // that have ended
  double lastMs_ = 0, sumMs_ = 0;
  std::uint32_t samples_ = 0;
};

}  // namespace pvw
