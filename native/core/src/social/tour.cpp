#include "pv/social/tour.h"

#include <algorithm>

#include "pv/base/number.h"
#include "pv/social/rider_text.h"

namespace pv::social {

SocialTour readSocialTour(const Json& tour) {
  constexpr std::size_t mostStages = 100;
  const auto id = [](const Json& value) { return jsonStringOr(value, "").substr(0, longestId); };
  const auto count = [](const Json& value) { return toInt32(value.asNumber().value_or(0)); };
  SocialTour read;
  read.id = id(tour["id"]);
  read.title = riderText(tour["title"], longestTitle, "Tour");
  read.about = riderText(tour["about"], longestText);
  read.ownerName = riderText(tour["owner"]["name"], longestName, "A rider");
  read.groupId = id(tour["group"]["id"]);
  read.groupName = riderText(tour["group"]["name"], longestName);
  read.category = id(tour["you"]["category"]);
  read.official = tour["official"].asBool().value_or(false);
  read.mine = tour["owner"]["you"].asBool().value_or(false);
  read.seed = static_cast<std::int32_t>(toInt64(tour["seed"].asNumber().value_or(0)));  // all 32 bits matter
  read.riders = count(tour["riders"]);
  read.stagesDone = count(tour["you"]["stagesDone"]);
  const std::vector<Json>& stages = tour["stages"].items();
  for (std::size_t i = 0; i < std::min(stages.size(), mostStages); ++i)
    read.stages.push_back({id(stages[i]["world"]), riderText(stages[i]["title"], longestTitle),
                           stages[i]["tt"].asBool().value_or(false)});
  return read;
}

}  // namespace pv::social
