#include "worldgen/pictures.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

#include "pv/base/file.h"
#include "pv/base/image.h"
#include "pv/base/parallel.h"
#include "shared/painter.h"
#include "worldgen/cover.h"

namespace worldgen {
namespace {
using pv::float3;

float toSrgb(float v) {
  return std::pow(pv::clamp01(v), 1 / 2.2f);
}

// The mean of the pixels that each smaller one covers.
pv::RgbaImage smaller(const pv::RgbaImage& picture, int width, int height) {
  pv::RgbaImage out = {.width = width, .height = height, .pixels = {}};
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      const int x0 = x * picture.width / width, x1 = (x + 1) * picture.width / width;
      const int y0 = y * picture.height / height, y1 = (y + 1) * picture.height / height;
      for (int channel = 0; channel < 4; ++channel) {
        int sum = 0;
        for (int j = y0; j < y1; ++j)
          for (int i = x0; i < x1; ++i)
            sum += picture.pixels[static_cast<std::size_t>(4 * (j * picture.width + i) + channel)];
        out.pixels.push_back(static_cast<std::uint8_t>(sum / ((x1 - x0) * (y1 - y0))));
      }
    }
  }
  return out;
}

tools::Painter landFromAbove(const Preset& preset, const Land& land) {
  const Extent extent = extentOf(preset.road);
  constexpr int width = 900;
  const double margin = 450, cell = (extent.right - extent.left + 2 * margin) / width;
  const int height = std::max(200, static_cast<int>((extent.bottom - extent.top + 2 * margin) / cell));
  const double top = (extent.top + extent.bottom) / 2 - height * cell / 2;
  std::vector<float3> colours(static_cast<std::size_t>(width * height));
  pv::parallelFor(height, [&](int j) {
    for (int i = 0; i < width; ++i) {
      const double x = extent.left - margin + (i + 0.5) * cell, z = top + (j + 0.5) * cell;
      const Ground ground = land.at(x, z);
      const float3 n = land.normal(x, z, cell);
      // Maps are lit from the upper left.
      const float light = 0.35f + 0.9f * std::max(0.0f, pv::dot(n, pv::normalize({-0.55f, 0.65f, -0.52f})));
      float3 colour =
          coverAt(land, x, z, ground, std::hypot(n.x, n.z) / n.y, land.wood(x, z)).colour * (1.9f * light);
      if (ground.shore > 0)
        colour =
            pv::mix(float3{0.16f, 0.33f, 0.38f}, float3{0.05f, 0.16f, 0.24f}, pv::clamp01(ground.shore / 90));
      colours[static_cast<std::size_t>(j * width + i)] = {toSrgb(colour.x), toSrgb(colour.y),
                                                          toSrgb(colour.z)};
    }
  });
  tools::Painter picture(width, height);
  for (int j = 0; j < height; ++j) {
    for (int i = 0; i < width; ++i) picture.blend(i, j, colours[static_cast<std::size_t>(j * width + i)], 1);
  }
  const auto place = [&](std::size_t i) {
    const pv::double3 p = preset.road.points[i];
    return pv::float2{static_cast<float>((p.x - extent.left + margin) / cell),
                      static_cast<float>((p.z - top) / cell)};
  };
  for (const bool inner : {false, true}) {
    const float3 colour = inner ? float3{0.98f, 0.97f, 0.93f} : float3{0.16f, 0.15f, 0.14f};
    const float radius = inner ? 1.5f : 2.8f;
    for (std::size_t i = 0; i + 8 < preset.road.points.size(); i += 8) {
      picture.stroke(place(i), place(i + 8), radius, radius, colour, colour);
    }
  }
  return picture;
}
}  // namespace

void makePictures(const Preset& preset, const Land& land, const std::string& card,
                  const std::string& folder) {
  landFromAbove(preset, land).saveJpeg(pv::joinPath(folder, "heightfield.jpg"), 88);
  if (!pv::isFile(card)) return;
  pv::Bytes file;
  pv::RgbaImage picture;
  std::string error;
  if (!pv::readFile(card, file) || !pv::decodeImage(file.data(), file.size(), picture, &error))
    throw std::runtime_error("cannot read " + card + ": " + error);
  const pv::RgbaImage small = smaller(picture, 480, 270);
  if (!pv::writeFile(pv::joinPath(folder, "card.jpg"), file.data(), file.size()) ||
      !pv::writeJpeg(pv::joinPath(folder, "card-small.jpg"), small.width, small.height, small.pixels.data(),
                     88))
    throw std::runtime_error("cannot write the pictures of " + folder);
}

}  // namespace worldgen
