#include "program/captures/share_card.h"

#include <algorithm>

#include "program/app.h"
#include "program/captures/card_view.h"
#include "program/renderer_setup.h"
#include "pv/base/file.h"
#include "pv/world/files.h"
#include "worlds/world_pictures.h"

namespace pvw {
namespace {

constexpr double clearAir = 0.3;  // of the world's haze

pv::Json vector(const pv::double3& at) {
  return pv::Json::array().push(at.x).push(at.y).push(at.z);
}

pv::Json describe(const CardView& view) {
  return pv::Json::object()
      .set("stationM", view.stationM)
      .set("azimuthDeg", view.azimuthDeg)
      .set("pitchDeg", view.pitchDeg)
      .set("score", view.score)
      .set("eye", vector(view.eye))
      .set("target", vector(view.target))
      .set("relief", view.relief)
      .set("skyline", view.skyline)
      .set("depth", view.depth)
      .set("facing", view.facing)
      .set("road", view.road)
      .set("sky", view.sky)
      .set("reliefM", view.reliefM)
      .set("roadM", view.roadM)
      .set("horizonM", view.horizonM);
}

bool takeView(App& app, const CardView& view, Picture& picture) {
  const auto narrow = [](const pv::double3& at) {
    return pv::float3{static_cast<float>(at.x), static_cast<float>(at.y), static_cast<float>(at.z)};
  };
  Renderer& renderer = *app.renderer;
  PictureSwitches switches = pictureSwitches(app.options);
  switches.pinned = PinnedCamera{narrow(view.eye), narrow(view.target), static_cast<float>(cardFovDeg),
                                 static_cast<float>(clearAir)};
  pv::Ride ride = app.rideState;
  ride.distanceM = std::max(view.stationM, 0.0);
  ride.paused = true;
  for (int frame = 0; frame < 2; ++frame) {
    renderer.renderAlone(app.graphics.commands, ride, switches);
    app.graphics.commands.submit();
  }
  return renderer.readback(app.graphics.commands, picture.rgba, picture.width, picture.height);
}

}  // namespace

ShareCard takeShareCard(App& app) {
  ShareCard card;
  const std::vector<CardView> views = findCardViews(buildRouteViewInput(*app.stage, clearAir), 1);
  if (views.empty())
    card.error = "card shot: the world offers no view (no ground under the route, or a route too short)";
  else if (!takeView(app, views[0], card.picture))
    card.error = "card shot: readback failed";
  if (!card.error.empty()) return card;
  card.description = pv::Json::object()
                         .set("world", app.road.world())
                         .set("version", app.stage->worldVersion)
                         .set("width", card.picture.width)
                         .set("height", card.picture.height)
                         .set("fovY", cardFovDeg)
                         .set("view", describe(views[0]));
  return card;
}

void keepMadeCard(App& app) {
  constexpr std::uint32_t width = 1600, height = 900;
  if (!app.graphics.device.gpu) return;  // nobody looks: a test
  Worlds& worlds = app.worlds;
  const std::string& id = app.road.id();  // of a long road the whole one's: its parts are on no page
  const pv::WorldEntry* world = worlds.list.find(id);
  if (!worlds.store || !world || !world->virtualWorld) return;
  const std::string path = madeCardPath(worlds, id);
  const pv::Json before = pv::readJsonFile(path + ".json");
  const bool ofThisWorld = pv::jsonStringOr(before["world"], "") == app.road.world();
  if (before && (!ofThisWorld || pv::jsonStringOr(before["version"], "") == app.stage->worldVersion)) return;

  const std::uint32_t oldWidth = app.renderer->targets.width, oldHeight = app.renderer->targets.height;
  if (!app.renderer->setOutputSize(width, height)) return;
  const ShareCard card = takeShareCard(app);
  const bool restored = app.renderer->setOutputSize(oldWidth, oldHeight);
  const std::string why = card.error.empty() ? cardPictureFault(card.picture.rgba) : card.error;
  const bool kept = why.empty() && writePicture(path, card.picture) &&
                    pv::writeFileAtomically(path + ".json", card.description.dump(2));
  app.log.event("card-shot", pv::Json::object().set("world", id).set("ok", kept && restored).set("why", why));
  if (!kept) return;
  for (const char* asked : {"ML:", "MS:"}) worlds.asked.erase(asked + id);  // the pages take the new one
  requestWorldPicture(worlds, *world, PictureSize::large);
  requestWorldPicture(worlds, *world, PictureSize::small);
}

}  // namespace pvw
