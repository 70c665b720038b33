/*
 * Cuts ranges for buffers and images out of larger blocks of the card's memory. A request gets a
 * memory type from typeFor and goes to take, which searches that type's pool and calls makeBlock
 * when nothing fits; give returns the range to its block and may destroy the block. take and give
 * hold the mutex while they touch pools and free parts, whereas makeBlock, destroy and close take
 * no lock themselves. open must run first, since it fills in the memory types and the alignment
 * used here.
 */
#include "gpu/memory.h"

#include <sys/mman.h>
#include <unistd.h>

#include <algorithm>

namespace platform::gpu {
namespace {

constexpr std::uint64_t blockBytes = 16 << 20;
constexpr std::ptrdiff_t mostSpare = 3;
constexpr std::uint64_t ownBlockFrom = 4 << 20;  // larger requests get a block that fits

// One set of uses for the buffer of each block, so a range can serve vertices, uniforms or copies
// and blocks needn't be kept apart by use.
constexpr VkBufferUsageFlags allUses =
    VK_BUFFER_USAGE_TRANSFER_SRC_BIT | VK_BUFFER_USAGE_TRANSFER_DST_BIT |
    VK_BUFFER_USAGE_UNIFORM_TEXEL_BUFFER_BIT | VK_BUFFER_USAGE_UNIFORM_BUFFER_BIT |
    VK_BUFFER_USAGE_STORAGE_BUFFER_BIT | VK_BUFFER_USAGE_INDEX_BUFFER_BIT | VK_BUFFER_USAGE_VERTEX_BUFFER_BIT;

std::uint64_t roundUp(std::uint64_t value, std::uint64_t step) {
  return (value + step - 1) / step * step;
}

VkBufferCreateInfo bufferInfo(std::uint64_t bytes) {
  VkBufferCreateInfo info = {VK_STRUCTURE_TYPE_BUFFER_CREATE_INFO};
  info.size = bytes;
  info.usage = allUses;
  return info;
}

}  // namespace

void Memory::open(VkDevice device, VkPhysicalDevice physical) {
  device_ = device;
  vkGetPhysicalDeviceMemoryProperties(physical, &types_);
  VkPhysicalDeviceProperties properties;
  vkGetPhysicalDeviceProperties(physical, &properties);
  const VkPhysicalDeviceLimits& limits = properties.limits;
  heapMemory_ = properties.deviceType == VK_PHYSICAL_DEVICE_TYPE_CPU;
  sharedMemory_ = properties.deviceType != VK_PHYSICAL_DEVICE_TYPE_DISCRETE_GPU;
  // These limits are powers of two, so the largest is a multiple of the others and satisfies them
  // together.
  bufferAlignment_ = std::max({std::uint64_t{64}, limits.minUniformBufferOffsetAlignment,
                               limits.minStorageBufferOffsetAlignment, limits.minTexelBufferOffsetAlignment});
  const VkBufferCreateInfo info = bufferInfo(blockBytes);
  // Vulkan reports the same memory types for buffers of equal flags and usage, whatever their
  // size, so one question here covers the later blocks.
  VkDeviceBufferMemoryRequirements question = {VK_STRUCTURE_TYPE_DEVICE_BUFFER_MEMORY_REQUIREMENTS, nullptr,
                                               &info};
  VkMemoryRequirements2 answer = {VK_STRUCTURE_TYPE_MEMORY_REQUIREMENTS_2};
  vkGetDeviceBufferMemoryRequirements(device_, &question, &answer);
  bufferTypes_ = answer.memoryRequirements.memoryTypeBits;
}

void Memory::close() {
  for (auto& pools : pools_) {
    for (Pool& pool : pools) {
      for (auto& block : pool) destroy(*block);
      pool.clear();
    }
  }
}

std::uint32_t Memory::typeFor(std::uint32_t allowed, MemoryKind kind) const {
  constexpr VkMemoryPropertyFlags local = VK_MEMORY_PROPERTY_DEVICE_LOCAL_BIT;
  constexpr VkMemoryPropertyFlags visible =
      VK_MEMORY_PROPERTY_HOST_VISIBLE_BIT | VK_MEMORY_PROPERTY_HOST_COHERENT_BIT;
  constexpr VkMemoryPropertyFlags cached = VK_MEMORY_PROPERTY_HOST_CACHED_BIT;
  std::array<VkMemoryPropertyFlags, 3> wishes = {};
  if (kind == MemoryKind::device) wishes = {sharedMemory_ ? local | visible : local, local, 0};
  if (kind == MemoryKind::upload) wishes = {local | visible, visible, visible};
  if (kind == MemoryKind::readback) wishes = {visible | cached, visible, visible};
  // Wishes go from best to barely acceptable and the first match wins; a wish of 0 takes whatever
  // `allowed` permits. Without a match the result is VK_MAX_MEMORY_TYPES, which take turns into an
  // error.
  for (const VkMemoryPropertyFlags wish : wishes) {
    for (std::uint32_t type = 0; type < types_.memoryTypeCount; ++type) {
      if ((allowed >> type & 1) && (types_.memoryTypes[type].propertyFlags & wish) == wish) return type;
    }
  }
  return VK_MAX_MEMORY_TYPES;
}

VkResult Memory::takeBuffer(std::uint64_t bytes, MemoryKind kind, Range& out) {
  return take(typeFor(bufferTypes_, kind), false, bytes, bufferAlignment_, out);
}

VkResult Memory::takeImage(VkImage image, Range& out) {
  VkMemoryRequirements needs;
  vkGetImageMemoryRequirements(device_, image, &needs);
  return take(typeFor(needs.memoryTypeBits, MemoryKind::device), true, needs.size, needs.alignment, out);
}

VkResult Memory::take(std::uint32_t type, bool image, std::uint64_t bytes, std::uint64_t alignment,
                      Range& out) {
  out = {};
  if (type >= VK_MAX_MEMORY_TYPES) return VK_ERROR_OUT_OF_DEVICE_MEMORY;
  bytes = roundUp(std::max<std::uint64_t>(bytes, 1), bufferAlignment_);
  std::lock_guard lock(mutex_);
  Pool& pool = pools_[image][type];
  auto fromBlock = [&](Block& block) {
    for (auto it = block.free.begin(); it != block.free.end(); ++it) {
      // Copies, not references: the entry they come from is shortened or erased below.
      const auto [start, length] = *it;
      const std::uint64_t offset = roundUp(start, alignment);
      // The first test keeps the subtraction in the second from wrapping when the padding alone is
      // longer than the free part.
      if (offset - start > length || length - (offset - start) < bytes) continue;
      const std::uint64_t end = offset + bytes, freeEnd = start + length;
      // Padding stays free under its old key. With 4096 bytes free at 128 and an alignment of
      // 1024, a request for 512 starts at 1024 and leaves 896 free at 128 and 2688 at 1536.
      if (offset > start) {
        it->second = offset - start;
      } else {
        block.free.erase(it);
      }
      if (end < freeEnd) block.free.emplace(end, freeEnd - end);
      out = {&block, block.memory, block.buffer,
             offset, bytes,        block.mapped ? block.mapped + offset : nullptr};
      return true;
    }
    return false;
  };
  if (bytes < ownBlockFrom) {
    for (auto& block : pool) {
      if (fromBlock(*block)) return VK_SUCCESS;
    }
  }
  std::unique_ptr<Block> block;
  const VkResult result = makeBlock(type, image, bytes < ownBlockFrom ? blockBytes : bytes, block);
  if (result != VK_SUCCESS) return result;
  pool.push_back(std::move(block));
  // This can't fail: the new block is free from offset 0, which suits any alignment, and is at
  // least `bytes` long.
  fromBlock(*pool.back());
  return VK_SUCCESS;
}

VkResult Memory::makeBlock(std::uint32_t type, bool image, std::uint64_t bytes, std::unique_ptr<Block>& out) {
  auto block = std::make_unique<Block>();
  // Counted before anything can fail, because destroy subtracts it again on the error paths.
  held_ += bytes;
  block->bytes = bytes;
  block->type = type;
  block->image = image;
  block->free.emplace(0, bytes);
  VkResult result = VK_SUCCESS;
  std::uint64_t allocation = bytes;
  if (!image) {
    const VkBufferCreateInfo info = bufferInfo(bytes);
    result = vkCreateBuffer(device_, &info, nullptr, &block->buffer);
    if (result != VK_SUCCESS) {
      destroy(*block);
      return result;
    }
    VkMemoryRequirements needs;
    vkGetBufferMemoryRequirements(device_, block->buffer, &needs);
    allocation = needs.size;
  }
  if (allocation > types_.memoryHeaps[types_.memoryTypes[type].heapIndex].size) {
    destroy(*block);
    return VK_ERROR_OUT_OF_DEVICE_MEMORY;
  }
  VkMemoryAllocateInfo info = {VK_STRUCTURE_TYPE_MEMORY_ALLOCATE_INFO};
  info.allocationSize = allocation;
  info.memoryTypeIndex = type;
  result = vkAllocateMemory(device_, &info, nullptr, &block->memory);
  if (result == VK_SUCCESS && !image) result = vkBindBufferMemory(device_, block->buffer, block->memory, 0);
  const bool visible = types_.memoryTypes[type].propertyFlags & VK_MEMORY_PROPERTY_HOST_VISIBLE_BIT;
  // Mapped once for the life of the block, since Vulkan forbids mapping the same memory twice at a
  // time; ranges point into this one mapping.
  if (result == VK_SUCCESS && !image && visible) {
    void* mapped = nullptr;
    result = vkMapMemory(device_, block->memory, 0, VK_WHOLE_SIZE, 0, &mapped);
    block->mapped = static_cast<std::byte*>(mapped);
  }
  if (result != VK_SUCCESS) {
    destroy(*block);
    return result;
  }
  out = std::move(block);
  return VK_SUCCESS;
}

void Memory::destroy(Block& block) {
  held_ -= block.bytes;
  if (heapMemory_ && block.memory) givePagesBack(block);
  vkDestroyBuffer(device_, block.buffer, nullptr);
  vkFreeMemory(device_, block.memory, nullptr);
}

// The C library keeps what is freed, for the next frame's sake (keepFreedMemory). A world's textures would then be held
// for as long as the program runs. Only whole pages: beside them the library keeps its books.
void Memory::givePagesBack(const Block& block) const {
  void* mapped = block.mapped;
  if (!mapped && vkMapMemory(device_, block.memory, 0, VK_WHOLE_SIZE, 0, &mapped) != VK_SUCCESS) return;
  const auto page = static_cast<std::uint64_t>(sysconf(_SC_PAGESIZE));
  const auto start = reinterpret_cast<std::uint64_t>(mapped);
  // Rounded inwards: with pages of 4096, a block of 10000 bytes at address 5000 drops only 8192 to
  // 12288.
  const std::uint64_t first = roundUp(start, page), end = (start + block.bytes) / page * page;
  if (end > first) madvise(reinterpret_cast<void*>(first), end - first, MADV_DONTNEED);
}

void Memory::give(const Range& range) {
  if (!range.block) return;
  std::lock_guard lock(mutex_);
  Block& block = *range.block;
  std::uint64_t start = range.offset, end = range.offset + range.bytes;
  // Joins the range with the free parts that touch it, which Block::empty relies on. With 64 bytes
  // free at 0 and 64 at 192, giving back 128 at 64 leaves one entry of 256 at 0.
  auto next = block.free.lower_bound(start);
  if (next != block.free.end() && next->first == end) {
    end += next->second;
    next = block.free.erase(next);
  }
  if (next != block.free.begin()) {
    const auto before = std::prev(next);
    if (before->first + before->second == start) {
      start = before->first;
      block.free.erase(before);
    }
  }
  block.free.emplace(start, end - start);
  if (!block.empty()) return;
  // Some empty blocks stay: who makes and drops the same things all the time would ask for them again, and
  // fresh memory is slow.
  Pool& pool = pools_[block.image][block.type];
  const auto spare =
      std::count_if(pool.begin(), pool.end(), [](const auto& other) { return other->empty(); });
  // The count includes this block, so three empty ones stay and a fourth goes. A block made to fit
  // one large request goes at once, unless it happens to have the usual size.
  if (spare <= mostSpare && block.bytes == blockBytes) return;
  // Handles first: erasing from the pool frees the Block that holds them.
  destroy(block);
  std::erase_if(pool, [&](const auto& other) { return other.get() == &block; });
}

}  // namespace platform::gpu
