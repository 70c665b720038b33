/*
 * Turns dates into day numbers counted from 1 January 1970, writes an event's time for display,
 * and reads a written timestamp into seconds since that day. dayNumber and eventTimeText take
 * milliseconds and use the device's local time zone, while trackTime works from the zone in the
 * text. All of them answer a plain value for input they refuse: 0, an empty string or nothing.
 */
#include "pv/base/dates.h"

#include <ctime>

#include "pv/base/text.h"

namespace pv {
namespace {

// Takes count digits off the text, and the character behind them when one is asked for.
std::optional<int> takeDigits(std::string_view& text, std::size_t count, std::string_view behind = "") {
  // Any single character of behind will do. On failure the text is left as it was.
  if (text.size() < count + (behind.empty() ? 0 : 1)) return std::nullopt;
  int value = 0;
  for (const char c : text.substr(0, count)) {
    if (c < '0' || c > '9') return std::nullopt;
    value = 10 * value + (c - '0');
  }
  if (!behind.empty() && behind.find(text[count]) == std::string_view::npos) return std::nullopt;
  text.remove_prefix(count + (behind.empty() ? 0 : 1));
  return value;
}

}  // namespace

// Years begin in March here, so that the leap day ends one.
std::int64_t daysFromCivil(std::int64_t year, int month, int day) {
  const std::int64_t y = month <= 2 ? year - 1 : year;
  // Division rounds towards zero, so years below zero are first moved down: -1 gives era -1, not
  // 0.
  const std::int64_t era = (y >= 0 ? y : y - 399) / 400;
  const std::int64_t yearOfEra = y - era * 400;
  // The fraction gives the days before a month counted from March: for April, (153 + 2) / 5 is 31.
  const std::int64_t dayOfYear = (153 * (month > 2 ? month - 3 : month + 9) + 2) / 5 + day - 1;
  // 146097 days make 400 years, and 719468 moves the count so that 1 January 1970 is day 0.
  return era * 146097 + yearOfEra * 365 + yearOfEra / 4 - yearOfEra / 100 + dayOfYear - 719468;
}

std::int32_t dayNumber(std::int64_t ms) {
  const std::time_t seconds = ms / 1000;
  std::tm local = {};
  if (ms <= 0 || !localtime_r(&seconds, &local)) return 0;
  return static_cast<std::int32_t>(daysFromCivil(local.tm_year + 1900, local.tm_mon + 1, local.tm_mday));
}

std::string eventTimeText(double ms) {
  constexpr double latest = 8.64e15;  // the year 275760
  // Written as a negation so that a value that is not a number is refused too.
  if (!(ms > 0) || ms > latest) return "";
  const auto seconds = static_cast<std::time_t>(ms / 1000);
  std::tm local = {};
  char date[64] = "";
  if (!localtime_r(&seconds, &local) || std::strftime(date, sizeof date, "%a %d %b", &local) == 0) return "";
  // Hour 0 becomes 12 and hour 13 becomes 1.
  return date + formatString(" · %d:%02d %s", (local.tm_hour + 11) % 12 + 1, local.tm_min,
                             local.tm_hour < 12 ? "AM" : "PM");
}

std::optional<double> trackTime(std::string_view text) {
  // Each call shortens the text, so the parts must be taken in the order they are written. A
  // failed part is noticed in the joint test below.
  const auto year = takeDigits(text, 4, "-"), month = takeDigits(text, 2, "-"),
             day = takeDigits(text, 2, "T ");
  const auto hour = takeDigits(text, 2, ":"), minute = takeDigits(text, 2, ":"), second = takeDigits(text, 2);
  if (!year || !month || !day || !hour || !minute || !second) return std::nullopt;
  double seconds = static_cast<double>(daysFromCivil(*year, *month, *day)) * 86400 + *hour * 3600 + *minute * 60 + *second;
  if (text.starts_with('.')) {
    text.remove_prefix(1);
    for (double unit = 0.1; !text.empty() && text[0] >= '0' && text[0] <= '9';
         unit /= 10, text.remove_prefix(1))
      seconds += unit * (text[0] - '0');
  }
  if (text.starts_with('+') || text.starts_with('-')) {
    const int sign = text[0] == '+' ? 1 : -1;
    text.remove_prefix(1);
    const auto zoneHour = takeDigits(text, 2);
    if (!zoneHour) return std::nullopt;
    if (text.starts_with(':')) text.remove_prefix(1);
    // A zone ahead of UTC is subtracted: 12:00+02:00 is 10:00 UTC. The colon and the minutes may
    // be missing, and without a sign the time counts as UTC.
    seconds -= sign * (*zoneHour * 3600 + takeDigits(text, 2).value_or(0) * 60);
  }
  return seconds;
}

}  // namespace pv
