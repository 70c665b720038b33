/*
 * Draws a route as an elevation chart and as a line seen from above. Both ways hash the values
 * first and rebuild their cached paths when the hash differs, so an unchanged route costs a hash
 * and the strokes. Chart paths are built in window pixels and depend on the rectangle, while route
 * shapes stay in metres and are placed by a transform. pointAt and routePart read the distances
 * that routeShape fills, so routeShape must have answered true for the same points before them.
 */
#include "ui/kit/route_drawing.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "ui/ui_impl.h"

namespace pvw {
namespace {

using platform::Transform;

struct GradeKnot {
  float percent;
  Colour colour;
};
constexpr Colour bytes(float r, float g, float b) {
  return {r / 255, g / 255, b / 255, 1};
}
// Percentages must rise from knot to knot, since gradeColour takes the first interval that reaches
// its value. The first two share a colour, so descents from -1.5 down look alike.
constexpr GradeKnot knots[] = {{-6, bytes(86, 123, 168)},   {-1.5f, bytes(86, 123, 168)},
                               {0.5f, bytes(91, 154, 116)}, {3.5f, bytes(184, 155, 82)},
                               {6.5f, bytes(201, 122, 75)}, {9.5f, bytes(184, 93, 102)},
                               {13, bytes(133, 101, 163)}};

// Of all values, since another road may come to stand in the same memory.
std::uint64_t hashOf(const void* data, std::size_t size, std::uint64_t hash) {
  // Reads whole groups of four bytes and ignores a remainder, so the data's size should be a
  // multiple of four. The order of the values counts, and the incoming hash lets several pieces be
  // chained into one key.
  const auto* at = static_cast<const unsigned char*>(data);
  for (; size >= 4; size -= 4, at += 4) {
    std::uint32_t value;
    std::memcpy(&value, at, 4);
    hash = (hash ^ value) * 0x9E3779B97F4A7C15u;
    hash ^= hash >> 32;
  }
  return hash;
}

// --- profile chart ---

float slopePercent(const std::vector<float>& samples, int at, double metresPerSample) {
  // Measures the rise across up to three samples on either side, fewer at the ends, which softens
  // noise in the elevations. With samples 10 m apart, a rise of 3 m over 60 m gives 5 percent.
  const int last = static_cast<int>(samples.size()) - 1;
  const int from = std::max(at - 3, 0), to = std::min(at + 3, last);
  const float rise = samples[static_cast<std::size_t>(to)] - samples[static_cast<std::size_t>(from)];
  return to == from ? 0 : 100 * rise / static_cast<float>((to - from) * metresPerSample);
}

// Needs at least two samples, since count - 1 is a divisor; profileChart checks that before it
// calls.
void rebuildChart(ProfileCache& cache, const std::vector<float>& samples, double routeLength,
                  const UiRect& rect) {
  const int count = static_cast<int>(samples.size());
  const auto [lowest, highest] = std::minmax_element(samples.begin(), samples.end());
  cache.lowest = *lowest;
  cache.range = std::max(20.0f, *highest - *lowest);  // a flat road is drawn flat

  std::vector<Point> line;
  line.reserve(samples.size() + 2);
  for (int i = 0; i < count; ++i) {
    const float share = static_cast<float>(i) / static_cast<float>(count - 1);
    // Eight pixels of the height are kept free, three of them below the line. In a chart 108 high,
    // 6 m of relief over the least range of 20 m rises 30 pixels.
    const float rise = (samples[static_cast<std::size_t>(i)] - cache.lowest) * (rect.h - 8) / cache.range;
    line.push_back({rect.x + share * rect.w, rect.y + rect.h - 3 - rise});
  }
  // The open line has to be made before the two lower corners are added, or its stroke would run
  // along the chart's foot as well.
  cache.line = platform::makePath(line, platform::PathEnd::open);
  line.push_back({rect.x + rect.w, rect.y + rect.h});
  line.push_back({rect.x, rect.y + rect.h});
  cache.area = platform::makePath(line, platform::PathEnd::closed);

  const double metresPerSample = std::max(routeLength, 1.0) / (count - 1);
  cache.colours.stops.clear();
  // Limits the gradient to some 64 stops for a long route: 1000 samples go in steps of 15 and give
  // 67 stops. Below 128 samples the step is 1.
  for (int i = 0; i < count; i += std::max(count / 64, 1)) {
    float sum = 0;
    // Averages up to five neighbouring slopes, so that a single steep sample doesn't show as a
    // stripe of its own.
    const int from = std::max(i - 2, 0), to = std::min(i + 2, count - 1);
    for (int j = from; j <= to; ++j) sum += slopePercent(samples, j, metresPerSample);
    cache.colours.stops.push_back({static_cast<float>(i) / static_cast<float>(count - 1),
                                   faded(gradeColour(sum / static_cast<float>(to - from + 1)), 0.8f)});
  }
}

void drawRider(Ui::Impl& impl, const ProfileCache& cache, const std::vector<float>& samples,
               const UiRect& rect, float progress) {
  const float s = impl.scale;
  const float place = progress * static_cast<float>(samples.size() - 1);
  // Held at the last but one sample so that i + 1 exists at progress 1, where the fraction becomes
  // 1. With 101 samples, progress 0.255 gives place 25.5, halfway between samples 25 and 26.
  const std::size_t i = std::min(static_cast<std::size_t>(place), samples.size() - 2);
  const float elevation = samples[i] + (samples[i + 1] - samples[i]) * (place - static_cast<float>(i));
  const float x = rect.x + progress * rect.w;
  // The same formula as in rebuildChart; if one changes without the other, the rider leaves the
  // line.
  const float y = rect.y + rect.h - 3 - (elevation - cache.lowest) * (rect.h - 8) / cache.range;
  impl.fillRoundRect({x - s, rect.y - 4 * s, std::max(2 * s, 2.0f), rect.h + 4 * s}, 0, ink);
  impl.circle(x, y, 6 * s, panelColour);
  impl.circle(x, y, 4 * s, accent);
}

// --- seen from above ---

float fitScale(const RouteShapeCache& cache, const UiRect& rect, float margin) {
  const Point size = cache.high - cache.low;
  // The smaller ratio lets both directions fit. A road that runs exactly along one axis has no
  // extent in the other, hence the least size of 1 m.
  return std::min((rect.h - margin) / std::max(size.y, 1.0f), (rect.w - margin) / std::max(size.x, 1.0f));
}

Transform centredIn(const RouteShapeCache& cache, const UiRect& rect, float scale) {
  const Point middle = (cache.low + cache.high) * 0.5f;
  return Transform::scaled(scale,
                           {rect.x + rect.w / 2 - scale * middle.x, rect.y + rect.h / 2 - scale * middle.y});
}

void drawEnds(Ui::Impl& impl, const std::vector<Point>& points, const Transform& view, float radius) {
  const Point start = view(points.front()), end = view(points.back());
  impl.circle(start.x, start.y, radius, routeStart);
  impl.circle(end.x, end.y, radius, ink);
}

// In steps too small to see: a shape that has moved is rasterised anew.
float stepped(float value, float stepsPerUnit) {
  // With 4 steps per unit, 10.3 becomes 10.25. Small movements thus give an identical transform.
  return std::round(value * stepsPerUnit) / stepsPerUnit;
}
Point toQuarterPixel(Point p) {
  return {stepped(p.x, 4), stepped(p.y, 4)};
}

void drawArrow(Ui::Impl& impl, Point at, float heading) {
  const float s = impl.scale;
  const Transform place = Transform::turned(11 * s, stepped(heading, 50), toQuarterPixel(at));
  impl.canvas->fill(impl.riderArrow, place, ink);
  impl.canvas->stroke(impl.riderArrow, place, 2 * s, panelColour);
}

void drawMap(Ui::Impl& impl, RouteShapeCache& cache, const std::vector<Point>& points, const UiRect& rect,
             double progress, Ui::Impl::MapShows shows) {
  constexpr float metresAcross = 1800;
  const float s = impl.scale;
  const RoutePlace rider = pointAt(cache, points, progress);
  // Both are pixels per metre: a map 360 wide gets 0.2 for the near view. If the whole route
  // already fits at that scale or a larger one, following the rider would gain nothing, so the
  // route is centred instead.
  const float whole = fitScale(cache, rect, 36 * s), near = rect.w / metresAcross;
  const Transform view =
      shows == Ui::Impl::MapShows::Whole || whole >= near
          ? centredIn(cache, rect, whole)
          : Transform::scaled(near, toQuarterPixel({rect.x + rect.w / 2 - near * rider.point.x,
                                                    rect.y + rect.h / 2 - near * rider.point.y}));
  const float line = std::max(4.5f * s, 2.0f);
  // Four metres as a fraction of the route, at most 0.002. A route of 20 km gets 0.0002; below 2
  // km the cap takes over.
  const double tolerance = std::min(4.0 / std::max(cache.distances.back(), 1.0f), 0.002);

  impl.canvas->pushClip(rect, 16 * s);
  // The wider stroke goes first and leaves a dark edge around the road; the ridden part then
  // covers the start of the accent line.
  impl.canvas->stroke(cache.whole, view, 3 * s + line, faded(panelColour, 0.9f));
  impl.canvas->stroke(cache.whole, view, line, accent);
  impl.canvas->stroke(routePart(cache, points, 0, progress, tolerance), view, line, secondaryText);
  drawEnds(impl, points, view, 5 * s);
  drawArrow(impl, view(rider.point), rider.heading);
  impl.canvas->popClip();

  // On a plate of its own: the road may run through the corner.
  const TextEntry& north = impl.text("N", {.size = 13 * s, .weight = 700});
  const float right = rect.x + rect.w - 16 * s, top = rect.y + 8 * s;
  impl.circle(right - north.width / 2, top + north.height / 2, 10 * s, faded(panelColour, 0.85f));
  impl.drawText(north, right, top, faded(ink, 0.6f), Align::Right);
}

}  // namespace

Colour gradeColour(float percent) {
  // Negated so that NaN also ends here with the first colour, and doesn't reach the last one.
  if (!(percent > knots[0].percent)) return knots[0].colour;
  for (std::size_t i = 1; i < std::size(knots); ++i) {
    const GradeKnot &a = knots[i - 1], &b = knots[i];
    if (percent > b.percent) continue;
    // A grade of 2 percent lies between the knots 0.5 and 3.5, so t is 0.5 and the two colours mix
    // equally.
    const float t = (percent - a.percent) / (b.percent - a.percent);
    return {pv::mix(a.colour.r, b.colour.r, t), pv::mix(a.colour.g, b.colour.g, t),
            pv::mix(a.colour.b, b.colour.b, t), 1};
  }
  return std::end(knots)[-1].colour;
}

void profileChart(Ui::Impl& impl, ProfileCache& cache, const std::vector<float>& samples, double routeLength,
                  const UiRect& rect, double progress) {
  if (samples.size() < 2 || rect.w < 8 || rect.h < 8) return;
  // The number of samples seeds the hash. The rectangle and the route length go in too, because
  // the paths hold pixel positions and the colours depend on metres per sample.
  std::uint64_t key = hashOf(samples.data(), samples.size() * sizeof(float), samples.size());
  key = hashOf(&rect, sizeof rect, key);
  key = hashOf(&routeLength, sizeof routeLength, key);
  if (key != cache.key || !cache.area) {
    rebuildChart(cache, samples, routeLength, rect);
    cache.key = key;
  }
  const platform::Paint slopes(cache.colours, {rect.x, 0}, {rect.x + rect.w, 0});
  const float line = std::max(1.4f * impl.scale, 1.0f);
  // A negative progress becomes 0 here and dims nothing; the original value still decides below
  // whether the rider is drawn, so progress 0 shows a rider on an undimmed chart.
  const float ridden = static_cast<float>(std::clamp(progress, 0.0, 1.0));
  impl.canvas->fill(cache.area, {}, slopes);
  if (ridden > 0) {
    impl.canvas->pushClip({rect.x, rect.y - 2, ridden * rect.w, rect.h + 4});
    impl.canvas->fill(cache.area, {}, faded(panelColour, 0.5f));
    impl.canvas->popClip();
  }
  impl.canvas->stroke(cache.line, {}, line, faded(ink, 0.85f));
  if (progress >= 0) drawRider(impl, cache, samples, rect, ridden);
}

bool routeShape(RouteShapeCache& cache, const std::vector<Point>& points) {
  if (points.size() < 2) return false;
  const std::uint64_t key = hashOf(points.data(), points.size() * sizeof(Point), points.size());
  if (key == cache.key && cache.whole) return true;
  // Replaces the entire cache, so a part cut from the old points can't be given out for the new
  // ones.
  cache = {.key = key, .low = points[0], .high = points[0]};
  cache.distances.reserve(points.size());
  float distance = 0;
  for (std::size_t i = 0; i < points.size(); ++i) {
    const Point p = points[i];
    if (i > 0) distance += std::hypot(p.x - points[i - 1].x, p.y - points[i - 1].y);
    cache.distances.push_back(distance);
    cache.low = {std::min(cache.low.x, p.x), std::min(cache.low.y, p.y)};
    cache.high = {std::max(cache.high.x, p.x), std::max(cache.high.y, p.y)};
  }
  cache.whole = platform::makePath(points, platform::PathEnd::open);
  return cache.whole != nullptr;
}

RoutePlace pointAt(const RouteShapeCache& cache, const std::vector<Point>& points, double fraction) {
  // A negative fraction and NaN count as the start, and one above 1 as the end.
  const float target =
      (fraction > 0 ? static_cast<float>(std::min(fraction, 1.0)) : 0.0f) * cache.distances.back();
  // The first and last distances are left out of the search, so b lies between 1 and the last
  // index and a is valid. For distances 0, 100, 250 and target 130, b is 2 and t is 30 / 150 =
  // 0.2.
  const auto after = std::upper_bound(cache.distances.begin() + 1, cache.distances.end() - 1, target);
  const auto b = static_cast<std::size_t>(after - cache.distances.begin()), a = b - 1;
  const Point way = points[b] - points[a];
  // Two points on the same spot are no distance apart; the least divisor avoids dividing by zero.
  const float t = (target - cache.distances[a]) / std::max(cache.distances[b] - cache.distances[a], 0.0001f);
  // y grows downwards, so it is negated: a way straight up gives 0, one to the right a quarter
  // turn.
  return {points[a] + way * std::min(t, 1.0f), std::atan2(way.x, -way.y)};
}

platform::Path routePart(RouteShapeCache& cache, const std::vector<Point>& points, double from, double to,
                         double tolerance) {
  from = from > 0 ? std::min(from, 1.0) : 0;
  to = to > 0 ? std::min(to, 1.0) : 0;
  // This also catches ends in the wrong order.
  if (to - from < 0.00001) return nullptr;
  // The path given again may end up to the tolerance away from the ends asked for; in return a
  // slowly moving rider doesn't rebuild it in every frame.
  if (cache.part && std::abs(from - cache.partFrom) <= tolerance && std::abs(to - cache.partTo) <= tolerance)
    return cache.part;
  const double total = cache.distances.back();
  std::vector<Point> part{pointAt(cache, points, from).point};
  for (std::size_t i = 0; i < points.size(); ++i) {
    // Strict comparisons leave out points exactly at the ends, which pointAt supplies itself.
    if (cache.distances[i] > from * total && cache.distances[i] < to * total) part.push_back(points[i]);
  }
  part.push_back(pointAt(cache, points, to).point);
  cache.partFrom = from;
  cache.partTo = to;
  return cache.part = platform::makePath(part, platform::PathEnd::open);
}

void Ui::Impl::miniMap(RouteShapeCache& cache, const std::vector<Point>* points, double progress,
                       const UiRect& rect, MapShows shows) {
  const float s = scale;
  fillRoundRect(rect, 16 * s, faded(panelColour, 0.74f));
  if (points && routeShape(cache, *points)) {
    drawMap(*this, cache, *points, rect, progress, shows);
  } else {
    label("Map", rect.x + rect.w / 2, rect.y + rect.h / 2 - 10 * s, {.size = 15 * s}, faded(ink, 0.35f),
          Align::Centre);
  }
  strokeInside(rect, 16 * s, faded(ink, 0.14f), std::max(1.5f * s, 1.0f));
}

void Ui::Impl::routeOutline(RouteShapeCache& cache, const std::vector<Point>* points, const UiRect& rect,
                            double progress, Sweep sweep) {
  if (!points || !routeShape(cache, *points)) return;
  const float s = scale, line = std::max(4 * s, 2.0f);
  const Transform view = centredIn(cache, rect, fitScale(cache, rect, 28 * s));
  const bool marked = sweep == Sweep::Yes || progress >= 0;
  // The whole line steps back when a ridden part or a sweep is to stand out on it.
  canvas->stroke(cache.whole, view, line, faded(ink, marked ? 0.2f : 0.85f));
  if (progress >= 0) {
    canvas->stroke(routePart(cache, *points, 0, progress, 0.004), view, line, accent);
  } else if (sweep == Sweep::Yes) {
    // The head runs on to 1.25 so that the quarter behind it can slide out at the end. At time
    // 2.16 the head is 1.125 and the stretch from 0.875 to 1 is drawn.
    const double head = std::fmod(time, 2.4) / 2.4 * 1.25;
    // The sweep moves with the time, so its tolerance is 0 and a changed stretch is built anew.
    canvas->stroke(routePart(cache, *points, std::max(head - 0.25, 0.0), std::min(head, 1.0), 0), view, line,
                   accent);
  }
  drawEnds(*this, *points, view, 6 * s);
}

}  // namespace pvw
