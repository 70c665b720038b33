// The Milky Way as one picture in galactic coordinates: the centre in the middle, longitude growing to the
// left.
#include <cmath>

#include "pv/base/parallel.h"
#include "shared/noise.h"
#include "shared/painter.h"

namespace {

double bell(double x) {
  return std::exp(-x * x);
}

double brightness(double l, double b) {
  const double width = 6 + 5 * bell(l / 25);
  const double band = (0.35 + 0.65 * bell(l / 55)) * std::exp(-std::abs(b) / width);
  return band + 0.5 * std::exp(-(l / 12) * (l / 12) - (b / 9) * (b / 9));
}

// Dust in front of the stars, along the middle of the band.
double dust(double l, double b) {
  const double lane = bell((b - 1) / 3) * (1 - pv::smoothstep01(static_cast<float>(std::abs(l) / 15 - 5)));
  const float clouds = tools::fbm((l + 180) / 12, b / 3 + 40, 5, 62, 30);
  return 1 - 0.8 * lane * pv::smoothstep01((clouds - 0.36f) * 4.5f);
}

pv::float3 colourAt(double l, double b) {
  const double clouds = 0.7 + 0.6 * tools::fbm((l + 180) / 8, b / 8 + 40, 5, 61, 45);
  const double edge = 1 - pv::smoothstep01(static_cast<float>((std::abs(b) - 20) / 15));
  const auto light = static_cast<float>(brightness(l, b) * clouds * dust(l, b) * edge / 1.5);
  const auto warm = static_cast<float>(bell(l / 45));
  return pv::mix(pv::float3{0.85f, 0.9f, 1}, pv::float3{1, 0.92f, 0.8f}, warm) * light;
}

}  // namespace

void makeMilkyWay(const std::string& folder) {
  constexpr int width = 2048, height = 1024;
  tools::Painter picture(width, height);
  pv::parallelFor(height, [&](int y) {
    for (int x = 0; x < width; x++) {
      const double l = 180 - 360 * (x + 0.5) / width, b = 90 - 180 * (y + 0.5) / height;
      picture.blend(x, y, colourAt(l, b), 1);
    }
  });
  picture.saveJpeg(pv::joinPath(folder, "sky/milkyway.jpg"), 92);
}
