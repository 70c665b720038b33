#pragma once
#include <cstdlib>
#include <string>

namespace pv {

// "1st", "2nd", "11th": a place in a race.
inline std::string ordinalText(int n) {
  const int lastTwo = std::abs(n % 100), last = lastTwo % 10;
  const bool teen = lastTwo >= 11 && lastTwo <= 13;
  return std::to_string(n) + (teen || last == 0 || last > 3 ? "th"
                              : last == 1                   ? "st"
                              : last == 2                   ? "nd"
                                                            : "rd");
}

}  // namespace pv
