#include "pv/tiles/tile_preview.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "pv/base/number.h"
#include "pv/base/parallel.h"
#include "pv/math/vector.h"
#include "pv/tiles/land_noise.h"
#include "pv/tiles/land_preset.h"
#include "pv/tiles/road_layout.h"
#include "pv/tiles/tile_terrain.h"

namespace pv::tile {
namespace {

constexpr double diagonal = 0.70710678118654752;            // the tile is seen over a corner
constexpr double sinUp = 0.5, cosUp = 0.86602540378443865;  // from 30 degrees above
constexpr double relief = 3;                                // heights are drawn so many times as high
constexpr double halfWidth = 7071.0678118654752;            // of the tile, seen that way

float3 landColour(const LandPreset& preset) {
  if (preset.isDesert()) return {0.78f, 0.62f, 0.42f};
  if (preset.landClass == "alpine") return {0.42f, 0.50f, 0.36f};
  if (preset.landClass == "upland") return {0.47f, 0.50f, 0.33f};
  return {0.25f, 0.42f, 0.22f};
}

// Across the picture (u) and away from the viewer (v), metres from the tile's middle.
double2 toPlane(double2 map) {
  const double x = map.x - tileSize / 2, y = map.y - tileSize / 2;
  return {diagonal * (x - y), diagonal * (x + y)};
}
double2 toMap(double u, double v) {
  return {tileSize / 2 + diagonal * (u + v), tileSize / 2 + diagonal * (v - u)};
}
bool onTile(double2 map) {
  return map.x >= 0 && map.x <= tileSize && map.y >= 0 && map.y <= tileSize;
}

class PreviewPainter {
 public:
  PreviewPainter(const TileDoc& doc, const Heights* heights, int width, int height)
      : doc_(doc), heights_(heights), colour_(landColour(findLandPreset(doc.land))) {
    image_.width = width;
    image_.height = height;
    const auto pixels = static_cast<std::size_t>(width) * static_cast<std::size_t>(height);
    image_.pixels.resize(pixels * 4, 255);
    depth_.assign(pixels, std::numeric_limits<double>::infinity());
    measure();
  }

  RgbaImage paint() {
    parallelFor(image_.width, [&](int column) {
      paintFloor(column);
      paintLand(column);
    });
    paintRoad();
    return std::move(image_);
  }

 private:
  double heightAt(double2 map) const {
    return heights_ ? sampleHeight(*heights_, map.x, map.y) : startHeight(doc_.start, map.x, map.y, 1);
  }

  void measure() {
    lowest_ = std::numeric_limits<double>::max();
    highest_ = -lowest_;
    for (int i = 0; i <= 64; ++i) {
      for (int j = 0; j <= 64; ++j) {
        const double height = heightAt({tileSize * i / 64, tileSize * j / 64});
        lowest_ = std::min(lowest_, height);
        highest_ = std::max(highest_, height);
      }
    }
    const double span = highest_ - lowest_, w = image_.width, h = image_.height;
    bottom_ = lowest_ - std::max(0.35 * span, 150.0) / relief;
    middle_ = (lowest_ + highest_) / 2;
    scale_ = std::min(h * 0.82 / (cosUp * relief * (highest_ - bottom_) + 2 * halfWidth * sinUp),
                      w * 0.8 / (2 * halfWidth));
    anchor_ = scale_ * cosUp * relief * ((bottom_ + highest_) / 2 - middle_) + h / 2;
  }

  double rowOf(double depth, double height) const {
    return anchor_ - scale_ * depth * sinUp - scale_ * cosUp * relief * (height - middle_);
  }

  std::size_t indexOf(int column, int row) const {
    return static_cast<std::size_t>(row) * static_cast<std::size_t>(image_.width) +
           static_cast<std::size_t>(column);
  }

  void setPixel(int column, int row, double red, double green, double blue) {
    std::uint8_t* pixel = &image_.pixels[4 * indexOf(column, row)];
    const double channels[] = {red, green, blue};
    for (int i = 0; i < 3; ++i) pixel[i] = static_cast<std::uint8_t>(std::clamp(channels[i], 0.0, 255.0));
  }

  // The dark floor, with a line every kilometre.
  void paintFloor(int column) {
    const double u = (column - image_.width / 2.0) / scale_;
    const auto onLine = [&](double metres) {
      return std::fabs(metres - 1000 * std::round(metres / 1000)) <= 1.2 / scale_;
    };
    for (int row = 0; row < image_.height; ++row) {
      const double depth = (rowOf(0, bottom_) - row) / (scale_ * sinUp);
      const double2 at = toMap(u, depth);
      const bool line = onLine(at.x) || onLine(at.y);
      const double light = line ? std::max(0.0, 1 - (depth + halfWidth) / (4 * halfWidth)) : 0;
      setPixel(column, row, 13 + 22 * light, 16 + 32 * light, 21 + 24 * light);
    }
  }

  // From the front to the back; what stands higher in the picture than all before it is seen.
  void paintLand(int column) {
    const double u = (column + 0.5 - image_.width / 2.0) / scale_;
    int top = image_.height;
    bool entered = false;
    for (double v = -halfWidth; v <= halfWidth && top > 0; v += 0.6 / scale_) {
      const double2 at = toMap(u, v);
      if (!onTile(at)) {
        if (entered) return;
        continue;
      }
      const double height = heightAt(at);
      const int row = std::max(toInt32(std::floor(rowOf(v, height))), 0);
      if (!entered) {
        const int foot = std::min(toInt32(rowOf(v, bottom_)), image_.height);
        for (int r = row; r < foot; ++r) {
          setPixel(column, r, 28, 34, 30);
          depth_[indexOf(column, r)] = v;
        }
      } else if (row < top) {
        const float3 colour = litColour(at, height);
        for (int r = row; r < top; ++r) {
          setPixel(column, r, colour.x, colour.y, colour.z);
          depth_[indexOf(column, r)] = v;
        }
      }
      top = std::min(top, row);
      entered = true;
    }
  }

  float3 litColour(double2 at, double height) const {
    const double reach = 12, run = 2 * reach;
    const double gx = (heightAt({at.x + reach, at.y}) - heightAt({at.x - reach, at.y})) * -relief / run;
    const double gy = (heightAt({at.x, at.y + reach}) - heightAt({at.x, at.y - reach})) * -relief / run;
    const double light =
        std::clamp((0.6 - 0.55 * gx + 0.58 * gy) * 1.05 / std::sqrt(gx * gx + gy * gy + 1) + 0.35, 0.22, 1.3);
    const double share = highest_ > lowest_ ? (height - lowest_) / (highest_ - lowest_) : 0.5;
    const float3 colour = colour_ + float3{0.25f, 0.18f, 0.12f} * static_cast<float>(share);
    return colour * static_cast<float>(light * 255);
  }

  void paintRoad() {
    if (doc_.road.points.size() < 2) return;
    std::vector<float> mask(depth_.size());
    const double half = 0.5 * image_.width / 260;
    double2 last;
    bool lastSeen = false;
    for (const double2& sample : resamplePolyline(doc_.road.points, doc_.road.loop, 25)) {
      const double2 plane = toPlane(sample);
      const double2 at = {scale_ * plane.x + image_.width / 2.0, rowOf(plane.y, heightAt(sample))};
      const bool seen = isSeen(at, plane.y);
      if (seen && lastSeen) stampSegment(mask, half, last, at);
      last = at;
      lastSeen = seen;
    }
    constexpr double green[] = {200, 242, 90};
    for (std::size_t i = 0; i < mask.size(); ++i) {
      for (std::size_t c = 0; c < 3 && mask[i] > 0; ++c) {
        std::uint8_t& old = image_.pixels[4 * i + c];
        old = static_cast<std::uint8_t>(std::lround(green[c] * mask[i] + (1 - mask[i]) * old));
      }
    }
  }

  bool isSeen(double2 at, double depth) const {
    const int column = toInt32(at.x), row = toInt32(at.y) + 1;
    if (column < 0 || column >= image_.width || row < 0 || row >= image_.height) return false;
    return depth <= depth_[indexOf(column, std::min(row + 1, image_.height - 1))] + 250;
  }

  // A line with soft edges: the mask keeps the strongest cover of each pixel.
  void stampSegment(std::vector<float>& mask, double half, double2 a, double2 b) const {
    const auto first = [&](double at) { return std::max(toInt32(std::floor(at - half - 1)), 0); };
    const auto last = [&](double at, int size) {
      return std::min(toInt32(std::ceil(at + half + 1)), size - 1);
    };
    const double dx = b.x - a.x, dy = b.y - a.y, square = dx * dx + dy * dy;
    for (int row = first(std::min(a.y, b.y)); row <= last(std::max(a.y, b.y), image_.height); ++row) {
      for (int column = first(std::min(a.x, b.x)); column <= last(std::max(a.x, b.x), image_.width);
           ++column) {
        const double x = column + 0.5 - a.x, y = row + 0.5 - a.y;
        const double t = square > 0 ? std::clamp((x * dx + y * dy) / square, 0.0, 1.0) : 0;
        const double covered = std::min(half + 0.5 - std::hypot(x - dx * t, y - dy * t), 1.0);
        float& pixel = mask[indexOf(column, row)];
        pixel = std::max(pixel, static_cast<float>(covered));
      }
    }
  }

  const TileDoc& doc_;
  const Heights* heights_;
  float3 colour_;
  RgbaImage image_;
  std::vector<double> depth_;  // of what each pixel shows
  double lowest_ = 0, highest_ = 0;
  double bottom_ = 0, middle_ = 0;  // heights: the block's foot, and what the picture is centred on
  double scale_ = 1;                // pixels a metre
  double anchor_ = 0;
};

}  // namespace

RgbaImage renderPreview(const TileDoc& doc, const Heights* heights, int width, int height) {
  return width < 1 || height < 1 ? RgbaImage() : PreviewPainter(doc, heights, width, height).paint();
}

}  // namespace pv::tile
