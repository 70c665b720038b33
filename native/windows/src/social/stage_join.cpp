#include "social/stage_join.h"

#include "pv/social/tour.h"
#include "roads/known_roads.h"
#include "roads/road_summary.h"

namespace pvw {
namespace {

pv::tours::StagePlan planOf(const KnownRoad& road, bool timeTrial) {
  std::optional<pv::tours::Summary> summary = road.profile ? summaryOf(*road.profile) : std::nullopt;
  if (!summary) {  // the start of the ride plans anew
    summary.emplace();
    summary->totalDistance = road.lengthM;
    summary->elevationGain = road.ascentM;
  }
  return planStage(*summary, timeTrial ? pv::tours::Raced::TimeTrial : pv::tours::Raced::Together);
}

}  // namespace

TourStageJoin stageJoin(const pv::social::SocialTour& tour, int stage, const std::string& category,
                        const std::vector<pv::tours::StageResult>& earlier, const KnownRoads& roads,
                        const std::vector<pv::races::Persona>& cast) {
  constexpr int simulatedRiders = 15;
  const pv::social::TourStage& road = tour.stages.at(static_cast<std::size_t>(stage));
  TourStageJoin join;
  join.tourId = tour.id;
  join.tourTitle = tour.title;
  join.world = road.world;
  join.stage = stage;
  join.stageCount = static_cast<int>(tour.stages.size());
  join.category = category;
  join.seed = static_cast<std::uint32_t>(tour.seed);
  join.plan = planOf(roads.road(road.world, Urgency::next), road.timeTrial);
  join.riderIds = pv::races::drawField(join.seed, category, simulatedRiders, cast);
  join.earlier = earlier;
  return join;
}

}  // namespace pvw
