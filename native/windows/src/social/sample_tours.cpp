#include "social/sample_tours.h"

#include <algorithm>

#include "social/tours.h"

namespace pvw {
namespace {

constexpr const char* list = R"({"tours": [
  {"id": "t-sample-1", "title": "Four valleys", "about": "One stage a week. The last one goes over Kestrel Pass.",
   "owner": {"name": "Sample Rider", "you": true}, "group": {"id": "g-sample-1", "name": "Thursday chain gang"},
   "you": {"category": "C", "stagesDone": 2}, "riders": 4, "seed": 7,
   "stages": [{"world": "marl-valley-1"}, {"world": "td-banff-water-start", "tt": true}, {"world": "six-gap-choestoe"},
              {"world": "marl-valley-2"}]},
  {"id": "t-sample-2", "title": "Two climbs", "official": true, "owner": {"name": "Pelvantir"}, "riders": 38, "seed": 9,
   "stages": [{"world": "six-gap-choestoe"}, {"world": "marl-valley-2", "tt": true}]},
  {"id": "t-sample-3", "title": "Short and flat", "owner": {"name": "Tavi"}, "seed": 11,
   "stages": [{"world": "marl-valley-1"}]}]})";

constexpr const char* roads = R"({"roads": [
  {"world": "gen-sample-1", "title": "Quarry loop", "creator": {"name": "Sample Rider", "you": true}},
  {"world": "gen-sample-2", "title": "Over the moor", "creator": {"name": "Tavi"}}]})";

constexpr const char* boards = R"({
  "gc": [{"name": "Tavi", "stages": 3, "timeS": 3725}, {"name": "Sample Rider", "you": true, "stages": 2, "timeS": 2406},
         {"name": "Sam", "stages": 1, "timeS": 1010}],
  "points": [{"name": "Sample Rider", "you": true, "points": 41}, {"name": "Tavi", "points": 36}],
  "kom": [{"name": "Tavi", "kom": 6}], "combative": [{"name": "Sam", "frontS": 95}]})";

// The rider comes in third, then first.
pv::Json stageResult(int stage) {
  const std::vector<std::string> order[] = {
      {"c-sprinter-2", "c-puncheur-1", "me", "c-diesel-2", "c-attacker-2", "c-climber-1", "c-domestique-1",
       "c-erratic-2"},
      {"me", "c-diesel-2", "c-climber-1", "c-puncheur-1", "c-sprinter-2", "c-domestique-1", "c-attacker-2",
       "c-erratic-2"}};
  constexpr int points[] = {50, 30, 20, 18, 16, 14, 12, 10},
                timeTrialPoints[] = {20, 17, 15, 13, 11, 10, 9, 8};
  pv::tours::StageResult result{.kind = stage == 0 ? "flat" : "tt", .riders = {}, .combative = {}};
  for (std::size_t i = 0; i < order[stage].size(); ++i) {
    const double time = (stage == 0 ? 1284 : 1094) + static_cast<double>(i * i) * 1.7;
    result.riders.push_back({.id = order[stage][i],
                             .timeS = time,
                             .gcTimeS = time,
                             .place = static_cast<int>(i) + 1,
                             .points = stage == 0 ? points[i] : timeTrialPoints[i],
                             .frontS = stage == 0 && i % 3 == 1 ? 64 - 9.0 * static_cast<double>(i) : 0});
  }
  const auto mine = std::ranges::find(result.riders, pv::tours::riderId, &pv::tours::StageRider::id);
  return pv::Json::object()
      .set("stage", stage)
      .set("category", "C")
      .set("timeS", *mine->timeS)
      .set("place", mine->place)
      .set("field", writeStageResult(result, {}));
}

}  // namespace

void fillSampleTours(SocialHub& hub, std::string_view captureTarget) {
  SocialTours& tours = hub.state.tours;
  const pv::Json known = pv::Json::parse(list)["tours"];
  for (const pv::Json& tour : known.items()) tours.list.push_back(pv::social::readSocialTour(tour));
  tours.roads = pv::social::readTourRoads(pv::Json::parse(roads));
  tours.fetch.loaded = true;

  const bool untouched = captureTarget == "tour-new";
  pv::Json results = pv::Json::array();
  if (!untouched) results.push(stageResult(0)).push(stageResult(1));
  tours.openId = untouched ? "t-sample-2" : "t-sample-1";
  applyTour(hub, pv::Json::object()
                     .set("tour", known.at(untouched ? 1 : 0))
                     .set("results", results)
                     .set("board", untouched ? pv::Json() : pv::Json::parse(boards)));
  if (captureTarget == "tour-stage") tours.shownStage = 3;
  tours.showRiders = captureTarget == "tour-riders";
  tours.made.stages = {{.world = "marl-valley-1"},
                       {.world = "six-gap-choestoe", .timeTrial = true},
                       {.world = "marl-valley-2"}};
  tours.made.groupId = "g-sample-1";
}

}  // namespace pvw
