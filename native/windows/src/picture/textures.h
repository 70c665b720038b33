#pragma once
#include <cstdint>
#include <functional>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "picture/render_log.h"
#include "picture/texture_registry.h"
#include "pv/base/image.h"
#include "pv/stage/scene.h"
#include "pv/texture/cache.h"
#include "pv/world/files.h"

namespace pvw {

// The textures of one renderer by name: the path in the world, "glb|…" for a picture inside a model, "#…" for
// what the program made itself. A texture that another renderer holds already is taken over, not loaded
// again.
class TextureStore {
 public:
  explicit TextureStore(RenderLog& log);

  // From now on encoded pictures become block-compressed textures, kept as files in a folder. Where the card
  // cannot read such blocks everything stays as it is, with a warning. None: as they are. Before a world's first one.
  void compressInto(const std::optional<std::string>& folder);

  // Colours are stored as the display shows them, everything else as plain numbers: two of them (normals,
  // masks) or all four.
  enum class Content { colour, numbers, linear };
  enum class Need { required, optional };  // what a missing file is: an error or a warning
  enum class Levels { one, chain };

  // From pixels, four bytes each (eight for rgba16Float). Replaces a texture of the same name. Null on
  // failure.
  platform::gpu::Texture create(const std::string& name, const void* pixels, std::uint32_t width,
                                std::uint32_t height, platform::gpu::Format format, Levels levels);
  platform::gpu::Texture create(const std::string& name, const pv::RgbaImage& colours);
  platform::gpu::Texture createPrepared(const std::string& name, const pv::PreparedTexture& prepared);

  // One that is there, here or with another renderer; else null.
  platform::gpu::Texture known(const std::string& name);
  // From a file of the world, or from the pictures that the stage brings decoded.
  platform::gpu::Texture byPath(const pv::SceneData& stage, pv::Files& files, const std::string& path,
                                Content content, Need need);
  // From an encoded picture. Null after a warning.
  platform::gpu::Texture fromImage(const std::string& key, std::span<const std::uint8_t> encoded,
                                   Content content);

  // --- decoded on all processors and uploaded, before the first use ---

  struct Job {
    std::string key, file;
    std::int64_t bytes = 0;  // of the file
    Content content = Content::colour;
  };
  // Adds a job unless the texture is there, on its way or made by the program.
  void collect(std::vector<Job>& jobs, std::set<std::string>& seen, const pv::SceneData& stage,
               pv::Files& files, const std::string& path, Content content);
  // progress may be empty; it hears of the count at most once a second.
  void prepare(std::vector<Job> jobs, const std::function<void(const std::string&)>& progress);

  // Both keep writing to their own logs.
  void exchange(TextureStore& other);

  std::uint64_t bytes() const { return bytes_; }
  int count() const { return count_; }
  int sharedCount() const { return sharedCount_; }
  std::uint64_t sharedBytes() const { return sharedBytes_; }
  int blockCompressedCount() const { return blockCompressedCount_; }
  double wallMs() const { return wallMs_; }
  bool compresses() const { return compresses_; }
  pv::TextureCache::Stats cacheStats() const { return cache_.stats(); }

 private:
  // A picture between decoding and its upload: texture when the store compresses, else image.
  struct Ready {
    pv::RgbaImage image;
    pv::PreparedTexture texture;
  };
  bool load(std::span<const std::uint8_t> encoded, Content content, int threads, Ready& out,
            std::string* error);
  platform::gpu::Texture upload(const std::string& key, const Ready& ready, Content content);
  std::string shared(const std::string& name) const;  // its key among the textures of all renderers
  platform::gpu::Texture keep(const std::string& name, platform::gpu::Texture texture, std::uint64_t bytes);

  RenderLog& log_;
  std::map<std::string, platform::gpu::Texture> textures_;
  pv::TextureCache cache_;
  bool compresses_ = false;
  std::uint64_t bytes_ = 0, sharedBytes_ = 0;
  int count_ = 0, sharedCount_ = 0, blockCompressedCount_ = 0;
  double wallMs_ = 0;
};

}  // namespace pvw
