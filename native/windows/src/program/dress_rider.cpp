#include "program/dress_rider.h"

#include "kit/kit_shelf.h"
#include "kit/rider_picture.h"
#include "kit/screens/kit_studio.h"
#include "program/app.h"
#include "program/stage_upload.h"
#include "pv/base/file.h"
#include "pv/races/field.h"
#include "worlds/world_folders.h"

namespace pvw {
namespace {

pv::RenderLook chosenLook(const LookChoices& chosen) {
  pv::RiderLook look;
  look.hair = chosen[5];
  look.hairStyle = chosen[6];
  look.skin = chosen[7];
  look.face = chosen[8];
  look.glasses = chosen[9];
  return pv::look::toRenderLook(look);
}

pv::float3 bodySize(const Options& options, const Rider& rider) {
  if (!options.riderSize) return {1, 1, 1};
  const pv::races::BodyFactors body =
      pv::races::bodyFactors(rider.kg(), options.riderHeight > 0 ? options.riderHeight : rider.heightCm());
  const auto scale = static_cast<float>(body.scale);
  return {scale, scale, scale * static_cast<float>(body.build)};
}

// False: there is nobody to show.
bool preparePreview(App& app) {
  if (!app.services.history.ready || app.options.noRider || !app.graphics.device.gpu) return false;
  if (app.riderPreview.started()) return true;
  measureGarments(app.ui, pv::parentFolder(riderModel(app.options)));
  RendererSetup renderer = rendererSetup(app.options, nullptr);
  renderer.wardrobe = app.graphics.wardrobe;
  renderer.shadowMapSize = 1024;
  app.riderPreview.start(app.graphics.device,
                         {.renderer = std::move(renderer),
                          .files = app.stores.makeOffline(),
                          .lookFile = pv::joinPath(looksFolder(app.options), "gpx-ribbon.json"),
                          .riderPath = riderModel(app.options)},
                         appearance(app));
  return true;
}

}  // namespace

RiderAppearance appearance(const App& app) {
  if (!app.services.history.ready || !app.options.kitDesign.empty()) return {};
  return {chosenLook(app.rider.settings().look), &app.services.kits.shown(),
          bodySize(app.options, app.rider)};
}

void dressRider(App& app) {
  if (!app.services.history.ready || !app.options.kitDesign.empty()) return;
  RiderAppearance rider = appearance(app);
  // The start of the stage has put a jersey on; it stays until the ride is over.
  const auto& worn = app.renderer->rider.kit;
  if (worn && !app.raceRide.jersey().empty()) rider.kit = &*worn;
  dress(*app.renderer, rider);
}

void updateRiderPreview(App& app, double seconds) {
  const KitPreviewRequest request = riderPictureWanted(app.ui);
  if (!request.shown || !preparePreview(app)) return;
  if (app.graphics.device.software && keepRiderPicture(app.ui)) return;
  const platform::gpu::Texture picture = app.riderPreview.draw(
      app.graphics.commands, request, appearance(app), pictureSwitches(app.options), seconds);
  if (picture) {
    setRiderPicture(app.ui, picture);
  } else if (app.riderPreview.failed()) {
    setRiderPictureMessage(
        app.ui, "The rider could not be shown here. Your kit is still saved and worn on the road.");
  }
}

void finishRiderPreview(App& app) {
  if (preparePreview(app)) app.riderPreview.finish();
}

}  // namespace pvw
