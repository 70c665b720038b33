#pragma once
#include <vulkan/vulkan.h>

#include <array>
#include <cstdint>
#include <vector>

namespace platform::gpu {

// Between uses every texture is ready to be sampled.
inline constexpr VkImageLayout homeLayout = VK_IMAGE_LAYOUT_SHADER_READ_ONLY_OPTIMAL;

struct ImageParts {
  VkImage image = VK_NULL_HANDLE;
  VkImageAspectFlags aspect = VK_IMAGE_ASPECT_COLOR_BIT;
  std::uint32_t width = 1, height = 1, levels = 1, layers = 1;
  bool integer = false;
  VkImage twin = VK_NULL_HANDLE;  // the same texels under a second name; see makeImage
};

VkImageMemoryBarrier2 imageBarrier(const ImageParts& parts, VkImageLayout from, VkImageLayout to,
                                   std::uint32_t firstLevel = 0,
                                   std::uint32_t levels = VK_REMAINING_MIP_LEVELS);
void recordBarriers(VkCommandBuffer buffer, const std::vector<VkImageMemoryBarrier2>& barriers);

// Copies into textures and buffers, gathered so that one barrier before and one after serves them all: on the
// software device a barrier waits for everything that was drawn.
class Transfers {
 public:
  bool empty() const { return images_.empty() && buffers_.empty(); }
  bool large() const { return images_.size() >= 256 || bytes_ >= (8 << 20); }

  enum class Was : std::uint8_t { fresh, home };
  // What follows belongs to this texture. fresh: whatever it held is lost.
  void image(const ImageParts& parts, Was was);
  void clear(const std::array<float, 4>& colour);
  void copy(VkBuffer from, const VkBufferImageCopy& region, std::uint64_t bytes);
  void generateLevels();  // from level 0, after the copies

  void buffer(VkBuffer from, VkBuffer to, const VkBufferCopy& region);

  void record(VkCommandBuffer buffer);  // and forget

 private:
  struct Copy {
    VkBuffer from = VK_NULL_HANDLE;
    VkBufferImageCopy region = {};
    bool overlaps = false;  // an earlier copy, and has to come after it
  };
  struct Image {
    ImageParts parts;
    Was was = Was::fresh;
    bool clear = false, generate = false;
    std::array<float, 4> colour = {};
    std::vector<Copy> copies;
  };
  struct BufferCopy {
    VkBuffer from = VK_NULL_HANDLE, to = VK_NULL_HANDLE;
    VkBufferCopy region = {};
  };
  void recordLevels(VkCommandBuffer buffer) const;

  std::vector<Image> images_;
  std::size_t current_ = 0;
  std::vector<BufferCopy> buffers_;
  std::uint64_t bytes_ = 0;
};

}  // namespace platform::gpu
