#include "pv/base/dates.h"

#include <chrono>
#include <ctime>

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

}  // namespace pv
