#include "ui/text_cache.h"

#include <cmath>
#include <cstring>

namespace pvw {
namespace {

constexpr std::size_t enough = 900;             // entries that are kept however old they are
constexpr std::uint32_t oldestFrames = 240;

std::uint64_t mixed(std::uint64_t a, std::uint64_t b) {
  const auto product = static_cast<unsigned __int128>(a ^ 0x9E3779B97F4A7C15u) * (b ^ 0xD1B54A32D192ED03u);
  return static_cast<std::uint64_t>(product) ^ static_cast<std::uint64_t>(product >> 64);
}

std::uint64_t hashOf(std::string_view text, std::uint64_t style) {
  std::uint64_t hash = mixed(style, text.size());
  while (text.size() > 8) {
    std::uint64_t part;
    std::memcpy(&part, text.data(), 8);
    hash = mixed(hash, part);
    text.remove_prefix(8);
  }
  std::uint64_t rest = 0;
  std::memcpy(&rest, text.data(), text.size());
  return mixed(hash, rest);
}

std::uint64_t rounded(float value, int bits) {
  const float limit = static_cast<float>(1 << (bits - 1));
  if (!(std::abs(value) < limit)) value = 0;
  return static_cast<std::uint64_t>(static_cast<std::int64_t>(value + (value < 0 ? -0.5f : 0.5f))) &
         ((std::uint64_t{1} << bits) - 1);
}

// Differences that nobody sees share a layout: a quarter of a pixel in size, half of one in width.
std::uint64_t packed(const platform::TextStyle& style) {
  const float width = style.maxWidth > 0 ? style.maxWidth : 0;
  return rounded(style.size * 4, 14) | rounded(static_cast<float>(style.weight), 12) << 14 | rounded(width, 20) << 26 |
         rounded(style.spacing * 8, 12) << 46 | std::uint64_t{style.wrap} << 58;
}

}  // namespace

struct TextCache::Entry {
  std::uint64_t hash = 0, style = 0;
  std::uint32_t lastUsed = 0;
  TextEntry layout;
};

TextCache::TextCache() { rehash(2048); }
TextCache::~TextCache() = default;

const TextEntry& TextCache::find(std::string_view text, const platform::TextStyle& style, std::uint32_t frame) {
  if (text.empty()) return empty_;
  const std::uint64_t look = packed(style);
  const std::uint64_t hash = hashOf(text, look);
  const std::size_t mask = slots_.size() - 1;
  std::size_t at = hash & mask;
  for (; slots_[at].entry; at = (at + 1) & mask) {
    if (slots_[at].hash != hash) continue;
    Entry& entry = *slots_[at].entry;
    if (entry.style != look || entry.layout.text != text) continue;
    entry.lastUsed = frame;
    return entry.layout;
  }
  entries_.push_back(std::make_unique<Entry>(Entry{hash, look, frame, platform::layoutText(text, style)}));
  Entry& made = *entries_.back();
  made.layout.text = text;  // as it was asked for, however the layout cleaned it
  slots_[at] = {hash, &made};
  if (entries_.size() * 2 > slots_.size()) rehash(slots_.size() * 2);
  return made.layout;
}

void TextCache::trim(std::uint32_t frame) {
  if (entries_.size() <= enough) return;
  const std::size_t removed =
      std::erase_if(entries_, [&](const auto& entry) { return frame - entry->lastUsed > oldestFrames; });
  if (removed) rehash(slots_.size());
}

void TextCache::rehash(std::size_t slots) {
  slots_.assign(slots, {});
  for (const auto& entry : entries_) {
    std::size_t at = entry->hash & (slots - 1);
    while (slots_[at].entry) at = (at + 1) & (slots - 1);
    slots_[at] = {entry->hash, entry.get()};
  }
}

}  // namespace pvw
