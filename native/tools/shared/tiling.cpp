#include "shared/tiling.h"

#include <cstddef>
#include <vector>

namespace tools {

void evenOut(Painter& picture) {
  // The mean of each of 8 × 8 fields, blended between the fields' middles and across the tile's borders.
  constexpr int fields = 8;
  const int width = picture.width() / fields, height = picture.height() / fields;
  std::vector<float> light(fields * fields);
  float mean = 0;
  for (int f = 0; f < fields * fields; ++f) {
    float sum = 0;
    for (int y = 0; y < height; ++y) {
      for (int x = 0; x < width; ++x) {
        const pv::float4 p = picture.at(f % fields * width + x, f / fields * height + y);
        sum += p.x + p.y + p.z;
      }
    }
    light[static_cast<std::size_t>(f)] = sum / static_cast<float>(width * height * 3);
    mean += light[static_cast<std::size_t>(f)] / (fields * fields);
  }
  const auto field = [&](int x, int y) {
    return light[static_cast<std::size_t>((y + fields) % fields * fields + (x + fields) % fields)];
  };
  picture.shadeAll([&](int x, int y) {
    const float u = static_cast<float>(x) / static_cast<float>(width) + fields - 0.5f;
    const float v = static_cast<float>(y) / static_cast<float>(height) + fields - 0.5f;
    const int i = static_cast<int>(u), j = static_cast<int>(v);
    const float s = u - static_cast<float>(i), t = v - static_cast<float>(j);
    const float here = pv::mix(pv::mix(field(i, j), field(i + 1, j), s),
                               pv::mix(field(i, j + 1), field(i + 1, j + 1), s), t);
    return here > 0 ? mean / here : 1.0f;
  });
}

void setMean(Painter& picture, pv::float3 bytes) {
  const float count = static_cast<float>(picture.width()) * static_cast<float>(picture.height());
  // More than once, since each step cuts off what it makes brighter than white.
  for (int round = 0; round < 3; ++round) {
    double sum[3] = {0, 0, 0};
    for (int y = 0; y < picture.height(); ++y) {
      for (int x = 0; x < picture.width(); ++x) {
        const pv::float4 p = picture.at(x, y);
        sum[0] += pv::clamp01(p.x), sum[1] += pv::clamp01(p.y), sum[2] += pv::clamp01(p.z);
      }
    }
    const pv::float3 more = {bytes.x / 255 - static_cast<float>(sum[0] / count),
                             bytes.y / 255 - static_cast<float>(sum[1] / count),
                             bytes.z / 255 - static_cast<float>(sum[2] / count)};
    for (int y = 0; y < picture.height(); ++y) {
      for (int x = 0; x < picture.width(); ++x) {
        const pv::float4 p = picture.at(x, y);
        picture.blend(x, y, pv::float3{p.x, p.y, p.z} + more, 1);
      }
    }
  }
}

}  // namespace tools
