#include "pv/sensors/ant/message.h"

#include <algorithm>

namespace pv::ant {
namespace {

constexpr std::uint8_t sync = 0xA4;
constexpr std::size_t longestPayload = 40;
constexpr std::size_t around = 4;  // sync, length, id, checksum

std::uint8_t checksum(std::span<const std::uint8_t> bytes) {
  std::uint8_t sum = 0;
  for (const std::uint8_t byte : bytes) sum ^= byte;
  return sum;
}

}  // namespace

Bytes frame(std::uint8_t id, std::span<const std::uint8_t> payload) {
  Bytes bytes = {sync, static_cast<std::uint8_t>(payload.size()), id};
  bytes.insert(bytes.end(), payload.begin(), payload.end());
  bytes.push_back(checksum(bytes));
  return bytes;
}

Bytes frame(std::uint8_t id, std::initializer_list<std::uint8_t> payload) {
  return frame(id, std::span(payload.begin(), payload.size()));
}

std::optional<Message> Reader::next() {
  for (;;) {
    bytes_.erase(bytes_.begin(), std::find(bytes_.begin(), bytes_.end(), sync));
    if (bytes_.size() < around) return std::nullopt;
    const std::size_t length = bytes_[1];
    if (length <= longestPayload) {
      if (bytes_.size() < length + around) return std::nullopt;
      const auto end = bytes_.begin() + static_cast<std::ptrdiff_t>(length + around);
      if (checksum(std::span(bytes_).first(length + 3)) == *(end - 1)) {
        Message message{bytes_[2], Bytes(bytes_.begin() + 3, end - 1)};
        bytes_.erase(bytes_.begin(), end);
        return message;
      }
    }
    bytes_.erase(bytes_.begin());
  }
}

}  // namespace pv::ant
