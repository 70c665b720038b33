/*
 * Compresses every level of an RGBA texture into 4 by 4 blocks. The work is cut into rows of
 * blocks, and threads draw the next row from a shared counter until none is left. Each row has its
 * own stretch of the output, which gets its full size beforehand, so the writers need no lock.
 */
#include "pv/texture/compress.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <cstring>

#include "pv/base/parallel.h"
#include "pv/texture/bc4.h"
#include "pv/texture/bc7.h"

namespace pv {

namespace {

constexpr int maxThreads = 64;      // parallelFor starts no more than there are processors
constexpr std::size_t fewRows = 8;  // below this a second thread costs more than it brings

struct BlockRow {
  std::size_t level = 0;
  std::uint32_t row = 0;
};

// Past the right and lower edge the last pixels repeat.
void gather(const std::uint8_t* pixels, const MipLevel& level, std::uint32_t x0, std::uint32_t y0,
            std::uint8_t* block) {
  for (std::uint32_t y = 0; y < 4; y++) {
    const std::uint8_t* row = pixels + std::size_t{std::min(y0 + y, level.height - 1)} * level.rowPitch;
    if (x0 + 3 < level.width) {
      std::memcpy(block + std::size_t{y} * 16, row + std::size_t{x0} * 4, 16);
      continue;
    }
    // A level 2 pixels wide gives columns 0, 1, 1, 1.
    for (std::uint32_t x = 0; x < 4; x++) {
      std::memcpy(block + std::size_t{y} * 16 + std::size_t{x} * 4,
                  row + std::size_t{std::min(x0 + x, level.width - 1)} * 4, 4);
    }
  }
}

void compressRow(const PreparedTexture& source, PreparedTexture& out, const BlockRow& job) {
  const MipLevel &from = source.levels[job.level], &to = out.levels[job.level];
  // The pitch of the output counts bytes in a row of blocks, not of pixels.
  std::uint8_t* block = out.data.data() + to.offset + std::size_t{job.row} * to.rowPitch;
  std::array<std::uint8_t, 64> pixels;
  for (std::uint32_t x = 0; x < from.width; x += 4) {
    gather(source.data.data() + from.offset, from, x, job.row * 4, pixels.data());
    switch (out.format) {
      case TextureFormat::bc4:
        encodeBc4Block(block, pixels.data(), 4);
        block += 8;
        break;
      // Two BC4 halves of 8 bytes: the first starts at the red byte, the second at the green one.
      case TextureFormat::bc5:
        encodeBc4Block(block, pixels.data(), 4);
        encodeBc4Block(block + 8, pixels.data() + 1, 4);
        block += 16;
        break;
      default:
        encodeBc7Block(block, pixels.data());
        block += 16;
    }
  }
}

}  // namespace

void compressTexture(const PreparedTexture& source, TextureFormat format, int threads, PreparedTexture& out) {
  // out is overwritten while source is still to be read, so the two must be different objects.
  out = {.format = format,
         .width = source.width,
         .height = source.height,
         .hasAlpha = source.hasAlpha,
         .levels = {},
         .data = {}};
  out.data.resize(layOutLevels(out));
  std::vector<BlockRow> jobs;
  for (std::size_t level = 0; level < out.levels.size(); level++) {
    // Rows of blocks, with a started one counted whole: a height of 10 gives 3.
    const std::uint32_t rows = out.levels[level].size / out.levels[level].rowPitch;
    for (std::uint32_t row = 0; row < rows; row++) jobs.push_back({level, row});
  }
  if (threads <= 0 || threads > maxThreads) threads = maxThreads;
  // A picture of 8 by 8 makes 2 + 1 + 1 + 1 = 5 jobs and stays on one thread.
  if (jobs.size() < fewRows) threads = 1;
  std::atomic<std::size_t> next = 0;
  parallelFor(threads, [&](int) {
    // next++ is atomic and hands each index out once; a thread stops at the first one past the
    // end.
    for (std::size_t i = next++; i < jobs.size(); i = next++) compressRow(source, out, jobs[i]);
  });
}

}  // namespace pv
