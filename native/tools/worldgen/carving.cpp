#include "worldgen/carving.h"

#include <cmath>

#include "shared/noise.h"

namespace worldgen {
namespace {
constexpr double pi = 3.14159265358979;

// Waves across the slope, each around a place of its own: where neighbours disagree two gullies meet. 1 on a crest,
// −1 in a valley.
float ribsAt(double x, double z, pv::float2 across, double wave, std::uint32_t seed) {
  const auto cx = static_cast<int>(std::floor(x / wave)), cz = static_cast<int>(std::floor(z / wave));
  double real = 0, imaginary = 0, sum = 0;
  for (int j = cz - 1; j <= cz + 1; ++j) {
    for (int i = cx - 1; i <= cx + 1; ++i) {
      const double dx = x / wave - i - tools::hashUnit(i, j, seed),
                   dz = z / wave - j - tools::hashUnit(i, j, seed + 1);
      const double near = std::exp(-2.2 * (dx * dx + dz * dz)),
                   phase = 2 * pi * (dx * across.x + dz * across.y);
      real += near * std::cos(phase), imaginary += near * std::sin(phase), sum += near;
    }
  }
  const double strength = std::hypot(real, imaginary) / sum, turn = std::atan2(imaginary, real);
  return static_cast<float>(strength * (1 - 2 * std::abs(std::sin(turn / 2))));
}
}  // namespace

Carving carvingAt(double x, double z, pv::float2 slope, double finest, std::uint32_t seed) {
  Carving carving;
  const float steep = std::hypot(slope.x, slope.y), share = pv::smoothstep01((steep - 0.22f) / 0.45f);
  if (share <= 0) return carving;
  float sum = 0, weight = 0, strength = 1;
  for (double wave = 210; wave >= finest; wave *= 0.46, strength *= 0.72f, ++seed) {
    const double bend = 1.5 * (tools::valueNoise(x / wave / 1.7, z / wave / 1.7, seed) - 0.5);
    const float c = static_cast<float>(std::cos(bend)) / steep,
                s = static_cast<float>(std::sin(bend)) / steep;
    const pv::float2 across = {-slope.y * c - slope.x * s, slope.x * c - slope.y * s};
    const float ribs = ribsAt(x, z, across, wave, seed + 100);
    carving.height += share * 0.19f * static_cast<float>(wave) * ribs;
    sum += strength * ribs, weight += strength;
  }
  if (weight > 0) carving.relief = 0.5f + 0.5f * share * sum / weight;
  return carving;
}

}  // namespace worldgen
