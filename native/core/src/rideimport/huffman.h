#pragma once
#include <array>
#include <cstdint>
#include <span>

namespace pv::rideimport {

// What a code stands for, in one number: bits 0 to 4 the code's length, 5 to 8 the count of extra bits that
// follow it, 9 to 11 the marks below, 16 to 31 the value that the extra bits are added to. Never 0.
using HuffmanEntry = std::uint32_t;
inline constexpr HuffmanEntry literalMark = 0x200, endMark = 0x400, invalidMark = 0x800;

constexpr int codeBits(HuffmanEntry entry) {
  return entry & 31;
}
constexpr int extraBits(HuffmanEntry entry) {
  return entry >> 5 & 15;
}
constexpr std::uint32_t valueOf(HuffmanEntry entry) {
  return entry >> 16;
}

// A canonical Huffman code.
struct HuffmanTable {
  static constexpr int quickBits = 10;
  static constexpr std::size_t quickMask = (1 << quickBits) - 1;

  std::array<HuffmanEntry, 1 << quickBits> quick;  // by the next bits; 0: a longer code, or none
  std::array<std::uint16_t, 16> counts;            // codes of each length
  std::array<HuffmanEntry, 288> ordered;           // in the order of their codes, without their lengths

  // False when there are more codes than bits can tell apart. Fewer are accepted. meanings[i] belongs to
  // lengths[i].
  [[nodiscard]] bool build(std::span<const std::uint8_t> lengths, const HuffmanEntry* meanings);

  // For the codes that quick does not hold. 0 when the first available bits begin none.
  HuffmanEntry search(std::uint64_t bits, int available) const;
};

// The symbols of deflate's three alphabets.
extern const std::array<HuffmanEntry, 19> lengthSymbols;    // of the codes that describe codes
extern const std::array<HuffmanEntry, 288> contentSymbols;  // literals, the end, and match lengths
extern const std::array<HuffmanEntry, 32> distanceSymbols;

struct BlockTables {
  HuffmanTable content, distances;
};
const BlockTables& fixedTables();

}  // namespace pv::rideimport
