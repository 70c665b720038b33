#include "pv/rideimport/inflate.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstring>
#include <utility>

#include "huffman.h"
#include "pv/rideimport/records.h"

namespace pv::rideimport {
namespace {

static_assert(std::endian::native == std::endian::little, "input is loaded eight bytes at a time");

constexpr std::size_t inputSize = 65536;
constexpr std::uint64_t windowSize = 65536, windowMask = windowSize - 1;
constexpr std::uint64_t pieceSize = 32768;  // what the sink gets at once; two of them are the window
constexpr std::size_t slack = 8;            // a copy in steps of eight bytes may write beyond its end

[[noreturn]] void damaged() {
  throw Failure("The compressed data is damaged.");
}
[[noreturn]] void endsEarly() {
  throw Failure(endsEarlyMessage);
}

std::uint64_t lowBits(std::uint64_t bits, int count) {
  return bits & ((std::uint64_t{1} << count) - 1);
}

// Not beyond the window's end, but for the slack.
void copyForward(unsigned char* to, const unsigned char* from, std::uint32_t length, std::uint32_t distance) {
  if (distance == 1) {
    std::memset(to, *from, length);
  } else if (distance < 8) {
    for (std::uint32_t i = 0; i < length; ++i) to[i] = from[i];
  } else {
    for (std::uint32_t i = 0; i < length; i += 8) std::memcpy(to + i, from + i, 8);
  }
}

}  // namespace

Inflater::Inflater(InflateSource source, InflateSink sink, std::uint64_t limit)
    : source_(std::move(source)),
      sink_(std::move(sink)),
      limit_(limit),
      input_(inputSize),
      window_(windowSize + slack) {}

std::uint64_t Inflater::inputUsed() const {
  return pulled_ - (valid_ - position_) - static_cast<std::uint64_t>(bitCount_ / 8);
}

bool Inflater::pull() {
  if (inputEnded_) return false;
  position_ = 0;
  valid_ = source_(input_.data(), input_.size());
  pulled_ += valid_;
  inputEnded_ = valid_ == 0;
  return !inputEnded_;
}

bool Inflater::refillByte() {
  if (position_ == valid_ && !pull()) return false;
  bits_ |= std::uint64_t{input_[position_++]} << bitCount_;
  bitCount_ += 8;
  return true;
}

std::uint32_t Inflater::readBits(int count) {
  while (bitCount_ < count)
    if (!refillByte()) endsEarly();
  const std::uint64_t value = lowBits(bits_, count);
  bits_ >>= count;
  bitCount_ -= count;
  return static_cast<std::uint32_t>(value);
}

void Inflater::run() {
  bool last = false;
  while (!last) {
    last = readBits(1) != 0;
    switch (readBits(2)) {
      case 0:
        storedBlock();
        break;
      case 1:
        decodeCodes(fixedTables().content, fixedTables().distances);
        break;
      case 2:
        dynamicBlock();
        break;
      default:
        damaged();
    }
  }
  flush();
}

void Inflater::storedBlock() {
  readBits(bitCount_ % 8);
  std::uint32_t left = readBits(16);
  if (left + readBits(16) != 0xFFFF) damaged();
  for (; left > 0 && bitCount_ > 0; --left) put(static_cast<unsigned char>(readBits(8)));
  while (left > 0) {
    if (position_ == valid_ && !pull()) endsEarly();
    const std::uint64_t room = pieceSize - output_ % pieceSize;
    const std::uint64_t count = std::min<std::uint64_t>({left, valid_ - position_, room});
    std::memcpy(&window_[output_ & windowMask], &input_[position_], count);
    position_ += count;
    output_ += count;
    left -= static_cast<std::uint32_t>(count);
    if (output_ % pieceSize == 0) flush();
  }
}

void Inflater::dynamicBlock() {
  const std::size_t contentCount = readBits(5) + 257;
  const std::size_t distanceCount = readBits(5) + 1;
  const std::size_t lengthCount = readBits(4) + 4;
  if (contentCount > 286 || distanceCount > 30) damaged();

  static constexpr std::uint8_t order[19] = {16, 17, 18, 0, 8,  7, 9,  6, 10, 5,
                                             11, 4,  12, 3, 13, 2, 14, 1, 15};
  std::array<std::uint8_t, 19> lengthLengths = {};
  for (std::size_t i = 0; i < lengthCount; ++i)
    lengthLengths[order[i]] = static_cast<std::uint8_t>(readBits(3));
  BlockTables tables;
  if (!tables.content.build(lengthLengths, lengthSymbols.data())) damaged();

  std::array<std::uint8_t, 286 + 30> lengths = {};
  const std::size_t count = contentCount + distanceCount;
  for (std::size_t i = 0; i < count;) {
    const std::uint32_t symbol = valueOf(decodeSymbol(tables.content));
    if (symbol < 16) {
      lengths[i++] = static_cast<std::uint8_t>(symbol);
      continue;
    }
    if (symbol == 16 && i == 0) damaged();
    const std::uint8_t repeated = symbol == 16 ? lengths[i - 1] : std::uint8_t{0};
    const std::size_t times = symbol == 16   ? 3 + readBits(2)
                              : symbol == 17 ? 3 + readBits(3)
                                             : 11 + readBits(7);
    if (times > count - i) damaged();
    std::fill_n(&lengths[i], times, repeated);
    i += times;
  }
  if (lengths[256] == 0) damaged();  // the block would never end

  const std::span<const std::uint8_t> all(lengths);
  if (!tables.content.build(all.first(contentCount), contentSymbols.data()) ||
      !tables.distances.build(all.subspan(contentCount, distanceCount), distanceSymbols.data()))
    damaged();
  decodeCodes(tables.content, tables.distances);
}

HuffmanEntry Inflater::decodeSymbol(const HuffmanTable& table) {
  // The last code may be shorter than what is asked for here.
  while (bitCount_ < 15 && refillByte()) continue;
  HuffmanEntry entry = table.quick[bits_ & HuffmanTable::quickMask];
  if (entry == 0 || codeBits(entry) > bitCount_) entry = table.search(bits_, bitCount_);
  if (entry == 0) bitCount_ < 15 ? endsEarly() : damaged();
  readBits(codeBits(entry));
  return entry;
}

void Inflater::decodeCodes(const HuffmanTable& content, const HuffmanTable& distances) {
  while (decodeQuickly(content, distances) == Step::Continue &&
         decodeCarefully(content, distances) == Step::Continue)
    continue;
}

// One symbol, with every limit in view: near the end of the input and of a piece.
Inflater::Step Inflater::decodeCarefully(const HuffmanTable& content, const HuffmanTable& distances) {
  const HuffmanEntry symbol = decodeSymbol(content);
  if (symbol & endMark) return Step::BlockEnded;
  if (symbol & invalidMark) damaged();
  if (symbol & literalMark) {
    put(static_cast<unsigned char>(valueOf(symbol)));
    return Step::Continue;
  }
  const std::uint32_t length = valueOf(symbol) + readBits(extraBits(symbol));
  const HuffmanEntry far = decodeSymbol(distances);
  if (far & invalidMark) damaged();
  const std::uint32_t distance = valueOf(far) + readBits(extraBits(far));
  if (distance > output_) damaged();
  for (std::uint32_t i = 0; i < length; ++i) put(window_[(output_ - distance) & windowMask]);
  return Step::Continue;
}

// As many symbols as surely fit into what is left of the input buffer and of the piece.
Inflater::Step Inflater::decodeQuickly(const HuffmanTable& content, const HuffmanTable& distances) {
  constexpr std::size_t mostInput = 16;  // two loads of eight bytes
  constexpr std::uint64_t mostOutput = 3 + 258;
  if (valid_ - position_ < mostInput) return Step::Continue;

  const unsigned char* in = input_.data() + position_;
  const unsigned char* const lastIn = input_.data() + valid_ - mostInput;
  unsigned char* const window = window_.data();
  unsigned char* const begin = window + (output_ & windowMask);
  unsigned char* const lastOut = window + ((output_ & windowMask) | (pieceSize - 1)) - mostOutput;
  unsigned char* out = begin;
  std::uint64_t bits = bits_;
  int count = bitCount_;
  Step step = Step::Continue;

  const auto refill = [&] {  // to at least 56 bits
    std::uint64_t next;
    std::memcpy(&next, in, sizeof next);
    bits |= next << count;
    in += (63 - count) >> 3;
    count |= 56;
  };
  const auto take = [&](int n) {
    const std::uint64_t value = lowBits(bits, n);
    bits >>= n;
    count -= n;
    return static_cast<std::uint32_t>(value);
  };
  const auto next = [&](const HuffmanTable& table) {
    HuffmanEntry entry = table.quick[bits & HuffmanTable::quickMask];
    if (entry == 0) [[unlikely]] {
      entry = table.search(bits, count);
      if (entry == 0) damaged();
    }
    take(codeBits(entry));
    return entry;
  };

  while (in <= lastIn && out <= lastOut) {
    refill();
    HuffmanEntry symbol = next(content);
    if (symbol & literalMark) {
      *out++ = static_cast<unsigned char>(valueOf(symbol));
      symbol = next(content);
      if (symbol & literalMark) {
        *out++ = static_cast<unsigned char>(valueOf(symbol));
        symbol = next(content);
        if (symbol & literalMark) {
          *out++ = static_cast<unsigned char>(valueOf(symbol));
          continue;
        }
      }
      refill();
    }
    if (symbol & (endMark | invalidMark)) [[unlikely]] {
      if (symbol & invalidMark) damaged();
      step = Step::BlockEnded;
      break;
    }
    const std::uint32_t length = valueOf(symbol) + take(extraBits(symbol));
    const HuffmanEntry far = next(distances);
    if (far & invalidMark) [[unlikely]]
      damaged();
    const std::uint32_t distance = valueOf(far) + take(extraBits(far));
    if (distance > output_ + static_cast<std::uint64_t>(out - begin)) [[unlikely]]
      damaged();
    const std::uint64_t from = static_cast<std::uint64_t>(out - window - distance) & windowMask;
    if (from + length <= windowSize) [[likely]] {
      copyForward(out, window + from, length, distance);
    } else {
      for (std::uint32_t i = 0; i < length; ++i) out[i] = window[(from + i) & windowMask];
    }
    out += length;
  }

  position_ = static_cast<std::size_t>(in - input_.data());
  bits_ = lowBits(bits, count);
  bitCount_ = count;
  output_ += static_cast<std::uint64_t>(out - begin);
  return step;
}

void Inflater::put(unsigned char byte) {
  window_[output_ & windowMask] = byte;
  if (++output_ % pieceSize == 0) flush();
}

void Inflater::flush() {
  if (output_ > limit_) throw Failure("This file is too large when unpacked.");
  if (output_ == flushed_) return;
  sink_(&window_[flushed_ & windowMask], output_ - flushed_);
  flushed_ = output_;
}

InflateSource makeMemorySource(std::span<const unsigned char> data) {
  return [data](unsigned char* buffer, std::size_t capacity) mutable {
    const std::size_t count = std::min(capacity, data.size());
    std::copy_n(data.begin(), count, buffer);
    data = data.subspan(count);
    return count;
  };
}

Bytes inflateToMemory(std::span<const unsigned char> data, std::uint64_t limit) {
  Bytes result;
  const auto append = [&result](const unsigned char* piece, std::size_t size) {
    result.insert(result.end(), piece, piece + size);
  };
  Inflater(makeMemorySource(data), append, limit).run();
  return result;
}

}  // namespace pv::rideimport
