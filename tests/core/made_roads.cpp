#include "made_roads.h"

#include <cmath>
#include <numbers>

#include "pv/base/text.h"

namespace support {

namespace {

constexpr float pi = std::numbers::pi_v<float>;

template <typename PointAt>
std::vector<pv::float3> points(PointAt pointAt, int count = 200) {
  std::vector<pv::float3> made;
  for (int i = 0; i < count; ++i)
    made.push_back(pointAt(static_cast<float>(i) / static_cast<float>(count - 1)));
  return made;
}

}  // namespace

std::string gpxOf(const std::vector<pv::float3>& points, const std::string& name) {
  constexpr double metresPerDegree = 6'371'000 * std::numbers::pi / 180, latitude = 46.6;
  const double metresPerLongitude = metresPerDegree * std::cos(latitude * std::numbers::pi / 180);
  std::string text = "<gpx><trk><name>" + name + "</name><trkseg>";
  for (const pv::float3& point : points) {
    text +=
        pv::formatString("<trkpt lat=\"%.7f\" lon=\"%.7f\"><ele>%.2f</ele></trkpt>",
                         latitude - point.z / metresPerDegree, 10.3 + point.x / metresPerLongitude, point.y);
  }
  return text + "</trkseg></trk></gpx>";
}

std::vector<pv::float3> hillyLoop() {
  return points([](float t) {
    const float angle = 2 * pi * t;
    const float radius = 470 + 60 * std::sin(3 * angle);
    return pv::float3{radius * std::cos(angle), 500 + 35 * std::sin(2 * angle), radius * std::sin(angle)};
  });
}

std::vector<pv::float3> thereAndBack() {
  return points(
      [](float t) {
        const float out = 1 - std::abs(2 * t - 1), beside = t > 0.5f ? 3.0f : 0.0f;
        return pv::float3{3000 * out, 400 + 150 * out + 8 * t, 200 * std::sin(6 * out) + beside};
      },
      600);
}

std::vector<pv::float3> fiveLaps() {
  return points(
      [](float t) {
        const float angle = 10 * pi * t, radius = 200 + 2 * std::sin(7.3f * angle);
        return pv::float3{radius * std::cos(angle), 100 + 10 * t, radius * std::sin(angle)};
      },
      600);
}

std::vector<pv::float3> crossing(Crossing kind) {
  return points(
      [&](float t) {
        const float angle = 2 * pi * (t + 0.25f);
        const float hump = 6 * std::max(0.0f, 1 - std::abs(t - 0.25f) / 0.08f);
        const float height = 200 + (kind == Crossing::bridge ? hump : 8 * t);
        return pv::float3{500 * std::sin(angle), height, 400 * std::sin(2 * angle)};
      },
      600);
}

std::vector<pv::float3> hairpins(float apartM) {
  constexpr int legs = 8;
  return points([&](float t) {
    const float at = t * legs;
    const int leg = std::min(static_cast<int>(at), legs - 1);
    // The last tenth of a leg is the turn to the next one.
    const float along = std::min((at - static_cast<float>(leg)) / 0.9f, 1.0f);
    const float turn = std::max((at - static_cast<float>(leg) - 0.9f) / 0.1f, 0.0f);
    const float x = leg % 2 == 0 ? along : 1 - along;
    return pv::float3{300 * x, 800 + 170 * t, (static_cast<float>(leg) + turn) * apartM};
  });
}

std::vector<pv::float3> steepRoad() {
  return points([](float t) { return pv::float3{800 * t, 300 + 280 * t, 0}; });
}

}  // namespace support
