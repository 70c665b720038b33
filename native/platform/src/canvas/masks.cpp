/*
 * Renders paths into 8-bit coverage masks with FreeType. fillMask() and strokeMask() both cut the
 * path's bounds to the wanted area, move the points so that the mask's corner is the origin,
 * render, and finally fade the corners of the rounded clip. A fill is a single outline; a stroke
 * is cut line by line to the surroundings of the mask and passed to Stroker, which renders it
 * piece by piece. A mask without coverage means there is nothing to draw.
 */
#include "canvas/masks.h"

#include <ft2build.h>

#include <algorithm>
#include <cmath>
#include FT_FREETYPE_H
#include FT_OUTLINE_H
#include FT_STROKER_H

namespace platform {
namespace {

// An outline holds 32,767 points, and the stroker makes about five of each of ours.
constexpr std::size_t longestPiece = 6000;
// FreeType's outline keeps its counts and indices as short here, so this has to stay below 32,768.
constexpr std::size_t longestOutline = 32000;

FT_Library freeType() {
  static const FT_Library library = [] {
    FT_Library made = nullptr;
    FT_Init_FreeType(&made);
    return made;
  }();
  return library;
}

struct Outline {
  FT_Outline outline{};
  Outline(std::size_t points, std::size_t contours) {
    FT_Outline_New(freeType(), static_cast<FT_UInt>(points), static_cast<FT_Int>(contours), &outline);
    // FT_Outline_New sets the counts to the full size, and FT_Stroker_Export appends behind them,
    // so they start again from 0.
    outline.n_points = 0;
    outline.n_contours = 0;
  }
  ~Outline() { FT_Outline_Done(freeType(), &outline); }
  // A copy would free the same arrays twice.
  Outline(const Outline&) = delete;
};

FT_Vector toUnits(Point p) {
  // FreeType counts in 64ths of a pixel: 1.5 becomes 96.
  return {std::lround(p.x * 64), std::lround(p.y * 64)};
}

// The part of the area that the path can touch, as an empty mask.
Mask emptyMask(const Rect& bounds, const MaskArea& area) {
  // Casting a float beyond the range of int is undefined, and the subtractions below must not
  // overflow either.
  const auto limit = [](float value) { return static_cast<int>(std::clamp(value, -1.0e6f, 1.0e6f)); };
  Mask mask;
  mask.left = std::max(area.left, limit(std::floor(bounds.x)));
  mask.top = std::max(area.top, limit(std::floor(bounds.y)));
  // Rounded outwards: bounds from 10.4 to 15.6 give left 10 and width 6.
  mask.width = std::min(area.right, limit(std::ceil(bounds.x + bounds.w))) - mask.left;
  mask.height = std::min(area.bottom, limit(std::ceil(bounds.y + bounds.h))) - mask.top;
  if (mask.width <= 0 || mask.height <= 0) return {};
  mask.coverage.resize(static_cast<std::size_t>(mask.width) * static_cast<std::size_t>(mask.height));
  return mask;
}

// Where pieces of one line meet, the larger value stays.
void addSpans(int y, int count, const FT_Span* spans, void* user) {
  Mask& mask = *static_cast<Mask*>(user);
  for (const FT_Span* span = spans; span < spans + count; ++span) {
    // Rows are not flipped: the outline is given with y downwards, so y is already the row from
    // the top. The clip box keeps the index within the mask.
    std::uint8_t* at = mask.coverage.data() + static_cast<std::ptrdiff_t>(y) * mask.width + span->x;
    const std::uint8_t value = span->coverage;
    for (int i = 0; i < span->len; ++i) at[i] = std::max(at[i], value);
  }
}

void addOutline(FT_Outline& outline, Mask& mask) {
  FT_Raster_Params parameters{};
  parameters.source = &outline;
  // Direct mode passes spans to addSpans() instead of filling a bitmap, and the clip flag makes
  // FreeType heed clip_box.
  parameters.flags = FT_RASTER_FLAG_AA | FT_RASTER_FLAG_DIRECT | FT_RASTER_FLAG_CLIP;
  parameters.gray_spans = addSpans;
  parameters.user = &mask;
  parameters.clip_box = {0, 0, mask.width, mask.height};
  FT_Outline_Render(freeType(), &outline, &parameters);
}

void roundCorners(Mask& mask, const MaskArea& area) {
  if (area.radius <= 0) return;
  const float radius = std::min({area.radius, area.round.w / 2, area.round.h / 2});
  const Point half{area.round.w / 2, area.round.h / 2};
  const Point centre = Point{area.round.x, area.round.y} + half;
  for (int y = 0; y < mask.height; ++y) {
    // How far the pixel's centre lies beyond the straight part of the side; at 0 or less the row
    // meets no corner. For a clip of 100 by 60 at the origin with radius 10, pixel (3, 2) has dx
    // 6.5 and dy 7.5, a distance of 9.92, and keeps about 0.58 of its value.
    const float dy = std::abs(static_cast<float>(mask.top + y) + 0.5f - centre.y) - half.y + radius;
    if (dy <= 0) continue;
    for (int x = 0; x < mask.width; ++x) {
      const float dx = std::abs(static_cast<float>(mask.left + x) + 0.5f - centre.x) - half.x + radius;
      if (dx <= 0) continue;
      std::uint8_t& value = mask.coverage[static_cast<std::size_t>(y * mask.width + x)];
      value = static_cast<std::uint8_t>(static_cast<float>(value) *
                                        pv::clamp01(radius + 0.5f - std::hypot(dx, dy)));
    }
  }
}

// The part of a line inside a rectangle; false when there is none.
bool cutLine(const Rect& area, Point& from, Point& to) {
  const Point way = to - from;
  float first = 0, last = 1;
  const auto side = [&](float step, float room) {  // step * t <= room
    // Parallel to this side: the line is wholly within it or wholly beyond.
    if (step == 0) return room >= 0;
    const float t = room / step;
    if (step > 0) last = std::min(last, t);
    if (step < 0) first = std::max(first, t);
    return first <= last;
  };
  // Each side narrows the range from first to last. Between 0 and 100, a line from -50 to 150
  // keeps 0.25 to 0.75.
  if (!side(-way.x, from.x - area.x) || !side(way.x, area.x + area.w - from.x) ||
      !side(-way.y, from.y - area.y) || !side(way.y, area.y + area.h - from.y)) {
    return false;
  }
  const Point start = from;
  // An end that is not cut keeps its exact value; strokeMask() compares the ends to see whether
  // anything was cut.
  if (last < 1) to = start + way * last;
  if (first > 0) from = start + way * first;
  return true;
}

// Strokes the pieces of a path one after the other. A piece ends where the path leaves the mask.
class Stroker {
 public:
  Stroker(float width, Mask& mask) : mask_(mask) {
    FT_Stroker_New(freeType(), &stroker_);
    // FreeType wants the radius in 64ths, so width * 64 / 2: a width of 3 gives 96.
    FT_Stroker_Set(stroker_, std::lround(width * 32), FT_STROKER_LINECAP_ROUND, FT_STROKER_LINEJOIN_ROUND, 0);
  }
  ~Stroker() { FT_Stroker_Done(stroker_); }
  Stroker(const Stroker&) = delete;

  void line(Point from, Point to) {
    // A line that does not start where the last one ended begins a new piece, as when the path
    // comes back into the area.
    if (piece_.empty() || !(piece_.back() == from)) {
      finish(PathEnd::open);
      piece_.push_back(from);
    }
    piece_.push_back(to);
    if (piece_.size() >= longestPiece) {
      // The next piece starts at the same point. The round ends cover the seam, and addSpans()
      // keeps the overlap from getting darker.
      finish(PathEnd::open);
      piece_.push_back(to);
    }
  }

  void finish(PathEnd end) {
    if (piece_.size() >= 2) {
      FT_Stroker_Rewind(stroker_);
      FT_Vector at = toUnits(piece_[0]), first = at;
      FT_Stroker_BeginSubPath(stroker_, &at, end == PathEnd::open);
      bool moved = false;
      for (std::size_t i = 1; i < piece_.size(); ++i) {
        FT_Vector next = toUnits(piece_[i]);
        // Points that differ by less than a unit can become equal here, and such a step has no
        // direction.
        if (next.x == at.x && next.y == at.y) continue;
        FT_Stroker_LineTo(stroker_, &next);
        at = next;
        moved = true;
      }
      if (!moved) {  // a dot
        // The stroker ignores a line without length, so a step of 1/64 pixel makes it draw the two
        // round ends.
        first.x += 1;
        FT_Stroker_LineTo(stroker_, &first);
      }
      FT_Stroker_EndSubPath(stroker_);
      FT_UInt points = 0, contours = 0;
      if (FT_Stroker_GetCounts(stroker_, &points, &contours) == 0 && points > 0 && points < 32767) {
        Outline outline(points, contours);
        FT_Stroker_Export(stroker_, &outline.outline);
        addOutline(outline.outline, mask_);
      }
    }
    // Emptied in every case, so that the next line() starts afresh.
    piece_.clear();
  }

 private:
  Mask& mask_;
  FT_Stroker stroker_ = nullptr;
  std::vector<Point> piece_;
};

}  // namespace

Mask fillMask(const PathPoints& path, const Transform& transform, const MaskArea& area) {
  Mask mask = emptyMask(boundsOf(path, transform), area);
  if (mask.coverage.empty()) return mask;
  const Point corner{static_cast<float>(mask.left), static_cast<float>(mask.top)};
  std::vector<FT_Vector> points;
  points.reserve(path.points.size());
  for (const Point& point : path.points) {
    const Point at = transform(point) - corner;
    // Keeps the conversion to units in range; 30,000 pixels are 1,920,000 units.
    const FT_Vector next = toUnits({std::clamp(at.x, -3.0e4f, 3.0e4f), std::clamp(at.y, -3.0e4f, 3.0e4f)});
    if (points.empty() || points.back().x != next.x || points.back().y != next.y) points.push_back(next);
  }
  // Fewer than three different points enclose nothing.
  if (points.size() < 3 || points.size() > longestOutline) return {};
  Outline outline(points.size(), 1);
  std::copy(points.begin(), points.end(), outline.outline.points);
  std::fill_n(outline.outline.tags, points.size(), static_cast<char>(FT_CURVE_TAG_ON));
  // FreeType stores the index of a contour's last point, not its length.
  outline.outline.contours[0] = static_cast<short>(points.size() - 1);
  outline.outline.n_points = static_cast<short>(points.size());
  outline.outline.n_contours = 1;
  // Where the path covers an area twice, a hole remains.
  outline.outline.flags |= FT_OUTLINE_EVEN_ODD_FILL;
  addOutline(outline.outline, mask);
  roundCorners(mask, area);
  return mask;
}

Mask strokeMask(const PathPoints& path, const Transform& transform, float width, const MaskArea& area) {
  Mask mask = emptyMask(grown(boundsOf(path, transform), width / 2 + 1), area);
  if (mask.coverage.empty()) return mask;
  const Point corner{static_cast<float>(mask.left), static_cast<float>(mask.top)};
  // Whatever is cut off ends so far outside that its round end stays there too.
  const Rect near = grown({0, 0, static_cast<float>(mask.width), static_cast<float>(mask.height)}, width + 2);
  const std::size_t count = path.points.size();
  // Four points make four lines when closed, the last one leading back to the first point, and
  // three when open.
  const std::size_t lines = path.end == PathEnd::closed ? count : count - 1;
  Stroker stroker(width, mask);
  bool whole = true;
  Point from = transform(path.points[0]) - corner;
  for (std::size_t i = 1; i <= lines; ++i) {
    const Point to = transform(path.points[i % count]) - corner;
    // Points that fall together on the screen cost time and change nothing.
    if (i < lines && std::abs(to.x - from.x) + std::abs(to.y - from.y) < 0.25f) continue;
    Point a = from, b = to;
    if (cutLine(near, a, b)) {
      stroker.line(a, b);
      whole = whole && a == from && b == to;
    } else {
      whole = false;
    }
    // Not reached for a skipped point, so tiny steps add up until they amount to a quarter pixel.
    from = to;
  }
  // The ends are joined only while the piece still holds the full ring. After a cut or a split,
  // joining the rest would draw a line that the path does not have.
  stroker.finish(path.end == PathEnd::closed && whole && count < longestPiece ? PathEnd::closed
                                                                              : PathEnd::open);
  roundCorners(mask, area);
  return mask;
}

}  // namespace platform
