#pragma once
#include <condition_variable>
#include <cstdint>
#include <deque>
#include <mutex>
#include <optional>
#include <stop_token>
#include <string>
#include <vector>

#include "live/live_view.h"

namespace pvw {

// A picture of the window on its way into the stream.
struct StreamFrame {
  std::vector<std::uint8_t> rgba;  // packed rows of red, green, blue and 255
  int width = 0, height = 0;
  double time = 0;  // when it was drawn; seconds
};

// How a stream goes.
struct StreamProgress {
  LiveView::State state = LiveView::State::Idle;
  LiveView::Health health = LiveView::Health::Good;
  double liveSince = 0;  // seconds; when this stream first went live, 0 until then
  double kbps = 0;       // as sent
  std::string message = {};
};

// What the main thread and the stream's thread share. The one gives pictures, the other takes them and says
// how it goes; neither waits for the other, but for the next picture.
class StreamBoard {
 public:
  StreamProgress progress() const;
  template <typename Change>
  void change(Change change) {
    const std::lock_guard lock(mutex_);
    change(progress_);
  }

  void put(StreamFrame frame);  // the oldest goes when three wait
  StreamFrame spare();          // an old one, for its memory
  // Waits at most 10 ms.
  std::optional<StreamFrame> take(const std::stop_token& stop);
  void giveBack(StreamFrame frame);
  void dropFrames();

 private:
  mutable std::mutex mutex_;
  std::condition_variable_any arrived_;
  std::deque<StreamFrame> waiting_;
  std::vector<StreamFrame> spares_;
  StreamProgress progress_;
};

}  // namespace pvw
