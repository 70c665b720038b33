#include "picture/sky_image.h"

#include <cmath>

#include "pv/base/file.h"
#include "pv/sky/image.h"

namespace pvw {

void uploadSkyImage(const UploadTarget& target, pv::Files& files) {
  GpuWorld& world = target.world;
  const std::optional<std::string>& path = world.stage->materials.skyPanorama;
  if (!path) return;
  target.report("Loading the sky…");
  const auto found = pv::readFetched(files, *path, false, [](const std::string& file) {
    pv::Bytes bytes;
    std::optional<pv::SkyImage> read;
    if (pv::readFile(file, bytes)) read = pv::decodeSkyImage(bytes);
    return read && read->width > 0 ? std::move(read) : std::nullopt;
  });
  if (!found) {
    target.log.warnings.push_back("sky HDRI not loaded: " + *path);
    return;
  }
  const pv::SkyImage& image = *found;
  world.sky = target.textures.create("#sky", image.pixels.data(), static_cast<std::uint32_t>(image.width),
                                     static_cast<std::uint32_t>(image.height),
                                     platform::gpu::Format::rgba16Float, TextureStore::Levels::one);
  if (!world.sky) return;
  world.skySunAzimuth = image.sunAzimuth;
  world.skySunHeight = image.sunHeight;
  applySkyImage(world.look.frame, world.stage->look, image.sunAzimuth);
}

void applySkyImage(pv::FrameUniforms& f, const pv::Json& look, float imageSunAzimuth) {
  const float exposure = look["solar"]["sky"]["exposure"].numberOr(1);
  const float intensity = look["experience"]["hdri"]["intensity"].numberOr(1);
  f.sky = {imageSunAzimuth - std::atan2(f.sunDir.x, f.sunDir.z), exposure * intensity, 1, 0};
}

}  // namespace pvw
