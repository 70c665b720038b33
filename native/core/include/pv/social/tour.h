#pragma once
#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "pv/base/json.h"
#include "pv/tours/stage_result.h"

// Tours as the communities service describes them, and what it is told about them.
namespace pv::social {

struct TourStage {
  std::string world, title = {};
  bool timeTrial = false;
  // Of the road; the service doesn't say it.
  bool sizeKnown = false;
  double distanceM = 0, gainM = 0;
};
std::string_view stageKindOf(
    const TourStage& stage);  // "flat", "hilly", "mountain", "tt", or "" while unknown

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

// A road that riders made, to be a stage.
struct TourRoad {
  std::string world, title, creatorName;
  bool mine = false;
};
std::vector<TourRoad> readTourRoads(const Json& answer);

// A stage that the rider has ridden.
struct TourResult {
  int stage = 0;  // from 0
  std::string category;
  double timeS = 0;
  int place = 0;                            // 0: none
  std::optional<tours::StageResult> field;  // of everybody
};
// A rider of the community in one of the classifications.
struct BoardRow {
  std::string name, text;
  bool mine = false;
};
struct TourView {
  SocialTour tour;
  std::vector<TourResult> results;              // in riding order
  std::array<std::vector<BoardRow>, 4> boards;  // in the order of races::jerseyKinds
};
TourView readTourView(const Json& answer);
const TourResult* resultOf(const TourView& view, std::size_t stage);  // null: not ridden
// The first one that the rider hasn't ridden: two PCs may leave a gap. As many as there are stages: none.
std::size_t nextStage(const TourView& view);

// --- what is sent ---

struct NewTour {
  std::string title, about;
  std::vector<TourStage> stages;
  std::string groupId;  // "": for the rider alone
};
Json writeNewTour(const NewTour& tour);

struct StageReport {
  std::string tourId;
  int stage = 0;
  std::string category;
  tours::StageRider rider;
  tours::StageResult field;
  tours::CheckTimes checks;
};
Json writeStageReport(const StageReport& report);

}  // namespace pv::social
