/*
 * Builds the mip chain of an RGBA picture, each level from the one before it in the same buffer.
 * Colours meant for display are averaged as light through two lookup tables, other data as plain
 * bytes; alpha is averaged plainly in both cases. multiplyInLight prepares pictures with partial
 * alpha and has to run before the chain is built.
 */
#include "pv/texture/mips.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>

namespace pv {

namespace {

// The way back has 4097 entries so that full light, 1.0, has its own at index 4096.
struct DisplayCurve {
  std::array<float, 256> toLight;
  std::array<std::uint8_t, 4097> toDisplay;

  DisplayCurve() {
    for (std::size_t i = 0; i < toLight.size(); i++) {
      const float x = static_cast<float>(i) / 255;
      toLight[i] = x <= 0.04045f ? x / 12.92f : std::pow((x + 0.055f) / 1.055f, 2.4f);
    }
    for (std::size_t i = 0; i < toDisplay.size(); i++) {
      const float x = static_cast<float>(i) / 4096;
      const float shown = x <= 0.0031308f ? x * 12.92f : std::pow(x, 0.41666666f) * 1.055f - 0.055f;
      toDisplay[i] = static_cast<std::uint8_t>(std::min(shown * 255 + 0.5f, 255.0f));
    }
  }
  // light must lie between 0 and 1, as the index is not checked. Means of toLight values, and
  // those values scaled by alpha, stay within that.
  std::uint8_t display(float light) const {
    return toDisplay[static_cast<std::size_t>(static_cast<int>(light * 4096 + 0.5f))];
  }
};

const DisplayCurve& displayCurve() {
  static const DisplayCurve curve;
  return curve;
}

// The four pixels under one of the next level.
struct Square {
  const std::uint8_t *a, *b, *c, *d;
  std::uint8_t plain(int channel) const {
    // The 2 rounds to nearest: 10, 10, 11 and 11 add up to 42, and 44 >> 2 is 11.
    return static_cast<std::uint8_t>((a[channel] + b[channel] + c[channel] + d[channel] + 2) >> 2);
  }
};

template <MipAverage average>
void halve(const MipLevel& from, const MipLevel& to, std::uint8_t* data) {
  const DisplayCurve& curve = displayCurve();
  const std::array<float, 256>& light = curve.toLight;
  // The clamp matters for a side of 1, where the single row or column is used twice. Of a longer
  // odd side the last one is not read: 5 columns become 2, made from the first 4.
  const std::uint32_t lastColumn = from.width - 1, lastRow = from.height - 1;
  std::uint8_t* out = data + to.offset;
  for (std::uint32_t y = 0; y < to.height; y++) {
    const std::uint8_t* upper = data + from.offset + std::size_t{2 * y} * from.rowPitch;
    const std::uint8_t* lower =
        data + from.offset + std::size_t{std::min(2 * y + 1, lastRow)} * from.rowPitch;
    // out runs on from row to row without a pitch, which works because RGBA rows are laid out
    // without gaps.
    for (std::uint32_t x = 0; x < to.width; x++, out += 4) {
      const std::size_t left = std::size_t{2 * x} * 4,
                        right = std::size_t{std::min(2 * x + 1, lastColumn)} * 4;
      const Square square = {upper + right, upper + left, lower + left, lower + right};
      for (int c = 0; c < 3; c++) {
        if constexpr (average == MipAverage::plain) {
          out[c] = square.plain(c);
        } else {
          // Two black and two white pixels give half the light, shown as 188; the plain mean would
          // be 128.
          const float sum = light[square.a[c]] + light[square.b[c]] + light[square.c[c]] + light[square.d[c]];
          out[c] = curve.display(sum * 0.25f);
        }
      }
      out[3] = square.plain(3);
    }
  }
}

}  // namespace

void multiplyInLight(RgbaImage& image) {
  const DisplayCurve& curve = displayCurve();
  for (std::size_t i = 0; i + 3 < image.pixels.size(); i += 4) {
    const std::uint8_t alpha = image.pixels[i + 3];
    // Full alpha changes nothing, and zero would divide by zero below.
    if (alpha == 0 || alpha == 255) continue;
    for (std::size_t c = i; c < i + 3; c++) {
      // The colours arrive multiplied by alpha in display values. That is undone first, then done
      // again in light: 64 at alpha 128 is 128 straight and becomes 93.
      const int straight = std::min(255, (image.pixels[c] * 255 + alpha / 2) / alpha);
      const float light = curve.toLight[static_cast<std::size_t>(straight)];
      image.pixels[c] = curve.display(light * static_cast<float>(alpha) / 255);
    }
  }
}

void buildMips(const std::uint8_t* pixels, std::uint32_t width, std::uint32_t height, MipAverage average,
               PreparedTexture& out) {
  out = {.format = average == MipAverage::light ? TextureFormat::rgba8Srgb : TextureFormat::rgba8,
         .width = width,
         .height = height,
         .levels = {},
         .data = {}};
  out.data.resize(layOutLevels(out));
  // The source rows must be packed, width * 4 bytes each.
  std::memcpy(out.data.data(), pixels, out.levels[0].size);
  for (std::size_t i = 1; i < out.levels.size(); i++) {
    const auto next = average == MipAverage::light ? halve<MipAverage::light> : halve<MipAverage::plain>;
    next(out.levels[i - 1], out.levels[i], out.data.data());
  }
}

}  // namespace pv
