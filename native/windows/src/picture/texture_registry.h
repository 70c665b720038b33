#pragma once
#include <cstdint>
#include <map>
#include <mutex>
#include <string>

#include "platform/gpu.h"

namespace pvw {

// Textures by name for all renderers of the program: the next stage of a tour uses most of those of the
// ridden one. Owned by the application, which empties it while the device still exists. Any thread.
class TextureRegistry {
 public:
  struct Entry {
    platform::gpu::Texture texture;
    std::uint64_t bytes = 0;
    const platform::gpu::Core* device = nullptr;  // only compared
  };

  // Generated textures, whose names begin with "#", are never shared. Lets go of whatever nobody else holds.
  void publish(const std::string& key, const std::string& name, const platform::gpu::Device& device,
               const platform::gpu::Texture& texture, std::uint64_t bytes);
  // No texture when there is none, or when another device made it.
  Entry find(const std::string& key, const platform::gpu::Device& device) const;
  void clear();
  std::size_t size() const;

 private:
  mutable std::mutex mutex_;
  std::map<std::string, Entry> entries_;
};

// The one of the process.
TextureRegistry& sharedTextures();

}  // namespace pvw
