#include "live/frame_tap.h"

#include <algorithm>
#include <utility>

#include "live/stream_board.h"
#include "platform/error.h"

namespace pvw {
namespace {

constexpr double interval = 1 / 30.0;

}  // namespace

void FrameTap::reset() {
  slots_ = {};
  next_ = 0;
}

void FrameTap::take(platform::gpu::Commands& commands, const platform::gpu::Texture& picture,
                    StreamBoard& board, double now) {
  std::ranges::sort(slots_, {}, &Slot::time);  // a card that was late hands out several at once
  for (Slot& slot : slots_) {
    if (!slot.pending || !std::exchange(slot.submitted, true)) continue;
    StreamFrame frame = board.spare();
    const platform::gpu::Code code = slot.copy.take(frame.rgba, false);
    if (code == platform::errorStillDrawing) {
      board.giveBack(std::move(frame));
      continue;
    }
    slot.pending = false;
    if (code != 0) continue;
    frame.width = static_cast<int>(slot.copy.width());
    frame.height = static_cast<int>(slot.copy.height());
    frame.time = slot.time;
    board.put(std::move(frame));
  }

  if (now - next_ > 2 * interval) next_ = now;
  if (next_ > now + 0.002) return;
  const auto free =
      std::find_if(slots_.begin(), slots_.end(), [](const Slot& slot) { return !slot.pending; });
  if (free == slots_.end()) return;
  commands.read(picture, free->copy);
  free->pending = true;
  free->submitted = false;
  free->time = now;
  next_ += interval;
}

}  // namespace pvw
