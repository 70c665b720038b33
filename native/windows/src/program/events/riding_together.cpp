#include "program/events/riding_together.h"

#include <algorithm>

#include "platform/folders.h"
#include "program/app.h"
#include "toolbox/servers.h"
#include "ui/ui_numbers.h"

namespace pvw {
namespace {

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

// Who joins hours before it begins may ride something else first.
void rememberGroupRide(App& app, const std::string& instance) {
  const SocialState& state = app.socialScreens.state;
  const auto ride = std::ranges::find(state.events, instance, &SocialEvent::instance);
  if (instance.empty() || ride == state.events.end()) return;
  const double opensAt = pv::social::roomOpensAt(*ride);
  if (opensAt <= serviceClock(state)) return;
  app.choice.join({.world = ride->world,
                   .room = {ride->world, instance, ride->title, ""},
                   .fromMs = opensAt - state.races.clockBehindMs});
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
  app.rooms.start(app.options.socialBase, app.options.offline);
}

std::vector<Click> roomClicks(App& app) {
  std::vector<Click> clicks = app.rooms.clicks();
  clicks.push_back({Action::Room, "group-ride", [&app](const UiAction& action) {
                      const auto ride = groupRide(app, action.text2);
                      if (!ride) return;
                      rememberGroupRide(app, pv::jsonStringOr(ride->ride["instance"], ""));
                      app.rooms.joinGroup(action, *ride);
                    }});
  return clicks;
}

void beginCompany(App& app, CompanyClock clock) {
  const pv::SceneData& stage = *app.stage;
  Multiplayer::RideContext context;
  context.world = app.road.world();
  context.worldVersion = stage.worldVersion;
  context.routeM = stage.roadLine.length();
  context.lapM = stage.roadLine.closes() ? context.routeM : 0;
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
