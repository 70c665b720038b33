#include "picture/targets.h"

namespace pvw {

using platform::gpu::Format;

bool Targets::create(RenderLog& log, std::uint32_t newWidth, std::uint32_t newHeight) {
  width = newWidth;
  height = newHeight;
  several = depth = resolve = nullptr;
  msaaSamples = 1;
  for (int samples = msaaRequested; samples > 1; samples /= 2) {
    const auto count = static_cast<std::uint32_t>(samples);
    if (!log.gpu.canDraw(Format::bgra8Srgb, count) || !log.gpu.canDraw(Format::depth32, count)) continue;
    msaaSamples = samples;
    break;
  }
  const auto make = [&](const char* name, Format format, int samples, platform::gpu::Texture& out) {
    platform::gpu::TextureDesc desc;
    desc.name = name;
    desc.width = width;
    desc.height = height;
    desc.format = format;
    desc.samples = static_cast<std::uint32_t>(samples);
    desc.target = true;
    return log.check(log.gpu.makeTexture(desc, out), name);
  };
  return make("resolve target", Format::bgra8Srgb, 1, resolve) &&
         log.check(log.gpu.makeView(resolve, Format::bgra8, shown), "resolve target in display colours") &&
         (msaaSamples == 1 || make("multisampled colour target", Format::bgra8Srgb, msaaSamples, several)) &&
         make("depth target", Format::depth32, msaaSamples, depth);
}

}  // namespace pvw
