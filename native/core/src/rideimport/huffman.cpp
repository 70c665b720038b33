#include "huffman.h"

#include <algorithm>

#include "deflate_codes.h"

namespace pv::rideimport {
namespace {

constexpr HuffmanEntry literal(std::size_t value) {
  return static_cast<HuffmanEntry>(value << 16) | literalMark;
}
constexpr HuffmanEntry withExtra(DeflateCode code) {
  return static_cast<HuffmanEntry>(code.base << 16 | code.extraBits << 5);
}

constexpr auto makeLengthSymbols() {
  std::array<HuffmanEntry, 19> symbols = {};
  for (std::size_t i = 0; i < symbols.size(); ++i) symbols[i] = literal(i);
  return symbols;
}

constexpr auto makeContentSymbols() {
  std::array<HuffmanEntry, 288> symbols = {};
  for (std::size_t i = 0; i < 256; ++i) symbols[i] = literal(i);
  symbols[256] = endMark;
  for (std::size_t i = 0; i < lengthCodes.size(); ++i) symbols[257 + i] = withExtra(lengthCodes[i]);
  symbols[286] = symbols[287] = invalidMark;
  return symbols;
}

constexpr auto makeDistanceSymbols() {
  std::array<HuffmanEntry, 32> symbols = {};
  for (std::size_t i = 0; i < distanceCodes.size(); ++i) symbols[i] = withExtra(distanceCodes[i]);
  symbols[30] = symbols[31] = invalidMark;
  return symbols;
}

}  // namespace

constexpr std::array<HuffmanEntry, 19> lengthSymbols = makeLengthSymbols();
constexpr std::array<HuffmanEntry, 288> contentSymbols = makeContentSymbols();
constexpr std::array<HuffmanEntry, 32> distanceSymbols = makeDistanceSymbols();

bool HuffmanTable::build(std::span<const std::uint8_t> lengths, const HuffmanEntry* meanings) {
  quick.fill(0);
  counts.fill(0);
  for (const std::uint8_t length : lengths) ++counts[length];
  counts[0] = 0;

  std::array<std::uint16_t, 16> next = {};  // places in ordered
  std::array<std::uint32_t, 16> code = {};
  int left = 1;
  for (std::size_t length = 1; length < 16; ++length) {
    left = 2 * left - counts[length];
    if (left < 0) return false;
    next[length] = static_cast<std::uint16_t>(next[length - 1] + counts[length - 1]);
    code[length] = (code[length - 1] + counts[length - 1]) << 1;
  }

  for (std::size_t symbol = 0; symbol < lengths.size(); ++symbol) {
    const std::uint8_t length = lengths[symbol];
    if (length == 0) continue;
    ordered[next[length]++] = meanings[symbol];
    const std::uint32_t reversed = reverseBits(code[length]++, length);
    if (length > quickBits) continue;
    for (std::size_t at = reversed; at < quick.size(); at += std::size_t{1} << length)
      quick[at] = meanings[symbol] | length;
  }
  return true;
}

HuffmanEntry HuffmanTable::search(std::uint64_t bits, int available) const {
  std::uint32_t code = 0, first = 0, index = 0;
  for (int length = 1; length <= std::min(available, 15); ++length) {
    code |= bits & 1;
    bits >>= 1;
    const std::uint32_t count = counts[static_cast<std::size_t>(length)];
    if (code < first + count) return ordered[index + code - first] | static_cast<HuffmanEntry>(length);
    index += count;
    first = (first + count) << 1;
    code <<= 1;
  }
  return 0;
}

const BlockTables& fixedTables() {
  static const BlockTables tables = [] {
    std::array<std::uint8_t, 288> lengths;
    std::fill(lengths.begin(), lengths.begin() + 144, std::uint8_t{8});
    std::fill(lengths.begin() + 144, lengths.begin() + 256, std::uint8_t{9});
    std::fill(lengths.begin() + 256, lengths.begin() + 280, std::uint8_t{7});
    std::fill(lengths.begin() + 280, lengths.end(), std::uint8_t{8});
    std::array<std::uint8_t, 30> distances;
    distances.fill(5);
    BlockTables made;
    (void)made.content.build(lengths, contentSymbols.data());
    (void)made.distances.build(distances, distanceSymbols.data());
    return made;
  }();
  return tables;
}

}  // namespace pv::rideimport
