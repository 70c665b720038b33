#pragma once
#include "bc7_fit.h"
#include "pv/texture/bc7.h"

namespace pv::bc7 {

const Cell& wholeBlock();
// subset 0 or 1.
const Cell& cellOf(const Bc7Partition& partition, int subset);

// The partition whose halves lie best between the corners of their colours. channels: 3 or 4.
const Bc7Partition& bestPartition(const Block& block, int channels);

}  // namespace pv::bc7
