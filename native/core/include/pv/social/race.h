#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "pv/base/json.h"

// Races that riders enter on the service. Times are milliseconds since 1970.
namespace pv::social {

struct RaceCategory {
  std::string id;  // a letter of wkgCategories
  std::string label;
  std::string instance;    // the room of this category's race
  std::uint32_t seed = 0;  // of its simulated riders
  std::int32_t bots = 0;
  std::int32_t entrants = 0;
  std::int32_t field = 0;  // all riders
};

struct RaceResult {
  double timeS = 0;
  std::optional<std::int32_t> place;
  std::optional<std::int32_t> field;  // riders that the place is out of
};

struct Race {
  std::string id;
  std::string title;
  std::string world, worldVersion;
  std::string entered;  // the id of the rider's category, or ""
  double startsAt = 0;
  double distanceM = 0;
  double ascentM = 0;
  double roomOpensAt = 0;
  double entriesCloseAt = 0;
  std::vector<RaceCategory> categories;
  std::int32_t finishers = 0;
  std::optional<RaceResult> result;  // the rider's own
  bool onDemand = false;
  bool mine = false;  // the rider scheduled it
  std::string host;   // who scheduled it
  std::string groupId, groupName;
};

// None without an id or a start. Categories without an id or a seed are left out.
std::optional<Race> readRace(const Json& race);
std::optional<RaceResult> readRaceResult(const Json& result);             // none without a time
const RaceCategory* findCategory(const Race& race, std::string_view id);  // null when it has none of this id
bool mayJoin(const Race& race, double now);  // the rider has entered, the room is open and the start not long past
bool isPast(const Race& race, double now);   // so long after its start nobody looks for it any more
std::string raceHostLabel(const Race& race);                              // "Your race", the group's name
std::string resultText(const RaceResult& result);                         // "You finished 3rd of 12 in 41:22"

// The service writes some numbers as texts. Finite numbers only.
std::optional<double> numberOrNumericString(const Json& value);

struct WkgCategory {
  std::string_view letter;
  double min;  // W/kg; the last letter has everything below
};
const std::vector<WkgCategory>& wkgCategories();
const WkgCategory& wkgCategoryOf(double wkg);

// W/kg to two decimals; none when these are no numbers of a rider.
std::optional<double> roundedWkg(std::optional<double> ftpW, std::optional<double> massKg);
// The letter of the rounded figure, so that a rider who reads 4.00 rides in "A".
std::optional<std::string> raceCategoryFor(std::optional<double> ftpW, std::optional<double> massKg);

// "" when a race may start then, else "when", "past", "too-soon", "too-far" or "too-many".
std::string_view checkRaceStart(std::optional<double> when, double now, std::int32_t scheduledCount);
// Five minutes from the next full minute.
double defaultRaceStart(double now);

}  // namespace pv::social
