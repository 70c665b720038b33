#include "ride/company.h"

#include "app/app.h"
#include "app/servers.h"
#include "platform/folders.h"

namespace pvw {

void prepareCompany(App& app) {
  const Options& options = app.options;
  Multiplayer& company = app.multiplayer;
  company.serverUrl = options.mpUrl.empty() ? servers::multiplayer : options.mpUrl;
  company.simulatedRiders = options.simRiders;
  company.syntheticRiders = options.fakeRiders;
  company.instance = options.mpInstance;
  company.lodBias = options.mpLod;
  company.folder = platform::dataFolder();
  company.loadChoice();
}

void beginCompany(App& app, CompanyClock clock) {
  const pv::SceneData& stage = *app.stage;
  Multiplayer::RideContext context;
  context.world = app.options.worldId;
  context.worldVersion = stage.worldVersion;
  context.routeM = stage.roadLine.length();
  context.pumped = clock == CompanyClock::pumped;
  const AccountClient* account = app.services.account.get();
  context.signedIn = account && account->isSignedIn() && !app.options.offline;
  app.multiplayer.simulatedRiders = app.options.simRiders;  // developers change it between rides
  app.multiplayer.beginRide(*app.renderer, app.rideState, context);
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
  const char* label = app.multiplayer.enabled ? "Multiplayer on" : "Multiplayer off";
  app.log.event("tap", pv::Json::object().set("label", label));
}

}  // namespace pvw
