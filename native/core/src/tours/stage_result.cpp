/*
 * Converts stage results from and to JSON. Reading is lenient: missing numbers become 0, except
 * the two times, which stay empty so that a rider without a time differs from one with zero.
 * Writing leaves empty times out again, and adds the time checks from a separate argument; reading
 * ignores these.
 */
#include "pv/tours/stage_result.h"

#include <algorithm>

#include "pv/base/number.h"

namespace pv::tours {
namespace {

// A boolean counts as 1 or 0; other values go through asNumber.
std::optional<double> number(const Json& value) {
  if (value.type() == Json::Bool) return value.asBool().value_or(false);
  return value.asNumber();
}

int integer(const Json& value) {
  return toInt32(number(value).value_or(0));
}

// One entry for each check, null where the rider has no time, so that an entry's index matches
// that of its position.
Json timesOf(const CheckTimes& checks, std::size_t rider) {
  Json list = Json::array();
  for (const Times& times : checks.times)
    list.push(rider < times.size() && times[rider] ? Json(*times[rider]) : Json());
  return list;
}

}  // namespace

std::optional<StageResult> readStageResult(const Json& field) {
  const std::optional<std::string> kind = field["kind"].asString();
  const Json riders = field["riders"];
  // Without a kind or with no riders there is no result at all, rather than an empty one.
  if (!kind || riders.size() == 0) return {};
  StageResult result{.kind = *kind, .riders = {}, .combative = field["combative"].asString()};
  for (const Json& row : riders.items()) {
    result.riders.push_back({.id = row["id"].asString().value_or(""),
                             .timeS = number(row["timeS"]),
                             .gcTimeS = number(row["gcTimeS"]),
                             .place = integer(row["place"]),
                             .bonusS = number(row["bonusS"]).value_or(0),
                             .points = integer(row["points"]),
                             .kom = integer(row["kom"]),
                             .frontS = number(row["frontS"]).value_or(0)});
  }
  return result;
}

Json writeStageResult(const StageResult& result, const CheckTimes& checks) {
  Json riders = Json::array();
  for (const StageRider& rider : result.riders) {
    Json row = Json::object()
                   .set("id", rider.id)
                   .set("place", rider.place)
                   .set("bonusS", rider.bonusS)
                   .set("points", rider.points)
                   .set("kom", rider.kom)
                   .set("frontS", rider.frontS);
    if (rider.timeS) row.set("timeS", *rider.timeS);
    if (rider.gcTimeS) row.set("gcTimeS", *rider.gcTimeS);
    // The index in riderIds is also the rider's index in the times of a check. A rider who isn't
    // listed there is written without checks.
    const auto known = std::find(checks.riderIds.begin(), checks.riderIds.end(), rider.id);
    if (!checks.positions.empty() && known != checks.riderIds.end()) {
      row.set("checks", timesOf(checks, static_cast<std::size_t>(known - checks.riderIds.begin())));
    }
    riders.push(row);
  }
  Json field = Json::object().set("kind", result.kind).set("riders", riders);
  if (result.combative) field.set("combative", *result.combative);
  // The name "checks" stands for positions here and for times in a rider's row. Both depend on
  // positions being non-empty, so no times are written without the places they belong to.
  if (!checks.positions.empty()) {
    Json positions = Json::array();
    for (const double position : checks.positions) positions.push(position);
    field.set("checks", positions);
  }
  return field;
}

}  // namespace pv::tours
