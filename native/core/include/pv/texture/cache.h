#pragma once
#include <cstdint>
#include <mutex>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "pv/texture/prepared_texture.h"

namespace pv {

// Turns encoded pictures into textures for the GPU and keeps the compressed ones as files, because compressing
// costs far more than reading. Belongs to a renderer; load may run on many threads at once.
class TextureCache {
 public:
  using Clock = double (*)();  // seconds from any origin
  explicit TextureCache(Clock clock) : clock_(clock) {}

  // Sums since the start; times in milliseconds. The bench report has the same names.
  struct Stats {
    std::uint32_t encoded = 0, cached = 0, uncompressed = 0, failed = 0;
    double hash = 0, decode = 0, mips = 0, encode = 0, cacheRead = 0, cacheWrite = 0;
    std::uint64_t sourceBytes = 0, cacheWrittenBytes = 0, cacheReadBytes = 0;
  };
  Stats stats() const;

  // Before the first load. "": no file is read or written.
  void setFolder(std::string folder) { folder_ = std::move(folder); }

  // threads: how many may compress this picture, 0 for one a processor. key names the picture in the cache; ""
  // takes the digest of its bytes. False: it does not decode, and error, when given, says why.
  [[nodiscard]] bool load(std::span<const std::uint8_t> encoded, TextureKind kind, int threads,
                          const std::string& key, PreparedTexture& out, std::string* error = nullptr);

 private:
  bool take(const std::string& path, TextureFormat format, PreparedTexture& out);
  void keep(const std::string& path, const PreparedTexture& texture);

  Clock clock_;
  std::string folder_;
  mutable std::mutex lock_;  // of stats_
  Stats stats_;
};

// A texture in a block format as a file's bytes, and back. False: damaged, or in another format.
std::vector<std::uint8_t> writeTexture(const PreparedTexture& texture);
[[nodiscard]] bool readTexture(std::span<const std::uint8_t> file, TextureFormat format,
                               PreparedTexture& out);

}  // namespace pv
