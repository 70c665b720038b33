#include "program/events/road_actions.h"

#include "platform/dialogs.h"
#include "program/app.h"
#include "program/events/open_file.h"
#include "program/world_change.h"
#include "pv/route/road_share.h"
#include "ui/ui_numbers.h"

namespace pvw {
namespace {

pv::Json tap(const char* label) {
  return pv::Json::object().set("label", label);
}

void chooseGpx(App& app) {
  app.log.event("tap", tap("Ride your GPX"));
  if (app.run.phase != Phase::home) return;
  const platform::Chosen chosen = platform::openFiles(
      app.dialogs, "Ride your GPX", {{"GPX routes (*.gpx)", {"*.gpx"}}, {"All files (*.*)", {"*.*"}}},
      platform::Choose::one);
  if (chosen.noDialog) app.ui.tell(platform::noDialogButDropText);
  if (!chosen.paths.empty()) importGpx(app, chosen.paths.front());
}

void rideRoad(App& app, const std::string& id, double fromM) {
  if (app.run.phase != Phase::home) return;
  app.log.event("tap", tap("Ride now").set("route", id));
  startRide(app, {.road = id, .startM = fromM});
}

void renameRoad(App& app, const std::string& id, const std::string& name) {
  if (!pv::renameRoute(routesFolder(), id, name)) return;
  app.log.event("gpx-renamed", pv::Json::object().set("route", id));
  app.roads.reload();
}

void deleteRoad(App& app, const std::string& id) {
  const pv::ShareRecord shared = pv::readShareRecord(routesFolder(), id);
  const bool gone = pv::deleteRoute(routesFolder(), id);
  if (gone && shared.sharedBy.empty()) app.socialScreens.withdrawals.add(shared.shareId, shared.rider);
  app.log.event("gpx-deleted", pv::Json::object().set("route", id).set("ok", gone));
  app.roads.reload();
  if (!gone) app.ui.tell("The route could not be removed from " + routesFolder() + ".");
}

}  // namespace

void handleRoadAction(App& app, const UiAction& action) {
  const std::string& id = action.id;
  const bool road = app.roads.find(id) >= 0;
  switch (action.kind) {
    case Action::OpenGpx:
      return chooseGpx(app);
    case Action::RoadOpened:
      return app.log.event("tap", tap("GPX route").set("route", id));
    case Action::YourRoads:
      return app.log.event("tap", tap("Your roads"));
    case Action::RideRoad:
      return road ? rideRoad(app, id, action.value) : void();
    case Action::RenameRoad:
      return road ? renameRoad(app, id, action.text) : void();
    case Action::DeleteRoad:
      return road ? deleteRoad(app, id) : void();
    default:
      return;
  }
}

}  // namespace pvw
