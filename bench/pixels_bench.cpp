// A picture that was read back, from the card's rows to packed pixels.
#include <benchmark/benchmark.h>

#include <cstring>
#include <vector>

#include "pv/base/image.h"

namespace {

constexpr std::uint32_t width = 1920, height = 1080;
// Each source row is 256 bytes longer than its pixels: 1920 * 4 + 256 = 7936.
constexpr std::size_t rowPitch = width * 4 + 256;

struct Rows {
  std::vector<std::uint8_t> from = std::vector<std::uint8_t>(rowPitch * height, 7);
  // Packed without gaps: 1920 * 1080 * 4 = 8294400 bytes.
  std::vector<std::uint8_t> to = std::vector<std::uint8_t>(std::size_t{width} * height * 4, 1);
};

void ours(benchmark::State& state) {
  Rows rows;
  for (auto _ : state) {
    pv::packPixels({.bytes = rows.from.data(), .rowPitch = rowPitch, .blueFirst = true}, width, height,
                   rows.to.data());
    benchmark::ClobberMemory();
  }
}
BENCHMARK(ours)->Name("pixels_1080p/ours")->Unit(benchmark::kMillisecond);

void copied(benchmark::State& state) {
  Rows rows;
  for (auto _ : state) {
    // Copies as many bytes as the packed picture has, straight through the row padding, so the
    // result is no picture but only the cost of moving that much memory.
    std::memcpy(rows.to.data(), rows.from.data(), rows.to.size());
    benchmark::ClobberMemory();
  }
}
BENCHMARK(copied)->Name("pixels_1080p/memcpy")->Unit(benchmark::kMillisecond);

}  // namespace
