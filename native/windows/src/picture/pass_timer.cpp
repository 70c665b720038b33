/*
 * Times passes by stamps at their borders. Between beginFrame and endFrame each mark writes a
 * stamp into the frame's slot, and endFrame adds a closing one, so n passes take n + 1 stamps.
 * endFrame then tries the older slots without waiting, and collect turns a complete set into
 * milliseconds for lastFrame_ and both sums.
 */
#include "picture/pass_timer.h"

#include <algorithm>
#include <string_view>

#include "platform/error.h"

namespace pvw {

namespace {

// Passes of the same name are added up, in the place of the first.
void addTime(std::vector<PassTime>& passes, std::string_view name, double ms) {
  const auto at =
      std::find_if(passes.begin(), passes.end(), [&](const PassTime& pass) { return pass.name == name; });
  if (at != passes.end()) {
    at->ms += ms;
  } else {
    passes.push_back({std::string(name), ms});
  }
}

// With 32 marks a slot takes 33 stamps, so slot 2 begins at 66.
constexpr std::uint32_t firstStamp(std::uint32_t slot) {
  return slot * (PassTimer::maxMarks + 1);
}

}  // namespace

void PassTimer::beginFrame() {
  if (!source_) return;
  Slot& slot = slots_[frame_ % slotCount];
  slot.count = 0;
  // What the slot still held from five frames before is dropped unread.
  slot.ready = false;
  active_ = true;
}

void PassTimer::mark(const char* name) {
  if (!source_ || !active_) return;
  const std::uint32_t number = frame_ % slotCount;
  Slot& slot = slots_[number];
  // Further passes get no stamp; their time goes to the last one that fitted.
  if (slot.count == maxMarks) return;
  source_->stamp(firstStamp(number) + slot.count);
  slot.names[slot.count++] = name;
}

void PassTimer::endFrame() {
  if (!source_ || !active_) return;
  const std::uint32_t number = frame_ % slotCount;
  source_->stamp(firstStamp(number) + slots_[number].count);
  slots_[number].ready = slots_[number].count > 0;
  active_ = false;
  frame_++;
  // frame_ now points at the oldest slot, so frames are read from old to new and lastFrame_ ends
  // with the newest. The slot just closed is left out.
  for (std::uint32_t i = 0; i < slotCount - 1; i++) collect((frame_ + i) % slotCount, false);
}

void PassTimer::collectAll() {
  for (std::uint32_t i = 0; i < slotCount; i++) collect((frame_ + i) % slotCount, true);
}

bool PassTimer::collect(std::uint32_t number, bool wait) {
  Slot& slot = slots_[number];
  if (!source_ || !slot.ready) return false;
  std::array<std::uint64_t, maxMarks + 1> ticks = {};
  for (std::uint32_t i = 0; i <= slot.count; i++) {
    // A single stamp that is not there yet leaves the slot ready, to be tried again later.
    if (source_->read(firstStamp(number) + i, wait, ticks[i]) != platform::errorNone) return false;
  }
  slot.ready = false;
  const double frequency = source_->frequency();
  if (!(frequency > 0)) return true;
  lastFrame_.clear();
  for (std::uint32_t i = 0; i < slot.count; i++) {
    // Unsigned ticks that ran backwards would wrap to a huge time.
    const std::uint64_t took = ticks[i + 1] < ticks[i] ? 0 : ticks[i + 1] - ticks[i];
    addTime(lastFrame_, slot.names[i], static_cast<double>(took) * 1000 / frequency);
  }
  for (Sums* sums : {&period_, &run_}) {
    for (const PassTime& pass : lastFrame_) addTime(sums->passes, pass.name, pass.ms);
    sums->frames++;
  }
  return true;
}

double PassTimer::sumBefore(const char* name) const {
  double sum = 0;
  for (const PassTime& pass : lastFrame_) {
    if (pass.name == name) break;
    sum += pass.ms;
  }
  return sum;
}

std::vector<PassTime> PassTimer::Sums::averages() const {
  std::vector<PassTime> result = passes;
  // Divides by all collected frames: 2 ms in one frame of four gives 0.5. Without frames there are
  // no passes to divide.
  for (PassTime& pass : result) pass.ms /= frames;
  return result;
}

std::vector<PassTime> PassTimer::takeAverages() {
  std::vector<PassTime> result = period_.averages();
  period_ = {};
  return result;
}

std::vector<PassTime> PassTimer::runAverages() const {
  return run_.averages();
}

bool GpuStamps::create(const platform::gpu::Device& device, platform::gpu::Commands& commands,
                       std::uint32_t count) {
  device_ = device;
  commands_ = &commands;
  return device_.makeTimestamps(count, stamps_) == platform::errorNone;
}

}  // namespace pvw
