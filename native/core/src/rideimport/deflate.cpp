#include "pv/rideimport/deflate.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstdint>
#include <cstring>

#include "deflate_codes.h"

namespace pv::rideimport {
namespace {

static_assert(std::endian::native == std::endian::little, "output is stored eight bytes at a time");

constexpr std::size_t farthest = 32768, shortest = 3, longest = 258;
constexpr int mostCandidates = 64;

// Bits as they are written, the first one lowest.
struct Code {
  std::uint32_t bits = 0;
  int count = 0;
};

// The fixed code of RFC 1951, section 3.2.6.
constexpr Code fixedCode(std::uint32_t symbol) {
  if (symbol < 144) return {reverseBits(48 + symbol, 8), 8};
  if (symbol < 256) return {reverseBits(400 + symbol - 144, 9), 9};
  if (symbol < 280) return {reverseBits(symbol - 256, 7), 7};
  return {reverseBits(192 + symbol - 280, 8), 8};
}

struct FixedCodes {
  std::array<Code, 256> literals;
  std::array<Code, longest + 1> lengths;  // with their extra bits
  std::array<std::uint8_t, 30> distances;
};
constexpr FixedCodes makeCodes() {
  FixedCodes codes = {};
  for (std::uint32_t i = 0; i < 256; ++i) codes.literals[i] = fixedCode(i);
  std::size_t symbol = 0;
  for (std::uint32_t length = shortest; length <= longest; ++length) {
    while (symbol + 1 < lengthCodes.size() && lengthCodes[symbol + 1].base <= length) ++symbol;
    Code code = fixedCode(static_cast<std::uint32_t>(257 + symbol));
    code.bits |= (length - lengthCodes[symbol].base) << code.count;
    code.count += lengthCodes[symbol].extraBits;
    codes.lengths[length] = code;
  }
  for (std::uint32_t i = 0; i < 30; ++i) codes.distances[i] = static_cast<std::uint8_t>(reverseBits(i, 5));
  return codes;
}
constexpr FixedCodes fixedCodes = makeCodes();

// The symbols go up in steps of half a power of two.
std::size_t distanceSymbol(std::size_t distance) {
  const std::size_t x = distance - 1;
  if (x < 4) return x;
  const int top = std::bit_width(x) - 1;
  return static_cast<std::size_t>(2 * top) + (x >> (top - 1) & 1);
}

class BitWriter {
 public:
  explicit BitWriter(std::size_t expected) : out_(expected + 64) {}

  void put(Code code) {
    bits_ |= std::uint64_t{code.bits} << count_;
    count_ += code.count;
    if (count_ < 32) return;
    if (size_ + 8 > out_.size()) out_.resize(2 * out_.size());
    std::memcpy(&out_[size_], &bits_, 4);
    size_ += 4;
    bits_ >>= 32;
    count_ -= 32;
  }

  Bytes finish() {
    out_.resize(size_);
    for (; count_ > 0; count_ -= 8, bits_ >>= 8) out_.push_back(static_cast<unsigned char>(bits_));
    return std::move(out_);
  }

 private:
  Bytes out_;
  std::size_t size_ = 0;
  std::uint64_t bits_ = 0;
  int count_ = 0;
};

std::size_t equalBytes(const unsigned char* a, const unsigned char* b, std::size_t most) {
  std::size_t count = 0;
  for (; count + 8 <= most; count += 8) {
    std::uint64_t x, y;
    std::memcpy(&x, a + count, 8);
    std::memcpy(&y, b + count, 8);
    if (x != y) return count + static_cast<std::size_t>(std::countr_zero(x ^ y)) / 8;
  }
  while (count < most && a[count] == b[count]) ++count;
  return count;
}

// Earlier places that begin with the same three bytes, the nearest first.
class Matcher {
 public:
  explicit Matcher(std::span<const unsigned char> data)
      : data_(data), heads_(farthest, -1), links_(farthest, -1) {}

  struct Match {
    std::size_t length = 0, distance = 0;
  };

  Match find(std::size_t position) const {
    Match best;
    const std::size_t most = std::min(data_.size() - position, longest);
    if (most < shortest) return best;
    const unsigned char* const here = &data_[position];
    std::int32_t candidate = heads_[hash(position)];
    for (int tried = 0; candidate >= 0 && tried < mostCandidates; ++tried) {
      const std::size_t distance = position - static_cast<std::size_t>(candidate);
      if (distance > farthest) break;
      const unsigned char* const there = here - distance;
      if (best.length == 0 || there[best.length] == here[best.length]) {
        const std::size_t length = equalBytes(there, here, most);
        if (length > best.length) best = {length, distance};
        if (length == most) break;
      }
      const std::int32_t next = links_[static_cast<std::size_t>(candidate) % farthest];
      if (next >= candidate) break;  // overwritten by a newer place
      candidate = next;
    }
    return best;
  }

  void insert(std::size_t position) {
    if (data_.size() - position < shortest) return;
    std::int32_t& head = heads_[hash(position)];
    links_[position % farthest] = head;
    head = static_cast<std::int32_t>(position);
  }

 private:
  std::size_t hash(std::size_t position) const {
    const unsigned char* const b = &data_[position];
    return ((std::size_t{b[0]} << 10) ^ (std::size_t{b[1]} << 5) ^ b[2]) % farthest;
  }

  std::span<const unsigned char> data_;
  std::vector<std::int32_t> heads_, links_;
};

}  // namespace

Bytes deflateFixed(std::span<const unsigned char> data) {
  if (data.empty()) return {};
  BitWriter out(data.size() / 2);
  Matcher matcher(data);
  out.put({0b011, 3});  // the last block, with the fixed code
  for (std::size_t position = 0; position < data.size();) {
    const Matcher::Match match = matcher.find(position);
    if (match.length < shortest) {
      out.put(fixedCodes.literals[data[position]]);
      matcher.insert(position++);
      continue;
    }
    out.put(fixedCodes.lengths[match.length]);
    const std::size_t symbol = distanceSymbol(match.distance);
    const std::uint32_t rest = static_cast<std::uint32_t>(match.distance - distanceCodes[symbol].base);
    out.put({fixedCodes.distances[symbol] | rest << 5, 5 + distanceCodes[symbol].extraBits});
    for (const std::size_t end = position + match.length; position < end; ++position)
      matcher.insert(position);
  }
  out.put({0, 7});  // the end
  return out.finish();
}

}  // namespace pv::rideimport
