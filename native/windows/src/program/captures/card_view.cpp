/*
 * Chooses camera places along a road by scoring the land seen from them, and separately judges
 * whether a finished picture shows anything. findCardViews splits the road into stations and asks
 * bestAt for each. bestAt tries up to six eyes there, has look cast a ray in each of 36
 * directions, and then judge rates every direction as the middle of a picture. judge also reads
 * the neighbouring directions, so the whole Panorama must be filled first, and judgeRoad relies on
 * the azimuth and pitch that judge has just set.
 */
#include "program/captures/card_view.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <numbers>
#include <utility>

#include "pv/base/text.h"

namespace pvw {
namespace {

constexpr int headings = 36, rays = 40;
constexpr double radians = std::numbers::pi / 180, halfFov = cardFovDeg / 2;
constexpr double infinity = std::numeric_limits<double>::infinity();

// What one ray over the land found. Heights are compared as slopes, rise over distance, so the
// steeper of two on one ray hides the farther; 0.1 is 10 m up at 100 m.
struct Heading {
  int samples = 0;
  bool reachedHaze = false;
  std::array<double, rays> horizon;  // the steepest slope up to each distance
  double nearSlope = -infinity;
  double front = 0, wood = 0;  // how high the near land stands in the picture, and the trees on it
  double skylineM = 0, skylineDeg = -0.5;
  int far = 0, visibleFar = 0;
  double lowest = infinity, highest = -infinity;  // of the far land that is seen
};
using Panorama = std::array<Heading, headings>;

// The road's figures, and what every eye needs.
class Search {
 public:
  explicit Search(const RouteViewInput& input)
      : input_(input), visibility_(input.visibilityM > 0 ? input.visibilityM : infinity) {
    // Near land is sampled finely and distant land coarsely: 15 m, 18 m, 21.6 m and so on to about
    // 18.4 km at k = 39.
    for (int k = 0; k < rays; ++k) distances_[static_cast<std::size_t>(k)] = 15 * std::pow(1.2, k);
    double lowest = infinity, highest = -infinity;
    for (const pv::double3& point : input.points) {
      lowest = std::min(lowest, point.y);
      highest = std::max(highest, point.y);
    }
    relief_ = highest - lowest;
    // judgeRoad tests about one point per 50 m: every second one at 25 m spacing. The floor of 1
    // keeps its loop moving when the points lie far apart.
    stride_ = static_cast<std::size_t>(std::max(1.0, std::round(50 / input.spacingM)));
  }

  std::optional<CardView> bestAt(double stationM) const;

 private:
  Heading look(const pv::double3& eye, double azimuthDeg) const;
  std::optional<CardView> judge(const pv::double3& eye, const Panorama& around, int heading) const;
  void judgeRoad(const pv::double3& eye, const Panorama& around, CardView& view) const;
  bool hidden(const Panorama& around, double azimuth, double distance, double slope) const;

  const RouteViewInput& input_;
  std::array<double, rays> distances_;
  double visibility_, relief_ = 0;
  std::size_t stride_ = 1;
};

// Walks outward and remembers the steepest slope so far. The walk ends in the haze, where there is
// no land, or after the last distance; judge tells these apart by reachedHaze and samples. Azimuth
// 0 points along +z and 90 along +x.
Heading Search::look(const pv::double3& eye, double azimuthDeg) const {
  constexpr double farM = 150, canopyM = 400, nearM = 60;
  const double lowestSeen = std::tan(-25 * radians);
  Heading heading;
  double steepest = -infinity;
  const double east = std::sin(azimuthDeg * radians), north = std::cos(azimuthDeg * radians);
  for (; heading.samples < rays; ++heading.samples) {
    const double distance = distances_[static_cast<std::size_t>(heading.samples)];
    heading.reachedHaze = distance > 1.5 * visibility_;
    if (heading.reachedHaze) break;
    const double x = eye.x + distance * east, z = eye.z + distance * north;
    const std::optional<double> ground = input_.groundHeightAt(x, z);
    if (!ground) break;
    double height = *ground;
    std::optional<double> treeTop;
    if (distance < canopyM && input_.canopyTopAt) treeTop = input_.canopyTopAt(x, z);
    height = std::max(height, treeTop.value_or(height));
    const double slope = (height - eye.y) / distance;
    if (distance < canopyM) {
      // Counts just what rises above nearer land, and nothing lower than 25 degrees down: with
      // -0.2 already covered, a slope of -0.05 adds 0.15.
      const double seen = std::max(slope - std::max(steepest, lowestSeen), 0.0);
      heading.front += seen;
      if (treeTop) heading.wood += seen;
    }
    if (distance >= farM) {
      ++heading.far;
      // steepest still describes the nearer samples here, so this test must stay before the update
      // below. The tiny margin lets evenly sloping ground count as seen despite rounding.
      if (slope >= steepest - 1e-9) {
        ++heading.visibleFar;
        heading.lowest = std::min(heading.lowest, height);
        heading.highest = std::max(heading.highest, height);
      }
    }
    if (slope > steepest) {
      steepest = slope;
      heading.skylineM = distance;
    }
    heading.horizon[static_cast<std::size_t>(heading.samples)] = steepest;
    if (distance <= nearM) heading.nearSlope = std::max(heading.nearSlope, slope);
  }
  // Distances past the end of the walk repeat the last value, so hidden can read any ray. Without
  // a single sample that is minus infinity, which hides nothing.
  std::fill(heading.horizon.begin() + heading.samples, heading.horizon.end(), steepest);
  if (heading.samples > 0) heading.skylineDeg = std::atan(steepest) / radians;
  return heading;
}

// Takes the nearest heading and the last sampled distance short of the point: azimuth -3 becomes
// 357, rounds to 36 and wraps to 0, and a point at 100 m uses the sample at 92.9 m. There the
// slack forgives 1.2 m.
bool Search::hidden(const Panorama& around, double azimuth, double distance, double slope) const {
  constexpr double slack = 0.012;
  const auto heading =
      static_cast<std::size_t>(std::lround((azimuth < 0 ? azimuth + 360 : azimuth) / 10)) % headings;
  std::size_t ray = 0;
  while (ray + 1 < rays && distance > distances_[ray + 1]) ++ray;
  return slope < around[heading].horizon[ray] - slack;
}

// How much of the road is seen, and how it winds.
void Search::judgeRoad(const pv::double3& eye, const Panorama& around, CardView& view) const {
  constexpr double nearest = 40, farthest = 4000, halfValueM = 500, fullSpreadDeg = 12;
  const double halfWidth = std::atan(std::tan(halfFov * radians) * 16 / 9) / radians;
  double weight = 0, low = infinity, high = -infinity;
  for (std::size_t i = 0; i < input_.points.size(); i += stride_) {
    const pv::double3& point = input_.points[i];
    const double dx = point.x - eye.x, dz = point.z - eye.z, distance = std::hypot(dx, dz);
    if (distance < nearest || distance > std::min(1.2 * visibility_, farthest)) continue;
    const double azimuth = std::atan2(dx, dz) / radians;
    if (std::abs(std::remainder(azimuth - view.azimuthDeg, 360)) > halfWidth) continue;
    const double slope = (point.y - eye.y) / distance, elevation = std::atan(slope) / radians;
    if (std::abs(elevation - view.pitchDeg) > halfFov || hidden(around, azimuth, distance, slope)) continue;
    // Full weight up to 250 m, 0.25 at 1000 m, and 0.08 from 3125 m on.
    weight += std::clamp(250 / distance, 0.08, 1.0);
    low = std::min(low, elevation);
    high = std::max(high, elevation);
  }
  view.roadM = static_cast<double>(stride_) * weight * input_.spacingM;
  const double spread = weight > 0 ? high - low : 0;
  // 500 weighted metres spread over 6 degrees of elevation give 0.5 * (0.4 + 0.3) = 0.35.
  view.road = view.roadM / (view.roadM + halfValueM) * (0.4 + 0.6 * std::min(spread / fullSpreadDeg, 1.0));
}

// Rates the picture centred on one heading from the seven headings up to 30 degrees either side.
// Answers nothing when something within 60 m blocks the middle, or when the sky takes too much or
// too little of the picture.
std::optional<CardView> Search::judge(const pv::double3& eye, const Panorama& around, int heading) const {
  constexpr int side = 3, window = 2 * side + 1;
  constexpr double belowTop = 12.6, worldsEdgeM = 2500, wantedSky = 0.32;
  const auto at = [&](int offset) -> const Heading& {
    return around[static_cast<std::size_t>((heading + offset + headings) % headings)];
  };
  // Something right before the lens.
  for (int i = -1; i <= 1; ++i)
    if (at(i).nearSlope > std::tan(-4 * radians)) return {};

  double highest = -infinity, lowest = infinity, lowLand = infinity, highLand = -infinity;
  double depth = 0, distance = 0, front = 0, wood = 0;
  int far = 0, visibleFar = 0, edges = 0;
  // Full depth is earned at the visibility, held between 600 m and 8 km. Without haze, a skyline
  // at 1500 m scores 1 / 1.727, about 0.58.
  const double deepest = std::log10(std::min(std::max(visibility_, 600.0), 8000.0) / 150);
  for (int i = -side; i <= side; ++i) {
    const Heading& one = at(i);
    highest = std::max(highest, one.skylineDeg);
    lowest = std::min(lowest, one.skylineDeg);
    depth += std::clamp(std::log10(std::max(one.skylineM, 1.0) / 150) / deepest, 0.0, 1.0);
    distance += one.skylineM;
    far += one.far;
    visibleFar += one.visibleFar;
    front += one.front;
    wood += one.wood;
    lowLand = std::min(lowLand, one.lowest);
    highLand = std::max(highLand, one.highest);
    // Running out of land counts as the world's edge, and lowers the score; ending in haze does
    // not.
    const bool ends = !one.reachedHaze && one.samples < rays;
    edges +=
        ends && (one.samples == 0 || distances_[static_cast<std::size_t>(one.samples - 1)] < worldsEdgeM);
  }
  CardView view;
  view.azimuthDeg = heading * 10;
  // Sets the highest skyline 12.6 degrees below the top of the picture, or 0.3 of its height: a
  // skyline at 5 gives a pitch of -3.4 and a top at 17.6. The clamp can shift this.
  view.pitchDeg = std::clamp(highest - halfFov + belowTop, -30.0, 10.0);
  for (int i = -side; i <= side; ++i)
    view.sky += std::clamp((view.pitchDeg + halfFov - at(i).skylineDeg) / cardFovDeg, 0.0, 1.0) / window;
  if (view.sky > 0.55 || view.sky < 0.1) return {};
  view.reliefM = std::max(highLand - lowLand, 0.0);
  view.relief = view.reliefM / (view.reliefM + std::max(0.35 * relief_, 120.0));
  view.skyline = std::min((highest - lowest) / 6, 1.0);
  view.depth = depth / window;
  view.facing = far > 0 ? static_cast<double>(visibleFar) / far : 0;
  view.horizonM = distance / window;
  judgeRoad(eye, around, view);
  const double balance = std::clamp(1 - std::abs(view.sky - wantedSky) * 0.5 / wantedSky, 0.5, 1.0);
  // The weights add up to 1 and each term lies between 0 and 1, so the sum does too. Seven
  // headings at the world's edge leave a factor of 0.4.
  view.score =
      (0.28 * view.relief + 0.18 * view.skyline + 0.20 * view.depth + 0.12 * view.facing + 0.22 * view.road) *
      balance * (1 - 0.6 * edges / window);
  if (front > 0) view.score *= 1 + 0.2 * wood / front;  // a bare meadow right ahead looks smeared
  return view;
}

std::optional<CardView> Search::bestAt(double stationM) const {
  constexpr std::pair<double, double> offsets[] = {
      {25, 12}, {60, 30}, {120, 60}};  // beside the road, above the land
  constexpr double behind = 20, aboveTrees = 8;
  const std::vector<pv::double3>& points = input_.points;
  // Leaves a neighbour on both sides for the direction below. The upper limit needs three points
  // or more, which findCardViews has checked.
  const auto index =
      std::clamp<std::size_t>(static_cast<std::size_t>(stationM / input_.spacingM), 1, points.size() - 2);
  double dx = points[index + 1].x - points[index - 1].x, dz = points[index + 1].z - points[index - 1].z;
  const double length = std::hypot(dx, dz);
  if (length <= 1e-6) return {};
  dx /= length, dz /= length;
  // Flatter roads bring the camera closer and lower: a relief of 200 m turns 60 m beside and 30 m
  // up into 30 and 15. The 20 m backward are not scaled.
  const double scale = std::clamp(relief_ / 400, 0.35, 1.0);

  std::optional<CardView> best;
  for (const double side : {-1.0, 1.0}) {
    for (const auto& [beside, above] : offsets) {
      pv::double3 eye = points[index];
      eye.x += -side * dz * beside * scale - behind * dx;
      eye.z += side * dx * beside * scale - behind * dz;
      const std::optional<double> ground = input_.groundHeightAt(eye.x, eye.z);
      if (!ground) continue;
      eye.y = *ground + scale * above;
      if (input_.canopyTopAt)
        if (const auto top = input_.canopyTopAt(eye.x, eye.z)) eye.y = std::max(eye.y, *top + aboveTrees);
      Panorama around;
      for (int i = 0; i < headings; ++i) around[static_cast<std::size_t>(i)] = look(eye, i * 10);
      for (int i = 0; i < headings; ++i) {
        std::optional<CardView> view = judge(eye, around, i);
        if (!view || view->score <= (best ? best->score : 0)) continue;
        const double azimuth = view->azimuthDeg * radians, pitch = view->pitchDeg * radians;
        view->eye = eye;
        view->target = {eye.x + 1000 * std::sin(azimuth) * std::cos(pitch), eye.y + 1000 * std::sin(pitch),
                        eye.z + 1000 * std::cos(azimuth) * std::cos(pitch)};
        view->stationM = stationM;
        best = view;
      }
    }
  }
  return best;
}

}  // namespace

// Takes the best view of each stretch, seen from its middle, and keeps the list sorted, dropping
// the lowest beyond maxCount. A 40 km road gets 160 stations 250 m apart, the first at 125 m.
// Equal scores stay in road order.
std::vector<CardView> findCardViews(const RouteViewInput& input, std::size_t maxCount) {
  std::vector<CardView> views;
  if (input.points.size() < 4 || input.spacingM <= 0 || !input.groundHeightAt || maxCount == 0) return views;
  const Search search(input);
  const double length = static_cast<double>(input.points.size() - 1) * input.spacingM;
  const double step = std::clamp(length / 160, 150.0, 600.0);
  const int stations = std::max(1, static_cast<int>(length / step));
  for (int i = 0; i < stations; ++i) {
    const std::optional<CardView> best = search.bestAt((i + 0.5) * step);
    if (!best) continue;
    views.insert(std::ranges::upper_bound(views, best->score, std::greater(), &CardView::score), *best);
    if (views.size() > maxCount) views.pop_back();
  }
  return views;
}

// Reads four bytes a pixel, red first, and ignores alpha. The spread is the standard deviation of
// the luminance and is tested first, so an evenly black picture is reported as flat. lumaStd is
// written whenever there is at least one pixel.
std::string cardPictureFault(std::span<const std::uint8_t> rgba, double* lumaStd) {
  const std::size_t count = rgba.size() / 4;
  if (count == 0) return "no pixels";
  double sum = 0, squares = 0;
  std::size_t dark = 0, sky = 0;
  for (std::size_t i = 0; i < count; ++i) {
    const int r = rgba[4 * i], g = rgba[4 * i + 1], b = rgba[4 * i + 2];
    const double luma = 0.2126 * r + 0.7152 * g + 0.0722 * b;
    sum += luma;
    squares += luma * luma;
    dark += luma < 8;
    sky += b > r + 12 && b > g;
  }
  const double pixels = static_cast<double>(count), mean = sum / pixels;
  const double spread = std::sqrt(std::max(squares / pixels - mean * mean, 0.0));
  if (lumaStd) *lumaStd = spread;
  if (spread < 6) return pv::formatString("flat: luminance spread %f", spread);
  if (dark > 9 * count / 10) return "black";
  return sky > 97 * count / 100 ? "all sky" : "";
}

}  // namespace pvw
