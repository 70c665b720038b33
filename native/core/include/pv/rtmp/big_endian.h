#pragma once
#include <cstdint>

#include "pv/base/file.h"

// Numbers as the wire has them: the most significant byte first.
namespace pv::rtmp {

template <int Count>
void putBigEndian(Bytes& bytes, std::uint64_t value) {
  for (int shift = 8 * (Count - 1); shift >= 0; shift -= 8) {
    bytes.push_back(static_cast<unsigned char>(value >> shift));
  }
}

template <int Count>
std::uint64_t getBigEndian(const unsigned char* bytes) {
  std::uint64_t value = 0;
  for (int i = 0; i < Count; ++i) value = value << 8 | bytes[i];
  return value;
}

}  // namespace pv::rtmp
