#include "pv/rtmp/picture.h"

#include <algorithm>
#include <vector>

namespace pv::rtmp {
namespace {

constexpr int black = 16, grey = 128;

// For each column or row of the stream the two of the source that it is the mean of.
struct Pair {
  int first = 0, second = 0;
};
std::vector<Pair> sourcePairs(int count, int sourceCount, double scale) {
  std::vector<Pair> pairs(count);
  for (int i = 0; i < count; ++i) {
    const int first = std::min(sourceCount - 1, static_cast<int>(std::max(0.0, (i + 0.5) / scale - 0.5)));
    pairs[i] = {first, std::min(sourceCount - 1, first + 1)};
  }
  return pairs;
}

struct Colour {
  int red = 0, green = 0, blue = 0;
};

unsigned char clampByte(int value) {
  return static_cast<unsigned char>(std::clamp(value, 0, 255));
}

}  // namespace

PicturePlace placePicture(PictureSize source, PictureSize stream) {
  const double scale = std::min(double(stream.width) / source.width, double(stream.height) / source.height);
  PicturePlace place;
  place.width = std::max(2, static_cast<int>(scale * source.width)) & ~1;
  place.height = std::max(2, static_cast<int>(scale * source.height)) & ~1;
  place.x = (stream.width - place.width) / 2 & ~1;
  place.y = (stream.height - place.height) / 2 & ~1;
  return place;
}

void makePlanes(std::span<const unsigned char> rgba, PictureSize source, PictureSize stream, Bytes& planes) {
  const std::size_t size = std::size_t(stream.width) * stream.height;
  planes.resize(size * 3 / 2);
  std::fill_n(planes.begin(), size, black);
  std::fill(planes.begin() + size, planes.end(), grey);
  if (source.width < 1 || source.height < 1 || rgba.size() < std::size_t(source.width) * source.height * 4)
    return;

  const PicturePlace place = placePicture(source, stream);
  const double scale = std::min(double(stream.width) / source.width, double(stream.height) / source.height);
  const std::vector<Pair> columns = sourcePairs(place.width, source.width, scale);
  const std::vector<Pair> rows = sourcePairs(place.height, source.height, scale);
  const auto colourAt = [&](const Pair& row, const Pair& column) {
    const unsigned char* upper = rgba.data() + std::size_t(row.first) * source.width * 4;
    const unsigned char* lower = rgba.data() + std::size_t(row.second) * source.width * 4;
    const int left = column.first * 4, right = column.second * 4;
    const auto mean = [&](int channel) {
      return (upper[left + channel] + upper[right + channel] + lower[left + channel] +
              lower[right + channel] + 2) >>
             2;
    };
    return Colour{mean(0), mean(1), mean(2)};
  };

  unsigned char* const brightness = planes.data();
  unsigned char* const blueness = brightness + size;
  unsigned char* const redness = blueness + size / 4;
  for (int y = 0; y < place.height; y += 2) {
    for (int x = 0; x < place.width; x += 2) {
      Colour sum;
      for (int corner = 0; corner < 4; ++corner) {
        const int row = y + corner / 2, column = x + corner % 2;
        const Colour colour = colourAt(rows[row], columns[column]);
        brightness[std::size_t(place.y + row) * stream.width + place.x + column] =
            static_cast<unsigned char>((47 * colour.red + 157 * colour.green + 16 * colour.blue + 4224) >> 8);
        sum.red += colour.red;
        sum.green += colour.green;
        sum.blue += colour.blue;
      }
      const int red = sum.red / 4, green = sum.green / 4, blue = sum.blue / 4;
      const std::size_t at = std::size_t(place.y + y) / 2 * (stream.width / 2) + (place.x + x) / 2;
      blueness[at] = clampByte((112 * blue - 87 * green - 26 * red + 32896) >> 8);
      redness[at] = clampByte((112 * red - 102 * green - 10 * blue + 32896) >> 8);
    }
  }
}

}  // namespace pv::rtmp
