/*
 * Cuts RTMP messages into chunks for sending and puts received chunks together again. For
 * receiving, append adds bytes and next is called until it returns nothing. Chunks of several
 * streams may alternate, so each stream keeps its unfinished payload and the header fields that
 * later chunks leave out. Exceeding a limit shuts the reader for good.
 */
#include "pv/rtmp/chunks.h"

#include <algorithm>
#include <utility>

#include "pv/rtmp/big_endian.h"

namespace pv::rtmp {
namespace {

constexpr std::uint32_t extendedMark = 0xFFFFFF;
constexpr std::size_t mostStreams = 64, longestMessage = 1 << 20;
constexpr std::size_t headerSizes[] = {11, 7, 3, 0};  // by the format in the first byte's top bits

}  // namespace

void appendChunks(Bytes& out, const Message& message, std::size_t chunkSize) {
  // A time that does not fit three bytes is sent as the mark 0xFFFFFF, with the full value in four
  // bytes after the header.
  const bool extended = message.timestampMs >= extendedMark;
  const Bytes& payload = message.payload;
  out.reserve(out.size() + payload.size() + 16 + 5 * (payload.size() / chunkSize));
  // The id must lie between 2 and 63: the top two bits hold the format, and 0 and 1 announce
  // longer ids.
  out.push_back(message.chunkStream);
  putBigEndian<3>(out, std::min(message.timestampMs, extendedMark));
  putBigEndian<3>(out, payload.size());
  out.push_back(message.type);
  // The stream number goes lowest byte first, unlike the other fields.
  for (int shift = 0; shift < 32; shift += 8) out.push_back((message.stream >> shift) & 0xFF);
  if (extended) putBigEndian<4>(out, message.timestampMs);
  for (std::size_t at = 0; at < payload.size(); at += chunkSize) {
    if (at > 0) {
      // Format 3 in the top bits: the chunk continues the message and repeats no header but the
      // extended time.
      out.push_back(message.chunkStream | 0xC0);
      if (extended) putBigEndian<4>(out, message.timestampMs);
    }
    const std::size_t count = std::min(chunkSize, payload.size() - at);
    out.insert(out.end(), payload.begin() + at, payload.begin() + at + count);
  }
}

void ChunkReader::append(std::span<const unsigned char> bytes) {
  // Drops the chunks already read, so the buffer does not grow with the connection's age.
  input_.erase(input_.begin(), input_.begin() + position_);
  position_ = 0;
  input_.insert(input_.end(), bytes.begin(), bytes.end());
}

std::optional<ChunkReader::Arrived> ChunkReader::next() {
  while (!tooMuch_) {
    // A chunk is taken whole or not at all.
    const std::span<const unsigned char> left = std::span(input_).subspan(position_);
    if (left.empty()) return {};
    const int format = left[0] >> 6;
    std::uint32_t id = left[0] & 0x3F;
    const std::size_t idSize = id == 0 ? 2 : id == 1 ? 3 : 1;
    std::size_t used = idSize + headerSizes[format];
    if (left.size() < used) return {};
    if (idSize == 2) id = left[1] + 64u;
    // The bytes 1, 2, 3 give 3 * 256 + 2 + 64 = 834.
    if (idSize == 3) id = left[2] * 256u + left[1] + 64u;

    if (!streams_.contains(id) && streams_.size() == mostStreams) break;
    Stream& stream = streams_[id];
    const unsigned char* header = left.data() + idSize;
    bool extended = stream.extendedTime;
    if (format < 3) extended = getBigEndian<3>(header) == extendedMark;
    std::uint32_t length = stream.length;
    std::uint8_t type = stream.type;
    if (format < 2) {
      length = static_cast<std::uint32_t>(getBigEndian<3>(header + 3));
      type = header[6];
    }
    if (length > longestMessage) break;
    if (extended) used += 4;
    // A new header in the middle of a message begins another one.
    const std::size_t held = length == stream.length ? stream.payload.size() : 0;
    // With chunks of 128, a message of 300 arrives as 128, 128 and 44.
    const std::size_t count = std::min<std::size_t>(length - held, chunkSize);
    // The stream's fields are still unchanged here, so the same chunk can be read afresh once more
    // bytes have come.
    if (left.size() < used || left.size() - used < count) return {};

    stream.length = length;
    stream.type = type;
    stream.extendedTime = extended;
    stream.payload.resize(held);
    stream.payload.insert(stream.payload.end(), left.begin() + used, left.begin() + used + count);
    position_ += used + count;
    // Only the payload is emptied; length and type stay for the next message, whose header may
    // omit them.
    if (stream.payload.size() == length) return Arrived{type, std::exchange(stream.payload, {})};
  }
  tooMuch_ = true;
  streams_.clear();
  input_.clear();
  position_ = 0;
  return {};
}

}  // namespace pv::rtmp
