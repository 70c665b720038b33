/*
 * Picks, for one block of 4 by 4 pixels, the two-part split that suits its colours best. The masks
 * of the table become pixel cells once, on first use, and are handed out by reference from then
 * on. bestPartition scores both cells of a split with boxError, which measures how far the pixels
 * lie from a straight run between two box corners, and keeps the split with the least sum.
 */
#include "bc7_partition.h"

#include <algorithm>
#include <vector>

namespace pv {

// Bit i of a mask puts pixel i, in row order, into the second subset: 0xcccc has bits 2 and 3 of
// each row, the right half. The order matters: bestPartition keeps the earlier of two equals, and
// its test for number 19 looks at the best split found up to there.
const std::array<Bc7Partition, 16> bc7Partitions = {{{0, 0xcccc, 15},
                                                     {13, 0xff00, 15},
                                                     {1, 0x8888, 15},
                                                     {2, 0xeeee, 15},
                                                     {15, 0xf000, 15},
                                                     {14, 0xfff0, 15},
                                                     {10, 0xfe80, 15},
                                                     {16, 0xf710, 15},
                                                     {3, 0xecc8, 15},
                                                     {23, 0x8cce, 15},
                                                     {26, 0x6666, 2},
                                                     {6, 0xfec8, 15},
                                                     {7, 0xec80, 15},
                                                     {21, 0x7310, 8},
                                                     {19, 0x08ce, 2},
                                                     {29, 0x0ff0, 8}}};

namespace bc7 {

namespace {

// Bit i lands in group i / 4, lane i % 4. The mask 0xcccc gives a count of 8 and a firstPixel of
// 2; an empty mask would leave firstPixel at -1.
Cell makeCell(int pixels) {
  Cell cell = {};
  cell.firstPixel = -1;
  for (int i = 0; i < 16; i++) {
    if (!(pixels >> i & 1)) continue;
    cell.counted[i / 4][i % 4] = 1;
    cell.count++;
    if (cell.firstPixel < 0) cell.firstPixel = i;
  }
  return cell;
}

// The error of a cell whose colours run between the corners of the box around them. A quick guess: only its
// order among the partitions matters.
template <int steps, int channels>
float boxError(const Block& block, const Cell& cell) {
  // Lanes of channels that do not count stay 0 in both corners, so they add nothing to the way
  // between them.
  Lanes low = {}, high = {};
  for (int c = 0; c < channels; c++) {
    Lanes least = Lanes{} + 255, most = {};
    for (int g = 0; g < groups; g++) {
      const Lanes values = block.channels[c][g] * cell.counted[g];
      most = larger(most, values);
      // Pixels outside the cell read as 0 for the greatest and as 255 for the least, so they move
      // neither bound.
      least = smaller(least, values + (1 - cell.counted[g]) * 255);
    }
    low[c] = std::min(std::min(least[0], least[1]), std::min(least[2], least[3]));
    high[c] = std::max(std::max(most[0], most[1]), std::max(most[2], most[3]));
  }
  // The 32 is half of 64, so the later truncation rounds to nearest: low 10, way 20 and weight 32
  // give (672 + 640) / 64 = 20.5, cut to 20.
  const Lanes way = high - low, start = low * 64 + 32;

  // A colour belongs to the step whose neighbour it has not reached half-way.
  std::array<float, steps> reach;
  // Four steps at a time fill the array exactly, as steps is 4 or 8 here.
  for (int i = 0; i < steps; i += 4) {
    const Lanes weight = weightOf<steps>(Lanes{0, 1, 2, 3} + static_cast<float>(i));
    Lanes along = {};
    for (int c = 0; c < channels; c++)
      along += truncated((start[c] + weight * way[c]) * (1.0f / 64)) * way[c];
    for (int k = 0; k < 4; k++) reach[static_cast<std::size_t>(i + k)] = along[k];
  }
  Lanes total = {};
  for (int g = 0; g < groups; g++) {
    Lanes along = {}, step = {};
    for (int c = 0; c < channels; c++) along += block.channels[c][g] * way[c];
    // Counting the midpoints passed gives the step, from 0 to steps - 1. In a cell of one colour
    // all limits are 0 and the last step wins, which is the same colour.
    for (std::size_t i = 0; i + 1 < steps; i++) {
      const Lanes limit = Lanes{} + (reach[i] + reach[i + 1]) * 0.5f;
      step += along >= limit ? Lanes{1, 1, 1, 1} : Lanes{};
    }
    const Lanes weight = weightOf<steps>(step);
    Lanes error = {};
    for (int c = 0; c < channels; c++) {
      const Lanes colour = truncated((start[c] + weight * way[c]) * (1.0f / 64));
      const Lanes difference = block.channels[c][g] - colour;
      error += difference * difference;
    }
    total += error * cell.counted[g];
  }
  return sumOf(total);
}

}  // namespace

const Cell& wholeBlock() {
  static const Cell cell = makeCell(0xffff);
  return cell;
}

// The index comes from the address, so partition must be an element of bc7Partitions itself, not a
// copy. Subset 0 is the complement of the mask.
const Cell& cellOf(const Bc7Partition& partition, int subset) {
  static const std::vector<Cell> cells = [] {
    std::vector<Cell> made;
    for (const Bc7Partition& p : bc7Partitions) {
      made.push_back(makeCell(~p.second & 0xffff));
      made.push_back(makeCell(p.second));
    }
    return made;
  }();
  return cells[static_cast<std::size_t>((&partition - bc7Partitions.data()) * 2 + subset)];
}

const Bc7Partition& bestPartition(const Block& block, int channels) {
  const auto errorOf = channels == 4 ? boxError<mode7.steps, 4> : boxError<mode1.steps, 3>;
  const Bc7Partition* best = &bc7Partitions[0];
  float least = std::numeric_limits<float>::max();
  for (const Bc7Partition& partition : bc7Partitions) {
    // A slanted band is worth a look only when what resembles it did well.
    if (partition.number == 19 && best->number != 13 && best->number != 15 && best->number != 21) continue;
    float error = errorOf(block, cellOf(partition, 0));
    // When the first half alone is worse than the best so far, the second is not measured and the
    // next line turns the split down.
    if (error <= least) error += errorOf(block, cellOf(partition, 1));
    if (error < least) least = error, best = &partition;
    if (least == 0) break;
  }
  return *best;
}

}  // namespace bc7
}  // namespace pv
