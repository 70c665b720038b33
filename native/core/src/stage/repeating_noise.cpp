/*
 * Makes noise from an integer hash of the cell corners, blended smoothly between them, so there is
 * no table to keep or seed to pass. Corner numbers wrap at the cell counts, which is what makes
 * the pattern repeat.
 */
#include "repeating_noise.h"

#include <cmath>
#include <cstdint>

namespace pv {

float chance(int a, int b) {
  std::uint32_t hash =
      static_cast<std::uint32_t>(a) * 374'761'393u + static_cast<std::uint32_t>(b) * 668'265'263u;
  hash = (hash ^ (hash >> 13)) * 1'274'126'177u;
  // 65535 is the largest value the mask lets through, so both 0 and 1 can come out.
  return static_cast<float>((hash ^ (hash >> 16)) & 0xFFFF) / 65535;
}

namespace {

float cornerAt(int column, int row, int wide) {
  return chance(column + 1000 * wide, row);
}

// The remainder keeps its sign in C++: with 8 cells, -1 has to become 7.
int wrapped(float cell, int count) {
  const int within = static_cast<int>(cell) % count;
  return within < 0 ? within + count : within;
}

int after(int cell, int count) {
  return cell + 1 < count ? cell + 1 : 0;
}

}  // namespace

float repeatingNoise(float2 at, int wide, int high) {
  const float x = at.x * static_cast<float>(wide), y = at.y * static_cast<float>(high);
  const float left = std::floor(x), top = std::floor(y);
  const int i = wrapped(left, wide), j = wrapped(top, high), nextI = after(i, wide), nextJ = after(j, high);
  const float across = smoothstep01(x - left), down = smoothstep01(y - top);
  return mix(mix(cornerAt(i, j, wide), cornerAt(nextI, j, wide), across),
             mix(cornerAt(i, nextJ, wide), cornerAt(nextI, nextJ, wide), across), down);
}

NoiseRow::NoiseRow(float y, int wide, int high) {
  y *= static_cast<float>(high);
  const float top = std::floor(y), down = smoothstep01(y - top);
  const int j = wrapped(top, high), nextJ = after(j, high);
  corners_.reserve(static_cast<std::size_t>(wide) + 1);
  for (int i = 0; i < wide; ++i)
    corners_.push_back(mix(cornerAt(i, j, wide), cornerAt(i, nextJ, wide), down));
  // at() reads corner i + 1, which in the last cell is this copy.
  corners_.push_back(corners_.front());
}

}  // namespace pv
