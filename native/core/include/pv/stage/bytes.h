#pragma once
#include <cstddef>
#include <cstdint>
#include <memory>
#include <utility>
#include <vector>

namespace pv {

// Read-only bytes together with whoever keeps them alive: a package, or an array that was moved in. A record
// of such views is a plain value: copied or moved, it still reads the same bytes.
struct ByteView {
  const std::byte* data = nullptr;
  std::size_t bytes = 0;
  std::shared_ptr<const void> owner;

  bool empty() const { return bytes == 0; }
};

// The index-th T of a view. Package data may begin at any byte: copied out, never cast.
template <typename T>
T readAt(const ByteView& view, std::size_t index) {
  T value;
  __builtin_memcpy(&value, view.data + index * sizeof(T), sizeof(T));
  return value;
}

template <typename T>
ByteView ownBytes(std::vector<T> values) {
  auto owner = std::make_shared<const std::vector<T>>(std::move(values));
  return {reinterpret_cast<const std::byte*>(owner->data()), owner->size() * sizeof(T), owner};
}

// A triangle list of 16-bit or 32-bit indices. They may come from a download: a reader tests each against the
// vertex count.
struct IndexView {
  ByteView bytes;
  bool wide = false;  // 32-bit
  std::int64_t count = 0;

  std::uint32_t at(std::int64_t i) const {
    const auto index = static_cast<std::size_t>(i);
    return wide ? readAt<std::uint32_t>(bytes, index) : readAt<std::uint16_t>(bytes, index);
  }
};

}  // namespace pv
