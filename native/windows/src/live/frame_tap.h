#pragma once
#include <array>

#include "platform/gpu.h"

namespace pvw {

class StreamBoard;

// Takes the window's pictures for the stream, 30 a second at most, without ever waiting for the graphics
// card. Main thread, before a picture is shown.
class FrameTap {
 public:
  void take(platform::gpu::Commands& commands, const platform::gpu::Texture& picture, StreamBoard& board,
            double now);
  void reset();  // what is under way is not wanted any more

 private:
  struct Slot {
    platform::gpu::Readback copy;
    bool pending = false;
    bool submitted = false;  // not in the frame that asked for it
    double time = 0;
  };

  std::array<Slot, 3> slots_;
  double next_ = 0;  // when the next picture is due
};

}  // namespace pvw
