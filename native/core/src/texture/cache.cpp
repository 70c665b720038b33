/*
 * Turns an encoded picture into a texture with all its mip levels and keeps the compressed ones as
 * files. load looks for a file first; on a miss it decodes, averages the levels, compresses and
 * writes the file for next time. The counters in stats_ are shared, so lock_ is held just while
 * they are read or changed, and the slow work runs outside it.
 */
#include "pv/texture/cache.h"

#include "pv/base/disk_room.h"
#include "pv/base/file.h"
#include "pv/base/image.h"
#include "pv/base/sha256.h"
#include "pv/texture/compress.h"
#include "pv/texture/mips.h"

namespace pv {

namespace {

struct Storage {
  TextureFormat format;
  const char* name;
};

// The short name becomes part of the file name, so one picture used as two kinds gets two files.
Storage storageOf(TextureKind kind) {
  switch (kind) {
    case TextureKind::srgbColour:
      return {TextureFormat::bc7Srgb, "bc7s"};
    case TextureKind::linearColour:
      return {TextureFormat::bc7, "bc7"};
    case TextureKind::twoChannel:
      return {TextureFormat::bc5, "bc5"};
    case TextureKind::oneChannel:
      break;
  }
  return {TextureFormat::bc4, "bc4"};
}

// Raise it whenever the same picture gives other bytes: old files would live on.
constexpr const char* nameEnd = "-v1.pvt";

// Milliseconds from one question to the next.
class Laps {
 public:
  explicit Laps(TextureCache::Clock clock) : clock_(clock), last_(clock()) {}
  // Each call also starts the next lap, so a stretch that should not count must be taken and
  // dropped.
  double next() {
    const double now = clock_(), lap = (now - last_) * 1000;
    last_ = now;
    return lap;
  }

 private:
  TextureCache::Clock clock_;
  double last_;
};

}  // namespace

TextureCache::Stats TextureCache::stats() const {
  const std::lock_guard guard(lock_);
  return stats_;
}

bool TextureCache::take(const std::string& path, TextureFormat format, PreparedTexture& out) {
  Laps laps(clock_);
  Bytes file;
  // A file that can be read but does not fit the format counts as a miss, like an absent one. Its
  // reading time is added either way.
  const bool hit = readFile(path, file) && readTexture(file, format, out);
  const std::lock_guard guard(lock_);
  stats_.cacheRead += laps.next();
  if (hit) {
    stats_.cached++;
    stats_.cacheReadBytes += out.data.size();
  }
  return hit;
}

void TextureCache::keep(const std::string& path, const PreparedTexture& texture) {
  if (diskRoom(path) == 0) return;
  Laps laps(clock_);
  const std::vector<std::uint8_t> file = writeTexture(texture);
  if (!writeFileAtomically(path, file.data(), file.size())) return;  // the next start compresses again
  const std::lock_guard guard(lock_);
  stats_.cacheWrite += laps.next();
  stats_.cacheWrittenBytes += file.size();
}

bool TextureCache::load(std::span<const std::uint8_t> encoded, TextureKind kind, int threads,
                        const std::string& key, PreparedTexture& out, std::string* error) {
  const Storage storage = storageOf(kind);
  // Cleared first, so a failed load does not leave an earlier texture behind.
  out = {};
  Laps laps(clock_);
  std::string path;
  if (!folder_.empty()) {
    // A given key saves the hashing, but then nothing ties the file to the bytes: the caller's key
    // must change whenever the picture does.
    const std::string name = key.empty() ? sha256Hex(encoded.data(), encoded.size()) : key;
    path = joinPath(folder_, name + "-" + storage.name + nameEnd);
    const double hashed = laps.next();
    {
      const std::lock_guard guard(lock_);
      stats_.hash += hashed;
    }
    if (take(path, storage.format, out)) return true;
    // Drops the time of the failed look-up, which take has already counted, so that it does not
    // show up as decoding.
    laps.next();
  }

  RgbaImage image;
  bool decoded = decodeImage(encoded.data(), encoded.size(), image, error);
  const auto width = static_cast<std::uint32_t>(image.width),
             height = static_cast<std::uint32_t>(image.height);
  // readTexture refuses such sides too, so a file of this size could not be loaded again.
  if (decoded && (width > maxTextureSide || height > maxTextureSide)) {
    if (error) *error = "picture too large";
    decoded = false;
  }
  if (!decoded) {
    const std::lock_guard guard(lock_);
    stats_.failed++;
    return false;
  }
  const bool colour = kind == TextureKind::srgbColour;
  // Has to come before the mips, so that their averages weigh each pixel's light by its alpha.
  if (colour && image.translucent) multiplyInLight(image);
  const double decodeMs = laps.next();

  PreparedTexture pixels;
  buildMips(image.pixels.data(), width, height, colour ? MipAverage::light : MipAverage::plain, pixels);
  pixels.hasAlpha = image.translucent;
  const double mipsMs = laps.next();
  // Both sides must be whole blocks: 256 by 128 is compressed, 250 by 128 stays RGBA and, having
  // no file, is prepared anew at each load.
  const bool compresses = width % 4 == 0 && height % 4 == 0;
  if (compresses) {
    compressTexture(pixels, storage.format, threads, out);
  } else {
    out = std::move(pixels);
  }
  const double encodeMs = compresses ? laps.next() : 0;
  {
    const std::lock_guard guard(lock_);
    stats_.decode += decodeMs;
    stats_.mips += mipsMs;
    stats_.encode += encodeMs;
    stats_.sourceBytes += encoded.size();
    (compresses ? stats_.encoded : stats_.uncompressed)++;
  }
  // keep takes lock_ itself, which the scope above has released by now.
  if (compresses && !path.empty()) keep(path, out);
  return true;
}

}  // namespace pv
