#pragma once
#include <cstdint>
#include <functional>
#include <limits>
#include <span>
#include <vector>

#include "pv/base/file.h"

// Raw deflate data (RFC 1951) of any length in constant memory.
namespace pv::rideimport {

using InflateSource = std::function<std::size_t(unsigned char* buffer, std::size_t capacity)>;  // 0: the end
using InflateSink = std::function<void(const unsigned char* data, std::size_t size)>;  // at most 32,768 bytes

inline constexpr std::uint64_t noInflateLimit = std::numeric_limits<std::uint64_t>::max();

// What run throws when the source has no more: a file that was cut off.
inline constexpr const char* endsEarlyMessage = "The compressed data ends early.";

struct HuffmanTable;

// One stream. Faults are thrown as Failure; what the sink has got by then is worth nothing.
class Inflater {
 public:
  Inflater(InflateSource source, InflateSink sink, std::uint64_t limit);

  void run();  // once

  // Where the stream ended in the input, after run. The source may have been asked for more.
  std::uint64_t inputUsed() const;

 private:
  enum class Step { Continue, BlockEnded };

  bool pull();
  bool refillByte();
  std::uint32_t readBits(int count);
  std::uint32_t decodeSymbol(const HuffmanTable& table);  // a HuffmanEntry
  void storedBlock();
  void dynamicBlock();
  void decodeCodes(const HuffmanTable& content, const HuffmanTable& distances);
  Step decodeCarefully(const HuffmanTable& content, const HuffmanTable& distances);
  Step decodeQuickly(const HuffmanTable& content, const HuffmanTable& distances);
  void put(unsigned char byte);
  void flush();

  InflateSource source_;
  InflateSink sink_;
  const std::uint64_t limit_;

  std::vector<unsigned char> input_;
  std::size_t position_ = 0, valid_ = 0;  // in input_
  std::uint64_t pulled_ = 0;              // bytes from the source
  bool inputEnded_ = false;
  std::uint64_t bits_ = 0;  // the next bit of the stream is bit 0
  int bitCount_ = 0;

  std::vector<unsigned char> window_;  // a ring
  std::uint64_t output_ = 0, flushed_ = 0;
};

// The source keeps its place; data must outlive it.
InflateSource makeMemorySource(std::span<const unsigned char> data);

Bytes inflateToMemory(std::span<const unsigned char> data, std::uint64_t limit);

}  // namespace pv::rideimport
