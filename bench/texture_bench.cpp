// Textures on one thread: blocks, smaller levels, and what the cache saves.
#include <benchmark/benchmark.h>
#include <squish.h>
#include <stb_dxt.h>
#include <stb_image_resize.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <stdexcept>

#include "platform/clock.h"
#include "pv/base/image.h"
#include "pv/texture/bc4.h"
#include "pv/texture/bc7.h"
#include "pv/texture/cache.h"
#include "pv/texture/compress.h"
#include "pv/texture/mips.h"
#include "shared/block_decoder.h"

namespace {

constexpr int side = 1024;
// Worked out from left to right: 1024 / 4 = 256, times 1024, over 4 = 65,536 blocks.
constexpr std::size_t blockCount = side / 4 * side / 4;
using Pixels = std::vector<std::uint8_t>;

// Ground as a camera sees it: light over several scales, a little colour, and noise.
Pixels makeGround(bool holes) {
  Pixels pixels(std::size_t{side} * side * 4);
  std::uint32_t noise = 1;
  for (int i = 0; i < side * side; i++) {
    const float x = static_cast<float>(i % side), y = static_cast<float>(i / side);
    // Unsigned arithmetic wraps round at 2^32 and the start is fixed, so every run gets the same
    // picture. The top five bits then add 0 to 31 to the light.
    noise = noise * 1664525 + 1013904223;
    float light = 110 + static_cast<float>(noise >> 27);
    // Six waves: the weights go 30, 21, 14.7, 10.3, 7.2, 5.0, and the next one, 3.5, ends the
    // loop.
    for (float scale = 0.01f, weight = 30; weight > 4; scale *= 2.3f, weight *= 0.7f) {
      light += weight * std::sin(x * scale + 3 * std::sin(y * scale * 0.7f)) * std::cos(y * scale * 1.1f);
    }
    light = std::clamp(light, 0.0f, 255.0f);
    // The sum lies between −1.4 and 2.6 before it is clamped, which gives clear areas, solid ones
    // and soft edges between them. The colours below are multiplied by this alpha, so a clear
    // pixel is zero in all four bytes.
    const float alpha =
        holes ? std::clamp(std::sin(x * 0.07f) + std::sin(y * 0.05f + x * 0.02f) + 0.6f, 0.0f, 1.0f) : 1;
    std::uint8_t* pixel = &pixels[static_cast<std::size_t>(i) * 4];
    pixel[0] = static_cast<std::uint8_t>(light * 0.8f * alpha);
    pixel[1] = static_cast<std::uint8_t>(light * (0.9f + 0.08f * std::sin(x * 0.03f)) * alpha);
    pixel[2] = static_cast<std::uint8_t>(light * 0.5f * alpha);
    pixel[3] = static_cast<std::uint8_t>(alpha * 255);
  }
  return pixels;
}
const Pixels& ground(bool holes) {
  static const Pixels pictures[] = {makeGround(false), makeGround(true)};
  return pictures[holes ? 1 : 0];
}

// The same picture as blocks of 64 bytes.
Pixels blocksOf(const Pixels& pixels) {
  Pixels blocks;
  for (std::size_t b = 0; b < blockCount; b++) {
    for (std::size_t y = 0; y < 4; y++) {
      // Row, then column, then four bytes a pixel. Block 257 with y = 2: row 1 * 4 + 2 = 6, column
      // 1 * 4 = 4, so (6 * 1024 + 4) * 4 = 24,592.
      const std::size_t from = ((b / (side / 4) * 4 + y) * side + b % (side / 4) * 4) * 4;
      blocks.insert(blocks.end(), &pixels[from], &pixels[from] + 16);
    }
  }
  return blocks;
}

// A step of 1 compares all four channels, 4 only the first one of each pixel. The bytes become int
// before the subtraction, so a negative difference doesn't wrap.
double squares(const std::uint8_t* a, const std::uint8_t* b, std::size_t step) {
  double sum = 0;
  for (std::size_t i = 0; i < 64; i += step) sum += (a[i] - b[i]) * (a[i] - b[i]);
  return sum;
}

// encode(block, pixels), error(block, pixels): of each block in turn.
template <typename Encode, typename Error>
double run(benchmark::State& state, const Pixels& picture, Encode encode, Error error) {
  // Cutting the picture up here and adding up the errors after the loop keeps both out of the
  // measured time.
  const Pixels blocks = blocksOf(picture);
  // Sixteen bytes for each block, as BC7 and BC3 need; BC4 fills only the first eight.
  Pixels out(blockCount * 16);
  for (auto _ : state) {
    for (std::size_t b = 0; b < blockCount; b++) encode(&out[b * 16], &blocks[b * 64]);
    benchmark::ClobberMemory();
  }
  double sum = 0;
  // A sum over the whole picture, not a mean, so it compares encoders only on the same picture.
  for (std::size_t b = 0; b < blockCount; b++) sum += error(&out[b * 16], &blocks[b * 64]);
  return sum;
}

void bc7Ours(benchmark::State& state, bool holes) {
  state.counters["error"] = run(
      state, ground(holes), [](auto* out, const auto* in) { pv::encodeBc7Block(out, in); },
      [](const auto* block, const auto* in) {
        return squares(tools::decodeBlock(pv::TextureFormat::bc7, block).data(), in, 1);
      });
}
// Compress and Decompress must be given the same format. DXT5 is BC3, with 16 bytes a block like
// BC7, so the two errors compare at equal size.
constexpr int flags = squish::kDxt5 | squish::kColourClusterFit;
void bc3Squish(benchmark::State& state, bool holes) {
  state.counters["error"] = run(
      state, ground(holes), [](auto* out, const auto* in) { squish::Compress(in, out, flags); },
      [](const auto* block, const auto* in) {
        std::uint8_t decoded[64];
        squish::Decompress(decoded, block, flags);
        return squares(decoded, in, 1);
      });
}
BENCHMARK_CAPTURE(bc7Ours, opaque, false)->Name("texture_bc7/ours");
BENCHMARK_CAPTURE(bc3Squish, opaque, false)->Name("texture_bc7/squish_bc3");
BENCHMARK_CAPTURE(bc7Ours, holes, true)->Name("texture_bc7_alpha/ours");
BENCHMARK_CAPTURE(bc3Squish, holes, true)->Name("texture_bc7_alpha/squish_bc3");

double bc4Error(const std::uint8_t* block, const std::uint8_t* in) {
  return squares(tools::decodeBlock(pv::TextureFormat::bc4, block).data(), in, 4);
}
void bc4Ours(benchmark::State& state) {
  state.counters["error"] = run(
      state, ground(false), [](auto* out, const auto* in) { pv::encodeBc4Block(out, in, 4); }, bc4Error);
}
void bc4Stb(benchmark::State& state) {
  // stb takes sixteen values in a row, so the first channel is gathered before the call: red[5]
  // comes from in[20]. This copying counts in the time.
  const auto encode = [](std::uint8_t* out, const std::uint8_t* in) {
    std::uint8_t red[16];
    for (int i = 0; i < 16; i++) red[i] = in[i * 4];
    stb_compress_bc4_block(out, red);
  };
  state.counters["error"] = run(state, ground(false), encode, bc4Error);
}
BENCHMARK(bc4Ours)->Name("texture_bc4/ours");
BENCHMARK(bc4Stb)->Name("texture_bc4/stb");

void mipsOurs(benchmark::State& state) {
  pv::PreparedTexture mips;
  for (auto _ : state) pv::buildMips(ground(false).data(), side, side, pv::MipAverage::light, mips);
}
void mipsStb(benchmark::State& state) {
  for (auto _ : state) {
    Pixels from = ground(false);
    for (int size = side; size > 1; size /= 2) {
      // Room for the next level: half the side both ways at four bytes a pixel is size * size, so
      // 1,048,576 bytes for 512 × 512.
      Pixels to(static_cast<std::size_t>(size) * static_cast<std::size_t>(size));
      stbir_resize_uint8_srgb(from.data(), size, size, 0, to.data(), size / 2, size / 2, 0, 4, 3, 0);
      from = std::move(to);
    }
  }
}
BENCHMARK(mipsOurs)->Name("texture_mips/ours");
BENCHMARK(mipsStb)->Name("texture_mips/stb");

void load(benchmark::State& state, bool cached) {
  static const std::string picture = pv::encodePng(side, side, ground(false).data());
  const std::span bytes(reinterpret_cast<const std::uint8_t*>(picture.data()), picture.size());
  // mkdtemp writes the name that it chose over the X's, so this has to be a writable array.
  char folder[] = "/tmp/texture_benchXXXXXX";
  if (!mkdtemp(folder)) throw std::runtime_error("no temporary folder");
  pv::TextureCache cache(platform::nowSeconds);
  if (cached) cache.setFolder(folder);
  pv::PreparedTexture texture;
  const auto once = [&] { return cache.load(bytes, pv::TextureKind::srgbColour, 1, "ground", texture); };
  // This untimed load also fills the folder when one is set, so that the timed ones can hit.
  if (!once()) throw std::runtime_error("the picture does not load");
  for (auto _ : state) benchmark::DoNotOptimize(once());
  if (texture.fromCache != cached) throw std::runtime_error("the cache was not as expected");
  // std::remove takes a folder only when it is empty, so the cached file goes first. The name here
  // has to match the one that the cache gives it.
  if (cached) std::remove((std::string(folder) + "/ground-bc7s-v1.pvt").c_str());
  std::remove(folder);
}
BENCHMARK_CAPTURE(load, hit, true)->Name("texture_load/ours");
BENCHMARK_CAPTURE(load, miss, false)->Name("texture_load/uncached");

void threads(benchmark::State& state, int count) {
  pv::PreparedTexture mips, out;
  pv::buildMips(ground(false).data(), side, side, pv::MipAverage::light, mips);
  for (auto _ : state) pv::compressTexture(mips, pv::TextureFormat::bc7Srgb, count, out);
}
// Wall clock, because the CPU time of the thread that runs the loop would leave out work done on
// others.
BENCHMARK_CAPTURE(threads, eight, 8)->Name("texture_threads/ours")->UseRealTime();
BENCHMARK_CAPTURE(threads, one, 1)->Name("texture_threads/one")->UseRealTime();

}  // namespace
