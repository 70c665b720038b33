/*
 * Gathers clears and copies into textures and buffers, then writes them to a command buffer in one
 * go. image picks the entry that later clear, copy and generateLevels calls add to, through the
 * shared index current_; buffer copies have a list of their own. record brings the textures into
 * the transfer layout, plays clears and copies, and lets recordLevels build the smaller levels and
 * return the textures to homeLayout. It empties the lists last, so image has to be called again
 * before more is added to a texture.
 */
#include "gpu/transfers.h"

#include <algorithm>

namespace platform::gpu {
namespace {

constexpr VkAccessFlags2 anyAccess = VK_ACCESS_2_MEMORY_READ_BIT | VK_ACCESS_2_MEMORY_WRITE_BIT;

// Makes earlier writes visible to whatever follows. It changes no layout, so it also fits between
// two copies into one texture.
void recordMemoryBarrier(VkCommandBuffer buffer) {
  VkMemoryBarrier2 barrier = {VK_STRUCTURE_TYPE_MEMORY_BARRIER_2};
  barrier.srcStageMask = VK_PIPELINE_STAGE_2_ALL_COMMANDS_BIT;
  barrier.srcAccessMask = VK_ACCESS_2_MEMORY_WRITE_BIT;
  barrier.dstStageMask = VK_PIPELINE_STAGE_2_ALL_COMMANDS_BIT;
  barrier.dstAccessMask = anyAccess;
  VkDependencyInfo info = {VK_STRUCTURE_TYPE_DEPENDENCY_INFO};
  info.memoryBarrierCount = 1;
  info.pMemoryBarriers = &barrier;
  vkCmdPipelineBarrier2(buffer, &info);
}

// Spans are half-open: x 0 with width 16 and x 16 don't overlap, since 0 + 16 <= 16, while x 15
// would. The sums are made in 64 bits, because a 32-bit offset plus a 32-bit extent could wrap.
bool overlap(const VkBufferImageCopy& a, const VkBufferImageCopy& b) {
  auto apart = [](std::int32_t x, std::uint32_t width, std::int32_t other, std::uint32_t otherWidth) {
    return std::int64_t{x} + width <= other || std::int64_t{other} + otherWidth <= x;
  };
  return a.imageSubresource.mipLevel == b.imageSubresource.mipLevel &&
         a.imageSubresource.baseArrayLayer == b.imageSubresource.baseArrayLayer &&
         !apart(a.imageOffset.x, a.imageExtent.width, b.imageOffset.x, b.imageExtent.width) &&
         !apart(a.imageOffset.y, a.imageExtent.height, b.imageOffset.y, b.imageExtent.height);
}

}  // namespace

VkImageMemoryBarrier2 imageBarrier(const ImageParts& parts, VkImageLayout from, VkImageLayout to,
                                   std::uint32_t firstLevel, std::uint32_t levels) {
  VkImageMemoryBarrier2 barrier = {VK_STRUCTURE_TYPE_IMAGE_MEMORY_BARRIER_2};
  barrier.srcStageMask = VK_PIPELINE_STAGE_2_ALL_COMMANDS_BIT;
  barrier.srcAccessMask = VK_ACCESS_2_MEMORY_WRITE_BIT;
  barrier.dstStageMask = VK_PIPELINE_STAGE_2_ALL_COMMANDS_BIT;
  barrier.dstAccessMask = anyAccess;
  barrier.oldLayout = from;
  barrier.newLayout = to;
  barrier.srcQueueFamilyIndex = barrier.dstQueueFamilyIndex = VK_QUEUE_FAMILY_IGNORED;
  barrier.image = parts.image;
  barrier.subresourceRange = {parts.aspect, firstLevel, levels, 0, VK_REMAINING_ARRAY_LAYERS};
  return barrier;
}

void recordBarriers(VkCommandBuffer buffer, const std::vector<VkImageMemoryBarrier2>& barriers) {
  if (barriers.empty()) return;
  VkDependencyInfo info = {VK_STRUCTURE_TYPE_DEPENDENCY_INFO};
  info.imageMemoryBarrierCount = static_cast<std::uint32_t>(barriers.size());
  info.pImageMemoryBarriers = barriers.data();
  vkCmdPipelineBarrier2(buffer, &info);
}

void Transfers::image(const ImageParts& parts, Was was) {
  if (was == Was::home) {  // a new texture can't be in the list yet
    // A listed texture gets its further work in the same entry, and so one shared layout change.
    // The entry keeps its first was: one added as fresh still starts from
    // VK_IMAGE_LAYOUT_UNDEFINED.
    for (current_ = 0; current_ < images_.size(); ++current_) {
      if (images_[current_].parts.image == parts.image) return;
    }
  }
  current_ = images_.size();
  images_.push_back({parts, was, false, false, {}, {}});
}

void Transfers::clear(const std::array<float, 4>& colour) {
  images_[current_].clear = true;
  images_[current_].colour = colour;
}

void Transfers::copy(VkBuffer from, const VkBufferImageCopy& region, std::uint64_t bytes) {
  auto& copies = images_[current_].copies;
  // Copies have no order among themselves without a barrier, so one that touches the same texels
  // as an earlier one is marked, and record puts a barrier in front of it.
  const bool overlaps = images_[current_].was == Was::home &&
                        std::any_of(copies.begin(), copies.end(),
                                    [&](const Copy& copy) { return overlap(copy.region, region); });
  copies.push_back({from, region, overlaps});
  bytes_ += bytes;
}

void Transfers::generateLevels() {
  images_[current_].generate = true;
}

void Transfers::buffer(VkBuffer from, VkBuffer to, const VkBufferCopy& region) {
  buffers_.push_back({from, to, region});
  bytes_ += region.size;
}

void Transfers::record(VkCommandBuffer buffer) {
  std::vector<VkImageMemoryBarrier2> barriers;
  for (const Image& image : images_) {
    // From VK_IMAGE_LAYOUT_UNDEFINED the old texels may be thrown away; a texture that was home
    // has to name its real layout, or the parts that no copy touches could be lost.
    barriers.push_back(imageBarrier(image.parts,
                                    image.was == Was::fresh ? VK_IMAGE_LAYOUT_UNDEFINED : homeLayout,
                                    VK_IMAGE_LAYOUT_TRANSFER_DST_OPTIMAL));
  }
  recordBarriers(buffer, barriers);
  for (const Image& image : images_) {
    const VkImage target = image.parts.image;
    const VkImageSubresourceRange all = {image.parts.aspect, 0, VK_REMAINING_MIP_LEVELS, 0,
                                         VK_REMAINING_ARRAY_LAYERS};
    if (image.clear && image.parts.aspect == VK_IMAGE_ASPECT_DEPTH_BIT) {
      const VkClearDepthStencilValue value = {image.colour[0], 0};
      vkCmdClearDepthStencilImage(buffer, target, VK_IMAGE_LAYOUT_TRANSFER_DST_OPTIMAL, &value, 1, &all);
    } else if (image.clear) {
      VkClearColorValue value = {};
      for (std::size_t i = 0; i < 4; ++i) {
        if (image.parts.integer) {
          // A negative float has no defined conversion to an unsigned integer, so it becomes 0
          // first; -2.5 gives 0 and 3.7 gives 3.
          value.uint32[i] = static_cast<std::uint32_t>(std::max(image.colour[i], 0.0f));
        } else {
          value.float32[i] = image.colour[i];
        }
      }
      vkCmdClearColorImage(buffer, target, VK_IMAGE_LAYOUT_TRANSFER_DST_OPTIMAL, &value, 1, &all);
    }
    for (const Copy& copy : image.copies) {
      if (copy.overlaps) recordMemoryBarrier(buffer);
      vkCmdCopyBufferToImage(buffer, copy.from, target, VK_IMAGE_LAYOUT_TRANSFER_DST_OPTIMAL, 1,
                             &copy.region);
    }
  }
  for (const BufferCopy& copy : buffers_) vkCmdCopyBuffer(buffer, copy.from, copy.to, 1, &copy.region);
  recordLevels(buffer);
  if (!buffers_.empty()) recordMemoryBarrier(buffer);
  images_.clear();
  buffers_.clear();
  bytes_ = 0;
}

// Each level halves the one before it, all textures side by side; then everything goes home.
void Transfers::recordLevels(VkCommandBuffer buffer) const {
  std::vector<VkImageMemoryBarrier2> barriers;
  std::uint32_t most = 1;
  for (const Image& image : images_) {
    if (image.generate) most = std::max(most, image.parts.levels);
  }
  // One barrier call per level serves all textures. With 5 and 3 levels most is 5: levels 1 and 2
  // are made for both, 3 and 4 for the first alone.
  for (std::uint32_t level = 1; level < most; ++level) {
    barriers.clear();
    for (const Image& image : images_) {
      if (!image.generate || image.parts.levels <= level) continue;
      // The level above has just been written, by a copy or by the last round; it has to be
      // finished and in the source layout before the blit reads it.
      barriers.push_back(imageBarrier(image.parts, VK_IMAGE_LAYOUT_TRANSFER_DST_OPTIMAL,
                                      VK_IMAGE_LAYOUT_TRANSFER_SRC_OPTIMAL, level - 1, 1));
    }
    recordBarriers(buffer, barriers);
    for (const Image& image : images_) {
      const ImageParts& parts = image.parts;
      if (!image.generate || parts.levels <= level) continue;
      auto corner = [&](std::uint32_t at) {
        // Halving stops at 1: 20 x 5 at level 3 is 2 x 1, since 5 >> 3 is 0.
        return VkOffset3D{static_cast<std::int32_t>(std::max(parts.width >> at, 1u)),
                          static_cast<std::int32_t>(std::max(parts.height >> at, 1u)), 1};
      };
      const VkImageBlit blit = {{parts.aspect, level - 1, 0, parts.layers},
                                {{0, 0, 0}, corner(level - 1)},
                                {parts.aspect, level, 0, parts.layers},
                                {{0, 0, 0}, corner(level)}};
      vkCmdBlitImage(buffer, parts.image, VK_IMAGE_LAYOUT_TRANSFER_SRC_OPTIMAL, parts.image,
                     VK_IMAGE_LAYOUT_TRANSFER_DST_OPTIMAL, 1, &blit,
                     parts.integer ? VK_FILTER_NEAREST : VK_FILTER_LINEAR);
    }
  }
  barriers.clear();
  for (const Image& image : images_) {
    // After the rounds the last level is still in the destination layout, those before it in the
    // source layout. With 4 levels last is 3: levels 0 to 2 need one barrier, level 3 another.
    // Without generated levels last is 0 and one barrier takes them all.
    const std::uint32_t last = image.generate ? image.parts.levels - 1 : 0;
    if (last > 0) {
      barriers.push_back(
          imageBarrier(image.parts, VK_IMAGE_LAYOUT_TRANSFER_SRC_OPTIMAL, homeLayout, 0, last));
    }
    barriers.push_back(imageBarrier(image.parts, VK_IMAGE_LAYOUT_TRANSFER_DST_OPTIMAL, homeLayout, last));
  }
  recordBarriers(buffer, barriers);
}

}  // namespace platform::gpu
