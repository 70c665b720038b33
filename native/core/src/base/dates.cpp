#include "pv/base/dates.h"

#include <chrono>
#include <ctime>

#include "pv/base/text.h"

namespace pv {

std::int32_t dayNumber(std::int64_t ms) {
  const std::time_t seconds = ms / 1000;
  std::tm local = {};
  if (ms <= 0 || !localtime_r(&seconds, &local)) return 0;
  const std::chrono::year_month_day date{std::chrono::year(local.tm_year + 1900),
                                         std::chrono::month(static_cast<unsigned>(local.tm_mon + 1)),
                                         std::chrono::day(static_cast<unsigned>(local.tm_mday))};
  return static_cast<std::int32_t>(std::chrono::sys_days(date).time_since_epoch().count());
}

std::string eventTimeText(double ms) {
  constexpr double latest = 8.64e15;  // the year 275760
  if (!(ms > 0) || ms > latest) return "";
  const auto seconds = static_cast<std::time_t>(ms / 1000);
  std::tm local = {};
  char date[64] = "";
  if (!localtime_r(&seconds, &local) || std::strftime(date, sizeof date, "%a %d %b", &local) == 0) return "";
  return date + formatString(" · %d:%02d %s", (local.tm_hour + 11) % 12 + 1, local.tm_min,
                             local.tm_hour < 12 ? "AM" : "PM");
}

}  // namespace pv
