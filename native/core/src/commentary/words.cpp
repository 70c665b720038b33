#include "pv/commentary/words.h"

#include <cmath>
#include <cstdint>

namespace pv::commentary {
namespace {

constexpr double metresPerMile = 1609.344;

std::int64_t nearest(double x) {
  return static_cast<std::int64_t>(std::floor(x + 0.5));
}

std::string digits(double x) {
  return std::to_string(nearest(x));
}

}  // namespace

std::string numberWord(int n) {
  static constexpr const char* words[] = {
      "no",       "one",     "two",     "three",     "four",     "five",     "six",
      "seven",    "eight",   "nine",    "ten",       "eleven",   "twelve",   "thirteen",
      "fourteen", "fifteen", "sixteen", "seventeen", "eighteen", "nineteen", "twenty"};
  return n >= 0 && n <= 20 ? words[n] : std::to_string(n);
}

std::string ordinal(int n) {
  static constexpr const char* words[] = {
      "zeroth",     "first",     "second",    "third",       "fourth",     "fifth",      "sixth",
      "seventh",    "eighth",    "ninth",     "tenth",       "eleventh",   "twelfth",    "thirteenth",
      "fourteenth", "fifteenth", "sixteenth", "seventeenth", "eighteenth", "nineteenth", "twentieth"};
  if (n >= 0 && n <= 20) return words[n];
  const int last = n % 100;
  const bool teen = last >= 11 && last <= 13;
  const char* ending = teen || n < 0 ? "th"
                       : n % 10 == 1 ? "st"
                       : n % 10 == 2 ? "nd"
                       : n % 10 == 3 ? "rd"
                                     : "th";
  return std::to_string(n) + ending;
}

std::string joinNames(const std::vector<std::string>& names) {
  std::string text;
  for (std::size_t i = 0; i < names.size(); ++i) {
    if (i > 0) text += i + 1 == names.size() ? " and " : ", ";
    text += names[i];
  }
  return text;
}

std::string oneDecimal(double x) {
  const std::int64_t tenths = nearest(x * 10);
  return std::to_string(tenths / 10) + (tenths % 10 ? "." + std::to_string(tenths % 10) : "");
}

std::string distanceText(double metres, bool imperial) {
  if (!(metres > 0)) metres = 0;
  const double units = metres / (imperial ? metresPerMile : 1000);
  const std::string unit = imperial ? "mile" : "kilometre";
  if (units >= 9.5) return digits(units) + " " + unit + "s";
  if (units >= 0.95) {
    const std::string number = oneDecimal(units);
    return number == "1" ? "1 " + unit : number + " " + unit + "s";
  }
  if (!imperial) return std::to_string(nearest(metres / 50) * 50) + " metres";
  if (units < 0.375) return std::to_string(nearest(metres * 1.0936133 / 50) * 50) + " yards";
  const std::int64_t quarters = nearest(units * 4);
  return quarters == 2 ? "half a mile" : quarters == 3 ? "three-quarters of a mile" : "1 mile";
}

std::string durationText(double seconds) {
  const std::int64_t whole = nearest(std::abs(seconds));
  if (whole == 1) return "one second";
  if (whole < 60) return std::to_string(whole) + " seconds";
  const std::int64_t fives = nearest(static_cast<double>(whole % 60) / 5);
  const std::int64_t minutes = whole / 60 + fives / 12;
  if (minutes >= 60) return "over an hour";
  const std::string head = minutes == 1 ? "a minute" : std::to_string(minutes) + " minutes";
  return fives % 12 == 0 ? head : head + " " + std::to_string(fives * 5);
}

std::string percentText(double percent) {
  return oneDecimal(std::abs(percent)) + " percent";
}

std::string rateText(double secondsPerKm, bool imperial) {
  const std::int64_t rate = nearest(std::abs(secondsPerKm) * (imperial ? metresPerMile / 1000 : 1));
  return (rate == 1 ? "one second a " : std::to_string(rate) + " seconds a ") +
         (imperial ? "mile" : "kilometre");
}

std::string speedText(double metresPerSecond, bool imperial) {
  return imperial ? digits(metresPerSecond * 2.2369363) + " miles an hour"
                  : digits(metresPerSecond * 3.6) + " kilometres an hour";
}

}  // namespace pv::commentary
