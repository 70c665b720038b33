#pragma once
#include <cstdint>
#include <string>
#include <vector>

#include "pv/base/json.h"

namespace pv::social {

struct TourStage {
  std::string world, title;
  bool timeTrial = false;
};

// A tour as the communities service describes it.
struct SocialTour {
  std::string id, title, about;
  std::string ownerName;
  std::string groupId, groupName;  // shared with them; "" with everyone
  std::string category;            // that the rider chose
  bool official = false, mine = false;
  std::int32_t seed = 0;  // of its peloton
  std::int32_t riders = 0, stagesDone = 0;
  std::vector<TourStage> stages;
};
SocialTour readSocialTour(const Json& tour);

}  // namespace pv::social
