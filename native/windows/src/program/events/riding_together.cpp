#include "program/events/riding_together.h"

#include <algorithm>

#include "home/front_page.h"
#include "platform/clipboard.h"
#include "platform/folders.h"
#include "program/app.h"
#include "program/world_change.h"
#include "pv/route/gpx_import.h"
#include "social/road_sharing.h"
#include "toolbox/servers.h"
#include "worlds/world_page.h"

namespace pvw {
namespace {

std::vector<std::string> ridableWorlds(const App& app) {
  std::vector<std::string> ids;
  for (const pv::WorldEntry& world : app.worlds.list.worlds) ids.push_back(world.id);
  for (const RouteEntry& road : app.roads.all()) ids.push_back(road.id);
  return ids;
}

void showWorldPage(App& app, const std::string& id, RoomsHost::RoadList roads) {
  if (roads == RoomsHost::RoadList::Grown) app.roads.reload();
  // The answer may come when the rider has long begun something else.
  if (!app.ui.mayInterrupt() && app.ui.topSheet() != Sheet::JoinRide)
    return app.ui.tell("You have joined the ride on " + app.knownRoads.titleOf(id) +
                           ". Open its page when you are done here.",
                       Ui::Told::OverSheetsToo);
  if (!pv::isGpxWorldId(id)) {
    const std::int32_t index = app.worlds.list.indexOf(id);
    return index < 0 ? void() : openWorldPage(app.worlds, app.ui, index);
  }
  if (app.roads.find(id) >= 0) app.ui.openRoad(id);
}

std::optional<GroupRideToJoin> groupRide(const App& app, const std::string& id) {
  const pv::social::GroupView& open = app.socialScreens.state.open;
  const auto ride = std::ranges::find(open.rides, id, &pv::social::GroupRide::id);
  if (ride == open.rides.end()) return {};
  pv::Json fields = pv::Json::object();
  fields.set("id", ride->id)
      .set("title", ride->title)
      .set("world", ride->world)
      .set("instance", ride->instance);
  return GroupRideToJoin{fields, !open.group.role.empty() || open.group.admin, ride->sharedId, ride->sharedBy,
                         ride->worldName};
}

// Roads of the rider's own go along with the ride.
RoomDesk roadDesk(const App& app) {
  const RoadShelf shelf = shelfOf(routesFolder(), &app.rider);
  RoomDesk desk;
  desk.publishRoad = [shelf](SocialClient& client, const std::string& session, const std::string& road) {
    return publishRoad(client, session, shelf, road);
  };
  desk.keepRoad = [shelf](SocialClient& client, const std::string& session, const RoomDesk::Offer& offer) {
    return fetchRoad(client, session, shelf, offer);
  };
  return desk;
}

}  // namespace

void prepareCompany(App& app) {
  const Options& options = app.options;
  Multiplayer& company = app.multiplayer;
  company.serverUrl = options.mpUrl.empty() ? servers::multiplayer : options.mpUrl;
  company.simulatedRiders = options.simRiders;
  company.syntheticRiders = options.fakeRiders;
  company.instance = options.mpInstance;
  company.lodBias = options.mpLod;
  app.choice.load(platform::dataFolder());
}

void startRooms(App& app) {
  RoomsHost& host = app.rooms.host;
  host.rider = &app.rider;
  host.worlds = [&app] { return ridableWorlds(app); };
  host.worldName = [&app](const std::string& world) { return app.knownRoads.titleOf(world); };
  host.openWorld = [&app](const std::string& world, RoomsHost::RoadList roads) {
    showWorldPage(app, world, roads);
  };
  host.groupRide = [&app](const std::string& id) { return groupRide(app, id); };
  host.copyText = platform::setClipboardText;
  host.logEvent = [&app](const std::string& name, const pv::Json& fields) { app.log.event(name, fields); };
  app.rooms.start(app.options.socialBase, app.options.offline);
}

std::vector<Click> roomClicks(App& app) {
  std::vector<Click> clicks = app.rooms.clicks(app.ui);
  for (Click& click : clicks)
    click.act = [&app, act = std::move(click.act)](const UiAction& action) {
      app.rooms.roads = roadDesk(app);  // for this request's worker
      act(action);
    };
  return clicks;
}

void beginCompany(App& app, CompanyClock clock) {
  const pv::SceneData& stage = *app.stage;
  Multiplayer::RideContext context;
  context.world = app.road.world();
  context.worldVersion = stage.worldVersion;
  context.routeM = stage.roadLine.length();
  context.pumped = clock == CompanyClock::pumped;
  context.signedIn = app.rider.signedIn() && !app.options.offline;
  context.rider = context.signedIn ? &app.rider : nullptr;
  app.multiplayer.simulatedRiders = app.options.simRiders;  // developers change it between rides
  app.renderer->others.lodBias = app.multiplayer.lodBias;
  app.multiplayer.beginRide(app.company, app.rideState, context);
  const pv::social::RoomChoice& room = app.multiplayer.room();
  if (!room.joinedRide && !room.quiet && app.options.mpInstance.empty()) return;
  app.log.event("mp-room", pv::Json::object()
                               .set("world", context.world)
                               .set("version", context.worldVersion)
                               .set("room", room.instance)
                               .set("private", room.joinedRide)
                               .set("quiet", room.quiet));
}

void logCompany(App& app) {
  for (const RoomEvent& event : app.multiplayer.takeEvents()) {
    pv::Json fields = pv::Json::object();
    for (const auto& [name, value] : event.fields) fields.set(name, value);
    app.log.event(event.name, fields);
  }
}

void logRoomFigures(App& app, double fps) {
  const pv::Json block = app.multiplayer.statusBlock(app.renderer->others.placements.size(), fps);
  if (block) app.log.event("mp", block);
}

void toggleCompany(App& app, const UiAction&) {
  app.multiplayer.toggle();
  const char* label = app.multiplayer.on() ? "Multiplayer on" : "Multiplayer off";
  app.log.event("tap", pv::Json::object().set("label", label));
}

}  // namespace pvw
