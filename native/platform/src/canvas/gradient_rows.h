#pragma once
#include <cstdint>
#include <optional>
#include <unordered_map>
#include <vector>

#include "platform/canvas.h"

namespace platform {

// Gradients as rows of one picture, found again by their stops.
class GradientRows {
 public:
  static constexpr int width = 512;  // texels: enough to tell 127 stops apart
  static constexpr int count = 256;

  std::optional<int> find(const Gradient& gradient);             // none when the picture is full
  bool takeChanged();                                            // since the last call
  const std::uint8_t* pixels() const { return pixels_.data(); }  // RGBA, premultiplied

  bool full() const { return rows_.size() >= count; }
  void clear();  // between frames only

 private:
  std::unordered_map<std::uint64_t, int> rows_;
  std::vector<std::uint8_t> pixels_ = std::vector<std::uint8_t>(std::size_t{4} * width * count);
  bool changed_ = false;
};

}  // namespace platform
