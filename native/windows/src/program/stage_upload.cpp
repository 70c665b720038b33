#include "program/stage_upload.h"

#include <algorithm>
#include <cmath>

#include "picture/layers/creators.h"
#include "platform/clock.h"
#include "platform/folders.h"
#include "program/app.h"
#include "program/dress_rider.h"
#include "program/frame.h"
#include "program/renderer_setup.h"
#include "pv/base/file.h"
#include "pv/stage/birds.h"
#include "pv/stage/gates.h"
#include "ride/ride_gates.h"

namespace pvw {
namespace {

// Marks the climbs and the finish for a ride that begins on the stage of the program, with a start house and birds.
// Who builds in the world sees no gates: they can't be moved.
void putUpGates(App& app) {
  if (!hasGates(app)) return;
  const double length = app.stage->roadLine.length();
  pv::GateOptions gates =
      gatesOnTheWay(app.road.shape, app.road.hasNextStage() ? Finish::later : Finish::here);
  gates.withStart = true;
  gates.startDistance = static_cast<float>(std::clamp(app.road.startM(), 0.0, std::max(0.0, length - 1)));
  pv::buildGates(*app.stage, app.editing.worldOpen ? pv::GateOptions() : gates);
  pv::buildBirds(*app.stage, gates.climbs);
}

}  // namespace

std::string riderModel(const Options& options) {
  if (options.noRider) return "";
  return options.riderModelPath.empty() ? pv::joinPath(platform::exeDir(), "assets/cyclist.glb")
                                        : options.riderModelPath;
}

bool hasGates(const App& app) {
  return app.run.servicesStarted && app.options.benchSeconds <= 0;
}

bool loadStageIntoRenderer(App& app) {
  putUpGates(app);
  dressRider(app);
  Store& store = app.stores.ride();
  if (!app.renderer->uploadWorld(app.stage, store, riderModel(app.options), say)) return false;
  applyCreatorBatches(*app.renderer, app.rideEdits.takeBatches(), store);
  return true;
}

bool takeReadyStage(App& app, std::unique_ptr<Renderer> ready) {
  putUpGates(app);
  if (!ready) {  // a test: the renderer draws nothing
    app.renderer->world.stage = app.stage;
    return true;
  }
  if (!useRenderer(app, std::move(ready))) return app.errors.fail("resizing the render targets failed");
  if (hasGates(app)) app.renderer->refreshGates();
  dressRider(app);
  app.renderer->finishKit();
  applyCreatorBatches(*app.renderer, app.rideEdits.takeBatches(), app.stores.ride());
  return true;
}

void warmUpCard(App& app) {
  constexpr double quickMs = 20, patienceSeconds = 20;
  constexpr int quickFrames = 5;
  if (!app.graphics.device.gpu || app.graphics.device.software) return;
  if (app.options.benchSeconds > 0) return;  // which measures the card as it comes
  const double begun = platform::nowSeconds();
  int frames = 0, quick = 0;
  double firstMs = 0, slowestMs = 0, lastMs = 0;
  while (!app.run.quitRequested && quick < quickFrames && platform::nowSeconds() - begun < patienceSeconds) {
    const double frameBegun = platform::nowSeconds();
    app.renderer->renderAlone(app.graphics.commands, app.rideState, pictureSwitches(app.options), 0,
                              static_cast<float>(app.options.captureTimeS));
    if (app.graphics.commands.finish() != 0) return;  // the next present says that the card is lost
    lastMs = (platform::nowSeconds() - frameBegun) * 1000;
    quick = lastMs < quickMs ? quick + 1 : 0;
    slowestMs = std::max(slowestMs, lastMs);
    if (frames++ == 0) firstMs = lastMs;
    pumpWhileBusy(app);
  }
  pv::Json event = pv::Json::object();
  event.set("frames", frames).set("ms", std::round((platform::nowSeconds() - begun) * 1000));
  event.set("firstMs", std::round(firstMs)).set("slowestMs", std::round(slowestMs));
  event.set("lastMs", std::round(lastMs * 10) / 10).set("settled", quick >= quickFrames);
  app.log.event("gpu-warm", event);
}

}  // namespace pvw
