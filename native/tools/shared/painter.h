#pragma once
#include <cstdint>
#include <string>
#include <vector>

#include "pv/base/file.h"
#include "pv/math/vector.h"

namespace tools {

// A picture in the making: discs, leaves and strokes laid over one another with soft edges. Colours are as
// they are stored (sRGB, 0 to 1); y grows downward. Covered pixels keep their straight colour, so that no
// dark rim appears where a picture is cut out.
class Painter {
 public:
  enum class Edges : std::uint8_t { Cut, Wrap };  // Wrap: what leaves on one side comes in on the other

  Painter(int width, int height, Edges edges = Edges::Cut);

  int width() const { return width_; }
  int height() const { return height_; }

  void fill(pv::float3 colour);
  void blend(int x, int y, pv::float3 colour, float cover);
  pv::float4 at(int x, int y) const;  // colour and cover

  void disc(pv::float2 centre, float radius, pv::float3 colour, float cover = 1);
  // An ellipse with its long half axis along angle.
  void leaf(pv::float2 centre, float length, float width, float angle, pv::float3 colour, float cover = 1);
  // A line whose half width changes from one end to the other.
  void stroke(pv::float2 from, pv::float2 to, float startRadius, float endRadius, pv::float3 startColour,
              pv::float3 endColour, float cover = 1);

  // Gives what nobody painted the colour of what lies nearest, or it would bleed into smaller copies of the picture.
  void fillGaps();

  // Multiplies the colour of every covered pixel: shade(x, y) as a factor.
  template <typename Shade>
  void shadeAll(Shade shade);

  std::vector<std::uint8_t> pixels() const;  // four bytes a pixel, rows from the top
  pv::Bytes pngBytes() const;                // the whole file, for models
  // All make missing folders and throw when the file cannot be written: a tool has nobody to ask.
  void savePng(const std::string& path) const;
  void saveJpeg(const std::string& path, int quality = 90) const;
  void saveWebp(const std::string& path, float quality) const;  // small, with alpha

 private:
  template <typename Cover>
  void paint(float left, float top, float right, float bottom, Cover cover);

  int width_, height_;
  Edges edges_;
  std::vector<pv::float4> pixels_;
};

// --- implementation ---

template <typename Shade>
void Painter::shadeAll(Shade shade) {
  for (int y = 0; y < height_; ++y) {
    for (int x = 0; x < width_; ++x) {
      pv::float4& pixel = pixels_[static_cast<std::size_t>(y) * static_cast<std::size_t>(width_) +
                                  static_cast<std::size_t>(x)];
      const float factor = shade(x, y);
      pixel.x *= factor, pixel.y *= factor, pixel.z *= factor;
    }
  }
}

}  // namespace tools
