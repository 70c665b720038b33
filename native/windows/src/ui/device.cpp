/*
 * Starts the canvas on a graphics device, creating it only the first time, and resets the
 * pictures' numbers; a failure is returned as false and kept in error unless an earlier one stands
 * there.
 */
#include "ui/ui_impl.h"

namespace pvw {

bool Ui::createDevice(const platform::gpu::Device& device, platform::gpu::Commands& commands) {
  if (!impl->canvas) impl->canvas = platform::createGpuCanvas();
  for (Impl::Picture& picture : impl->images) picture.number = -1;  // they went with the old device
  const std::string failure = impl->canvas->start(device, commands);
  if (error.empty()) error = failure;
  return failure.empty();
}

}  // namespace pvw
