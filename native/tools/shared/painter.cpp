#include "shared/painter.h"

#include <webp/encode.h>

#include <algorithm>
#include <cmath>
#include <memory>
#include <stdexcept>

#include "pv/base/image.h"

namespace tools {
namespace {
std::uint8_t toByte(float v) {
  return static_cast<std::uint8_t>(pv::clamp01(v) * 255 + 0.5f);
}

int wrap(int value, int size) {
  const int rest = value % size;
  return rest < 0 ? rest + size : rest;
}
}  // namespace

Painter::Painter(int width, int height, Edges edges)
    : width_(width),
      height_(height),
      edges_(edges),
      pixels_(static_cast<std::size_t>(width) * static_cast<std::size_t>(height)) {}

void Painter::fill(pv::float3 colour) {
  std::fill(pixels_.begin(), pixels_.end(), pv::float4{colour.x, colour.y, colour.z, 1});
}

void Painter::blend(int x, int y, pv::float3 colour, float cover) {
  if (edges_ == Edges::Wrap) {
    x = wrap(x, width_), y = wrap(y, height_);
  } else if (x < 0 || y < 0 || x >= width_ || y >= height_) {
    return;
  }
  pv::float4& below =
      pixels_[static_cast<std::size_t>(y) * static_cast<std::size_t>(width_) + static_cast<std::size_t>(x)];
  const float alpha = cover + below.w * (1 - cover);
  if (alpha <= 0) return;
  const float share = cover / alpha;
  below.x += (colour.x - below.x) * share;
  below.y += (colour.y - below.y) * share;
  below.z += (colour.z - below.z) * share;
  below.w = alpha;
}

pv::float4 Painter::at(int x, int y) const {
  x = edges_ == Edges::Wrap ? wrap(x, width_) : std::clamp(x, 0, width_ - 1);
  y = edges_ == Edges::Wrap ? wrap(y, height_) : std::clamp(y, 0, height_ - 1);
  return pixels_[static_cast<std::size_t>(y) * static_cast<std::size_t>(width_) +
                 static_cast<std::size_t>(x)];
}

// cover(x, y, colour) answers how much of a pixel's middle lies inside the shape, and its colour there.
template <typename Cover>
void Painter::paint(float left, float top, float right, float bottom, Cover cover) {
  int x0 = static_cast<int>(std::floor(left - 1)), x1 = static_cast<int>(std::ceil(right + 1));
  int y0 = static_cast<int>(std::floor(top - 1)), y1 = static_cast<int>(std::ceil(bottom + 1));
  if (edges_ == Edges::Cut) {
    x0 = std::max(x0, 0), y0 = std::max(y0, 0);
    x1 = std::min(x1, width_ - 1), y1 = std::min(y1, height_ - 1);
  }
  for (int y = y0; y <= y1; ++y) {
    for (int x = x0; x <= x1; ++x) {
      pv::float3 colour;
      const float share = cover(static_cast<float>(x) + 0.5f, static_cast<float>(y) + 0.5f, colour);
      if (share > 0) blend(x, y, colour, share);
    }
  }
}

void Painter::disc(pv::float2 centre, float radius, pv::float3 colour, float cover) {
  leaf(centre, radius, radius, 0, colour, cover);
}

void Painter::leaf(pv::float2 centre, float length, float width, float angle, pv::float3 colour,
                   float cover) {
  const float c = std::cos(angle), s = std::sin(angle), reach = std::max(length, width);
  paint(centre.x - reach, centre.y - reach, centre.x + reach, centre.y + reach,
        [&](float x, float y, pv::float3& out) {
          const float dx = x - centre.x, dy = y - centre.y;
          const float along = (dx * c + dy * s) / length, across = (dy * c - dx * s) / width;
          const float r = std::sqrt(along * along + across * across);
          out = colour;
          return cover * pv::clamp01((1 - r) * std::min(length, width) + 0.5f);
        });
}

void Painter::stroke(pv::float2 from, pv::float2 to, float startRadius, float endRadius,
                     pv::float3 startColour, pv::float3 endColour, float cover) {
  const float reach = std::max(startRadius, endRadius);
  const pv::float2 way = to - from;
  const float square = std::max(pv::dot(way, way), 1e-6f);
  paint(std::min(from.x, to.x) - reach, std::min(from.y, to.y) - reach, std::max(from.x, to.x) + reach,
        std::max(from.y, to.y) + reach, [&](float x, float y, pv::float3& out) {
          const pv::float2 p = {x, y};
          const float t = pv::clamp01(pv::dot(p - from, way) / square);
          const float radius = startRadius + (endRadius - startRadius) * t;
          out = pv::mix(startColour, endColour, t);
          // A stroke thinner than a pixel covers it by its share of the width.
          const float inside = radius - pv::length(p - (from + way * t)) + 0.5f;
          return cover * pv::clamp01(std::min(inside, radius * 2));
        });
}

void Painter::fillGaps() {
  if (width_ <= 1 && height_ <= 1) return;
  Painter half((width_ + 1) / 2, (height_ + 1) / 2);
  for (int y = 0; y < height_; ++y) {
    for (int x = 0; x < width_; ++x) {
      const pv::float4 p = at(x, y);
      pv::float4& sum = half.pixels_[static_cast<std::size_t>(y / 2) * static_cast<std::size_t>(half.width_) +
                                     static_cast<std::size_t>(x / 2)];
      sum = sum + pv::float4{p.x, p.y, p.z, 1} * p.w;
    }
  }
  for (pv::float4& p : half.pixels_) {
    if (p.w > 0) p = pv::float4{p.x / p.w, p.y / p.w, p.z / p.w, std::min(p.w, 1.0f)};
  }
  half.fillGaps();
  for (int y = 0; y < height_; ++y) {
    for (int x = 0; x < width_; ++x) {
      pv::float4& p = pixels_[static_cast<std::size_t>(y) * static_cast<std::size_t>(width_) +
                              static_cast<std::size_t>(x)];
      const pv::float4 around = half.at(x / 2, y / 2);
      p = p * p.w + around * (1 - p.w);
      p.w = 1;
    }
  }
}

std::vector<std::uint8_t> Painter::pixels() const {
  std::vector<std::uint8_t> out;
  out.reserve(pixels_.size() * 4);
  for (const pv::float4& p : pixels_)
    out.insert(out.end(), {toByte(p.x), toByte(p.y), toByte(p.z), toByte(p.w)});
  return out;
}

pv::Bytes Painter::pngBytes() const {
  const std::string file = pv::encodePng(width_, height_, pixels().data());
  return {file.begin(), file.end()};
}

void Painter::savePng(const std::string& path) const {
  pv::makeParentDirs(path);
  if (!pv::writePng(path, width_, height_, pixels().data())) throw std::runtime_error("cannot write " + path);
}

void Painter::saveWebp(const std::string& path, float quality) const {
  pv::makeParentDirs(path);
  std::uint8_t* file = nullptr;
  const std::size_t size = WebPEncodeRGBA(pixels().data(), width_, height_, width_ * 4, quality, &file);
  const std::unique_ptr<std::uint8_t, decltype(&WebPFree)> owner(file, WebPFree);
  if (size == 0 || !pv::writeFile(path, file, size)) throw std::runtime_error("cannot write " + path);
}

void Painter::saveJpeg(const std::string& path, int quality) const {
  pv::makeParentDirs(path);
  if (!pv::writeJpeg(path, width_, height_, pixels().data(), quality)) {
    throw std::runtime_error("cannot write " + path);
  }
}

}  // namespace tools
