/*
 * Decides as a ride begins whom the rider meets, if anybody. startRace clears the last race, takes
 * the entry left by the start pages and measures a course; a tour's stage then goes before a
 * joined race, and that before options or a group ride. The function chosen fills one RaceStart
 * with seed, category and field, and may set the pen. The company gets it last, with the line to
 * race on.
 */
#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

#include "platform/clock.h"
#include "program/app.h"
#include "program/events/race_ride.h"
#include "pv/base/number.h"
#include "pv/races/bots.h"
#include "pv/route/route_line.h"
#include "races/road_summary.h"

namespace pvw {
namespace {

constexpr double penSeconds = 10;

double wallMs() {
  return static_cast<double>(platform::nowMs());
}

// What the ride was entered for. Answers whether that was a group ride.
bool takeJoined(App& app) {
  RideEntry entry = app.road.takeEntry();
  const RaceJoin* race = std::get_if<RaceJoin>(&entry);
  // A race whose start was missed is dropped, and the ride begins as if it had not been entered.
  if (race && !race->missed(wallMs())) app.raceRide.race = *race;
  if (TourStageJoin* stage = std::get_if<TourStageJoin>(&entry)) app.raceRide.stage = std::move(*stage);
  return std::holds_alternative<GroupRide>(entry);
}

// What the simulated riders know of a course, from its documents alone: a race is the same on every PC, whatever stage
// is loaded there. Without documents it is flat to them.
pv::RouteLine lineOf(const RouteProfile& course, double lengthM) {
  pv::RouteLine line;
  // Two zeros make a flat line of full length and keep the divisor below from being 0.
  const std::vector<float> heights = course.ele.size() > 1 ? course.ele : std::vector<float>(2);
  for (std::size_t i = 0; i < heights.size(); ++i) {
    // The heights are spread evenly: five over 8,000 m lie at 0, 2,000, 4,000, 6,000 and 8,000 m.
    const double at = lengthM * static_cast<double>(i) / static_cast<double>(heights.size() - 1);
    line.positions.push_back({static_cast<float>(at), heights[i], 0});
    line.distances.push_back(static_cast<float>(at));
  }
  return line;
}

void orderTimeTrial(App& app, RaceStart& start) {
  RaceRide& ride = app.raceRide;
  std::vector<std::string> field = start.riderIds;
  field.emplace_back(pv::tours::riderId);
  std::map<std::string, double> offsets;
  for (const auto& slot : timeTrialStartOrder(field, ride.standings.gc)) offsets[slot.id] = slot.startOffsetS;
  // The start order follows the standings, but the offsets are stored in the order of the field
  // with the rider last. The lines below and the time checks depend on that.
  for (const std::string& id : field) ride.startOffsets.push_back(offsets[id]);
  start.startOffsets.assign(ride.startOffsets.begin(), ride.startOffsets.end() - 1);
  start.playerStartOffset = ride.riderStartOffset = ride.startOffsets.back();
  ride.checks = TimeChecks(ride.stage->plan, app.rider.imperial());
}

void wearJerseys(App& app, RaceStart& start) {
  for (const auto& [kind, holder] : jerseyHolders(app.raceRide.standings)) {
    // Simulated riders get their jerseys through the start; the rider's own is made from the
    // present kit and given to the renderer.
    if (holder != pv::tours::riderId) {
      start.jerseys.emplace(holder, kind);
      continue;
    }
    const auto own = app.renderer->rider.kit;
    const pv::apparel::KitDesign jersey = pv::apparel::tourJersey(kind, own ? &*own : nullptr);
    app.renderer->setKitDesign(&jersey);
  }
}

void startStage(App& app, RaceStart& start) {
  RaceRide& ride = app.raceRide;
  TourStageJoin& stage = *ride.stage;
  // Read before the plan is replaced, since the new one has to be of the same sort.
  const bool timeTrial = stage.plan.timeTrial;
  // The join may have planned from length and ascent alone. Without a summary its plan stays.
  if (const auto road = summaryOf(ride.course ? *ride.course : app.rideSession.road().profile))
    stage.plan = planStage(*road, timeTrial ? pv::tours::Raced::TimeTrial : pv::tours::Raced::Together);
  start.seed = pv::tours::stageSeed(stage.seed, stage.stage);
  start.category = stage.category;
  start.riderIds = stage.riderIds;
  start.count = static_cast<std::int32_t>(stage.riderIds.size());
  // Computed before the next two steps, which take the start order and the jerseys from the
  // standings.
  if (!stage.earlier.empty()) ride.standings = computeStandings(stage.earlier);
  if (timeTrial) orderTimeTrial(app, start);
  wearJerseys(app, start);
  ride.pen.opensAtMs = wallMs() + penSeconds * 1000;
}

void startJoined(App& app, RaceStart& start) {
  const RaceJoin& race = *app.raceRide.race;
  start.seed = race.field.seed;
  start.category = race.field.category;
  start.count = race.field.count;
  start.solo = false;
  start.startAtMs = race.startsAtMs;
  start.hasStartAt = true;
  // A start that is past, or at most a second away, needs no pen.
  if (race.startsAtMs > wallMs() + 1000) app.raceRide.pen.opensAtMs = race.startsAtMs;
}

void startAlone(App& app, RaceStart& start) {
  const Options& options = app.options;
  // A field named in the options goes before the entry for a group ride.
  if (!options.raceBots.empty()) {
    start.seed = static_cast<std::uint32_t>(pv::toInt64(options.raceSeed));
    start.category = options.raceBots;
    start.count = options.raceCount;
    start.solo = !options.raceShared;
    start.groupRide = options.groupRide;
  } else {
    // The clock varies the seed, and the lowest bit keeps it from being 0.
    start.seed = static_cast<std::uint32_t>(platform::nowMs()) | 1;
    start.category = pv::races::categoryForWkg(app.rider.ftpW(), app.rider.kg());
    start.count = 10;
    start.groupRide = true;
  }
  if (options.pen) app.raceRide.pen.opensAtMs = wallMs() + penSeconds * 1000;
}

// Behind the simulated riders, who stand three in a row.
void takePlaceOnGrid(App& app, const RaceStart& start) {
  // A bare count is brought into 4 to 15, while a given list of riders counts as it is.
  const int others =
      start.riderIds.empty() ? std::clamp(start.count, 4, 15) : static_cast<int>(start.riderIds.size());
  // Six others fill (6 - 1) / 3 + 1 = 2 rows, which puts the rider at 19.5 - 5 = 14.5 m; fifteen
  // fill 5 rows and give 7 m. From eight rows on it is 0.
  const int rows = (std::max(others, 1) - 1) / 3 + 1;
  const double place = std::max(19.5 - 2.5 * rows, 0.0);
  if (app.stage->roadLine.length() - 1 > place) app.rideState.distanceM = place;
}

}  // namespace

void startRace(App& app) {
  RaceRide& ride = app.raceRide;
  // Clears just the part that belongs to one ride. The cast and the scorer's callbacks are members
  // of RaceRide itself and stay.
  static_cast<RaceOfRide&>(ride) = {};
  ride.commentary.beginRace();
  const bool groupRide = takeJoined(app);
  RaceStart start;
  std::optional<pv::RouteLine> line;  // of the whole course
  if (app.road.onCourse()) {
    const RouteProfile* course = app.worlds.profile(app.road.id());
    // Without a profile an empty one is kept, so that ride.course still marks a course; lineOf
    // makes it flat.
    ride.course = course ? *course : RouteProfile();
    app.road.measure(ride.course->stageLengths);
    line = lineOf(*ride.course, app.road.courseM());
  }
  if (ride.stage)
    startStage(app, start);
  else if (ride.race)
    startJoined(app, start);
  else if (!app.options.raceBots.empty() || groupRide)
    startAlone(app, start);
  else
    return app.company.endRace();

  ride.on = true;
  // Kept for the commentary, which starts later from the same seed.
  ride.seed = start.seed;
  start.fluidMotion = app.options.riderMotion >= 1;
  start.fullMotion = app.options.riderMotion >= 2;
  start.riderSizes = app.options.riderSize;
  const bool timeTrial = ride.stage && ride.stage->plan.timeTrial;
  // A time trial begins at the very start of the road, without a grid. A benchmark leaves the
  // rider's place alone.
  if (timeTrial) app.rideState.distanceM = 0;
  if (!timeTrial && app.options.benchSeconds <= 0) takePlaceOnGrid(app, start);
  start.personas = racePersonas(app);
  const bool raced =
      app.company.startRace(start, line ? *line : app.stage->roadLine);  // else the rider is alone
  app.log.event("race-bots", pv::Json::object()
                                 .set("category", start.category)
                                 .set("seed", static_cast<double>(start.seed))
                                 .set("count", start.count)
                                 .set("field", raced)
                                 .set("solo", start.solo)
                                 .set("race", ride.race ? ride.race->id : "")
                                 .set("group", start.groupRide)
                                 .set("fluid", start.fluidMotion)
                                 .set("size", start.riderSizes));
}

}  // namespace pvw
