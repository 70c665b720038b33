/*
 * Turns seconds since 1970 into ISO 8601 text in UTC and such text back into seconds. Writing
 * splits the number into a day and the rest of that day, then finds the date by stepping through
 * years and months. Reading walks the text once; a misfit is remembered in the reader, so the
 * parser runs straight through and asks at the end.
 */
#include <cmath>

#include "pv/base/number.h"
#include "pv/base/text.h"
#include "pv/sky/time_of_day.h"
#include "pv/tiles/tile_doc.h"

namespace pv::tile {
namespace {

constexpr std::int64_t daySeconds = 86400;

struct Date {
  std::int64_t year = 1970;
  int month = 1, day = 1;
};

Date dateOfDay(std::int64_t day) {
  // A first guess that is never too late, then forward by years and months.
  Date date;
  // Dividing by the longest year, or before 1970 by the shortest and one more, keeps the guess
  // early: day -1 starts at 1969 and ends up as 31 December.
  date.year = 1970 + (day >= 0 ? day / 366 : day / 365 - 1);
  while (sky::daysFromCivil(date.year + 1, 1, 1) <= day) date.year++;
  while (date.month < 12 && sky::daysFromCivil(date.year, date.month + 1, 1) <= day) date.month++;
  date.day = static_cast<int>(day - sky::daysFromCivil(date.year, date.month, 1)) + 1;
  return date;
}

// Reads a text from its front; whatever does not fit makes all of it wrong.
struct Reader {
  std::string_view text;
  bool ok = true;

  bool at(std::string_view characters) const {
    return !text.empty() && characters.find(text[0]) != std::string_view::npos;
  }
  void sign(std::string_view characters) {
    // After a misfit the text no longer moves and ok stays false, so later reads cannot mend it.
    ok = ok && at(characters);
    if (ok) text.remove_prefix(1);
  }
  int digits(std::size_t count, int least, int most) {
    int value = 0;
    for (std::size_t i = 0; ok && i < count; ++i) {
      ok = at("0123456789");
      if (!ok) return 0;
      value = value * 10 + (text[0] - '0');
      text.remove_prefix(1);
    }
    ok = ok && value >= least && value <= most;
    return value;
  }
  double fraction() {
    double value = 0;
    for (double unit = 0.1; at("0123456789"); unit /= 10, text.remove_prefix(1))
      value += unit * (text[0] - '0');
    return value;
  }
};

}  // namespace

std::string formatIsoTime(double seconds) {
  // Years beyond four digits could not be read back.
  constexpr double lastSecond = 253402300799;
  // The limits also keep the conversion to a whole number in range. fmax passes over a NaN, which
  // thus comes out as the lower limit.
  const std::int64_t whole = toInt64(std::floor(std::fmin(std::fmax(seconds, -lastSecond / 5), lastSecond)));
  // Rounds down before 1970 as well: second -1 is day -1 with 86399 left, 23:59:59.
  const std::int64_t day = whole >= 0 ? whole / daySeconds : (whole + 1) / daySeconds - 1;
  const int rest = static_cast<int>(whole - day * daySeconds);
  const Date date = dateOfDay(day);
  return formatString("%04lld-%02d-%02dT%02d:%02d:%02dZ", static_cast<long long>(date.year), date.month,
                      date.day, rest / 3600, rest / 60 % 60, rest % 60);
}

std::optional<double> parseIsoTime(std::string_view text) {
  Reader in{text};
  const int year = in.digits(4, 0, 9999);
  in.sign("-");
  const int month = in.digits(2, 1, 12);
  in.sign("-");
  const int day = in.digits(2, 1, 31);
  in.sign("Tt ");
  const int hour = in.digits(2, 0, 23);
  in.sign(":");
  const int minute = in.digits(2, 0, 59);
  in.sign(":");
  // 60 admits a leap second, which counts as the first second of the next minute.
  double second = in.digits(2, 0, 60);
  if (in.at(".")) {
    in.sign(".");
    second += in.fraction();
  }
  double offset = 0;
  if (in.at("+-")) {
    const int sign = in.at("+") ? 1 : -1;
    in.sign("+-");
    const int hours = in.digits(2, 0, 99);
    if (in.at(":")) in.sign(":");
    // The colon may be missing, the minutes may not. The offset is subtracted at the end:
    // 12:00+02:00 is 10:00 UTC.
    offset = sign * (hours * 3600.0 + in.digits(2, 0, 99) * 60.0);
  } else {
    in.sign("Zz");
  }
  // Text left over after the zone is a misfit too.
  if (!in.ok || !in.text.empty()) return std::nullopt;
  const double date = static_cast<double>(sky::daysFromCivil(year, month, 1) + day - 1);
  return date * daySeconds + hour * 3600.0 + minute * 60.0 + second - offset;
}

}  // namespace pv::tile
