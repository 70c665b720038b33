#pragma once
#include <cstdint>
#include <memory>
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
  ~TextCache();
  const TextEntry& find(std::string_view text, const platform::TextStyle& style, std::uint32_t frame);
  void trim(std::uint32_t frame);  // between frames
  std::size_t size() const { return entries_.size(); }

 private:
  struct Entry;
  struct Slot {
    std::uint64_t hash = 0;
    Entry* entry = nullptr;
  };
  void rehash(std::size_t slots);

  std::vector<std::unique_ptr<Entry>> entries_;
  std::vector<Slot> slots_;  // open addressing; their number is a power of two
  TextEntry empty_;
};

}  // namespace pvw
