/*
 * Keeps rendered masks as textures from frame to frame. The canvas asks for a mask by key, and one
 * that is not there yet is rendered, uploaded and cut into its filled parts by fill(). nextFrame()
 * runs between frames and drops what went unused.
 */
#include "canvas/mask_store.h"

#include <algorithm>
#include <cstring>
#include <string_view>

namespace platform {

static_assert(std::has_unique_object_representations_v<std::uint64_t>);
// The fields add up to 72 bytes. A new field has to be counted here, since stray padding would
// make equal keys differ.
static_assert(sizeof(MaskStore::Key) == 8 + 6 * 4 + 4 + 4 * 4 + 4 * 4 + 4,
              "compared byte by byte: no padding");

namespace {

// Blocks that hold anything, joined along each band.
std::vector<Area> filledParts(const Mask& mask) {
  constexpr int block = 16;
  std::vector<Area> parts;
  for (int top = 0; top < mask.height; top += block) {
    const int bottom = std::min(top + block, mask.height);
    for (int left = 0; left < mask.width; left += block) {
      const int right = std::min(left + block, mask.width);
      bool filled = false;
      for (int y = top; y < bottom && !filled; ++y) {
        const std::uint8_t* row = mask.coverage.data() + static_cast<std::ptrdiff_t>(y) * mask.width;
        filled = std::any_of(row + left, row + right, [](std::uint8_t value) { return value != 0; });
      }
      if (!filled) continue;
      // Filled, filled, empty in a mask 48 wide gives one part from 0 to 32.
      const bool goesOn = !parts.empty() && parts.back().top == top && parts.back().right == left;
      if (goesOn) parts.back().right = right;
      if (!goesOn) parts.push_back({left, top, right, bottom});
    }
  }
  return parts;
}

}  // namespace

std::size_t MaskStore::Hash::operator()(const Key& key) const {
  // Hashes the bytes that Same compares, so 0 and -0 make two keys.
  return std::hash<std::string_view>()({reinterpret_cast<const char*>(&key), sizeof key});
}

bool MaskStore::Same::operator()(const Key& a, const Key& b) const {
  return std::memcmp(&a, &b, sizeof a) == 0;
}

void MaskStore::fill(Entry& entry, const Mask& mask) {
  // The entry stays without a texture, so an empty mask is not rendered again while it is in use.
  if (mask.coverage.empty()) return;
  const gpu::Pixels pixels{mask.coverage.data(), 0};
  gpu::TextureDesc desc;
  desc.name = "canvas mask";
  desc.format = gpu::Format::r8;
  desc.width = static_cast<std::uint32_t>(mask.width);
  desc.height = static_cast<std::uint32_t>(mask.height);
  desc.pixels = {&pixels, 1};
  if (device_.makeTexture(desc, entry.texture) != 0) return;
  entry.left = mask.left;
  entry.top = mask.top;
  entry.parts = filledParts(mask);
}

void MaskStore::nextFrame() {
  // Compares before counting on: after frame 7, entries marked 7 stay and those marked 6 go.
  std::erase_if(entries_, [&](const auto& item) { return item.second.lastFrame != frame_; });
  ++frame_;
}

}  // namespace platform
