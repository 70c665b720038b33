/*
 * Moves the pacing settings between memory and JSON, and picks the plan that a road is paced by.
 * Reading starts from the defaults of a fresh object and replaces a value only where the document
 * holds one of the right type. basePlanFor then takes the effort or the goal time of one road and
 * hands it to the planner, with suggestedGoal standing in for a goal that isn't set.
 */
#include "pv/training/pacing.h"

#include <cmath>

#include "pv/base/number.h"
#include "pv/base/text.h"

namespace pv {
namespace {

ExactPowers readExact(const Json& document) {
  ExactPowers exact;
  for (const auto& [name, value] : document.members()) {
    // Both fallbacks lie just outside the accepted ranges, so a name that is no number or a power
    // that is missing drops its entry in the test below.
    const double percent = parseNumber(name).value_or(mostPercent + 1), power = value.asNumber().value_or(-1);
    const int whole = toInt32(percent);
    // Comparing with the double refuses fractions: no whole number equals 4.5.
    if (whole == percent && whole >= leastPercent && whole <= mostPercent && power >= 0 &&
        power <= mostExactPower)
      exact[whole] = power;
  }
  return exact;
}

RoadPacing readRoad(const Json& document) {
  RoadPacing road;
  if (document["mode"].asString() == "effort") road.mode = PaceMode::Effort;
  road.goal = document["goalS"].asNumber().value_or(road.goal);
  road.effortPercent = document["effortPct"].asNumber().value_or(road.effortPercent);
  road.coach = document["coach"].asBool().value_or(false);
  road.exact = readExact(document["exact"]);
  return road;
}

Json writeRoad(const RoadPacing& road) {
  Json document = Json::object()
                      .set("mode", road.mode == PaceMode::Effort ? "effort" : "goal")
                      .set("goalS", road.goal)
                      .set("effortPct", road.effortPercent)
                      .set("coach", road.coach);
  // A road without powers of its own is written without the key.
  if (road.exact.empty()) return document;
  Json exact = Json::object();
  for (const auto& [percent, power] : road.exact) exact.set(std::to_string(percent), power);
  return document.set("exact", exact);
}

}  // namespace

Json Pacing::toJson() const {
  Json all = Json::object();
  for (const auto& [id, road] : roads) all.set(id, writeRoad(road));
  return Json::object()
      .set("cda", cda)
      .set("crr", crr)
      .set("fitted", fitted)
      .set("fitName", fitName)
      .set("roads", all);
}

Pacing Pacing::fromJson(const Json& document) {
  Pacing pacing;
  const double cda = document["cda"].asNumber().value_or(pacing.cda);
  const double crr = document["crr"].asNumber().value_or(pacing.crr);
  // The pair is taken or refused as a whole. A cda of 0.3 with a crr of 0.02 keeps both defaults,
  // and fitted and fitName keep theirs too, so they can't describe numbers that were refused.
  if (cda >= 0.15 && cda <= 0.7 && crr >= 0.002 && crr <= 0.012) {
    pacing.cda = cda;
    pacing.crr = crr;
    pacing.fitted = document["fitted"].asBool().value_or(false);
    pacing.fitName = jsonStringOr(document["fitName"], "");
  }
  for (const auto& [id, road] : document["roads"].members()) pacing.roads[id] = readRoad(road);
  return pacing;
}

// Rounds up to a full minute: a plan of 3601 s at effort 0.8 suggests 3660 s.
double suggestedGoal(const CourseProfile& profile, const PaceRider& rider) {
  return std::ceil(planAtEffort(profile, rider, 0.8).totalTime / 60) * 60;
}

PacePlan basePlanFor(const RoadPacing& pacing, const CourseProfile& profile, const PaceRider& rider) {
  if (!profile.usable()) return {};
  if (pacing.mode == PaceMode::Effort) return planAtEffort(profile, rider, pacing.effortPercent / 100);
  // A goal of 0 or less counts as not set.
  return planForTime(profile, rider, pacing.goal > 0 ? pacing.goal : suggestedGoal(profile, rider));
}

std::string exactPowersText(const ExactPowers& exact, int gradientClass) {
  std::string text;
  // Runs backwards, so the highest percentage comes first: 4 with 250 W and 6 with 300 W, both in
  // the class, start with "+6 % 300 W".
  for (auto entry = exact.rbegin(); entry != exact.rend(); ++entry) {
    if (gradientClassOf(entry->first / 100.0) != gradientClass) continue;
    text += formatString("%s%+d %% %.0f W", text.empty() ? "" : "  ·  ", entry->first, entry->second);
  }
  return text;
}

}  // namespace pv
