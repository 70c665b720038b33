#include "pv/base/number.h"

#include <charconv>
#include <cstdlib>
#include <string>

namespace pv {

double parseNumberPrefix(std::string_view text, std::size_t& used) {
  used = 0;
  const std::size_t plus = text.starts_with('+') ? 1 : 0;
  // Keeps out "+-1", and the words "inf" and "nan", which from_chars would take.
  std::size_t first = plus;
  if (!plus && text.starts_with('-')) ++first;
  if (first >= text.size() || !(text[first] == '.' || (text[first] >= '0' && text[first] <= '9'))) return 0;

  double value = 0;
  const char* const begin = text.data() + plus;
  const auto [end, error] = std::from_chars(begin, text.data() + text.size(), value);
  if (error == std::errc::invalid_argument) return 0;
  used = static_cast<std::size_t>(end - text.data());
  // from_chars leaves a value out of range unset and does not say on which side it lies.
  if (error == std::errc::result_out_of_range) value = std::strtod(std::string(begin, end).c_str(), nullptr);
  return value;
}

std::optional<double> parseNumber(std::string_view text) {
  std::size_t used = 0;
  const double value = parseNumberPrefix(text, used);
  if (used == 0 || used != text.size()) return std::nullopt;
  return value;
}

}  // namespace pv
