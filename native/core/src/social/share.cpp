#include "pv/social/share.h"

#include <cmath>

#include "pv/base/number.h"
#include "pv/base/text.h"

namespace pv {

bool isShareId(std::string_view id) {
  constexpr std::size_t prefix = 3, digits = 16;
  return id.size() == prefix + digits && !shareKind(id).empty() &&
         id.find_first_not_of("0123456789abcdef", prefix) == std::string_view::npos;
}

std::string_view shareKind(std::string_view id) {
  if (id.starts_with("wk-")) return "workout";
  if (id.starts_with("pg-")) return "program";
  if (id.starts_with("rt-")) return "route";
  return "";
}

Json shareBody(const std::string& title, const std::string& summary, const Json& body) {
  return Json::object().set("title", title).set("summary", summary).set("body", body);
}

Json routeShareBody(const Json& routeDocument, const std::string& title, const std::string& summary) {
  const Json start = routeDocument["track"].at(0);
  Json road = Json::object();
  road.set("format", "pelvantir-route/1");
  road.set("route", jsonStringOr(routeDocument["id"], ""));
  road.set("version", jsonStringOr(routeDocument["version"], "r1"));
  road.set("distanceM", routeDocument["totalDistance"].asNumber().value_or(0));
  road.set("ascentM", routeDocument["elevationGain"].asNumber().value_or(0));
  road.set("elevation", jsonStringOr(routeDocument["elevation"], ""));
  road.set("lat", start.at(0).asNumber().value_or(0));
  road.set("lon", start.at(1).asNumber().value_or(0));
  return shareBody(title, summary, road);
}

std::string workoutSummary(const std::string& duration, double intensity) {
  const double percent = std::round(intensity * 100);
  const bool usual = std::abs(percent) <= 2147483647.0;  // false for NaN
  return duration + formatString(" · intensity %d %%", usual ? toInt32(percent) : 0);
}

std::string programSummary(std::int32_t workouts, std::int32_t weeks) {
  return formatString("%d workout%s · %d week%s", workouts, workouts == 1 ? "" : "s", weeks,
                      weeks == 1 ? "" : "s");
}

Json audienceBody(const std::vector<std::string>& groupIds) {
  Json groups = Json::array();
  for (const std::string& id : groupIds) groups.push(id);
  return Json::object().set("groups", groups);
}

}  // namespace pv
