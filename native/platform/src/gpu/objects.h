#pragma once
#include <atomic>
#include <memory>
#include <mutex>
#include <vector>

#include "gpu/core.h"

// What the shared pointers of platform/gpu.h really point to.
namespace platform::gpu {

struct Image final : TextureInfo {
  std::shared_ptr<Core> core;
  Texture shown;  // of a view: the texture whose texels it shows
  ImageParts parts;
  Range memory;
  VkImageView flat = VK_NULL_HANDLE;        // "Texture2D"
  VkImageView array = VK_NULL_HANDLE;       // "Texture2DArray"
  VkImageView attachment = VK_NULL_HANDLE;  // drawn to; null when it can't be
  VkImageView twinFlat = VK_NULL_HANDLE, twinArray = VK_NULL_HANDLE;
  mutable std::atomic<std::uint64_t> usedIn = 0;  // the last recording that used it

  ~Image();
  const Image& texels() const { return shown ? static_cast<const Image&>(*shown) : *this; }
};
inline const Image& imageOf(const Texture& texture) {
  return static_cast<const Image&>(*texture);
}

// Memory in which the contents of dynamic buffers follow each other.
struct RingChunk {
  Core& core;
  Range memory;

  RingChunk(Core& owner, const Range& range) : core(owner), memory(range) {}
  ~RingChunk() { core.passage.retire({}, memory); }
  RingChunk(const RingChunk&) = delete;
  RingChunk& operator=(const RingChunk&) = delete;
};

struct BufferObject final : BufferInfo {
  std::shared_ptr<Core> core;
  BufferUse use = BufferUse::vertices;
  Format format = Format::none;
  bool dynamic = false;
  Range memory;  // of the first contents

  // Where the contents are now. Those of a dynamic buffer move with each write.
  mutable VkBuffer buffer = VK_NULL_HANDLE;
  mutable std::uint64_t offset = 0, size = 0;
  mutable VkBufferView view = VK_NULL_HANDLE;  // made when a shader wants it
  mutable std::shared_ptr<RingChunk> chunk;
  mutable std::mutex viewMutex;

  ~BufferObject();
  VkBufferView texelView() const;
};
inline const BufferObject& bufferOf(const Buffer& buffer) {
  return static_cast<const BufferObject&>(*buffer);
}

struct ShaderObject final : ShaderInfo {
  std::shared_ptr<Core> core;
  VkShaderModule module = VK_NULL_HANDLE;
  std::string entry;
  std::vector<ShaderSlot> slots;

  ~ShaderObject() { vkDestroyShaderModule(core->device, module, nullptr); }
};
inline const ShaderObject& shaderOf(const Shader& shader) {
  return static_cast<const ShaderObject&>(*shader);
}

struct PipelineObject final : PipelineDesc {
  // One for each set of target formats; only ever added to, so that drawing reads the list without a lock.
  struct Variant {
    TargetFormats targets;
    VkPipeline pipeline = VK_NULL_HANDLE;
    Variant* next = nullptr;
  };
  std::shared_ptr<Core> core;
  const BindingLayout* bindings = nullptr;
  mutable std::atomic<Variant*> variants = nullptr;
  mutable std::mutex mutex;  // around adding

  explicit PipelineObject(const PipelineDesc& desc) : PipelineDesc(desc) {}
  ~PipelineObject();
  [[nodiscard]] Code variant(const TargetFormats& targets, VkPipeline& out) const;

 private:
  VkResult make(const TargetFormats& targets, VkPipeline& out) const;
};
inline const PipelineObject& pipelineOf(const Pipeline& pipeline) {
  return static_cast<const PipelineObject&>(*pipeline);
}

}  // namespace platform::gpu

struct platform::gpu::SamplerInfo {
  std::shared_ptr<Core> core;
  VkSampler sampler = VK_NULL_HANDLE;
  ~SamplerInfo() { core->passage.retire({sampler}); }
};

struct platform::gpu::TimestampsInfo {
  std::shared_ptr<Core> core;
  VkQueryPool pool = VK_NULL_HANDLE;
  mutable std::vector<std::uint64_t> writtenIn;  // the recording that wrote each last, 0 for none
  ~TimestampsInfo() { core->passage.retire({pool}); }
};
