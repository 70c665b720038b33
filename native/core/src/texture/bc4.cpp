/*
 * Packs sixteen bytes into an eight-byte BC4 block: two ends, and for each pixel a three-bit step
 * on the scale between them. The ends start as the largest and smallest value; solve gives out the
 * steps and sums the squared error, refine derives new ends from those steps, and encodeBc4Block
 * keeps the pair with the least error.
 */
#include "pv/texture/bc4.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>

namespace pv {

namespace {

using Values = std::uint8_t __attribute__((vector_size(16)));  // of the sixteen pixels

Values all(int value) {
  return Values{} + static_cast<std::uint8_t>(value);
}

struct Solution {
  int first = 0, last = 0;  // the ends of the scale, first > last
  Values steps = {};        // 0 is first, 7 is last
  int error = 0;
};

Solution solve(const Values& values, int first, int last) {
  Solution solution = {first, last, {}, 0};
  Values nearest = all(255);
  for (int step = 0; step < 8; step++) {
    // The 3 rounds to nearest: between 200 and 60, step 1 gives (6 * 200 + 60 + 3) / 7 = 180.
    const Values level = all(((7 - step) * first + step * last + 3) / 7);
    // The lanes are unsigned, so the smaller is taken from the larger; a plain difference would
    // wrap.
    const Values distance = values > level ? values - level : level - values;
    const auto nearer = distance < nearest;
    nearest = nearer ? distance : nearest;
    solution.steps = nearer ? all(step) : solution.steps;
  }
  for (int i = 0; i < 16; i++) solution.error += nearest[i] * nearest[i];
  return solution;
}

// The ends that suit the steps best, by least squares. False when there are no such ends.
bool refine(const Values& values, const Solution& from, int& first, int& last) {
  int steps = 0, squares = 0, sum = 0, weighted = 0;
  for (int i = 0; i < 16; i++) {
    const int step = from.steps[i], value = values[i];
    steps += step;
    squares += step * step;
    sum += value;
    weighted += value * step;
  }
  // With t = step / 7, a sums t * t, b sums t * (1 - t) and c sums (1 - t) * (1 - t). The
  // determinant is zero when all pixels share one step.
  const double a = squares / 49.0, b = (7 * steps - squares) / 49.0;
  const double c = (16 * 49 - 14 * steps + squares) / 49.0;
  const double toFirst = (7 * sum - weighted) / 7.0, toLast = weighted / 7.0;
  const double determinant = c * a - b * b;
  if (std::abs(determinant) < 1e-9) return false;
  const auto end = [&](double v) {
    return std::clamp(static_cast<int>(std::lround(v / determinant)), 0, 255);
  };
  first = end(toFirst * a - toLast * b);
  last = end(toLast * c - toFirst * b);
  return first > last;
}

}  // namespace

void encodeBc4Block(std::uint8_t* block, const std::uint8_t* from, std::size_t stride) {
  std::array<std::uint8_t, 16> bytes;
  for (std::size_t i = 0; i < 16; i++) bytes[i] = from[i * stride];
  Values values;
  std::memcpy(&values, bytes.data(), sizeof values);
  const auto [low, high] = std::minmax_element(bytes.begin(), bytes.end());
  int first = *high, last = *low;
  // A flat block skips the search: step 0 names first, which is the value itself.
  Solution best = {first, last, {}, 0};
  if (first > last) {
    best = solve(values, first, last);
    Solution latest = best;
    for (int round = 0; round < 2 && latest.error > 0; round++) {
      // Unchanged ends would only give the same steps again.
      if (!refine(values, latest, first, last) || (first == latest.first && last == latest.last)) break;
      latest = solve(values, first, last);
      if (latest.error < best.error) best = latest;
    }
  }

  std::uint64_t bits = 0;
  // The format numbers the ends 0 and 1 and the levels between them 2 to 7, so step 7 becomes 1
  // and step 1 becomes 2.
  constexpr std::array<std::uint8_t, 8> indexOfStep = {0, 2, 3, 4, 5, 6, 7, 1};
  // Pixel 15 goes in first, so pixel 0 lands lowest, just above the two ends.
  for (int i = 15; i >= 0; i--) bits = bits << 3 | indexOfStep[best.steps[i]];
  bits = bits << 16 | static_cast<std::uint64_t>(best.last) << 8 | static_cast<std::uint64_t>(best.first);
  for (int i = 0; i < 8; i++) block[i] = static_cast<std::uint8_t>(bits >> (8 * i));
}

}  // namespace pv
