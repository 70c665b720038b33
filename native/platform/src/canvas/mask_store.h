#pragma once
#include <cstdint>
#include <unordered_map>
#include <vector>

#include "canvas/area.h"
#include "canvas/masks.h"
#include "platform/gpu.h"

namespace platform {

// Masks of paths and of very large glyphs as textures, kept as long as they are drawn.
class MaskStore {
 public:
  struct Key {
    std::uint64_t what = 0;  // number of the path, or glyph
    Transform transform;
    float width = 0;  // 0: filled
    int left = 0, top = 0, right = 0, bottom = 0;
    Rect round;
    float radius = 0;
  };
  struct Entry {
    gpu::Texture texture;  // null: nothing to draw
    int left = 0, top = 0;
    std::vector<Area> parts;  // of the texture that hold anything: most of a road's mask is empty
    std::uint32_t lastFrame = 0;
  };

  void open(const gpu::Device& device) {
    device_ = device;
    entries_.clear();
  }
  template <typename Make>
  const Entry& find(const Key& key, Make make) {
    const auto [at, isNew] = entries_.try_emplace(key);
    if (isNew) fill(at->second, make());
    at->second.lastFrame = frame_;
    return at->second;
  }
  void nextFrame();  // forgets what the last frame did not draw

 private:
  struct Hash {
    std::size_t operator()(const Key& key) const;
  };
  struct Same {
    bool operator()(const Key& a, const Key& b) const;
  };
  void fill(Entry& entry, const Mask& mask);

  gpu::Device device_;
  std::unordered_map<Key, Entry, Hash, Same> entries_;
  std::uint32_t frame_ = 0;
};

}  // namespace platform
