#pragma once
#include <cstdint>
#include <deque>
#include <string_view>
#include <vector>

#include "platform/text.h"

namespace pvw {

// width, height and baseline are what callers read; an empty text has none and draws nothing.
using TextEntry = platform::TextLayout;

// Texts as they were laid out, found again by their content. An entry lives at least to the end of the frame in
// which it was asked for.
class TextCache {
 public:
  TextCache();
  const TextEntry& find(std::string_view text, const platform::TextStyle& style, std::uint32_t frame);
  void trim(std::uint32_t frame);  // between frames
  std::size_t size() const { return entries_.size() - free_.size(); }

 private:
  // All that a look-up reads lies in one cache line: the layout begins with its text and sizes.
  struct alignas(64) Entry {
    std::uint64_t style = 0;  // 0: free
    std::uint32_t lastUsed = 0;
    TextEntry layout;
  };
  struct Slot {
    std::uint64_t hash = 0;
    Entry* entry = nullptr;
  };
  const TextEntry& add(std::string_view text, const platform::TextStyle& style, std::uint64_t look,
                       std::uint32_t frame);
  void rehash(std::size_t slots);

  std::deque<Entry> entries_;
  std::vector<Entry*> free_;
  std::vector<Slot> slots_;  // open addressing; their number is a power of two
  TextEntry empty_;
};

}  // namespace pvw
