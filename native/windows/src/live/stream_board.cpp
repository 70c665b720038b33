/*
 * Hands pictures from the main thread to the stream's thread under one mutex, and keeps used ones
 * so that their memory can serve again. When the taker falls behind, old pictures give way and the
 * giver doesn't wait for room.
 */
#include "live/stream_board.h"

#include <chrono>
#include <utility>

namespace pvw {
namespace {

constexpr std::size_t mostWaiting = 3, mostSpares = 4;

}  // namespace

StreamProgress StreamBoard::progress() const {
  const std::lock_guard lock(mutex_);
  return progress_;
}

void StreamBoard::put(StreamFrame frame) {
  {
    const std::lock_guard lock(mutex_);
    // With pictures 1, 2 and 3 waiting, a fourth leaves 2, 3 and 4.
    while (waiting_.size() >= mostWaiting) {
      spares_.push_back(std::move(waiting_.front()));
      waiting_.pop_front();
    }
    waiting_.push_back(std::move(frame));
  }
  arrived_.notify_one();
}

StreamFrame StreamBoard::spare() {
  const std::lock_guard lock(mutex_);
  if (spares_.empty()) return {};
  StreamFrame frame = std::move(spares_.back());
  spares_.pop_back();
  return frame;
}

std::optional<StreamFrame> StreamBoard::take(const std::stop_token& stop) {
  std::unique_lock lock(mutex_);
  // Gives up after 10 ms, so that the caller can tend its connection between pictures.
  if (!arrived_.wait_for(lock, stop, std::chrono::milliseconds(10), [&] { return !waiting_.empty(); }))
    return {};
  StreamFrame frame = std::move(waiting_.front());
  waiting_.pop_front();
  return frame;
}

void StreamBoard::giveBack(StreamFrame frame) {
  const std::lock_guard lock(mutex_);
  if (spares_.size() < mostSpares) spares_.push_back(std::move(frame));
}

void StreamBoard::dropFrames() {
  const std::lock_guard lock(mutex_);
  waiting_.clear();
}

}  // namespace pvw
