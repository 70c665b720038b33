/*
 * Turns sixteen RGBA pixels into a 16-byte BC7 block and returns the squared error that is left.
 * Opaque blocks choose between modes 6 and 1, others between modes 6, 5 and 7. Each candidate is
 * fitted first, by fitCell and for mode 5 also by fitAlpha, and only the winner is packed. Packing
 * turns a fit round where the format demands it, then writes its fields in order through
 * BitWriter, lowest bit first.
 */
#include "pv/texture/bc7.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "bc7_fit.h"
#include "bc7_partition.h"

namespace pv {

using namespace bc7;

namespace {

// --- writing ---

class BitWriter {
 public:
  // The value must fit in count bits, as nothing masks it. A field may straddle the two words:
  // seven bits put at 60 leave four in low_ and three in high_. The tests on at_ also keep each
  // shift below 64, beyond which it would be undefined.
  void put(int value, int count) {
    const auto bits = static_cast<std::uint64_t>(value);
    if (at_ < 64) low_ |= bits << at_;
    if (at_ >= 64) high_ |= bits << (at_ - 64);
    if (at_ < 64 && at_ + count > 64) high_ |= bits >> (64 - at_);
    at_ += count;
  }
  void write(std::uint8_t* to) const {
    for (int i = 0; i < 8; i++) {
      to[i] = static_cast<std::uint8_t>(low_ >> (8 * i));
      to[i + 8] = static_cast<std::uint8_t>(high_ >> (8 * i));
    }
  }

 private:
  std::uint64_t low_ = 0, high_ = 0;
  int at_ = 0;
};

int stepAt(const Fit& fit, int pixel) {
  return static_cast<int>(fit.steps[pixel / 4][pixel % 4]);
}

// The format leaves out the top bit of one pixel's step in each subset: where it is set, the ends change
// places.
void clearTopBit(Fit& fit, int steps, int anchor) {
  // With 16 steps, an anchor at 11 turns to 4 and its top bit is free. The weights are symmetric,
  // so reversed steps with exchanged ends give the same colours.
  if (stepAt(fit, anchor) < steps / 2) return;
  for (Lanes& group : fit.steps) group = static_cast<float>(steps - 1) - group;
  std::swap(fit.ends.low, fit.ends.high);
  std::swap(fit.ends.lowBit, fit.ends.highBit);
}

// The format stores ends channel by channel, and within a channel subset by subset, so callers
// loop over the channels outside.
void putEnds(BitWriter& bits, const Fit* fits, int count, int channel, int width) {
  for (int i = 0; i < count; i++) {
    bits.put(static_cast<int>(fits[i].ends.low[channel]), width);
    bits.put(static_cast<int>(fits[i].ends.high[channel]), width);
  }
}

void packMode6(std::uint8_t* block, Fit fit) {
  clearTopBit(fit, mode6.steps, 0);
  BitWriter bits;
  // A mode is written as that many zeros and then a one. Here 7 bits of mode, 56 of ends, 2 low
  // bits and 63 of steps fill the 128.
  bits.put(1 << 6, 7);
  for (int c = 0; c < 4; c++) putEnds(bits, &fit, 1, c, mode6.bits);
  bits.put(fit.ends.lowBit, 1);
  bits.put(fit.ends.highBit, 1);
  for (int i = 0; i < 16; i++) bits.put(stepAt(fit, i), i == 0 ? 3 : 4);
  bits.write(block);
}

template <Storage storage>
void packHalves(std::uint8_t* block, const Bc7Partition& partition, std::array<Fit, 2> fits) {
  constexpr int mode = storage.channels == 4 ? 7 : 1, stepBits = storage.channels == 4 ? 2 : 3;
  // Each half has an anchor of its own: pixel 0 for the first, partition.anchor for the second.
  // Both must be cleared before any bit is written, because the turn also exchanges the ends.
  clearTopBit(fits[0], storage.steps, 0);
  clearTopBit(fits[1], storage.steps, partition.anchor);
  BitWriter bits;
  bits.put(1 << mode, mode + 1);
  bits.put(partition.number, 6);
  for (int c = 0; c < storage.channels; c++) putEnds(bits, fits.data(), 2, c, storage.bits);
  for (const Fit& fit : fits) {
    bits.put(fit.ends.lowBit, 1);
    // Where the two ends share one low bit, writing it twice would shift all the steps that
    // follow.
    if (storage.lowBits == LowBits::each) bits.put(fit.ends.highBit, 1);
  }
  for (int i = 0; i < 16; i++) {
    // Bit i of partition.second tells whether pixel i belongs to the second half. Each fit holds
    // steps for all sixteen pixels, but only those of its own half are read.
    const Fit& fit = fits[static_cast<std::size_t>(partition.second >> i & 1)];
    bits.put(stepAt(fit, i), i == 0 || i == partition.anchor ? stepBits - 1 : stepBits);
  }
  bits.write(block);
}

// --- mode 5: alpha on a scale of its own ---

struct AlphaFit {
  int low = 0, high = 0;
  std::array<int, 16> steps = {};
  int error = 0;
};

AlphaFit alphaBetween(const std::uint8_t* pixels, int low, int high) {
  AlphaFit fit = {low, high, {}, 0};
  // The weights are 0, 21, 43 and 64 of 64. Ends 10 and 74 give the levels 10, 31, 53 and 74.
  const std::array<int, 4> levels = {low, (low * 43 + high * 21 + 32) >> 6, (low * 21 + high * 43 + 32) >> 6,
                                     high};
  for (std::size_t i = 0; i < 16; i++) {
    int least = 256;
    for (int step = 0; step < 4; step++) {
      const int away = std::abs(levels[static_cast<std::size_t>(step)] - pixels[i * 4 + 3]);
      if (away < least) least = away, fit.steps[i] = step;
    }
    fit.error += least * least;
  }
  return fit;
}

// The ends that suit the steps best, by least squares.
std::pair<int, int> refinedEnds(const std::uint8_t* pixels, const AlphaFit& fit) {
  constexpr std::array<float, 4> weights = {0, 21 / 64.0f, 43 / 64.0f, 1};
  float a = 0, b = 0, c = 0, toHigh = 0, toLow = 0;
  for (std::size_t i = 0; i < 16; i++) {
    const float t = weights[static_cast<std::size_t>(fit.steps[i])], alpha = pixels[i * 4 + 3];
    a += t * t;
    b += t * (1 - t);
    c += (1 - t) * (1 - t);
    toHigh += t * alpha;
    toLow += (1 - t) * alpha;
  }
  // When all steps are equal there is no unique answer; the zero inverse avoids the division and
  // yields ends of 0, which fitAlpha takes only if they lower the error.
  const float determinant = c * a - b * b, inverse = determinant != 0 ? 1 / determinant : 0;
  const auto end = [&](float v) {
    return std::clamp(static_cast<int>(std::floor(v * inverse + 0.5f)), 0, 255);
  };
  const int one = end(c * toHigh - b * toLow), other = end(a * toLow - b * toHigh);
  // minmax hands back references to the two locals; the return type copies the values out before
  // they are gone.
  return std::minmax(one, other);
}

AlphaFit fitAlpha(const std::uint8_t* pixels) {
  int low = 255, high = 0;
  for (int i = 0; i < 16; i++) {
    low = std::min<int>(low, pixels[i * 4 + 3]);
    high = std::max<int>(high, pixels[i * 4 + 3]);
  }
  const AlphaFit first = alphaBetween(pixels, low, high);
  if (first.error == 0) return first;
  const auto [newLow, newHigh] = refinedEnds(pixels, first);
  const AlphaFit second = alphaBetween(pixels, newLow, newHigh);
  return second.error < first.error ? second : first;
}

void packMode5(std::uint8_t* block, Fit fit, AlphaFit alpha) {
  clearTopBit(fit, mode5.steps, 0);
  // Alpha has its own steps, so pixel 0 needs its top bit cleared here as well, apart from the
  // colour's turn.
  if (alpha.steps[0] >= 2) {
    for (int& step : alpha.steps) step = 3 - step;
    std::swap(alpha.low, alpha.high);
  }
  BitWriter bits;
  bits.put(1 << 5, 6);
  bits.put(0, 2);  // no channel has changed places with alpha
  for (int c = 0; c < 3; c++) putEnds(bits, &fit, 1, c, mode5.bits);
  bits.put(alpha.low, 8);
  bits.put(alpha.high, 8);
  for (int i = 0; i < 16; i++) bits.put(stepAt(fit, i), i == 0 ? 1 : 2);
  for (std::size_t i = 0; i < 16; i++) bits.put(alpha.steps[i], i == 0 ? 1 : 2);
  bits.write(block);
}

// --- choosing ---

// Answers whether two halves beat the error; they are then packed.
template <Storage storage>
bool tryHalves(std::uint8_t* block, const Block& pixels, float& error) {
  const Bc7Partition& partition = bestPartition(pixels, storage.channels);
  std::array<Fit, 2> fits;
  fits[0] = fitCell<storage>(pixels, cellOf(partition, 0));
  // Errors only add up, so a first half that is already worse spares the second fit. Block and
  // error stay untouched unless the halves win.
  if (fits[0].error > error) return false;
  fits[1] = fitCell<storage>(pixels, cellOf(partition, 1));
  if (fits[0].error + fits[1].error >= error) return false;
  error = fits[0].error + fits[1].error;
  packHalves<storage>(block, partition, fits);
  return true;
}

float encodeOpaque(std::uint8_t* block, const Block& pixels) {
  const Fit whole = fitCell<mode6Opaque>(pixels, wholeBlock());
  float error = whole.error;
  if (error == 0 || !tryHalves<mode1>(block, pixels, error)) packMode6(block, whole);
  return error;
}

float encodeTranslucent(std::uint8_t* block, const Block& pixels, const std::uint8_t* bytes) {
  const Fit whole = fitCell<mode6>(pixels, wholeBlock());
  float error = whole.error;
  if (error == 0) {
    packMode6(block, whole);
    return error;
  }
  const Fit colour = fitCell<mode5>(pixels, wholeBlock());
  const AlphaFit alpha = fitAlpha(bytes);
  const float apart = colour.error + static_cast<float>(alpha.error);
  const bool alphaApart = apart < error;
  // From here error is that of the better whole-block fit, so the halves have to beat both modes.
  error = std::min(error, apart);
  if (error > 0 && tryHalves<mode7>(block, pixels, error)) return error;
  if (alphaApart) {
    packMode5(block, colour, alpha);
  } else {
    packMode6(block, whole);
  }
  return error;
}

}  // namespace

std::uint32_t encodeBc7Block(std::uint8_t* block, const std::uint8_t* bytes) {
  Block pixels;
  bool opaque = true;
  for (int i = 0; i < 16; i++) {
    // Pixels are stored by channel, in groups of four lanes: pixel 6 is lane 2 of group 1.
    for (int c = 0; c < 4; c++) pixels.channels[c][i / 4][i % 4] = bytes[i * 4 + c];
    opaque = opaque && bytes[i * 4 + 3] == 255;
  }
  return static_cast<std::uint32_t>(opaque ? encodeOpaque(block, pixels)
                                           : encodeTranslucent(block, pixels, bytes));
}

}  // namespace pv
