#pragma once
#include <cstdint>
#include <limits>

namespace pv::bc7 {

// Four values side by side: four pixels, or the channels of one colour. Plain arithmetic, so every machine
// finds the same blocks. Errors and products are whole numbers below 2^24, which a float holds exactly.
using Lanes = float __attribute__((vector_size(16)));
using LaneInts = std::int32_t __attribute__((vector_size(16)));

inline Lanes truncated(Lanes v) {
  return __builtin_convertvector(__builtin_convertvector(v, LaneInts), Lanes);
}
inline Lanes smaller(Lanes a, Lanes b) {
  return a < b ? a : b;
}
inline Lanes larger(Lanes a, Lanes b) {
  return a > b ? a : b;
}
inline Lanes clamped(Lanes v, float low, float high) {
  return smaller(larger(v, Lanes{} + low), Lanes{} + high);
}
inline float sumOf(Lanes v) {
  return (v[0] + v[1]) + (v[2] + v[3]);
}

constexpr int groups = 4;  // of four pixels

struct Block {
  Lanes channels[4][groups];  // red, green, blue, alpha of the pixels in row order
};

// The pixels of a block that share their end colours.
struct Cell {
  Lanes counted[groups];  // 1 for a pixel of the cell, else 0
  int count = 0;
  int firstPixel = 0;
};

// How a mode stores a cell.
enum class LowBits { none, one, each };  // an extra lowest bit: for both ends in common, or for each
struct Storage {
  int steps;  // colours from end to end
  int bits;   // of an end's channel, without the extra one
  LowBits lowBits;
  int channels;  // 3: alpha does not count
};
constexpr Storage mode1 = {8, 6, LowBits::one, 3};
constexpr Storage mode5 = {4, 7, LowBits::none, 3};
constexpr Storage mode6 = {16, 7, LowBits::each, 4};
constexpr Storage mode6Opaque = {16, 7, LowBits::each, 3};
constexpr Storage mode7 = {4, 5, LowBits::each, 4};

struct Ends {
  Lanes low = {}, high = {};  // RGBA codes without their extra bit
  int lowBit = 0, highBit = 0;
};

struct Fit {
  float error = std::numeric_limits<float>::max();
  Ends ends;
  Lanes steps[groups] = {};  // of every pixel; only those of the cell mean something
};

// The format's weight of a step, in 64ths.
template <int steps>
Lanes weightOf(Lanes step) {
  return truncated((step * 64 + (steps * 0.5f - 0.5f)) * (1.0f / (steps - 1)));
}

// The best ends and steps for the pixels of a cell.
template <Storage storage>
Fit fitCell(const Block& block, const Cell& cell);

extern template Fit fitCell<mode1>(const Block&, const Cell&);
extern template Fit fitCell<mode5>(const Block&, const Cell&);
extern template Fit fitCell<mode6>(const Block&, const Cell&);
extern template Fit fitCell<mode6Opaque>(const Block&, const Cell&);
extern template Fit fitCell<mode7>(const Block&, const Cell&);

}  // namespace pv::bc7
