// A photographed sky for worlds that bring one: Radiance RGBE, a blue day with a few soft clouds. Its sun
// stands as high as the looks of the made worlds have theirs.
#include <algorithm>
#include <cmath>
#include <stdexcept>
#include <string>
#include <vector>

#include "pv/base/file.h"
#include "pv/math/vector.h"
#include "shared/noise.h"

namespace {

using pv::float3;

constexpr int width = 1024, height = 512;
constexpr float pi = 3.1415927f;

float3 towards(float azimuth, float up) {
  return {std::cos(up) * std::sin(azimuth), std::sin(up), std::cos(up) * std::cos(azimuth)};
}

float3 skyAt(float azimuth, float up) {
  const float3 direction = towards(azimuth, up), sun = towards(pi, 0.718f);
  const float high = std::pow(pv::clamp01(direction.y), 0.45f);
  float3 colour = pv::mix(float3{0.60f, 0.74f, 0.98f}, float3{0.20f, 0.36f, 0.72f}, high);
  const float near = std::max(pv::dot(direction, sun), 0.0f);
  colour += float3{1, 0.86f, 0.62f} * (0.22f * std::pow(near, 8.0f) + 1.6f * std::pow(near, 300.0f));
  if (direction.y > 0.02f) {
    // On a plane overhead, so that they grow smaller towards the horizon.
    const double x = direction.x / (direction.y + 0.14) * 1.5, z = direction.z / (direction.y + 0.14) * 1.5;
    const float body = tools::fbm(x + 20, z + 20, 6, 71);
    const float cover = pv::smoothstep01((body - 0.53f) * 5.5f) * pv::smoothstep01(direction.y * 5 - 0.2f);
    const float thick =
        pv::clamp01((tools::fbm(x + 20 + 0.2 * sun.x, z + 20 + 0.2 * sun.z, 6, 71) - 0.5f) * 3.5f);
    colour = pv::mix(colour, pv::mix(float3{1.16f, 1.14f, 1.10f}, float3{0.66f, 0.71f, 0.80f}, thick),
                     0.88f * cover);
  }
  const float apart = std::acos(std::clamp(pv::dot(direction, sun), -1.0f, 1.0f)) * 180 / pi;
  // Two degrees wide, and steep rather than sharp: a few pixels with a hard edge would show as a square.
  return colour + float3{420, 390, 330} * std::exp(-apart * apart / 0.2f);
}

void addRuns(std::string& file, const std::vector<unsigned char>& bytes) {
  for (std::size_t at = 0; at < bytes.size();) {
    const auto runFrom = [&](std::size_t from) {
      std::size_t end = from;
      while (end < bytes.size() && end - from < 127 && bytes[end] == bytes[from]) end++;
      return end - from;
    };
    if (const std::size_t run = runFrom(at); run > 2) {
      file += static_cast<char>(128 + run);
      file += static_cast<char>(bytes[at]);
      at += run;
      continue;
    }
    std::size_t end = at;
    while (end < bytes.size() && end - at < 128 && runFrom(end) <= 2) end++;
    file += static_cast<char>(end - at);
    file.append(bytes.begin() + static_cast<std::ptrdiff_t>(at),
                bytes.begin() + static_cast<std::ptrdiff_t>(end));
    at = end;
  }
}

}  // namespace

void makePanorama(const std::string& folder) {
  std::string file = "#?RADIANCE\nFORMAT=32-bit_rle_rgbe\n\n-Y " + std::to_string(height) + " +X " +
                     std::to_string(width) + "\n";
  std::vector<unsigned char> channels[4];
  for (std::vector<unsigned char>& channel : channels) channel.resize(width);
  for (int y = 0; y < height; y++) {
    for (std::size_t x = 0; x < width; x++) {
      const float3 c = skyAt((static_cast<float>(x) + 0.5f) / width * 2 * pi,
                             (0.5f - (static_cast<float>(y) + 0.5f) / height) * pi);
      int exponent = 0;
      std::frexp(std::max({c.x, c.y, c.z}), &exponent);
      const float scale = std::ldexp(1.0f, 8 - exponent);
      channels[0][x] = static_cast<unsigned char>(c.x * scale);
      channels[1][x] = static_cast<unsigned char>(c.y * scale);
      channels[2][x] = static_cast<unsigned char>(c.z * scale);
      channels[3][x] = static_cast<unsigned char>(exponent + 128);
    }
    file += {2, 2, static_cast<char>(width / 256), static_cast<char>(width % 256)};
    for (const std::vector<unsigned char>& channel : channels) addRuns(file, channel);
  }
  const std::string path = pv::joinPath(folder, "textures/sky/clouds.hdr");
  if (!pv::writeFileAtomically(path, file)) throw std::runtime_error("cannot write " + path);
}
