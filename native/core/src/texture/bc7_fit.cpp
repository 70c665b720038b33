/*
 * Finds, for the counted pixels of one cell, two quantised ends and a step per pixel that give a
 * small squared error in a given BC7 storage. fitCell lays a line through the colours, takes the
 * outermost points on it as ends, and passes them through quantiseAndEvaluate; refine then solves
 * for new ends from the steps found. Storages with short codes also try a table made for single
 * colours. All trials share one Fit, best, which is replaced only by a lower error, so their order
 * matters: refine needs the steps of an earlier trial.
 */
#include "bc7_fit.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

namespace pv::bc7 {

namespace {

// --- codes and the colours that they stand for ---

// A code of `bits` becomes eight bits by repeating its upper ones.
template <int bits>
Lanes expanded(Lanes code) {
  // Five bits, code 19: 19 * 8 = 152, plus 19 / 4 cut to 4, is 156. Code 31 reaches 255 exactly.
  return code * static_cast<float>(1 << (8 - bits)) + truncated(code * (1.0f / (1 << (2 * bits - 8))));
}

template <Storage storage>
Lanes colourOf(Lanes code, int lowBit) {
  // A low bit counts as one more bit below the code, so the pair is expanded together.
  if constexpr (storage.lowBits == LowBits::none) return expanded<storage.bits>(code);
  return expanded<storage.bits + 1>(code * 2 + static_cast<float>(lowBit));
}

// The code whose colour is nearest to x, which runs from 0 to 1.
template <Storage storage>
Lanes codeOf(Lanes x, int lowBit) {
  constexpr float top = (1 << storage.bits) - 1;
  // Seven bits and a low bit make the whole byte, so plain rounding finds the code. For x = 0.5
  // and low bit 1 that is 63, and 63 * 2 + 1 = 127.
  if constexpr (storage.bits == 7 && storage.lowBits != LowBits::none) {
    return clamped(truncated((x * 255 - static_cast<float>(lowBit)) * 0.5f + 0.5f), 0, top);
  } else {
    // Expanded codes are not evenly spaced around x * top, so x is compared with the midpoint
    // between the colours of two neighbouring codes. At the top, code + 1 leaves the range and the
    // clamp brings it back.
    const Lanes code = truncated(x * top);
    const Lanes middle =
        (colourOf<storage>(code, lowBit) / 255 + colourOf<storage>(code + 1, lowBit) / 255) * 0.5f;
    return clamped(x > middle ? code + 1 : code, 0, top);
  }
}

template <Storage storage>
Lanes onlyCounted(Lanes colour) {
  // Alpha is dropped where the storage has none, or it would count in distances and in the length
  // of the scale.
  if constexpr (storage.channels == 3) colour[3] = 0;
  return colour;
}

template <Storage storage>
float distance(Lanes a, Lanes b) {
  const Lanes difference = onlyCounted<storage>(a - b);
  return sumOf(difference * difference);
}

// Two different colours that fell on the same code would leave the whole cell flat.
void keepApart(Lanes first, Lanes second, Ends& ends) {
  for (int c = 0; c < 3; c++) {
    if (ends.low[c] != ends.high[c] || first[c] == second[c]) continue;
    // The direction depends on the code so that neither end leaves its range: low falls only from
    // 32 or more, high rises to 32 at most.
    if (ends.low[c] > 31) {
      ends.low[c] -= 1;
    } else {
      ends.high[c] += 1;
    }
  }
}

template <Storage storage>
Ends quantised(Lanes first, Lanes second) {
  Ends ends = {codeOf<storage>(first, 0), codeOf<storage>(second, 0), 0, 0};
  if constexpr (storage.lowBits == LowBits::none) return ends;
  // The low bit changes which code is nearest, so the ends are quantised anew for bit 1 instead of
  // reusing the codes for bit 0.
  const Lanes low = codeOf<storage>(first, 1), high = codeOf<storage>(second, 1);
  const auto miss = [](Lanes code, int bit, Lanes wanted) {
    return distance<storage>(colourOf<storage>(code, bit), wanted * 255);
  };
  const float low0 = miss(ends.low, 0, first), low1 = miss(low, 1, first);
  const float high0 = miss(ends.high, 0, second), high1 = miss(high, 1, second);
  if constexpr (storage.lowBits == LowBits::one) {
    // One bit serves both ends, so the sum of their misses decides; with a bit for each end, they
    // are chosen separately below. Ties keep 0.
    if (low1 + high1 < low0 + high0) ends = {low, high, 1, 1};
    keepApart(first, second, ends);
  } else {
    if (low1 < low0) ends.low = low, ends.lowBit = 1;
    if (high1 < high0) ends.high = high, ends.highBit = 1;
  }
  return ends;
}

// --- trying a pair of ends ---

template <Storage storage>
void evaluate(const Block& block, const Cell& cell, const Ends& ends, Fit& best) {
  const Lanes low = colourOf<storage>(ends.low, ends.lowBit);
  const Lanes way = onlyCounted<storage>(colourOf<storage>(ends.high, ends.highBit) - low);
  // Turns a projection onto the scale into a count of steps. The small addend keeps the division
  // finite when both ends are the same colour.
  const float scale = storage.steps / (sumOf(way * way) + 0.00000125f);
  // low * 64 + weight * way equals low * (64 - weight) + high * weight; the 32 rounds it, as the
  // decoder does in whole numbers.
  const Lanes scaledLow = low * 64 + 32;
  const auto errorAt = [&](Lanes step, int group) {
    const Lanes weight = weightOf<storage.steps>(step);
    Lanes error = {};
    for (int c = 0; c < storage.channels; c++) {
      const Lanes colour = truncated((scaledLow[c] + weight * way[c]) * (1.0f / 64));
      const Lanes difference = block.channels[c][group] - colour;
      error += difference * difference;
    }
    return error;
  };
  Fit fit;
  Lanes total = {};
  for (int g = 0; g < groups; g++) {
    Lanes along = {};
    for (int c = 0; c < storage.channels; c++) along += (block.channels[c][g] - low[c]) * way[c];
    // Steps are not evenly weighted, so the projection only narrows the choice to two neighbours,
    // and both are measured. Halfway along 16 steps this gives 8.5, cut to 8, and steps 7 and 8
    // are compared. The clamp keeps upper - 1 and upper within the scale.
    const Lanes upper = clamped(truncated(along * scale + 0.5f), 1, storage.steps - 1);
    const Lanes lowerError = errorAt(upper - 1, g), upperError = errorAt(upper, g);
    fit.steps[g] = lowerError < upperError ? upper - 1 : upper;
    // Pixels outside the cell get steps too, but counted keeps them out of the error.
    total += smaller(lowerError, upperError) * cell.counted[g];
  }
  fit.error = sumOf(total);
  // On a tie the earlier fit stays. fit.ends is filled in only for a winner.
  if (fit.error >= best.error) return;
  fit.ends = ends;
  best = fit;
}

bool same(Lanes a, Lanes b) {
  return a[0] == b[0] && a[1] == b[1] && a[2] == b[2] && a[3] == b[3];
}

template <Storage storage>
void quantiseAndEvaluate(const Block& block, const Cell& cell, Lanes first, Lanes second, Fit& best) {
  const Ends ends = quantised<storage>(clamped(first, 0, 1), clamped(second, 0, 1));
  const bool known = same(ends.low, best.ends.low) && same(ends.high, best.ends.high) &&
                     ends.lowBit == best.ends.lowBit && ends.highBit == best.ends.highBit;
  // Ends already in best would give the same result again. The second test covers the first trial,
  // when a fresh Fit may happen to hold these very ends without having been measured.
  if (!known || best.error == Fit().error) evaluate<storage>(block, cell, ends, best);
}

// The ends that suit the steps best, by least squares.
template <Storage storage>
void refine(const Block& block, const Cell& cell, Fit& best) {
  // Sums for two linear equations, with t as the weight of the high end: a takes t * t, b takes t
  // * (1 - t), c takes (1 - t) * (1 - t), over counted pixels only.
  Lanes a = {}, b = {}, c = {}, share[groups];
  for (int g = 0; g < groups; g++) {
    const Lanes t = weightOf<storage.steps>(best.steps[g]) * (1.0f / 64);
    share[g] = t * cell.counted[g];
    a += share[g] * t;
    b += share[g] * (1 - t);
    c += (cell.counted[g] - share[g]) * (1 - t);
  }
  const float aa = sumOf(a), bb = sumOf(b), cc = sumOf(c), determinant = cc * aa - bb * bb;
  // If all steps are equal the equations have no single answer. The ends then become 0 in the
  // fitted channels, and the trial counts only if it is better all the same.
  const float inverse = determinant != 0 ? 1 / determinant : 0;
  // Channels that the storage does not fit keep 255, which becomes a full 1 after scaling and
  // clamping.
  Lanes first = {255, 255, 255, 255}, second = first;
  for (int channel = 0; channel < storage.channels; channel++) {
    Lanes high = {}, all = {};
    for (int g = 0; g < groups; g++) {
      high += block.channels[channel][g] * share[g];
      all += block.channels[channel][g] * cell.counted[g];
    }
    const float toHigh = sumOf(high), toLow = sumOf(all) - toHigh;
    // This is the solution for t = 1, the end that was high before, so the refined scale runs the
    // other way. Either order will do, because evaluate works out the steps afresh; don't carry
    // the old steps over to these ends.
    first[channel] = (cc * toHigh - bb * toLow) * inverse;
    second[channel] = (aa * toLow - bb * toHigh) * inverse;
  }
  quantiseAndEvaluate<storage>(block, cell, first * 0.003921569f, second * 0.003921569f, best);
}

// --- one colour ---

// For each value the two codes between which one step meets it best. An end's code can only name every second
// or fourth value, a step between two of them almost all.
template <Storage storage>
class SingleColours {
 public:
  // Step and weight belong together: weight has to be what weightOf gives for this step, or the
  // fit would promise a colour that its steps don't produce.
  static constexpr int step = storage.steps == 8 ? 2 : 1;
  static constexpr int weight = storage.steps == 8 ? 18 : 21;
  static constexpr int choices = storage.lowBits == LowBits::one ? 2 : 4;  // of the extra bits
  static int lowBit(int choice) { return choice & 1; }
  // With separate bits, choice 2 means low bit 0 and high bit 1.
  static int highBit(int choice) { return storage.lowBits == LowBits::one ? choice & 1 : choice >> 1; }

  struct Codes {
    // More than 255 * 255, the largest possible error, so each value receives a pair of codes.
    int error = 1 << 16;
    std::uint8_t low = 0, high = 0;
  };
  // Built once for each storage, on first use, and only read afterwards. The search is costly: two
  // choices of six-bit codes take 2 * 64 * 64 * 256, about two million comparisons.
  static const SingleColours& table() {
    static const SingleColours made;
    return made;
  }
  const Codes& at(int choice, int value) const {
    return codes_[static_cast<std::size_t>(choice)][static_cast<std::size_t>(value)];
  }

 private:
  SingleColours() {
    constexpr int codeCount = 1 << storage.bits;
    for (int choice = 0; choice < choices; choice++) {
      for (int low = 0; low < codeCount; low++) {
        for (int high = 0; high < codeCount; high++) {
          const int from = wide(low * 2 + lowBit(choice)), to = wide(high * 2 + highBit(choice));
          const int met = (from * (64 - weight) + to * weight + 32) >> 6;
          for (int value = 0; value < 256; value++) {
            Codes& best = codes_[static_cast<std::size_t>(choice)][static_cast<std::size_t>(value)];
            const int error = (met - value) * (met - value);
            if (error < best.error) {
              best = {error, static_cast<std::uint8_t>(low), static_cast<std::uint8_t>(high)};
            }
          }
        }
      }
    }
  }
  // The whole-number twin of expanded, always with a low bit included; both must agree. With seven
  // bits, 65 becomes 130 | 1 = 131.
  static int wide(int code) {
    constexpr int bits = storage.bits + 1;
    return code << (8 - bits) | code >> (2 * bits - 8);
  }

  std::array<std::array<Codes, 256>, choices> codes_;
};

// Every pixel of the cell in this colour.
template <Storage storage>
void trySingleColour(const Block& block, const Cell& cell, Lanes colour, Fit& best) {
  using Colours = SingleColours<storage>;
  const Colours& table = Colours::table();
  int chosen = 0, smallest = 1 << 30;
  for (int choice = 0; choice < Colours::choices && smallest > 0; choice++) {
    int error = 0;
    // Channels share the extra bits, so a choice is judged by the sum over them. The colour must
    // hold whole numbers from 0 to 255, as it serves as an index.
    for (int c = 0; c < storage.channels; c++) error += table.at(choice, static_cast<int>(colour[c])).error;
    if (error < smallest) smallest = error, chosen = choice;
  }
  Fit fit;
  fit.ends.lowBit = Colours::lowBit(chosen);
  fit.ends.highBit = Colours::highBit(chosen);
  for (int c = 0; c < storage.channels; c++) {
    const auto& codes = table.at(chosen, static_cast<int>(colour[c]));
    fit.ends.low[c] = codes.low;
    fit.ends.high[c] = codes.high;
  }
  const Lanes low = colourOf<storage>(fit.ends.low, fit.ends.lowBit);
  const Lanes high = colourOf<storage>(fit.ends.high, fit.ends.highBit);
  const Lanes met = truncated((low * (64 - Colours::weight) + high * Colours::weight + 32) * (1.0f / 64));
  Lanes total = {};
  for (int g = 0; g < groups; g++) {
    for (int c = 0; c < storage.channels; c++) {
      // The table's error is measured from the colour asked for, which may be a mean; here the
      // real pixels are compared, so that the result can be set against other fits.
      const Lanes difference = block.channels[c][g] - met[c];
      total += difference * difference * cell.counted[g];
    }
    fit.steps[g] = Lanes{} + static_cast<float>(Colours::step);
  }
  fit.error = sumOf(total);
  if (fit.error < best.error) best = fit;
}

// --- the line through the cell's colours ---

Lanes pixelAt(const Block& block, int i) {
  const int g = i / 4, lane = i % 4;
  return Lanes{block.channels[0][g][lane], block.channels[1][g][lane], block.channels[2][g][lane],
               block.channels[3][g][lane]};
}

// A length of zero, or none at all, gives a line through grey.
Lanes direction(Lanes axis, int channels) {
  float square = sumOf(axis * axis);
  if (square < 1e-10f) {
    axis = Lanes{1, 1, 1, channels == 4 ? 1.0f : 0.0f};
    square = static_cast<float>(channels);
  }
  return axis / std::sqrt(square);
}

// Estimates the main direction in a single pass. Each pixel's offset from the mean is weighted by
// its projection on the axis so far, which also turns its sign: d and -d add the same vector and
// don't cancel. The first offset that isn't zero starts the axis.
Lanes axisWithAlpha(const Block& block, const Cell& cell, Lanes mean) {
  Lanes axis = {};
  for (int i = cell.firstPixel; i < 16; i++) {
    if (cell.counted[i / 4][i % 4] == 0) continue;
    const Lanes d = pixelAt(block, i) - mean;
    const Lanes towards = sumOf(axis * axis) > 0 ? axis : d;
    const float square = sumOf(towards * towards);
    if (square > 0) axis += d * (sumOf(d * towards) / std::sqrt(square));
  }
  return direction(axis, 4);
}

// Sums the covariances of the three colours and multiplies a start vector by that matrix three
// times, which pulls it towards the direction of greatest spread.
Lanes axisOfColour(const Block& block, const Cell& cell, Lanes mean) {
  Lanes rr = {}, rg = {}, rb = {}, gg = {}, gb = {}, bb = {};
  for (int g = 0; g < groups; g++) {
    const Lanes red = (block.channels[0][g] - mean[0]) * cell.counted[g];
    const Lanes green = (block.channels[1][g] - mean[1]) * cell.counted[g];
    const Lanes blue = (block.channels[2][g] - mean[2]) * cell.counted[g];
    rr += red * red;
    rg += red * green;
    rb += red * blue;
    gg += green * green;
    gb += green * blue;
    bb += blue * blue;
  }
  const Lanes red = {sumOf(rr), sumOf(rg), sumOf(rb), 0}, green = {red[1], sumOf(gg), sumOf(gb), 0};
  const Lanes blue = {red[2], green[2], sumOf(bb), 0};
  Lanes axis = {0.9f, 1.0f, 0.7f, 0};
  for (int round = 0; round < 3; round++) {
    axis = red * axis[0] + green * axis[1] + blue * axis[2];
    const float largest = std::max({std::abs(axis[0]), std::abs(axis[1]), std::abs(axis[2])});
    // Scaling by the largest part keeps the numbers from growing with each round. A cell without
    // spread leaves a zero axis, which direction turns into grey.
    if (largest > 1e-10f) axis /= largest;
  }
  return direction(axis, 3);
}

}  // namespace

template <Storage storage>
Fit fitCell(const Block& block, const Cell& cell) {
  constexpr bool hasSingleColours = storage.bits < 7;
  Fit best;
  const Lanes first = pixelAt(block, cell.firstPixel);
  Lanes sum = {}, spread = {};
  for (int c = 0; c < 4; c++) {
    Lanes all = {};
    for (int g = 0; g < groups; g++) {
      all += block.channels[c][g] * cell.counted[g];
      // Measured from the first counted pixel, the spread is exactly zero only when all counted
      // pixels agree in the channels that matter; against a rounded mean that would not be
      // certain.
      const Lanes away = (block.channels[c][g] - first[c]) * cell.counted[g];
      if (c < storage.channels) spread += away * away;
    }
    sum[c] = sumOf(all);
  }
  if constexpr (hasSingleColours) {
    if (sumOf(spread) == 0) {
      trySingleColour<storage>(block, cell, first, best);
      return best;
    }
  }

  const Lanes mean = sum / static_cast<float>(cell.count);
  const Lanes axis =
      storage.channels == 4 ? axisWithAlpha(block, cell, mean) : axisOfColour(block, cell, mean);
  // Lanes without a counted pixel keep these extremes and so never win the minimum or maximum
  // below. The cell must hold at least one pixel, for this and for the mean.
  Lanes low = Lanes{} + 1e9f, high = -low;
  for (int g = 0; g < groups; g++) {
    Lanes along = {};
    for (int c = 0; c < storage.channels; c++) along += (block.channels[c][g] - mean[c]) * axis[c];
    low = cell.counted[g] > 0 ? smaller(low, along) : low;
    high = cell.counted[g] > 0 ? larger(high, along) : high;
  }
  const float from = std::min(std::min(low[0], low[1]), std::min(low[2], low[3]));
  const float to = std::max(std::max(high[0], high[1]), std::max(high[2], high[3]));
  Lanes begin = clamped((mean + axis * from) / 255, 0, 1), end = clamped((mean + axis * to) / 255, 0, 1);
  if (sumOf(begin) > sumOf(end)) std::swap(begin, end);
  quantiseAndEvaluate<storage>(block, cell, begin, end, best);
  refine<storage>(block, cell, best);
  // A last trial with one step for the whole cell, at the rounded mean: for nearly flat cells it
  // can beat ends that the short codes cannot place closely.
  if constexpr (hasSingleColours) trySingleColour<storage>(block, cell, truncated(mean + 0.5f), best);
  return best;
}

// The template's body is visible only here, so a storage used from elsewhere needs its line in
// this list, or linking fails.
template Fit fitCell<mode1>(const Block&, const Cell&);
template Fit fitCell<mode5>(const Block&, const Cell&);
template Fit fitCell<mode6>(const Block&, const Cell&);
template Fit fitCell<mode6Opaque>(const Block&, const Cell&);
template Fit fitCell<mode7>(const Block&, const Cell&);

}  // namespace pv::bc7
