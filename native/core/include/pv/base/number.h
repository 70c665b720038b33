#pragma once
#include <cmath>
#include <cstdint>
#include <limits>
#include <optional>
#include <string_view>

namespace pv {

// Doubles from outside become integers through these two: truncated toward zero, held at the ends of the
// range, NaN gives 0.
inline std::int64_t toInt64(double value) {
  if (std::isnan(value)) return 0;
  if (value >= 9223372036854775808.0) return std::numeric_limits<std::int64_t>::max();
  if (value <= -9223372036854775808.0) return std::numeric_limits<std::int64_t>::min();
  return static_cast<std::int64_t>(value);
}
inline std::int32_t toInt32(double value) {
  if (std::isnan(value)) return 0;
  if (value >= 2147483647.0) return std::numeric_limits<std::int32_t>::max();
  if (value <= -2147483648.0) return std::numeric_limits<std::int32_t>::min();
  return static_cast<std::int32_t>(value);
}

// Whether count elements of size bytes lie inside a block of total bytes when they begin at offset. Safe for
// any numbers out of a file.
inline bool fits(std::uint64_t total, std::uint64_t offset, std::uint64_t count, std::uint64_t size) {
  return offset <= total && (size == 0 || count <= (total - offset) / size);
}

// A decimal number that is the whole text, read as in the C locale whatever the system's. A leading "+" is
// accepted; a value out of range gives infinity or 0.
[[nodiscard]] std::optional<double> parseNumber(std::string_view text);

// The same for the number that the text begins with. used becomes its length, 0 when there is none.
[[nodiscard]] double parseNumberPrefix(std::string_view text, std::size_t& used);

}  // namespace pv
