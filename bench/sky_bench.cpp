// Reading a photographed sky of 4096 x 2048 pixels, beside stb_image.
#include <benchmark/benchmark.h>
#include <stb_image.h>

#include <algorithm>
#include <cmath>
#include <string>

#include "pv/sky/image.h"

namespace {

// As cameras and tools write them: colours byte by byte, exponents in long runs.
std::string makePanorama() {
  constexpr int width = 4096, height = 2048;
  // The size stands here as text and has to agree with width and height above.
  std::string file = "#?RADIANCE\nFORMAT=32-bit_rle_rgbe\n\n-Y 2048 +X 4096\n";
  std::uint32_t noise = 1;
  for (int y = 0; y < height; y++) {
    // Opens a run-length coded row: two bytes of 2, then the width as high and low byte. 4096
    // gives 16 and 0.
    file += {2, 2, static_cast<char>(width / 256), 0};
    for (int channel = 0; channel < 3; channel++) {
      for (int x = 0; x < width; x++) {
        // A count of up to 128 announces that many plain bytes, so each colour channel takes 32
        // such blocks a row.
        if (x % 128 == 0) file += static_cast<char>(128);
        // Unsigned arithmetic wraps, and the top four bits give 0 to 15. Light lies between 130
        // and 230, so the sum stays below 256 and fits a byte.
        noise = noise * 1664525 + 1013904223;
        const float light = 180 + 50 * std::sin(static_cast<float>(x + 40 * channel) * 0.004f);
        file += static_cast<char>(static_cast<int>(light) + static_cast<int>(noise >> 28));
      }
    }
    // A count above 128 repeats the next byte count - 128 times, here 64. The exponent runs from
    // 126 to 129: in row 0 it is 126 up to x = 511, then 127.
    for (int x = 0; x < width; x += 64)
      file += {static_cast<char>(128 + 64), static_cast<char>(126 + (x + y) / 512 % 4)};
  }
  return file;
}
const std::string& panorama() {
  static const std::string file = makePanorama();
  return file;
}

void skyImage(benchmark::State& state) {
  const std::string& file = panorama();
  for (auto _ : state) {
    const pv::SkyImage image =
        pv::decodeSkyImage({reinterpret_cast<const unsigned char*>(file.data()), file.size()});
    if (image.width != 4096) state.SkipWithError("not read");
    benchmark::DoNotOptimize(image.pixels.data());
  }
}
BENCHMARK(skyImage)->Name("sky_image/ours")->Unit(benchmark::kMillisecond);

void skyImageStb(benchmark::State& state) {
  const std::string& file = panorama();
  for (auto _ : state) {
    int width = 0, height = 0, channels = 0;
    // The last argument asks for four floats a pixel, whatever the file holds.
    float* pixels = stbi_loadf_from_memory(reinterpret_cast<const stbi_uc*>(file.data()),
                                           static_cast<int>(file.size()), &width, &height, &channels, 4);
    if (!pixels) state.SkipWithError("not read");
    benchmark::DoNotOptimize(pixels);
    stbi_image_free(pixels);
  }
}
BENCHMARK(skyImageStb)->Name("sky_image/stb")->Unit(benchmark::kMillisecond);

}  // namespace
