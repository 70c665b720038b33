#include "pv/social/race.h"

#include <algorithm>
#include <cmath>

#include "pv/base/format.h"
#include "pv/base/number.h"
#include "pv/base/ordinal.h"
#include "pv/social/rider_text.h"

namespace pv::social {

namespace {

constexpr double minute = 60000;

std::optional<std::int32_t> integer(const Json& value) {
  const auto number = numberOrNumericString(value);
  return number ? std::optional(toInt32(*number)) : std::nullopt;
}

std::optional<RaceCategory> readCategory(const Json& value) {
  const auto id = value["id"].asString();
  const auto seed = numberOrNumericString(value["seed"]);
  if (!id || !seed || *seed < 0 || *seed > 4294967295.0) return std::nullopt;
  RaceCategory category;
  category.id = *id;
  category.label = riderText(value["label"], longestName);
  category.instance = jsonStringOr(value["instance"], "");
  category.seed = static_cast<std::uint32_t>(*seed);
  category.bots = integer(value["bots"]).value_or(static_cast<std::int32_t>(category.seed % 12 + 4));
  category.entrants = integer(value["entrants"]).value_or(0);
  const double both = static_cast<double>(category.bots) + category.entrants;
  category.field = integer(value["field"]).value_or(toInt32(both));
  return category;
}

}  // namespace

std::optional<double> numberOrNumericString(const Json& value) {
  std::optional<double> number;
  if (value.type() == Json::Number) number = value.asNumber();
  if (value.type() == Json::String) number = parseNumber(*value.asString());
  return number && std::isfinite(*number) ? number : std::nullopt;
}

std::optional<RaceResult> readRaceResult(const Json& value) {
  const auto time = numberOrNumericString(value["timeS"]);
  if (!time) return std::nullopt;
  return RaceResult{*time, integer(value["place"]), integer(value["field"])};
}

std::optional<Race> readRace(const Json& value) {
  const auto id = value["id"].asString();
  const auto startsAt = numberOrNumericString(value["startsAt"]);
  if (!id || !startsAt) return std::nullopt;
  Race race;
  race.id = *id;
  race.startsAt = *startsAt;
  race.title = riderText(value["title"], longestTitle, "Race");
  race.world = jsonStringOr(value["world"], "");
  race.worldVersion = jsonStringOr(value["worldVersion"], "");
  race.entered = jsonStringOr(value["entered"], "");
  race.distanceM = numberOrNumericString(value["distanceM"]).value_or(0);
  race.ascentM = numberOrNumericString(value["ascentM"]).value_or(0);
  race.roomOpensAt = numberOrNumericString(value["roomOpensAt"]).value_or(race.startsAt - 15 * minute);
  race.entriesCloseAt = numberOrNumericString(value["entriesCloseAt"]).value_or(race.startsAt + 10 * minute);
  for (const Json& item : value["categories"].items()) {
    if (auto category = readCategory(item)) race.categories.push_back(std::move(*category));
  }
  race.finishers = integer(value["finishers"]).value_or(0);
  race.result = readRaceResult(value["result"]);
  race.onDemand = value["onDemand"].asBool().value_or(false);
  race.mine = value["mine"].asBool().value_or(false);
  race.host = riderText(value["host"], longestName);
  race.groupId = jsonStringOr(value["group"]["id"], "");
  race.groupName = riderText(value["group"]["name"], longestName);
  return race;
}

const std::vector<WkgCategory>& wkgCategories() {
  static const std::vector<WkgCategory> table = {{"A", 4.0}, {"B", 3.2}, {"C", 2.5}, {"D", 0}};
  return table;
}

const WkgCategory& wkgCategoryOf(double wkg) {
  for (const WkgCategory& category : wkgCategories()) {
    if (wkg >= category.min) return category;
  }
  return wkgCategories().back();
}

std::optional<double> roundedWkg(std::optional<double> ftpW, std::optional<double> massKg) {
  if (!ftpW || !massKg || !(*ftpW > 0 && *ftpW < 2000) || !(*massKg >= 25 && *massKg <= 250))
    return std::nullopt;
  return std::round(*ftpW / *massKg * 100) / 100;
}

std::optional<std::string> raceCategoryFor(std::optional<double> ftpW, std::optional<double> massKg) {
  const auto wkg = roundedWkg(ftpW, massKg);
  return wkg ? std::optional(std::string(wkgCategoryOf(*wkg).letter)) : std::nullopt;
}

std::string_view checkRaceStart(std::optional<double> when, double now, std::int32_t scheduledCount) {
  constexpr double week = 7 * 24 * 60 * minute;
  if (!when || !std::isfinite(*when) || *when <= 0) return "when";
  const double start = std::round(*when / minute) * minute;
  if (now >= start) return "past";
  if (start < now + 2 * minute) return "too-soon";
  if (start > now + week) return "too-far";
  return scheduledCount >= 3 ? "too-many" : "";
}

double defaultRaceStart(double now) {
  return std::ceil(now / minute) * minute + 5 * minute;
}

const RaceCategory* findCategory(const Race& race, std::string_view id) {
  const auto found = std::find_if(race.categories.begin(), race.categories.end(),
                                  [&](const RaceCategory& category) { return category.id == id; });
  return found == race.categories.end() ? nullptr : &*found;
}

bool mayJoin(const Race& race, double now) {
  constexpr double lateMs = 600000;
  return !race.entered.empty() && !race.result && now >= race.roomOpensAt && now < race.startsAt + lateMs;
}

bool isPast(const Race& race, double now) {
  constexpr double goneMs = 3 * 3600000.0;
  return race.startsAt < now - goneMs;
}

std::string resultText(const RaceResult& result) {
  std::string text = "You finished ";
  if (const std::int32_t place = result.place.value_or(0); place > 0) {
    text += ordinalText(place) + " ";
    if (result.field.value_or(0) > 0) text += "of " + std::to_string(*result.field) + " ";
  }
  return text + "in " + clockTextRounded(result.timeS);
}

std::string raceHostLabel(const Race& race) {
  if (!race.groupName.empty()) return race.groupName;
  if (!race.onDemand) return "Race";
  return race.mine ? "Your race" : "Race · " + (race.host.empty() ? "a rider" : race.host);
}

}  // namespace pv::social
