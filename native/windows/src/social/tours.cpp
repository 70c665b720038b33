// Tours: the list, the one on show, and what the rider has ridden in them.
#include "social/tours.h"

#include <algorithm>

#include "ride/race_cast.h"
#include "ride/ride_choice.h"
#include "roads/known_roads.h"
#include "roads/road_summary.h"
#include "social/ridden_results.h"
#include "social/social_area.h"
#include "ui/ui_numbers.h"
#include "worlds/worlds.h"

namespace pvw {
namespace {

using pv::social::SocialTour;
using pv::social::TourRoad;
using pv::social::TourStage;

// --- the list ---

// Its result would be taken by nobody, or stand in place of the one from another PC.
void leaveEndedStage(SocialHub& hub) {
  const TourStageJoin* joined = hub.choice.joinedStage();
  if (!joined) return;
  const std::vector<SocialTour>& list = hub.state.tours.list;
  const auto tour = std::ranges::find(list, joined->tourId, &SocialTour::id);
  const int riddenBefore = static_cast<int>(joined->earlier.size());
  const bool open = tour != list.end(), anew = open && tour->stagesDone < riddenBefore;
  if (open && !anew && tour->stagesDone <= std::max(joined->stage, riddenBefore)) return;
  hub.ui.tell(!open  ? joined->tourTitle + " is not open to you any more."
              : anew ? joined->tourTitle + " was started again."
                     : "You have ridden stage " + std::to_string(joined->stage + 1) + " of " +
                           joined->tourTitle + ".",
              Ui::Told::OverSheetsToo);
  hub.choice.end(std::string(joined->tourId));
}

void applyTours(SocialHub& hub, const SocialResult& tours, const SocialResult& roads) {
  SocialTours& state = hub.state.tours;
  if (roads.ok()) state.roads = pv::social::readTourRoads(roads.body);
  if (tours.absent()) {  // a service without tours
    state.fetch.error.clear();
    state.list.clear();
  }
  if (!tours.ok()) return;
  state.list.clear();
  for (const pv::Json& tour : tours.body["tours"].items())
    state.list.push_back(pv::social::readSocialTour(tour));
  if (tours.body["tours"].type() == pv::Json::Array) leaveEndedStage(hub);
  // Others ride it while its page stays open, and he may have ridden it on another PC.
  const bool shown = std::ranges::count(hub.ui.sheets, Sheet::TourDetail) > 0;
  if (shown && !state.openId.empty()) fetchTour(hub, state.openId);
}

void forget(SocialHub& hub) {
  SocialTours& state = hub.state.tours;
  state.list.clear();
  state.roads.clear();
  state.openId.clear();
  state.open = {};
  state.made = {};
  ++state.fetch.generation;  // answers on their way belong to who left
  ++state.openFetch.generation;
  state.fetch.loaded = true;
  state.fetch.loading = state.fetch.lost = false;
}

void fetchTours(SocialHub& hub) {
  const std::string token = hub.session();
  if (token.empty()) return forget(hub);
  hub.state.tours.resultsDue.want();
  SocialFetch& list = hub.state.tours.fetch;
  const std::uint32_t generation = hub.beginFetch(list);
  hub.postBehind([&hub, &list, generation, token](SocialClient& client) {
    const SocialResult tours = client.requestJson("GET", "/tours", {}, token);
    const SocialResult roads = client.requestJson("GET", "/tours/roads", {}, token);
    return [&hub, &list, generation, tours, roads](Ui&) {
      if (list.generation != generation) return;
      SocialHub::takeAnswer(list, generation, tours);
      applyTours(hub, tours, roads);
    };
  });
}

// --- the tour on show ---

void readProfile(SocialHub& hub) {
  SocialTours& state = hub.state.tours;
  const auto index = static_cast<std::size_t>(state.shownStage);
  if (state.shownStage < 0 || index >= state.open.tour.stages.size()) return;
  const TourStage& stage = state.open.tour.stages[index];
  StageProfileView& shown = state.profile;
  if (shown.world == stage.world && shown.timeTrial == stage.timeTrial) return;
  const RouteProfile* known =
      hub.worlds.list.find(stage.world) ? hub.knownRoads.road(stage.world, Urgency::next).profile : nullptr;
  const std::optional<pv::tours::Summary> road = known ? summaryOf(*known) : std::nullopt;
  if (!road || !(road->totalDistance > 0)) return;
  shown = {
      .world = stage.world,
      .timeTrial = stage.timeTrial,
      .distanceM = road->totalDistance,
      .gainM = road->elevationGain,
      .plan = planStage(*road, stage.timeTrial ? pv::tours::Raced::TimeTrial : pv::tours::Raced::Together)};
  constexpr std::size_t mostHeights = 400;
  const std::size_t count = std::clamp(road->ele.size(), std::size_t{2}, mostHeights);
  for (std::size_t i = 0; i < count; ++i) {
    const double at = static_cast<double>(i) * road->totalDistance / static_cast<double>(count - 1);
    shown.elevations.push_back(static_cast<float>(elevationAt(*road, at)));
  }
  for (const pv::tours::Climb& climb : road->climbs)
    if ((climb.category == "HC" || climb.category.starts_with("Cat ")) && climb.summitDistance > 0 &&
        climb.summitDistance <= road->totalDistance)
      shown.climbs.push_back(climb);
  std::ranges::stable_sort(shown.climbs, {}, &pv::tours::Climb::summitDistance);
}

// The catalogue may learn of a road after the tour has come.
void step(SocialHub& hub) {
  SocialTours& state = hub.state.tours;
  for (SocialTour& tour : state.list) completeStages(hub, tour.stages);
  completeStages(hub, state.open.tour.stages);
  completeStages(hub, state.made.stages);
  readProfile(hub);
  state.resultWaits = stageResultWaits(hub, state.openId);
  sendKeptResults(hub);
}

// Its road's length and climbing. False: they aren't known yet.
bool measure(const SocialHub& hub, TourStage& stage) {
  if (!hub.worlds.list.find(stage.world)) return false;
  const KnownRoads::Figures road = hub.knownRoads.figures(stage.world);
  stage.distanceM = road.lengthM;
  stage.gainM = road.ascentM;
  return road.lengthM > 0;
}

}  // namespace

void completeStages(const SocialHub& hub, std::vector<TourStage>& stages) {
  for (TourStage& stage : stages) {
    if (!stage.sizeKnown) stage.sizeKnown = measure(hub, stage);
    if (!stage.title.empty()) continue;
    for (const TourRoad& road : hub.state.tours.roads)
      if (road.world == stage.world) stage.title = road.title;
    if (stage.title.empty()) stage.title = hub.knownRoads.titleOf(stage.world, "");
  }
}

void applyTour(SocialHub& hub, const pv::Json& answer) {
  SocialTours& state = hub.state.tours;
  const std::size_t before = state.open.results.size();
  state.open = pv::social::readTourView(answer);
  if (state.open.results.size() != before) hub.state.message.clear();  // that it had failed
  state.resultsKnown = true;
  if (!state.open.results.empty()) state.category = state.open.results.front().category;
  std::vector<pv::tours::StageResult> stages;
  state.riderNames = {{pv::tours::riderId, "You"}};
  for (const pv::social::TourResult& result : state.open.results) {
    if (!result.field) continue;
    stages.push_back(*result.field);
    for (const pv::tours::StageRider& rider : result.field->riders)
      if (!state.riderNames.contains(rider.id)) state.riderNames[rider.id] = hub.cast.nameOf(rider.id);
  }
  state.standings = computeStandings(stages);
}

void fetchTour(SocialHub& hub, const std::string& id) {
  SocialTours& state = hub.state.tours;
  hub.fetch(state.openFetch, idPath("/tours/", id), [&hub, id](const SocialResult& result) {
    if (id == hub.state.tours.openId) applyTour(hub, result.body);
  });
}

void showTour(SocialHub& hub, const std::string& id) {
  SocialTours& state = hub.state.tours;
  state.openId = id;
  state.open = {};
  for (const SocialTour& tour : state.list)
    if (tour.id == id) state.open.tour = tour;
  state.resultsKnown = false;
  state.standings = {};
  state.riderNames.clear();
  state.board = 0;
  state.showRiders = false;
  state.shownStage = -1;
  state.profile = {};
  fetchTour(hub, id);
}

void reportTourStage(SocialHub& hub, const pv::social::StageReport& report) {
  keepResult(hub, "tour", report.tourId, pv::social::writeStageReport(report));
  hub.refresh({SocialList::Tours});
}

SocialArea tourArea() {
  return {
      .list = SocialList::Tours, .fetch = fetchTours, .forget = forget, .step = step, .clicks = tourClicks()};
}

}  // namespace pvw
