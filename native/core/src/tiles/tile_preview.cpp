/*
 * Paints a small picture of a tile as a block of land on a table, seen over a corner from above.
 * renderPreview has PreviewPainter paint at twice the size and then averages each four pixels into
 * one. The painter first gathers cover, light and scale, then paints floor and land column by
 * column, and the road last. The land leaves its depth at each pixel, by which the road later
 * finds where hills hide it. Without heights the ground comes from the document's start, and
 * nothing grows on it.
 */
#include "pv/tiles/tile_preview.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "ground_light.h"
#include "pv/base/number.h"
#include "pv/base/parallel.h"
#include "pv/math/vector.h"
#include "pv/tiles/land_light.h"
#include "pv/tiles/land_noise.h"
#include "pv/tiles/land_preset.h"
#include "pv/tiles/road_layout.h"
#include "pv/tiles/tile_mesh.h"
#include "pv/tiles/tile_terrain.h"

namespace pv::tile {
namespace {

constexpr double diagonal = 0.70710678118654752;            // the tile is seen over a corner
constexpr double sinUp = 0.5, cosUp = 0.86602540378443865;  // from 30 degrees above
constexpr double relief = 3;                                // heights are drawn so many times as high
// Half of the tile's diagonal, for a tileSize of 10000; it must change together with that.
constexpr double halfWidth = 7071.0678118654752;            // of the tile, seen that way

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
      : doc_(doc), heights_(heights), preset_(findLandPreset(doc.land)) {
    image_.width = width;
    image_.height = height;
    const auto pixels = static_cast<std::size_t>(width) * static_cast<std::size_t>(height);
    // Filled with 255 for the alpha's sake, as setPixel writes only the other three channels.
    image_.pixels.resize(pixels * 4, 255);
    // Floor pixels stay at infinity, so a road in front of the bare floor always counts as seen.
    depth_.assign(pixels, std::numeric_limits<double>::infinity());
    measure();
    if (heights) {  // without them it is the ground alone that shall be chosen
      const Path road = resamplePolyline(doc.road.points, doc.road.loop, 10);
      cover_ = buildCover(*heights, preset_, doc.trees, roadDistanceGrid(road));
    }
    // The light takes the cover, so the cover must be ready by now.
    light_ = landLight(heights ? cellHeights(*heights) : startCells(), cover_);
  }

  // Each column writes only its own pixels and depths, so columns can run in parallel. The road
  // needs the depths of all of them and must wait. The image is moved out, so this can be called
  // once.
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

  CellHeights startCells() const {
    CellHeights cells(std::size_t{lightSize} * lightSize);
    parallelFor(lightSize, [&](int row) {
      for (int column = 0; column < lightSize; ++column) {
        // Taken at the middle of each cell, which is why lightAt shifts by half a cell.
        cells[static_cast<std::size_t>(row * lightSize + column)] = static_cast<float>(
            startHeight(doc_.start, (column + 0.5) * lightCell, (row + 0.5) * lightCell, 1));
      }
    });
    return cells;
  }

  // Needs the image's size and sets all that rowOf uses. The foot lies 35% of the height span
  // below the lowest point, but at least 150 m as drawn: a span of 1000 m gives 350 / 3, about 117
  // m, and flat land 50 m. The scale lets the block fill at most 82% of the height and 80% of the
  // width.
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
    // Puts the height halfway between foot and top, at the tile's middle, on the picture's middle
    // row.
    anchor_ = scale_ * cosUp * relief * ((bottom_ + highest_) / 2 - middle_) + h / 2;
  }

  // Rows count downwards, so what is farther away or higher gets a smaller one.
  double rowOf(double depth, double height) const {
    return anchor_ - scale_ * depth * sinUp - scale_ * cosUp * relief * (height - middle_);
  }

  std::size_t indexOf(int column, int row) const {
    return static_cast<std::size_t>(row) * static_cast<std::size_t>(image_.width) +
           static_cast<std::size_t>(column);
  }

  void setPixel(int column, int row, float3 colour) {
    std::uint8_t* pixel = &image_.pixels[4 * indexOf(column, row)];
    const float channels[] = {colour.x, colour.y, colour.z};
    for (int i = 0; i < 3; ++i) pixel[i] = static_cast<std::uint8_t>(clamp01(channels[i]) * 255 + 0.5f);
  }

  // A table in the light of one lamp, with the model's soft shadow.
  void paintFloor(int column) {
    const double u = (column - image_.width / 2.0) / scale_;
    for (int row = 0; row < image_.height; ++row) {
      // rowOf solved for the depth, with the height fixed at the block's foot.
      const double depth = (rowOf(0, bottom_) - row) / (scale_ * sinUp);
      const double2 at = toMap(u, depth);
      const auto outside = [](double metres, double aside) {
        return std::max(std::fabs(metres - tileSize / 2 + aside) - tileSize / 2, 0.0);
      };
      const double beside = std::hypot(outside(at.x, 0), outside(at.y, 0));
      // The block's outline moved by 700 m in x and -700 m in y, which is about 990 m straight to
      // the right in the picture.
      const double cast = std::hypot(outside(at.x, -700), outside(at.y, 700));
      const double lamp = std::exp(-std::pow(std::hypot(u, depth) / (2.1 * halfWidth), 2));
      const double light =
          (1 - 0.45 * std::exp(-beside / 350) - 0.35 * std::exp(-cast / 700)) * (0.35 + 0.65 * lamp);
      setPixel(column, row, float3{0.27f, 0.32f, 0.37f} * static_cast<float>(light));
    }
  }

  // From the front to the back; what stands higher in the picture than all before it is seen.
  void paintLand(int column) {
    const double u = (column + 0.5 - image_.width / 2.0) / scale_;
    int top = image_.height;
    bool entered = false;
    // A step is 0.6 pixels across the plane and so 0.3 rows on level ground. Rows from top
    // downwards are painted already; at 0 the column is full.
    for (double v = -halfWidth; v <= halfWidth && top > 0; v += 0.6 / scale_) {
      const double2 at = toMap(u, v);
      if (!onTile(at)) {
        // The tile is convex, so a line that has left it does not come back.
        if (entered) return;
        continue;
      }
      const double height = heightAt(at);
      const int row = std::max(toInt32(std::floor(rowOf(v, height))), 0);
      if (!entered) {
        const int foot = std::min(toInt32(rowOf(v, bottom_)), image_.height);
        for (int r = row; r < foot; ++r) {
          // The height falls by as much a row as rowOf would give, so the layers run level along
          // the cut.
          setPixel(column, r, cutEarth(height - (r - row) / (scale_ * cosUp * relief), u));
          depth_[indexOf(column, r)] = v;
        }
      } else if (row < top) {
        const float3 colour = litColour(at, height);
        for (int r = row; r < top; ++r) {
          setPixel(column, r, colour);
          depth_[indexOf(column, r)] = v;
        }
      }
      top = std::min(top, row);
      entered = true;
    }
  }

  // Where the tile ends one sees its layers; its right side lies in the shade.
  static float3 cutEarth(double height, double u) {
    const double bent = height + 6 * std::sin(u * 0.0017);
    // The two waves add up to 0.5 at most either way, so the mix stays between 0 and 1.
    const double layer = 0.5 + 0.3 * std::sin(bent * 0.16) + 0.2 * std::sin(bent * 0.43);
    return mix(float3{0.25f, 0.20f, 0.17f}, float3{0.50f, 0.42f, 0.34f}, static_cast<float>(layer)) *
           (u > 0 ? 0.72f : 1.0f);
  }

  // One of the light's four numbers, 0 to 1, between the cells.
  float lightAt(double2 at, int which) const {
    // The limit of lightSize - 1.001 keeps the next cell inside as well: the column is lightSize -
    // 2 at most.
    const double x = std::clamp(at.x / lightCell - 0.5, 0.0, lightSize - 1.001);
    const double y = std::clamp(at.y / lightCell - 0.5, 0.0, lightSize - 1.001);
    const int column = toInt32(x), row = toInt32(y);
    const auto cell = [&](int i, int j) {
      return light_[static_cast<std::size_t>(4 * ((row + j) * lightSize + column + i) + which)] / 255.0;
    };
    const double fx = x - column, fy = y - row;
    return static_cast<float>((cell(0, 0) * (1 - fx) + cell(1, 0) * fx) * (1 - fy) +
                              (cell(0, 1) * (1 - fx) + cell(1, 1) * fx) * fy);
  }

  float3 litColour(double2 at, double height) const {
    const float sun = 3 * lightAt(at, 0) * lightAt(at, 1), open = 0.62f + 0.76f * lightAt(at, 2);
    const float3 light =
        float3{0.86f, 1.00f, 1.22f} * (0.28f * open) + float3{1.07f, 1.00f, 0.88f} * (0.72f * sun);
    const auto shown = [](float linear) { return std::pow(linear, 1 / 2.2f); };
    // A contour line each 20 m, about a pixel wide.
    const double step = 20, east = heightAt({at.x + 8, at.y}) - height,
                 north = heightAt({at.x, at.y + 8}) - height;
    const double away = std::fabs(height / step - std::round(height / step)) * step;
    // The distance to the line in height, divided by the slope, is the one on the map, and the
    // scale turns it into pixels. At 45 m the nearest line is 5 m off; with a slope of 0.5 that is
    // 10 m, and at 0.1 pixels a metre 1 pixel, so the line has its full 0.22. The smallest slope
    // of 0.001 avoids a division by zero on level ground.
    const double line =
        std::clamp(1.4 - away * scale_ / std::max(std::hypot(east, north) / 8, 1e-3), 0.0, 0.22);
    const auto cell = [](double metres) {
      return std::clamp(toInt32(metres / coverCell + 0.5), 0, coverSize - 1);
    };
    const std::size_t grows = 2 * coverIndex(cell(at.x), cell(at.y));
    const bool wooded = grows < cover_.size() && isWooded(cover_[grows]);
    // Crowns are dark and light; a line on them would only be one more of their shadows.
    const double own = wooded ? 0.55 + 0.8 * valueNoise(at.x / 38, at.y / 38, 95, 2) : 1 - line;
    // The slope is given as 0, so steep ground is not turned grey here as it is in the mesh.
    return coverColour(bareGround(preset_, height, lowest_, 0), preset_, cover_, grows) *
           float3{shown(light.x), shown(light.y), shown(light.z)} * static_cast<float>(own);
  }

  void paintRoad() {
    if (doc_.road.points.size() < 2) return;
    std::vector<float> mask(depth_.size());
    // Grows with the picture: 520 pixels across give a half width of 1.
    const double half = 0.5 * image_.width / 260;
    double2 last;
    bool lastSeen = false;
    for (const double2& sample : resamplePolyline(doc_.road.points, doc_.road.loop, 25)) {
      const double2 plane = toPlane(sample);
      const double2 at = {scale_ * plane.x + image_.width / 2.0, rowOf(plane.y, heightAt(sample))};
      const bool seen = isSeen(at, plane.y);
      // Both ends must be seen, so no line is drawn across a hidden stretch; it also keeps last
      // from being used before it is set.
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
    // The slack of 250 m keeps the ground right around the road from hiding it.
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
        // The nearest place on the segment, from 0 at a to 1 at b. Two equal ends are treated as a
        // point.
        const double t = square > 0 ? std::clamp((x * dx + y * dy) / square, 0.0, 1.0) : 0;
        // With a half width of 1, a pixel is fully covered up to a distance of 0.5, half at 1 and
        // not at all from 1.5 on. Farther out the value is negative, and the mask's 0 wins.
        const double covered = std::min(half + 0.5 - std::hypot(x - dx * t, y - dy * t), 1.0);
        float& pixel = mask[indexOf(column, row)];
        pixel = std::max(pixel, static_cast<float>(covered));
      }
    }
  }

  const TileDoc& doc_;
  const Heights* heights_;
  const LandPreset& preset_;
  Cover cover_;                      // may be empty
  std::vector<std::uint8_t> light_;  // of landLight
  RgbaImage image_;
  std::vector<double> depth_;  // of what each pixel shows
  double lowest_ = 0, highest_ = 0;
  double bottom_ = 0, middle_ = 0;  // heights: the block's foot, and what the picture is centred on
  double scale_ = 1;                // pixels a metre
  double anchor_ = 0;
};

// Painted twice as large: borders are soft.
RgbaImage halfSize(const RgbaImage& large) {
  RgbaImage small;
  small.width = large.width / 2;
  small.height = large.height / 2;
  const auto row = static_cast<std::size_t>(large.width) * 4;
  for (std::size_t y = 0; y < static_cast<std::size_t>(small.height); ++y) {
    for (std::size_t x = 0; x < row / 2; ++x) {
      // x counts bytes of the new row: 5 is channel 1 of pixel 1, and reads bytes 9 and 13 of both
      // old rows. The 2 added below rounds the average to the nearest.
      const std::uint8_t* from = &large.pixels[2 * y * row + x / 4 * 8 + x % 4];
      small.pixels.push_back(
          static_cast<std::uint8_t>((from[0] + from[4] + from[row] + from[row + 4] + 2) / 4));
    }
  }
  return small;
}

}  // namespace

// A size below 1 gives an empty image.
RgbaImage renderPreview(const TileDoc& doc, const Heights* heights, int width, int height) {
  return width < 1 || height < 1 ? RgbaImage()
                                 : halfSize(PreviewPainter(doc, heights, 2 * width, 2 * height).paint());
}

}  // namespace pv::tile
