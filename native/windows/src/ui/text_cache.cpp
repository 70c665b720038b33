#include "ui/text_cache.h"

#include <algorithm>
#include <cstring>

namespace pvw {
namespace {

constexpr std::size_t enough = 900;  // entries that are kept however old they are
constexpr std::uint32_t oldestFrames = 240;

std::uint64_t mixed(std::uint64_t a, std::uint64_t b) {
  const auto product = static_cast<unsigned __int128>(a ^ 0x9E3779B97F4A7C15u) * (b ^ 0xD1B54A32D192ED03u);
  return static_cast<std::uint64_t>(product) ^ static_cast<std::uint64_t>(product >> 64);
}

template <typename Word>
std::uint64_t read(const char* at) {
  Word word;
  std::memcpy(&word, at, sizeof word);
  return word;
}

// The last words overlap, which saves a loop over single bytes.
std::uint64_t hashOf(std::string_view text, std::uint64_t look) {
  const std::size_t size = text.size();
  const char* const at = text.data();
  const char* const end = at + size;
  std::uint64_t hash = look ^ size;
  if (size >= 8) {
    for (const char* word = at; word < end - 8; word += 8) hash = mixed(hash, read<std::uint64_t>(word));
    return mixed(hash, read<std::uint64_t>(end - 8));
  }
  if (size >= 4) return mixed(hash, read<std::uint32_t>(at) << 32 | read<std::uint32_t>(end - 4));
  return mixed(hash, read<std::uint8_t>(at) << 16 | read<std::uint8_t>(at + size / 2) << 8 |
                         read<std::uint8_t>(end - 1));
}

// NaN and negative numbers become 0.
std::uint64_t rounded(float value, float largest) {
  return static_cast<std::uint32_t>(
      static_cast<std::int32_t>(std::min(std::max(0.0f, value), largest) + 0.5f));
}

// Differences that nobody sees share a layout: a quarter of a pixel in size, half of one in width. Never 0.
std::uint64_t packed(const platform::TextStyle& style) {
  return rounded(style.size * 4, 16000) | static_cast<std::uint64_t>(style.weight & 0xFFF) << 14 |
         rounded(style.maxWidth, 1e6f) << 26 | rounded(style.spacing * 8, 4000) << 46 |
         std::uint64_t{style.wrap} << 58 | std::uint64_t{1} << 63;
}

}  // namespace

TextCache::TextCache() {
  rehash(2048);
}

const TextEntry& TextCache::find(std::string_view text, const platform::TextStyle& style,
                                 std::uint32_t frame) {
  if (text.empty()) return empty_;
  const std::uint64_t look = packed(style);
  const std::uint64_t hash = hashOf(text, look);
  const std::size_t mask = slots_.size() - 1;
  for (std::size_t at = hash & mask; slots_[at].entry; at = (at + 1) & mask) {
    if (slots_[at].hash != hash) continue;
    Entry& entry = *slots_[at].entry;
    if (entry.style != look || entry.layout.text != text) continue;
    entry.lastUsed = frame;
    return entry.layout;
  }
  return add(text, style, look, frame);
}

const TextEntry& TextCache::add(std::string_view text, const platform::TextStyle& style, std::uint64_t look,
                                std::uint32_t frame) {
  if (free_.empty()) free_.push_back(&entries_.emplace_back());
  Entry& entry = *free_.back();
  free_.pop_back();
  entry.style = look;
  entry.lastUsed = frame;
  entry.layout = platform::layoutText(text, style);
  entry.layout.text = text;  // as it was asked for, however the layout cleaned it

  const std::uint64_t hash = hashOf(text, look);
  std::size_t at = hash & (slots_.size() - 1);
  while (slots_[at].entry) at = (at + 1) & (slots_.size() - 1);
  slots_[at] = {hash, &entry};
  if (size() * 2 > slots_.size()) rehash(slots_.size() * 2);
  return entry.layout;
}

void TextCache::trim(std::uint32_t frame) {
  if (size() <= enough) return;
  const std::size_t before = free_.size();
  for (Entry& entry : entries_) {
    if (entry.style == 0 || frame - entry.lastUsed <= oldestFrames) continue;
    entry = {};
    free_.push_back(&entry);
  }
  if (free_.size() > before) rehash(slots_.size());
}

void TextCache::rehash(std::size_t slots) {
  slots_.assign(slots, {});
  for (Entry& entry : entries_) {
    if (entry.style == 0) continue;
    const std::uint64_t hash = hashOf(entry.layout.text, entry.style);
    std::size_t at = hash & (slots - 1);
    while (slots_[at].entry) at = (at + 1) & (slots - 1);
    slots_[at] = {hash, &entry};
  }
}

}  // namespace pvw
