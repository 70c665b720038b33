/*
 * Makes repeatable pseudo-random numbers and, from them, the first heights of the land. Lattice
 * points are hashed instead of stored, valueNoise blends the hashes of the four corners around a
 * point over several octaves, and startHeights asks startHeight for each grid sample, row by row
 * in parallel. No state is kept between calls, so the same arguments give the same land whatever
 * the order of the threads.
 */
#include "pv/tiles/land_noise.h"

#include <algorithm>
#include <cmath>

#include "pv/base/number.h"
#include "pv/base/parallel.h"

namespace pv::tile {
namespace {

constexpr std::uint32_t stepX = 374761393, stepY = 668265263, stepSeed = 1442695041;
constexpr float plain = 300;  // metres

// Both ends, 0 and 1, can come out, as the divisor is the largest 32-bit value.
double unitOf(std::uint32_t value) {
  const std::uint32_t mixed = (value ^ (value >> 13)) * 1274126177u;
  return (mixed ^ (mixed >> 16)) / 4294967295.0;
}

double fade(double t) {
  return t * t * (3 - 2 * t);
}

// Negative cells wrap round modulo 2^32, so the hash sums stay unsigned and may overflow freely.
std::uint32_t wrapped(int value) {
  return static_cast<std::uint32_t>(value);
}

}  // namespace

double valueNoise(double x, double y, std::uint32_t seed, int octaves) {
  double amplitude = 0.5, frequency = 1, sum = 0, weight = 0;
  for (int octave = 0; octave < octaves; ++octave) {
    const double atX = frequency * x, atY = frequency * y;
    const double cellX = std::floor(atX), cellY = std::floor(atY);
    const double sx = fade(atX - cellX), sy = fade(atY - cellY);
    // Adding stepX or stepY gives the same sum as the next cell would, so neighbouring cells agree
    // on their shared corners and the noise has no seams.
    const std::uint32_t corner = seed * stepSeed + wrapped(toInt32(cellX)) * stepX +
                                 wrapped(toInt32(cellY)) * stepY - wrapped(octave) * 1243988079u;
    const double south = unitOf(corner) * (1 - sx) + unitOf(corner + stepX) * sx;
    const double north = unitOf(corner + stepY) * (1 - sx) + unitOf(corner + stepX + stepY) * sx;
    sum += (south * (1 - sy) + north * sy) * amplitude;
    weight += amplitude;
    amplitude *= 0.5;
    frequency *= 2.03;
  }
  // Keeps the result within 0 to 1 for any number of octaves from 1 up; five of them weigh
  // 0.96875.
  return sum / weight;
}

double hash01(int a, int b, int c) {
  return unitOf(wrapped(a) * stepX + wrapped(b) * stepY + wrapped(c) * stepSeed);
}

double startHeight(std::string_view kind, double x, double y, std::uint32_t seed) {
  if (kind == "hills") return valueNoise(x / 2400, y / 2400, seed + 101, 5) * 220 + 260;
  if (kind == "valley") {
    // The valley's axis swings 400 m to either side of x = 5000; the slopes reach full height 3800
    // m from it.
    const double fromAxis = std::fabs(400 * std::sin(y / 1600) + (x - 5000));
    const double side = std::min(fromAxis / 3800, 1.0);
    return std::pow(side, 2.2) * 500 + 250 + (valueNoise(x / 1500, y / 1500, seed + 202, 4) - 0.5) * 50;
  }
  return plain;
}

Heights startHeights(std::string_view kind, std::uint32_t seed) {
  Heights heights(std::size_t{gridSize} * gridSize, plain);
  if (kind == "flat") return heights;
  parallelFor(gridSize, [&](int row) {
    for (int column = 0; column < gridSize; ++column) {
      heights[gridIndex(column, row)] =
          static_cast<float>(startHeight(kind, column * cellSize, row * cellSize, seed));
    }
  });
  return heights;
}

}  // namespace pv::tile
