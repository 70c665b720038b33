/*
 * Compresses a picture as a texture and decodes it again, to show what the format costs in
 * quality, size and time. The kind picks the block format and the number of channels to compare.
 * The path runs from the loaded image through mips and blocks to the decoded first level, which is
 * measured against the image and saved as a PNG.
 */
#include <algorithm>
#include <array>
#include <cmath>
#include <cstdio>
#include <map>

#include "platform/clock.h"
#include "pv/base/image.h"
#include "pv/texture/compress.h"
#include "pv/texture/mips.h"
#include "shared/block_decoder.h"
#include "shared/command.h"

namespace {

// The channels are those that the format keeps: BC5 holds two and BC4 one, so the error of the
// others would say nothing.
struct Kind {
  pv::TextureFormat format;
  int channels;
};
const std::map<std::string, Kind> kinds = {{"colour", {pv::TextureFormat::bc7Srgb, 4}},
                                           {"plain", {pv::TextureFormat::bc7, 4}},
                                           {"normals", {pv::TextureFormat::bc5, 2}},
                                           {"mask", {pv::TextureFormat::bc4, 1}}};

// Takes four bytes a pixel on both sides, whatever the number of channels compared. A mean squared
// error of 1 gives 10 * log10(65025), about 48.13 dB; without any error the channel is called
// exact.
void printError(const std::vector<std::uint8_t>& from, const std::vector<std::uint8_t>& to, int channels) {
  std::printf("PSNR:");
  for (std::size_t c = 0; c < static_cast<std::size_t>(channels); c++) {
    double squares = 0;
    for (std::size_t i = c; i < from.size(); i += 4) squares += std::pow(from[i] - to[i], 2);
    const double mean = squares / (static_cast<double>(from.size()) / 4);
    std::printf(mean > 0 ? " %c %.2f dB" : " %c exact", "RGBA"[c], 10 * std::log10(255 * 255 / mean));
  }
  std::printf("\n");
}

// Pictures with alpha were multiplied by it; a file holds them as they were.
std::vector<std::uint8_t> undone(std::vector<std::uint8_t> pixels) {
  for (std::size_t i = 0; i < pixels.size(); i++) {
    // Setting the two lowest bits leads to the alpha of the same pixel: byte 5 finds it at 7.
    // Alpha itself is never changed, so it holds for all three colours.
    const int alpha = pixels[i | 3];
    if (i % 4 != 3 && alpha > 0) {
      // Half of alpha is added to round: 64 at alpha 128 becomes 128. Compression can leave a
      // colour above its alpha, hence the limit of 255.
      pixels[i] = static_cast<std::uint8_t>(std::min(255, (pixels[i] * 255 + alpha / 2) / alpha));
    }
  }
  return pixels;
}

void printModes(const pv::PreparedTexture& texture) {
  std::array<int, 9> counts = {};
  // A BC7 block takes 16 bytes, and the first level lies at the start of the data.
  for (std::size_t i = 0; i < texture.levels[0].size; i += 16) {
    counts[static_cast<std::size_t>(tools::bc7ModeOf(&texture.data[i]))]++;
  }
  std::printf("blocks:");
  for (std::size_t mode = 0; mode < counts.size(); mode++) {
    if (counts[mode]) std::printf(" %d in mode %zu", counts[mode], mode);
  }
  std::printf("\n");
}

}  // namespace

int textureCommand(tools::Arguments& arguments) {
  const std::string kindName = arguments.option("--kind").value_or("colour");
  const int threads = static_cast<int>(arguments.number("--threads", 0));
  const std::string from = arguments.next().value_or(""), to = arguments.next().value_or("");
  const auto kind = kinds.find(kindName);
  // Checking the second name is enough, as it is also empty when the first is missing.
  if (kind == kinds.end() || to.empty()) {
    std::fprintf(stderr,
                 "usage: pvtool texture IN OUT.png [--kind colour|plain|normals|mask] [--threads N]\n");
    return 64;
  }
  pv::RgbaImage image;
  std::string error;
  if (!pv::loadImageFile(from, image, &error)) {
    std::fprintf(stderr, "%s: %s\n", from.c_str(), error.c_str());
    return 1;
  }
  const bool colour = kind->second.format == pv::TextureFormat::bc7Srgb;

  pv::PreparedTexture pixels, texture;
  const double begun = platform::nowSeconds();
  // Only the colour kind is averaged as light; the others hold plain values.
  pv::buildMips(image.pixels.data(), static_cast<std::uint32_t>(image.width),
                static_cast<std::uint32_t>(image.height),
                colour ? pv::MipAverage::light : pv::MipAverage::plain, pixels);
  const double built = platform::nowSeconds();
  pv::compressTexture(pixels, kind->second.format, threads, texture);
  const double compressed = platform::nowSeconds();

  const std::vector<std::uint8_t> decoded = tools::decodeLevel(texture, 0);
  std::printf("%d x %d, %zu levels: %zu bytes instead of %zu\n", image.width, image.height,
              texture.levels.size(), texture.data.size(), pixels.data.size());
  printError(image.pixels, decoded, kind->second.channels);
  // Four channels mean one of the two BC7 kinds, the only blocks that have these modes.
  if (kind->second.channels == 4) printModes(texture);
  std::printf("mips %.1f ms, blocks %.1f ms\n", (built - begun) * 1000, (compressed - built) * 1000);
  // The error above was measured on multiplied colours; the division is done only for the file.
  if (pv::writePng(to, image.width, image.height, undone(decoded).data())) return 0;
  std::fprintf(stderr, "cannot write %s\n", to.c_str());
  return 1;
}
