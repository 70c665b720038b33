// Against whom a ride is ridden, and from which place.
#include <algorithm>
#include <utility>

#include "platform/clock.h"
#include "pv/base/number.h"
#include "pv/races/bots.h"
#include "pv/ride/ride.h"
#include "pv/route/route_line.h"
#include "races/race_ride.h"
#include "ride/company.h"
#include "ride/race_cast.h"
#include "ride/ridden_road.h"
#include "rider/rider.h"
#include "roads/road_summary.h"
#include "social/races.h"
#include "toolbox/client_log.h"
#include "toolbox/options.h"

namespace pvw {
namespace {

constexpr double penSeconds = 10;

// What the simulated riders know of a course, from its documents alone: a race is the same on every PC, whatever stage
// is loaded there. Without documents it is flat to them.
pv::RouteLine lineOf(const RouteProfile& course, double lengthM) {
  pv::RouteLine line;
  const std::vector<float> heights = course.ele.size() > 1 ? course.ele : std::vector<float>(2);
  for (std::size_t i = 0; i < heights.size(); ++i) {
    const double at = lengthM * static_cast<double>(i) / static_cast<double>(heights.size() - 1);
    line.positions.push_back({static_cast<float>(at), heights[i], 0});
    line.distances.push_back(static_cast<float>(at));
  }
  return line;
}

// Behind the simulated riders, who stand three in a row.
void takePlaceOnGrid(pv::Ride& ride, const pv::RouteLine& road, const RaceStart& start) {
  const int others =
      start.riderIds.empty() ? std::clamp(start.count, 4, 15) : static_cast<int>(start.riderIds.size());
  const int rows = (std::max(others, 1) - 1) / 3 + 1;
  const double place = std::max(19.5 - 2.5 * rows, 0.0);
  if (road.length() - 1 > place) ride.distanceM = place;
  ride.startRamp = false;  // the start house would stand between him and the far camera
}

}  // namespace

void RaceRide::orderTimeTrial(RaceStart& start) {
  std::vector<std::string> field = start.riderIds;
  field.emplace_back(pv::tours::riderId);
  std::map<std::string, double> offsets;
  for (const auto& slot : timeTrialStartOrder(field, race_.standings.gc))
    offsets[slot.id] = slot.startOffsetS;
  for (const std::string& id : field) race_.startOffsets.push_back(offsets[id]);
  start.startOffsets.assign(race_.startOffsets.begin(), race_.startOffsets.end() - 1);
  race_.riderStartOffset = race_.startOffsets.back();
  race_.checks = TimeChecks(race_.stage->plan, rider_.imperial());
}

void RaceRide::startStage(RaceStart& start) {
  TourStageJoin& stage = *race_.stage;
  const bool timeTrial = stage.plan.timeTrial;
  if (const auto road = summaryOf(racedRoad()))
    stage.plan = planStage(*road, timeTrial ? pv::tours::Raced::TimeTrial : pv::tours::Raced::Together);
  start.seed = pv::tours::stageSeed(stage.seed, stage.stage);
  start.category = stage.category;
  start.riderIds = stage.riderIds;
  start.count = static_cast<std::int32_t>(stage.riderIds.size());
  if (!stage.earlier.empty()) race_.standings = computeStandings(stage.earlier);
  if (timeTrial) orderTimeTrial(start);
  for (const auto& [kind, holder] : jerseyHolders(race_.standings)) {
    if (holder == pv::tours::riderId)
      race_.jersey = kind;
    else
      start.jerseys.emplace(holder, kind);
  }
  race_.pen.opensAtMs = platform::wallMs() + penSeconds * 1000;
}

void RaceRide::startJoined(RaceStart& start) {
  const RaceJoin& race = *race_.race;
  start.seed = race.field.seed;
  start.category = race.field.category;
  start.count = race.field.count;
  start.solo = false;
  start.riders = race.riders;
  start.startAtMs = race.startsAtMs;
  start.hasStartAt = true;
  if (race.startsAtMs > platform::wallMs() + 1000) race_.pen.opensAtMs = race.startsAtMs;
}

void RaceRide::startAlone(RaceStart& start) {
  if (!options_.raceBots.empty()) {
    start.seed = static_cast<std::uint32_t>(pv::toInt64(options_.raceSeed));
    start.category = options_.raceBots;
    start.count = options_.raceCount;
    start.solo = !options_.raceShared;
    start.groupRide = options_.groupRide;
  } else {
    start.seed = static_cast<std::uint32_t>(platform::nowMs()) | 1;
    start.category = pv::races::categoryForWkg(rider_.ftpW(), rider_.kg());
    start.count = 10;
    start.groupRide = true;
  }
  if (options_.pen) race_.pen.opensAtMs = platform::wallMs() + penSeconds * 1000;
}

bool RaceRide::startField(RaceStart start, const pv::RouteLine& road) {
  start.fluidMotion = options_.riderMotion >= 1;
  start.fullMotion = options_.riderMotion >= 2;
  start.riderSizes = options_.riderSize;
  start.personas = cast_.all();
  return company_.startRace(start, race_.course ? lineOf(*race_.course, ridden_.courseM()) : road);
}

// Who enters while others wait in the pen takes the place of a simulated rider, on every PC.
bool RaceRide::takeFieldAnew(const pv::RouteLine& road) {
  if (!race_.race || company_.bots->sim().raceTime > race_.fieldUntilS) return false;
  const std::optional<RaceJoin> now = enteredRace(hub_, race_.race->id);
  if (!now || (now->field.count == race_.race->field.count && now->riders == race_.race->riders))
    return false;
  race_.race = now;
  race_.hud.reset();
  commentary.beginRace(rider_.lastId());
  RaceStart start;
  startJoined(start);
  (void)startField(std::move(start), road);
  return true;
}

void RaceRide::begin(Joined joined, pv::Ride& ride, const pv::RouteLine& road, const RouteProfile* course) {
  race_ = {};
  commentary.beginRace(rider_.lastId());
  if (RaceJoin* race = std::get_if<RaceJoin>(&joined.race))
    race_.race = enteredRace(hub_, race->id).value_or(*race);  // as it is by now
  if (TourStageJoin* stage = std::get_if<TourStageJoin>(&joined.race)) race_.stage = std::move(*stage);

  RaceStart start;
  if (ridden_.onCourse()) {
    race_.course = course ? *course : RouteProfile();
    ridden_.measure(race_.course->stageLengths);
  }
  if (race_.stage)
    startStage(start);
  else if (race_.race)
    startJoined(start);
  else if (!options_.raceBots.empty() || ridden_.groupRide())
    startAlone(start);
  else
    return company_.endRace();

  race_.on = true;
  race_.seed = start.seed;
  if (race_.timeTrial()) ride.distanceM = 0;
  if (!race_.timeTrial() && options_.benchSeconds <= 0) takePlaceOnGrid(ride, road, start);
  if (race_.race) {
    constexpr double answersInS = 20;
    race_.fieldUntilS = std::max((platform::wallMs() - race_.race->startsAtMs) / 1000, 0.0) + answersInS;
    hub_.refresh({SocialList::Races});
  }
  const bool raced = startField(start, road);
  if (raced && race_.stage) {
    race_.scoring.emplace(race_.stage->plan, *company_.bots);
    // Who started earlier in a time trial is on the way, and may have passed checks.
    company_.bots->runToEnd(race_.riderStartOffset, [&](double clock, const pv::tours::Times&) {
      race_.scoring->step(*company_.bots, clock, {});
    });
  }
  log_.event("race-bots", pv::Json::object()
                              .set("category", start.category)
                              .set("seed", static_cast<double>(start.seed))
                              .set("count", start.count)
                              .set("field", raced)
                              .set("solo", start.solo)
                              .set("race", race_.race ? race_.race->id : "")
                              .set("group", start.groupRide)
                              .set("fluid", start.fluidMotion)
                              .set("size", start.riderSizes));
}

}  // namespace pvw
