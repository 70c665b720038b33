/*
 * Stamps the start and end of each frame into a ring of slots and turns an older pair into
 * milliseconds, which takeMean averages and then clears.
 */
#include "picture/gpu_frame_timer.h"

#include "platform/error.h"

namespace pvw {
namespace {

// Frame 5 uses slot 1, so its stamps are 2 and 3.
constexpr std::uint32_t firstStamp(std::uint32_t frame) {
  return frame % GpuFrameTimer::slotCount * 2;
}

}  // namespace

void GpuFrameTimer::beginFrame() {
  if (source_) source_->stamp(firstStamp(frame_));
}

void GpuFrameTimer::endFrame() {
  if (!source_) return;
  source_->stamp(firstStamp(frame_) + 1);
  // Counting up first makes firstStamp point at the oldest slot: after frame 3 ends, frame 0 is
  // read.
  if (++frame_ < slotCount) return;
  std::uint64_t begun = 0, ended = 0;  // of the frame whose stamps the next one overwrites
  const double frequency = source_->frequency();
  if (source_->read(firstStamp(frame_), false, begun) != platform::errorNone ||
      source_->read(firstStamp(frame_) + 1, false, ended) != platform::errorNone || ended < begun ||
      !(frequency > 0)) {
    return;
  }
  lastMs_ = static_cast<double>(ended - begun) * 1000 / frequency;
  sumMs_ += lastMs_;
  samples_++;
}

std::optional<double> GpuFrameTimer::takeMean() {
  if (samples_ == 0) return std::nullopt;
  const double mean = sumMs_ / samples_;
  sumMs_ = 0;
  samples_ = 0;
  return mean;
}

}  // namespace pvw
