#include <algorithm>
#include <cmath>

#include "history/history.h"
#include "history/ride_list.h"
#include "pv/base/text.h"
#include "pv/training/training_load.h"

namespace pvw {
namespace {

void addRide(CalendarWeek& week, const RideRow& row, std::int32_t index) {
  week.ridesByWeekday[static_cast<std::size_t>(weekdayOf(row.day))].push_back(index);
  week.load += row.load;
  week.durationS += row.durationS;
  week.distanceM += row.distanceM;
  week.ascentM += row.ascentM;
  ++week.rides;
  for (std::size_t zone = 0; zone < row.powerZoneS.size(); ++zone)
    week.powerZoneS[zone] += row.powerZoneS[zone];
}

void finishWeek(CalendarWeek& week, const pv::TrainingLoadSeries& series, std::size_t lastDay) {
  week.fitness = series.fitness[lastDay];
  week.fatigue = series.fatigue[lastDay];
  week.ramp = week.fitness - (lastDay >= 7 ? series.fitness[lastDay - 7] : 0);
  week.formZone = pv::formZone(week.fitness, week.fatigue);
  const auto& zones = week.powerZoneS;
  week.distributionClass =
      pv::classifyDistribution(zones[0] + zones[1], zones[2] + zones[3], zones[4] + zones[5] + zones[6])
          .distributionClass;
}

}  // namespace

void buildCalendar(MadeRideList& made, const RideListSources& sources) {
  constexpr std::int32_t recentDays = 42, daysAhead = 14;
  RideLog& log = made.log;
  log.calendarMaxHr = maxHrOf(sources.maxHr, made.metrics);
  log.calendarRestHr = sources.restHr;
  log.maxHrAutomatic = sources.maxHr <= 0;

  const std::int32_t now = sources.today;
  std::int32_t first = now + 1;
  for (const RideRow& row : log.rideRows) {
    if (row.day > 0 && row.day <= now) first = std::min(first, row.day);
  }
  if (first > now) return;
  const std::int32_t firstMonday = first - weekdayOf(first), thisMonday = now - weekdayOf(now);
  const auto days = static_cast<std::size_t>(thisMonday - firstMonday + daysAhead);
  const auto weeks = static_cast<std::size_t>((thisMonday - firstMonday) / 7 + 1);

  std::vector<double> loads(days, 0);
  log.calendarWeeks.resize(weeks);                       // newest first
  for (std::size_t i = log.rideRows.size(); i-- > 0;) {  // from the oldest
    const RideRow& row = log.rideRows[i];
    if (row.day < firstMonday || row.day > now) continue;
    const auto day = static_cast<std::size_t>(row.day - firstMonday);
    loads[day] += row.load;
    addRide(log.calendarWeeks[weeks - 1 - day / 7], row, static_cast<std::int32_t>(i));
  }
  const pv::TrainingLoadSeries series = pv::trainingLoadSeries(loads, 0, 0);
  log.todayIndex = now - firstMonday;
  for (std::size_t i = 0; i < days; ++i) {
    const std::int32_t day = firstMonday + static_cast<std::int32_t>(i);
    log.calendarDays.push_back({day, dayLabel(day), static_cast<float>(loads[i]),
                                static_cast<float>(series.fitness[i]), static_cast<float>(series.fatigue[i]),
                                day > now});
  }
  for (std::size_t i = 0; i < weeks; ++i) {
    CalendarWeek& week = log.calendarWeeks[i];
    week.weekStart = thisMonday - 7 * static_cast<std::int32_t>(i);
    week.label = weekLabel(week.weekStart);
    week.isCurrent = i == 0;
    finishWeek(week, series, static_cast<std::size_t>(std::min(now, week.weekStart + 6) - firstMonday));
  }
  log.recentTrainingBests = bestPowers(log.rideRows, made.metrics, now - recentDays + 1, now);
}

std::string History::fitnessLine() const {
  if (!ready || log.calendarDays.empty()) return {};
  const auto index = static_cast<std::size_t>(log.todayIndex);
  const double fitness = log.calendarDays[index].fitness;
  const double change = fitness - (index >= 7 ? log.calendarDays[index - 7].fitness : 0);
  const long minutes = std::lround(log.calendarWeeks.front().durationS / 60);
  return pv::formatString("Fitness %.0f %s  ·  %ld h %02ld this week", fitness,
                          change > 0.5    ? "↑"
                          : change < -0.5 ? "↓"
                                          : "→",
                          minutes / 60, minutes % 60);
}

void leaveOut(RideLog& log, const std::string& rideId) {
  const auto row = std::ranges::find(log.rideRows, rideId, &RideRow::id);
  if (row == log.rideRows.end()) return;
  const auto place = row - log.rideRows.begin();
  log.rideRows.erase(row);
  log.mergedRides.erase(log.mergedRides.begin() + place);
  ++log.mergedGeneration;
  for (CalendarWeek& week : log.calendarWeeks) {
    for (std::vector<std::int32_t>& rides : week.ridesByWeekday) {
      std::erase(rides, place);
      for (std::int32_t& ride : rides) ride -= ride > place;
    }
  }
}

}  // namespace pvw
