#include "program/start_social.h"

#include "platform/clipboard.h"
#include "platform/clock.h"
#include "platform/folders.h"
#include "platform/system.h"
#include "platform/web_page.h"
#include "program/app.h"
#include "program/events/home_actions.h"
#include "program/made_worlds.h"
#include "program/open_training.h"
#include "program/world_change.h"
#include "pv/base/format.h"
#include "pv/base/text.h"
#include "pv/base/url.h"
#include "pv/social/race.h"
#include "pv/training/program.h"
#include "races/road_summary.h"
#include "races/stage_join.h"
#include "ui/navigation.h"
#include "worlds/world_page.h"
#include "worlds/world_pictures.h"

namespace pvw {
namespace {

// Null for a world that is not in the catalogue.
const pv::WorldEntry* findWorld(const App& app, const std::string& id) {
  const std::int32_t index = app.worlds.list.indexOf(id);
  return index < 0 ? nullptr : &app.worlds.list.worlds[static_cast<std::size_t>(index)];
}

std::string worldLine(const App& app, const std::string& id) {
  if (!findWorld(app, id)) return "";
  const KnownRoads::Figures road = app.knownRoads.figures(id);
  return pv::distanceText(road.lengthM, app.rider.imperial(), 1) + "  ·  ↑ " +
         pv::heightText(road.ascentM, app.rider.imperial());
}

int worldPicture(App& app, const std::string& id) {
  const pv::WorldEntry* world = findWorld(app, id);
  if (world && world->smallPicture < 0) requestWorldPicture(app.worlds, *world, PictureSize::small);
  return world ? world->smallPicture : -1;
}

std::vector<SocialChoice> worldChoices(const App& app) {
  std::vector<SocialChoice> choices;
  for (const pv::WorldEntry& world : app.worlds.list.worlds)
    if (!world.virtualWorld && !world.part) choices.push_back({world.id, world.title});
  return choices;
}

bool showWorld(App& app, const std::string& id) {
  const std::int32_t index = app.worlds.list.indexOf(id);
  if (index < 0 || app.run.phase != Phase::home) return false;
  openWorldPage(app.worlds, app.ui, index);
  return true;
}

void joinEvent(App& app, const std::string& world, const std::string& instance) {
  if (!findWorld(app, world) || app.run.phase != Phase::home) return;
  app.log.event("tap",
                pv::Json::object().set("label", instance.empty() ? "Event: open the road" : "Event: join"));
  app.log.event("event-open", pv::Json::object().set("world", world).set("room", !instance.empty()));
  app.choice.join({.world = world, .room = {world, instance, "Event ride", ""}});
  showWorld(app, world);
}

void joinRace(App& app, const Joined& joined) {
  if (!findWorld(app, joined.world) || app.run.phase != Phase::home) return;
  const RaceJoin& race = *joined.raceJoin();
  app.log.event("tap", pv::Json::object().set("label", "Race: join"));
  app.choice.join(joined);
  app.log.event("race-open", pv::Json::object()
                                 .set("race", race.id)
                                 .set("category", race.field.category)
                                 .set("bots", race.field.count));
  showWorld(app, joined.world);
}

void joinTourStage(App& app, const pv::social::SocialTour& tour, int stage, const std::string& category,
                   const std::vector<pv::tours::StageResult>& earlier) {
  if (stage < 0 || stage >= static_cast<int>(tour.stages.size()) || app.run.phase != Phase::home) return;
  const std::string world = tour.stages[static_cast<std::size_t>(stage)].world;
  if (!findWorld(app, world)) return app.ui.tell("This stage's road is not on this PC's list yet.");
  TourStageJoin join = stageJoin(tour, stage, category, earlier, app.knownRoads, app.raceRide.cast());
  const std::string title = join.tourTitle + " · Stage " + std::to_string(stage + 1);
  app.choice.join({.world = world,
                   .room = {.world = world, .instance = {}, .title = title, .code = {}},
                   .race = std::move(join)});
  app.log.event("tour-open",
                pv::Json::object().set("tour", tour.id).set("stage", stage).set("category", category));
  showWorld(app, world);
}

std::vector<pv::races::Persona> simulatedRiders(App& app, const pv::races::RaceField& field) {
  const std::vector<pv::races::Persona>& cast = app.raceRide.cast();
  std::vector<pv::races::Persona> riders;
  for (const std::string& id : pv::races::drawField(field.seed, field.category, field.count, cast))
    riders.push_back(*pv::races::findPersona(cast, id));
  return riders;
}

void rideTogether(App& app, const std::string& world) {
  if (app.worlds.list.indexOf(world) < 0 || app.run.phase != Phase::home) return;
  app.log.event("tap", pv::Json::object().set("label", "Group ride"));
  rideWorld(app, {.kind = Action::Ride, .id = world, .text = "group"});
}

void openRoad(App& app, const std::string& id) {
  const int road = app.roads.find(id);
  if (road >= 0 && app.run.phase == Phase::home) app.ui.openRoad(id);
}

bool hasTraining(const Workouts& workouts, const pv::Json& document) {
  if (const auto workout = pv::workoutFromJson(document, platform::randomBytes))
    return workouts.hasWorkoutHash(workout->hash);
  const auto plan = pv::Program::fromJson(document, platform::randomBytes);
  return plan && workouts.hasPlan(*plan);
}

std::vector<SocialChoice> ownTraining(const Workouts& workouts) {
  std::vector<SocialChoice> own;
  for (const PlanRow& plan : workouts.planShelf.planRows)
    if (plan.own) own.push_back({plan.id, plan.title});
  for (const WorkoutRow& workout : workouts.shelf.workoutRows)
    if (workout.source == 0) own.push_back({workout.id, workout.title});
  return own;
}

bool isBuilt(const std::string& world) {
  return world.starts_with("gen-");
}

// Worlds that were built for riders' roads: the rider's own, then those that others share in the rider's
// groups.
std::vector<OwnWorldEntry> roadWorlds(const App& app) {
  std::vector<OwnWorldEntry> worlds;
  const SocialState& social = app.socialScreens.state;
  for (const BuiltRoad& road : social.built.roads) {
    const OwnWorldEntry whole = {.id = road.id,
                                 .title = road.title,
                                 .subtitle = "Built from your road",
                                 .distanceM = road.distanceM,
                                 .ascentM = road.ascentM,
                                 .owner = "you",
                                 .packages = road.parts};
    worlds.push_back(whole);
    for (std::size_t i = 0; i < road.parts.size(); ++i)
      worlds.push_back(
          {.id = road.parts[i],
           .title = road.title + pv::formatString(" · part %zu of %zu", i + 1, road.parts.size()),
           .subtitle = whole.subtitle,
           .owner = "you",
           .part = true});
  }
  for (const CreationRow& made : social.creations.rows)
    if (made.isWorld && isBuilt(made.worldId))
      worlds.push_back({.id = made.worldId, .title = made.title, .subtitle = made.audience, .owner = "you"});
  for (const pv::social::TourRoad& road : social.tours.roads)
    if (isBuilt(road.world))
      worlds.push_back({.id = road.world,
                        .title = road.title,
                        .subtitle = road.mine ? "Built by you" : "Built by " + road.creatorName,
                        .owner = road.mine ? "you" : road.creatorName});
  return worlds;
}

void lendCreations(App& app, SocialHost& host) {
  Workouts& workouts = app.services.workouts;
  host.roads = routesFolder();
  host.roadsChanged = [&app] { app.roads.reload(); };
  host.openRoad = [&app](const std::string& id) { openRoad(app, id); };
  host.ownTraining = [&workouts] { return ownTraining(workouts); };
  host.rideBuiltWorld = [&app](const pv::social::WorldBuild& build) {
    if (!findWorld(app, build.ridden())) {
      app.socialScreens.refresh({SocialList::Creations});
      app.ui.tell("Your road is ready: it is being added to Ride, under your worlds.");
    }
    openMadeWorld(app, build.ridden(), MadeFrom::road);
  };
  host.training = [&workouts](const std::string& id) { return workouts.documentOf(id); };
  host.hasTraining = [&workouts](const pv::Json& document) { return hasTraining(workouts, document); };
  host.keepTraining = [&workouts](const pv::Json& document, const std::string& by) {
    return workouts.ready ? workouts.keepShared(document, by) : "Your workouts could not be opened.";
  };
}

std::string simulatedRiderName(App& app, const std::string& id) {
  const pv::races::Persona* rider = pv::races::findPersona(app.raceRide.cast(), id);
  return rider ? rider->name : id;
}

bool measureStage(const App& app, pv::social::TourStage& stage) {
  if (!findWorld(app, stage.world)) return false;
  const KnownRoads::Figures road = app.knownRoads.figures(stage.world);
  stage.distanceM = road.lengthM;
  stage.gainM = road.ascentM;
  return road.lengthM > 0;
}

std::optional<pv::tours::Summary> tourSummary(App& app, const std::string& id) {
  if (!findWorld(app, id)) return {};
  const KnownRoad road = app.knownRoads.road(id, Urgency::next);
  return road.profile ? summaryOf(*road.profile) : std::nullopt;
}

}  // namespace

SocialHost makeSocialHost(App& app) {
  SocialHost host;
  if (!pv::parseBaseUrl(app.options.apiBase).none()) host.webBase = app.options.apiBase;
  host.rider = &app.rider;
  host.knownRoads = &app.knownRoads;
  host.mayAskAgain = [&app] { return mayAskAgain(app); };
  host.hasWorld = [&app](const std::string& id) { return findWorld(app, id) != nullptr; };
  host.worldName = [&app](const std::string& id) { return app.knownRoads.titleOf(id, ""); };
  host.worldLine = [&app](const std::string& id) { return worldLine(app, id); };
  host.worldPicture = [&app](const std::string& id) { return worldPicture(app, id); };
  host.worldChoices = [&app] { return worldChoices(app); };
  host.openWorld = [&app](const std::string& id) { showWorld(app, id); };
  host.rideWorld = [&app](const std::string& id) { rideTogether(app, id); };
  host.joinEvent = [&app](const std::string& world, const std::string& room) { joinEvent(app, world, room); };
  lendCreations(app, host);
  host.simulatedRiders = [&app](const pv::races::RaceField& field) { return simulatedRiders(app, field); };
  host.joinRace = [&app](const Joined& joined) { joinRace(app, joined); };
  host.simulatedRiderName = [&app](const std::string& id) { return simulatedRiderName(app, id); };
  host.measureStage = [&app](pv::social::TourStage& stage) { return measureStage(app, stage); };
  host.tourSummary = [&app](const std::string& id) { return tourSummary(app, id); };
  host.rideTourStage = [&app](const auto& tour, int stage, const std::string& category, const auto& earlier) {
    joinTourStage(app, tour, stage, category, earlier);
  };
  host.copyText = platform::setClipboardText;
  host.openUrl = [](const std::string& address) { platform::openWebPage(address); };
  host.guidelinesAcknowledged = [&rider = app.rider] { return rider.settings().communityGuidelines; };
  host.acknowledgeGuidelines = [&rider = app.rider] {
    rider.change([](RiderSettings& settings) { settings.communityGuidelines = true; });
  };
  host.logEvent = [&app](const std::string& name, const pv::Json& fields) { app.log.event(name, fields); };
  return host;
}

void startSocialScreens(App& app) {
  const Options& options = app.options;
  const bool webStudio = !pv::parseBaseUrl(options.studioBase).none();
  app.socialScreens.host = makeSocialHost(app);
  app.front.ownWorlds.push_back([&app] { return roadWorlds(app); });
  app.socialScreens.start(
      {options.socialBase, webStudio ? options.studioBase : "", platform::dataFolder(), options.offline});
}

}  // namespace pvw
