#include "picture/texture_registry.h"

namespace pvw {

void TextureRegistry::publish(const std::string& key, const std::string& name,
                              const platform::gpu::Device& device, const platform::gpu::Texture& texture,
                              std::uint64_t bytes) {
  if (!texture || name.empty() || name[0] == '#') return;
  const std::lock_guard lock(mutex_);
  std::erase_if(entries_, [](const auto& row) { return row.second.texture.use_count() <= 1; });
  entries_[key] = {texture, bytes, device.core().get()};
}

TextureRegistry::Entry TextureRegistry::find(const std::string& key,
                                             const platform::gpu::Device& device) const {
  const std::lock_guard lock(mutex_);
  const auto at = entries_.find(key);
  return at != entries_.end() && at->second.device == device.core().get() ? at->second : Entry();
}

void TextureRegistry::clear() {
  std::map<std::string, Entry> dropped;  // freed outside of the lock
  const std::lock_guard lock(mutex_);
  dropped.swap(entries_);
}

std::size_t TextureRegistry::size() const {
  const std::lock_guard lock(mutex_);
  return entries_.size();
}

TextureRegistry& sharedTextures() {
  static TextureRegistry registry;
  return registry;
}

}  // namespace pvw
