#include "history/ride_rows.h"

#include <array>
#include <chrono>

#include "platform/clock.h"
#include "pv/base/dates.h"
#include "pv/base/number.h"
#include "pv/base/text.h"
#include "pv/rides/places.h"

namespace pvw {
namespace {

constexpr std::array<const char*, 7> weekdays = {"Monday", "Tuesday",  "Wednesday", "Thursday",
                                                 "Friday", "Saturday", "Sunday"};
constexpr std::array<const char*, 12> months = {"January",   "February", "March",    "April",
                                                "May",       "June",     "July",     "August",
                                                "September", "October",  "November", "December"};

const char* monthName(int month) {
  return months[static_cast<std::size_t>(month - 1)];
}

void fillDates(RideRow& row, double startedAtMs) {
  const auto time = startedAtMs > 0 ? platform::toLocalTime(pv::toInt64(startedAtMs)) : std::nullopt;
  row.monthLabel = "Earlier";
  if (!time) return;
  const char* weekday = weekdays[static_cast<std::size_t>((time->weekday + 6) % 7)];
  const char* month = monthName(time->month);
  row.day = pv::dayNumber(pv::toInt64(startedAtMs));
  row.shortDate = pv::formatString("%.3s %d %.3s", weekday, time->day, month);
  row.longDate = pv::formatString("%s %d %s %d, %02d:%02d", weekday, time->day, month, time->year, time->hour,
                                  time->minute);
  row.monthLabel = pv::formatString("%s %d", month, time->year);
}

// How the ride's upload to the training log went.
std::string uploadNote(const pv::Json& upload) {
  const std::string status = pv::jsonStringOr(upload["status"], "");
  if (status == "ok") return std::string(trainingLogName) + " ✓";
  if (status != "failed" && status != "skipped") return {};
  const std::string error = pv::jsonStringOr(upload["error"], "");
  return std::string(trainingLogName) + ": failed — " + (error.empty() ? "will retry" : error);
}

}  // namespace

RideRow buildRideRow(const pv::Json& ride) {
  const auto number = [&ride](const char* key) { return ride[key].asNumber().value_or(0); };
  RideRow row;
  row.id = pv::rideId(ride);
  row.name = pv::jsonStringOr(ride["name"], pv::jsonStringOr(ride["route_name"], ""));
  if (row.name.empty()) row.name = "Ride";
  fillDates(row, number("started_at"));
  row.distanceM = number("distance_m");
  row.durationS = number("duration_s");
  row.ascentM = number("ascent_m");
  row.avgPowerW = number("avg_power_w");
  row.maxPowerW = number("max_power_w");
  row.avgHrBpm = number("avg_hr_bpm");
  row.avgCadenceRpm = number("avg_cadence_rpm");
  row.trainingLogStatus = uploadNote(ride["intervals"]);
  return row;
}

CalendarDate dateOfDay(std::int32_t day) {
  const std::chrono::year_month_day date{std::chrono::sys_days(std::chrono::days(day))};
  return {static_cast<int>(date.year()), static_cast<int>(static_cast<unsigned>(date.month())),
          static_cast<int>(static_cast<unsigned>(date.day()))};
}

std::int32_t weekdayOf(std::int32_t day) {
  return ((day + 3) % 7 + 7) % 7;
}

std::string shortDayLabel(std::int32_t day) {
  const CalendarDate date = dateOfDay(day);
  return pv::formatString("%d %.3s", date.day, monthName(date.month));
}

std::string dayLabel(std::int32_t day) {
  return pv::formatString("%.3s %s %d", weekdays[static_cast<std::size_t>(weekdayOf(day))],
                          shortDayLabel(day).c_str(), dateOfDay(day).year);
}

std::string weekLabel(std::int32_t monday) {
  const CalendarDate first = dateOfDay(monday), last = dateOfDay(monday + 6);
  const std::string from = first.month == last.month ? std::to_string(first.day) : shortDayLabel(monday);
  return from + " – " + shortDayLabel(monday + 6) + " " + std::to_string(last.year);
}

}  // namespace pvw
