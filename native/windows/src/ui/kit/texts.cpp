/*
 * Small helpers that build texts and numbers for display, each a pure function of its arguments.
 */
#include "ui/kit/texts.h"

#include <cmath>

#include "pv/base/format.h"

namespace pvw {

std::string plural(std::int64_t count, std::string_view one, std::string_view many) {
  std::string text = pv::groupThousands(count) + " ";
  if (count == 1) return text.append(one);
  return many.empty() ? text.append(one).append("s") : text.append(many);
}

std::string joinDots(std::initializer_list<std::string_view> parts, std::string_view separator) {
  std::string text;
  for (const std::string_view part : parts) {
    if (part.empty()) continue;
    if (!text.empty()) text += separator;
    text += part;
  }
  return text;
}

double shownNumber(double value) {
  // NaN fails the comparison and becomes 0. The bound also keeps wholeText's lrint within a 32-bit
  // long.
  return std::abs(value) < 2147483647.0 ? value : 0;
}
std::string wholeText(double value) {
  return std::to_string(std::lrint(shownNumber(value)));  // as %.0f does: 122.5 has one text
}

std::int32_t controlId(std::string_view text) {
  std::uint32_t hash = 2166136261u;
  for (const char c : text) hash = (hash ^ static_cast<unsigned char>(c)) * 16777619u;
  // Shifting out the lowest bit leaves the sign bit clear, so the cast can't give a negative id.
  return static_cast<std::int32_t>(hash >> 1);
}

}  // namespace pvw
