#include "shared/noise.h"

#include <cmath>

namespace tools {
namespace {
int wrap(int value, int period) {
  const int rest = value % period;
  return rest < 0 ? rest + period : rest;
}

template <typename Shape>
float octavesOf(double x, double z, int octaves, std::uint32_t seed, int period, Shape shape) {
  const double finer = period > 0 ? 2.0 : 2.03;
  float sum = 0, height = 1, total = 0;
  for (int i = 0; i < octaves; ++i) {
    sum += height * shape(valueNoise(x, z, seed + static_cast<std::uint32_t>(i) * 101u, period));
    total += height;
    height *= 0.5f;
    x = x * finer + (period > 0 ? 0 : 17.1);
    z = z * finer + (period > 0 ? 0 : 17.1);
    period *= 2;
  }
  return sum / total;
}
}  // namespace

std::uint32_t Random::next() {
  state_ = state_ * 6364136223846793005ull + 1442695040888963407ull;
  const auto mixed = static_cast<std::uint32_t>(((state_ >> 18) ^ state_) >> 27);
  const auto turn = static_cast<std::uint32_t>(state_ >> 59);
  return (mixed >> turn) | (mixed << ((32 - turn) & 31));
}

float Random::unit() {
  return static_cast<float>(next() >> 8) * (1.0f / 16777216.0f);
}

std::uint32_t hashCell(std::int32_t x, std::int32_t z, std::uint32_t seed) {
  std::uint32_t h = static_cast<std::uint32_t>(x) * 0x85ebca6bu ^
                    static_cast<std::uint32_t>(z) * 0xc2b2ae35u ^ (seed + 0x9e3779b9u) * 0x27d4eb2fu;
  h = (h ^ (h >> 15)) * 0x2c1b3c6du;
  h = (h ^ (h >> 12)) * 0x297a2d39u;
  return h ^ (h >> 15);
}

float hashUnit(std::int32_t x, std::int32_t z, std::uint32_t seed) {
  return static_cast<float>(hashCell(x, z, seed) >> 8) * (1.0f / 16777216.0f);
}

float valueNoise(double x, double z, std::uint32_t seed, int period) {
  const double floorX = std::floor(x), floorZ = std::floor(z);
  int x0 = static_cast<int>(floorX), z0 = static_cast<int>(floorZ);
  int x1 = x0 + 1, z1 = z0 + 1;
  if (period > 0) {
    x0 = wrap(x0, period), x1 = wrap(x1, period);
    z0 = wrap(z0, period), z1 = wrap(z1, period);
  }
  const auto fx = static_cast<float>(x - floorX), fz = static_cast<float>(z - floorZ);
  const float u =
      fx * fx * fx * (fx * (fx * 6 - 15) + 10);  // its slope has no steps, so shading shows no cells
  const float v = fz * fz * fz * (fz * (fz * 6 - 15) + 10);
  const float a = hashUnit(x0, z0, seed), b = hashUnit(x1, z0, seed);
  const float c = hashUnit(x0, z1, seed), d = hashUnit(x1, z1, seed);
  return a + (b - a) * u + (c - a) * v + (a - b - c + d) * u * v;
}

float fbm(double x, double z, int octaves, std::uint32_t seed, int period) {
  return octavesOf(x, z, octaves, seed, period, [](float n) { return n; });
}

float ridges(double x, double z, int octaves, std::uint32_t seed, int period) {
  return octavesOf(x, z, octaves, seed, period, [](float n) {
    const float crest = 1 - std::abs(2 * n - 1);
    return crest * crest;
  });
}

}  // namespace tools
