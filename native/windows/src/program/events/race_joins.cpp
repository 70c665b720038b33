/*
 * Enters the rider for a race or a tour's stage and opens the world's page; the ride itself begins
 * later. Both joins first check that the rider is on the start pages and that the world is listed,
 * then join a room and leave the entry with app.road, where the start of the ride takes it. A
 * stage also gets a first plan and a field drawn from the cast.
 */
#include <utility>

#include "home/front_page.h"
#include "platform/folders.h"
#include "program/app.h"
#include "program/events/race_ride.h"
#include "pv/base/file.h"
#include "pv/social/tour.h"
#include "pv/world/files.h"
#include "races/road_summary.h"

namespace pvw {
namespace {

pv::tours::StagePlan planOf(const App& app, const pv::WorldEntry& world, bool timeTrial) {
  const RouteProfile* road = app.worlds.profile(world.id);
  std::optional<pv::tours::Summary> summary = road ? summaryOf(*road) : std::nullopt;
  // Length and ascent from the list of worlds have to do, so this plan knows of no climbs.
  if (!summary) {  // the start of the ride plans anew
    summary.emplace();
    summary->totalDistance = world.distanceM;
    summary->elevationGain = world.ascentM;
  }
  return planStage(*summary, timeTrial ? pv::tours::Raced::TimeTrial : pv::tours::Raced::Together);
}

}  // namespace

const std::vector<pv::races::Persona>& racePersonas(App& app) {
  RaceRide& ride = app.raceRide;
  // Marked as read before the attempt, so a file that is missing or broken is tried and logged
  // once, and the cast stays empty.
  if (std::exchange(ride.castRead, true)) return ride.cast;
  ride.cast =
      pv::races::readPersonas(pv::readJsonFile(pv::joinPath(platform::exeDir(), "assets/personas.json")));
  if (ride.cast.empty())
    app.log.event("race-bots", pv::Json::object().set("error", "assets/personas.json not read"));
  return ride.cast;
}

void joinRace(App& app, const RaceJoin& race, const std::string& room) {
  const std::int32_t index = app.worlds.list.indexOf(race.world);
  // Checked before anything changes, so a refused join leaves the room and the entry as they were.
  if (index < 0 || app.run.phase != Phase::home) return;
  app.log.event("tap", pv::Json::object().set("label", "Race: join"));
  app.rooms.join(
      {.world = race.world, .instance = room, .title = race.title + " · " + race.field.category, .code = {}});
  app.road.enter(race);
  app.log.event("race-open", pv::Json::object()
                                 .set("race", race.id)
                                 .set("category", race.field.category)
                                 .set("bots", race.field.count));
  openWorldPage(app.worlds, app.ui, index);
}

void joinTourStage(App& app, const pv::social::SocialTour& tour, int stage, const std::string& category,
                   const std::vector<pv::tours::StageResult>& earlier) {
  // The range is checked first, because stage is the index into the tour's stages below.
  if (stage < 0 || stage >= static_cast<int>(tour.stages.size()) || app.run.phase != Phase::home) return;
  const pv::social::TourStage& road = tour.stages[static_cast<std::size_t>(stage)];
  const std::int32_t index = app.worlds.list.indexOf(road.world);
  if (index < 0) return app.ui.tell("This stage's road is not on this PC's list yet.");
  TourStageJoin join;
  join.tourId = tour.id;
  join.tourTitle = tour.title;
  join.world = road.world;
  join.stage = stage;
  join.stageCount = static_cast<int>(tour.stages.size());
  join.category = category;
  join.seed = static_cast<std::uint32_t>(tour.seed);
  join.plan = planOf(app, app.worlds.list.worlds[static_cast<std::size_t>(index)], road.timeTrial);
  constexpr int simulatedRiders = 15;
  // Drawn with the tour's seed and not the stage's, so that the same category and cast give the
  // same 15 riders in each stage and their times can be added up.
  join.riderIds = pv::races::drawField(join.seed, category, simulatedRiders, racePersonas(app));
  join.earlier = earlier;
  app.rooms.join({.world = join.world,
                  .instance = {},
                  .title = join.tourTitle + " · Stage " + std::to_string(stage + 1),
                  .code = {}});
  // The entry is moved away here, so the room above has to take its world and title first.
  app.road.enter(std::move(join));
  app.log.event("tour-open",
                pv::Json::object().set("tour", tour.id).set("stage", stage).set("category", category));
  openWorldPage(app.worlds, app.ui, index);
}

}  // namespace pvw
