/*
 * Writes times, distances, heights and signed figures as text for people. Values pass through
 * finite first, so NaN and infinity come out as 0 and not as words. Metric or imperial is chosen
 * by the caller at each call.
 */
#include "pv/base/format.h"

#include <cmath>
#include <cstdio>

#include "pv/base/number.h"
#include "pv/base/text.h"

namespace pv {
namespace {

constexpr double metresPerMile = 1609.344;
constexpr double feetPerMetre = 3.28084;

double finite(double value) {
  return std::isfinite(value) ? value : 0;
}

std::string wholeClock(double seconds) {
  const std::int64_t s = toInt64(std::max(seconds, 0.0));
  // 3725 s gives 1:02:05 and 75 s gives 1:15, as the hours are left out when there are none.
  const long long hours = s / 3600, minutes = s / 60 % 60, rest = s % 60;
  return hours > 0 ? formatString("%lld:%02lld:%02lld", hours, minutes, rest)
                   : formatString("%lld:%02lld", minutes, rest);
}

// A value beyond 32 bits is no height.
std::int64_t wholeHeight(double metres, bool imperial) {
  const double value = std::round(finite(metres) * (imperial ? feetPerMetre : 1));
  return std::abs(value) < 2147483648.0 ? toInt64(value) : 0;
}

}  // namespace

std::string clockText(double seconds) {
  return wholeClock(finite(seconds));
}
std::string clockTextRounded(double seconds) {
  // Rounded before it is split, so 59.6 becomes 1:00 and not 0:60.
  return wholeClock(std::round(finite(seconds)));
}

std::string distanceText(double metres, bool imperial, int decimals) {
  return formatString("%.*f %s", decimals, finite(metres) / (imperial ? metresPerMile : 1000),
                      imperial ? "mi" : "km");
}

std::string groupThousands(std::int64_t number) {
  std::string text = std::to_string(number);
  const std::size_t first = number < 0 ? 1 : 0;
  // Works from the right, so places still to come do not shift: 1234567 becomes 1234,567 and then
  // 1,234,567. The minus is not counted as a digit, so -123 gets no comma.
  for (std::size_t at = text.size(); at > first + 3;) text.insert(at -= 3, ",");
  return text;
}

std::string heightText(double metres, bool imperial) {
  return groupThousands(wholeHeight(metres, imperial)) + (imperial ? " ft" : " m");
}
std::string heightTextPlain(double metres, bool imperial) {
  return std::to_string(wholeHeight(metres, imperial)) + (imperial ? " ft" : " m");
}

std::string signedText(double value, Decimals decimals) {
  value = finite(value);
  const std::string figure = formatString("%.*f", decimals == Decimals::One ? 1 : 0, std::abs(value));
  // Judged by the rounded figure: -0.04 with one decimal reads 0.0 and gets no sign.
  const bool nothing = figure.find_first_not_of("0.") == std::string::npos;
  return (nothing ? "" : value < 0 ? "−" : "+") + figure;
}

std::string formatNumber(const char* format, double value) {
  char text[64];
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wformat-nonliteral"
  // The format has to take exactly one double. Text beyond 63 characters is cut.
  std::snprintf(text, sizeof text, format, finite(value));
#pragma GCC diagnostic pop
  return text;
}

}  // namespace pv
