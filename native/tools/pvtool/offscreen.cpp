/*
 * Opens a GPU device as the command line asks and gives a texture to draw on without a window.
 * make() comes first, as it creates both the texture and the command list; the caller records its
 * drawing, and take() ends the list and fetches the pixels.
 */
#include "offscreen.h"

#include <cstdio>

#include "platform/error.h"

namespace gpu = platform::gpu;

namespace {
std::string textOf(gpu::Code code) {
  return code == 0 ? "" : platform::errorText(code);
}
}  // namespace

std::string openDevice(tools::Arguments& arguments, gpu::Device& device) {
  gpu::DeviceOptions options;
  options.software = arguments.flag("--warp");
  options.validation = arguments.flag("--validate");
  std::vector<std::string> notes;
  const gpu::Code code = gpu::openDevice(options, device, notes);
  for (const std::string& note : notes) std::fprintf(stderr, "%s\n", note.c_str());
  return textOf(code);
}

std::string Offscreen::make(gpu::Device& device, int width, int height) {
  gpu::TextureDesc desc;
  desc.name = "picture";
  desc.format = gpu::Format::bgra8;
  desc.width = static_cast<std::uint32_t>(width);
  desc.height = static_cast<std::uint32_t>(height);
  desc.target = true;
  commands = gpu::Commands(device, "picture");
  return textOf(device.makeTexture(desc, target));
}

std::string Offscreen::take(std::vector<std::uint8_t>& rgba) {
  gpu::Readback picture;
  // The copy is recorded behind the drawing. The pixels are taken only after finish() has
  // succeeded; otherwise its code is the answer.
  commands.read(target, picture);
  const gpu::Code code = commands.finish();
  return textOf(code ? code : picture.take(rgba, true));
}
