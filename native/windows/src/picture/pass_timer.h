#pragma once
#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "platform/gpu.h"

namespace pvw {

// Where time stamps come from: the graphics card, or a test.
class StampSource {
 public:
  virtual ~StampSource() = default;
  virtual double frequency() const = 0;         // ticks a second
  virtual void stamp(std::uint32_t index) = 0;  // when the card gets here
  virtual platform::gpu::Code read(std::uint32_t index, bool wait, std::uint64_t& ticks) = 0;
};

struct PassTime {
  std::string name;
  double ms = 0;
};

// How long the card works on each named pass of a frame. Frames are read back one to four frames later, so
// that the program never waits for the card. Without a source every call does nothing. Main thread.
class PassTimer {
 public:
  static constexpr std::uint32_t maxMarks = 32;
  static constexpr std::uint32_t slotCount = 5;
  static constexpr std::uint32_t stampCount = slotCount * (maxMarks + 1);

  void setSource(StampSource* source) { source_ = source; }
  bool created() const { return source_ != nullptr; }

  void beginFrame();
  void mark(const char* name);  // a static text; begins a pass and ends the one before
  void endFrame();              // and takes what earlier frames have ready
  void collectAll();            // waits for every frame that is still out

  std::uint32_t frame() const { return frame_; }
  const std::vector<PassTime>& lastFrame() const { return lastFrame_; }  // in the order of the frame
  double sumBefore(const char* name) const;  // of the last frame's passes before the first of that name
  std::vector<PassTime> takeAverages();      // since the last call
  std::vector<PassTime> runAverages() const;

 private:
  struct Slot {
    std::array<const char*, maxMarks> names = {};
    std::uint32_t count = 0;
    bool ready = false;
  };
  struct Sums {
    std::vector<PassTime> passes;
    std::uint32_t frames = 0;
    std::vector<PassTime> averages() const;
  };

  bool collect(std::uint32_t number, bool wait);

  StampSource* source_ = nullptr;
  std::array<Slot, slotCount> slots_;
  std::uint32_t frame_ = 0;
  bool active_ = false;
  std::vector<PassTime> lastFrame_;
  Sums period_, run_;
};

// Stamps of a device, written into the commands of the frame.
class GpuStamps : public StampSource {
 public:
  // False when the card has no time stamps.
  [[nodiscard]] bool create(const platform::gpu::Device& device, platform::gpu::Commands& commands,
                            std::uint32_t count);

  double frequency() const override { return device_.timestampFrequency(); }
  void stamp(std::uint32_t index) override { commands_->stamp(stamps_, index); }
  platform::gpu::Code read(std::uint32_t index, bool wait, std::uint64_t& ticks) override {
    return device_.readTimestamp(stamps_, index, wait, ticks);
  }

 private:
  platform::gpu::Device device_;
  platform::gpu::Commands* commands_ = nullptr;
  platform::gpu::Timestamps stamps_;
};

}  // namespace pvw
