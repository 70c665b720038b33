/*
 * Decodes a panorama whose pixels share one exponent among red, green and blue into half floats,
 * and finds where its sun stands. The header is skipped up to its first empty line, then the size
 * line is read, then one run-length coded row after another. Each reader cuts what it has used off
 * the front of the same view, so the calls must follow the order of the file. Whatever can't be
 * read ends in an empty image, never a partly filled one.
 */
#include "pv/sky/image.h"

#include <algorithm>
#include <array>
#include <bit>
#include <charconv>
#include <cmath>
#include <cstring>
#include <memory>
#include <string_view>

namespace pv {

namespace {

using View = std::string_view;

constexpr float brightest = 60000;  // below what a half float can hold
constexpr std::int32_t longestSide = 16384;

// The last line may lack its newline: it is returned whole and the text is then empty.
View takeLine(View& text) {
  const std::size_t end = std::min(text.find('\n'), text.size());
  const View line = text.substr(0, end);
  text.remove_prefix(std::min(end + 1, text.size()));
  return line;
}

View takeWord(View& line) {
  constexpr View space = " \t\r\v\f";
  line.remove_prefix(std::min(line.find_first_not_of(space), line.size()));
  const View word = line.substr(0, line.find_first_of(space));
  line.remove_prefix(word.size());
  return word;
}

// Gives 0 for anything but a whole number up to longestSide, including one too large for the type.
// Negative numbers pass and are turned down by readSize.
std::int32_t side(View word) {
  std::int32_t value = 0;
  const auto [end, error] = std::from_chars(word.data(), word.data() + word.size(), value);
  return error == std::errc() && end == word.data() + word.size() && value <= longestSide ? value : 0;
}

// "-Y 512 +X 1024": rows from the top, columns from the left.
bool readSize(View line, SkyImage& image) {
  if (takeWord(line) != "-Y") return false;
  image.height = side(takeWord(line));
  if (takeWord(line) != "+X") return false;
  image.width = side(takeWord(line));
  return takeWord(line).empty() && image.width > 8 && image.height > 0;
}

// One row: all its reds, greens, blues, exponents.
bool readRow(View& data, std::size_t width, std::vector<unsigned char>& row) {
  const auto byte = [&](std::size_t i) { return static_cast<unsigned char>(data[i]); };
  // A row opens with 2, 2 and its width in two bytes, high byte first: 4 and 0 for a width of
  // 1024.
  if (data.size() < 4 || byte(0) != 2 || byte(1) != 2 || byte(2) != width / 256 || byte(3) != width % 256) {
    return false;
  }
  data.remove_prefix(4);
  for (std::size_t channel = 0; channel < 4; channel++) {
    unsigned char* out = row.data() + channel * width;
    std::size_t left = width;
    while (left > 0) {
      if (data.size() < 2) return false;
      // A code above 128 repeats the next byte, so 131 means three times. A code up to 128 is the
      // number of plain bytes that follow.
      const std::size_t code = byte(0), count = code > 128 ? code - 128 : code;
      // A count beyond what is left would write into the next channel, or past the row's end in
      // the last one.
      if (count == 0 || count > left) return false;
      if (code > 128) {
        std::memset(out, byte(1), count);
        data.remove_prefix(2);
      } else {
        if (data.size() < 1 + count) return false;
        std::memcpy(out, data.data() + 1, count);
        data.remove_prefix(1 + count);
      }
      out += count;
      left -= count;
    }
  }
  return true;
}

// The half float of every byte under an exponent. Pictures use few exponents, so each row is made when first
// met.
class HalfTable {
 public:
  const std::array<std::uint16_t, 256>& of(unsigned char exponent) {
    if (!made_[exponent]) {
      made_[exponent] = true;
      // The exponent is stored with 128 added, and the bytes count as 256ths, which takes another
      // 8. Exponent 129 thus scales by 1/128, and byte 128 becomes 1.
      const float scale = std::ldexp(1.0f, exponent - 136);
      for (std::size_t i = 0; i < 256; i++) {
        halves_[exponent][i] = floatToHalf(std::min(static_cast<float>(i) * scale, brightest));
      }
    }
    return halves_[exponent];
  }

 private:
  std::array<std::array<std::uint16_t, 256>, 256> halves_ = {};
  std::array<bool, 256> made_ = {};
};

// Remembers where the largest sum of the three limited channels was met. Of equal pixels the first
// stays, and a black picture leaves column and row at 0.
class BrightestPixel {
 public:
  void look(std::size_t x, std::size_t y, int r, int g, int b, unsigned char exponent) {
    // Sums of bytes times a power of two: exact, and never below the limited sum that counts.
    const float scale = scales_[exponent];
    if (static_cast<float>(r + g + b) * scale <= sum_) return;
    float sum = 0;
    for (const int value : {r, g, b}) sum += std::min(static_cast<float>(value) * scale, brightest);
    if (sum <= sum_) return;
    sum_ = sum;
    column = x;
    row = y;
  }
  std::size_t column = 0, row = 0;

 private:
  static std::array<float, 256> makeScales() {
    std::array<float, 256> scales;
    for (int i = 0; i < 256; i++) scales[static_cast<std::size_t>(i)] = std::ldexp(1.0f, i - 136);
    return scales;
  }
  std::array<float, 256> scales_ = makeScales();
  float sum_ = 0;
};

}  // namespace

// Rounds to the nearest half float, ties to the even one. NaN loses its sign, and values too large
// become infinity.
std::uint16_t floatToHalf(float value) {
  const auto bits = std::bit_cast<std::uint32_t>(value);
  const auto sign = static_cast<std::uint16_t>((bits >> 16) & 0x8000u);
  const std::uint32_t size = bits & 0x7fffffffu;
  if (size > 0x7f800000u) return 0x7e00;
  const auto with = [&](std::uint32_t half) { return static_cast<std::uint16_t>(sign | half); };
  if (size >= 0x47800000u) return with(0x7c00);  // 65536 and above
  if (size < 0x33000000u) return with(0);        // below half of the smallest step
  // The two formats' exponents are offset by 127 and 15, hence 112. For 1.0 the bits 0x3f800000
  // less the bias, shifted by 13, give 0x3c00.
  std::uint32_t mantissa = size, shift = 13, bias = 112u << 23;
  if (size < 0x38800000u) {  // below 2^-14 the steps stay equal
    // The leading one, otherwise implied, has to be set before shifting. 2^-24 is shifted by 23
    // and becomes 1, the smallest step.
    mantissa = (size & 0x7fffffu) | 0x800000u;
    shift = 126 - (size >> 23);
    bias = 0;
  }
  mantissa -= bias;
  const std::uint32_t half = mantissa >> shift, rest = mantissa & ((1u << shift) - 1),
                      middle = 1u << (shift - 1);
  // A carry may run into the exponent, which is right: 65520 rounds up from 0x7bff to 0x7c00,
  // infinity.
  return with(half + (rest > middle || (rest == middle && half % 2 == 1) ? 1 : 0));
}

SkyImage decodeSkyImage(std::span<const unsigned char> file) {
  View data(reinterpret_cast<const char*>(file.data()), file.size());
  while (!data.empty() && !takeLine(data).empty()) {
  }
  SkyImage image;
  if (!readSize(takeLine(data), image)) return {};
  // The size test below counts two bytes for each run of at most 127, in four channels. A width of
  // 1024 needs nine runs, so at least 76 bytes a row.
  const auto width = static_cast<std::size_t>(image.width), height = static_cast<std::size_t>(image.height);
  // The shortest rows there are. A short file must not ask for gigabytes.
  if (data.size() < height * (4 + 8 * ((width + 126) / 127))) return {};

  image.pixels.resize(width * height * 4);
  std::vector<unsigned char> row(width * 4);
  // On the heap, as the table takes more than 128 KB.
  const auto table = std::make_unique<HalfTable>();
  BrightestPixel sun;
  std::uint16_t* out = image.pixels.data();
  for (std::size_t y = 0; y < height; y++) {
    if (!readRow(data, width, row)) return {};
    const unsigned char *r = row.data(), *g = r + width, *b = g + width, *exponents = b + width;
    for (std::size_t x = 0; x < width; x++, out += 4) {
      // This is 1.0 as a half float. The colours are already zero from the resize, so a pixel with
      // exponent 0 can be left black.
      out[3] = 0x3c00;
      if (exponents[x] == 0) continue;
      const std::array<std::uint16_t, 256>& halves = table->of(exponents[x]);
      out[0] = halves[r[x]];
      out[1] = halves[g[x]];
      out[2] = halves[b[x]];
      sun.look(x, y, r[x], g[x], b[x], exponents[x]);
    }
  }
  constexpr float pi = 3.1415927f;
  const auto share = [](std::size_t at, std::size_t count) {
    return (static_cast<float>(at) + 0.5f) / static_cast<float>(count);
  };
  image.sunAzimuth = share(sun.column, width) * 2 * pi;
  // The top row is nearly straight up, the bottom one nearly straight down. Row 127 of 512 lies
  // about 45 degrees above the horizon.
  image.sunHeight = (0.5f - share(sun.row, height)) * pi;
  return image;
}

}  // namespace pv
