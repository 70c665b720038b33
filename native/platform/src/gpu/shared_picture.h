#pragma once
#include <cstddef>
#include <cstdint>
#include <memory>

#include "platform/window.h"

namespace platform::gpu {

// A picture in memory that the X server reads too. What the processor has drawn gets into the window by it: through
// the connection it would take as long as half of the drawing. One thread at a time.
class SharedPicture {
 public:
  // Null where there is no such memory: on another machine's display, under Wayland, with unusual colours.
  static std::unique_ptr<SharedPicture> open(const NativeWindow& window);
  virtual ~SharedPicture() = default;

  // Packed rows of blue, green, red and a byte that nobody looks at. False: there is no memory for a picture of this
  // size. Whoever owns the window hears when its display has ended.
  [[nodiscard]] virtual bool show(const std::byte* pixels, std::uint32_t width, std::uint32_t height) = 0;
};

}  // namespace platform::gpu
