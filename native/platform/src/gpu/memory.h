#pragma once
#include <vulkan/vulkan.h>

#include <array>
#include <atomic>
#include <cstddef>
#include <cstdint>
#include <map>
#include <memory>
#include <mutex>
#include <vector>

namespace platform::gpu {

enum class MemoryKind : std::uint8_t {
  device,    // where the card is fastest
  upload,    // written by the processor, read by the card
  readback,  // written by the card, read by the processor
};

// One allocation.
struct Block {
  VkDeviceMemory memory = VK_NULL_HANDLE;
  VkBuffer buffer = VK_NULL_HANDLE;
  std::byte* mapped = nullptr;
  std::uint64_t bytes = 0;
  std::uint32_t type = 0;
  bool image = false;
  std::map<std::uint64_t, std::uint64_t> free;  // offset → bytes; neighbours are joined

  bool empty() const { return free.size() == 1 && free.begin()->second == bytes; }
};

// A part of a block of the card's memory.
struct Range {
  Block* block = nullptr;
  VkDeviceMemory memory = VK_NULL_HANDLE;
  VkBuffer buffer = VK_NULL_HANDLE;  // of the whole block; none in memory for images
  std::uint64_t offset = 0;
  std::uint64_t bytes = 0;
  std::byte* mapped = nullptr;  // this range, when the processor can reach it
};

// Hands out parts of large blocks, because an allocation of its own for each small mesh is slow and their
// number is limited. Any thread.
class Memory {
 public:
  void open(VkDevice device, VkPhysicalDevice physical);
  void close();  // everything must have been given back

  [[nodiscard]] VkResult takeBuffer(std::uint64_t bytes, MemoryKind kind, Range& out);
  [[nodiscard]] VkResult takeImage(VkImage image, Range& out);
  void give(const Range& range);
  std::uint64_t heldBytes() const { return held_; }  // of the card's memory, used or not

 private:
  using Pool = std::vector<std::unique_ptr<Block>>;
  std::uint32_t typeFor(std::uint32_t allowed, MemoryKind kind) const;
  VkResult take(std::uint32_t type, bool image, std::uint64_t bytes, std::uint64_t alignment, Range& out);
  VkResult makeBlock(std::uint32_t type, bool image, std::uint64_t bytes, std::unique_ptr<Block>& out);
  void destroy(Block& block);
  void givePagesBack(const Block& block) const;

  VkDevice device_ = VK_NULL_HANDLE;
  VkPhysicalDeviceMemoryProperties types_ = {};
  bool sharedMemory_ = false;  // the card works in the processor's memory
  bool heapMemory_ = false;    // there is no card: all comes from the C library
  std::uint64_t bufferAlignment_ = 64;
  std::uint32_t bufferTypes_ = 0;
  std::atomic<std::uint64_t> held_ = 0;
  std::mutex mutex_;
  std::array<std::array<Pool, VK_MAX_MEMORY_TYPES>, 2> pools_;  // for buffers, for images
};

}  // namespace platform::gpu
