#pragma once
#include <cstdint>
#include <initializer_list>
#include <optional>
#include <span>

#include "pv/base/file.h"

// The messages that travel between an ANT stick and its host. FE-C trainers speak them over Bluetooth too.
namespace pv::ant {

struct Message {
  std::uint8_t id = 0;
  Bytes payload;
};

// With the sync byte, the length and the checksum around it.
Bytes frame(std::uint8_t id, std::span<const std::uint8_t> payload);
Bytes frame(std::uint8_t id, std::initializer_list<std::uint8_t> payload);

// Cuts the stream of bytes from a stick into messages. What is damaged costs a byte at a time, so that the
// next good message is found.
class Reader {
 public:
  void add(std::span<const std::uint8_t> bytes) { bytes_.insert(bytes_.end(), bytes.begin(), bytes.end()); }
  std::optional<Message> next();
  void clear() { bytes_.clear(); }

 private:
  Bytes bytes_;
};

}  // namespace pv::ant
