#include "app/frame.h"

#include <algorithm>

#include "app/app.h"
#include "app/bench.h"
#include "app/dress_rider.h"
#include "app/frame_loop.h"
#include "app/input_router.h"
#include "app/leave.h"
#include "platform/clock.h"
#include "ride/ride_frame.h"

namespace pvw {

void copyFrameTo(App& app, const platform::gpu::Texture& target) {
  const Targets& targets = app.renderer->targets;
  if (targets.width == target->width && targets.height == target->height)
    app.graphics.commands.copy(targets.resolve, target);
  else
    app.renderer->upscale(app.graphics.commands, target);
}

void drawInterface(App& app, double seconds, Ui::Background background) {
  updateRiderPreview(app, seconds);
  refreshViews(app);
  UiFrame view = frameView(app);
  app.ui.frame(view, seconds, background);
}

void drawPages(App& app, const platform::gpu::Texture& target, double seconds) {
  const bool land = app.ui.page == Page::Land && app.studio.editor.isOpen();
  if (land) app.studio.editor.draw(app.graphics.commands, target);
  drawInterface(app, seconds, land ? Ui::Background::Keep : Ui::Background::Clear);
}

void frameWithoutStage(App& app, double seconds) {
  if (app.run.uiOn) drawPages(app, app.graphics.device.surface.backBuffer(), seconds);
  present(app, true);
}

namespace {

// The part of a slow picture's time that no picture shows, in steps that the ride can take.
void rideUnseen(App& app, double& seconds) {
  for (; seconds > longestStep; seconds -= longestStep) {
    app.renderer->moveUnseen(app.rideState, longestStep);
    recordRide(app, longestStep);
  }
}

}  // namespace

void rideFrame(App& app, double seconds) {
  Graphics& graphics = app.graphics;
  const platform::gpu::Texture& picture = graphics.device.surface.backBuffer();
  const bool ridden = app.run.phase == Phase::riding;  // else the world editor shows the world
  double step = frameStep(seconds, graphics.display.refreshHz, app.run.vsync);
  if (!ridden) step = std::min(step, longestStep);
  if (!app.rideState.paused || !ridden) app.run.sceneClock += step;

  const double begun = platform::nowSeconds();
  beginMeasuredFrame(app, seconds);
  if (ridden) {
    updateStageStream(app);
    readRideSensors(app);
    rideUnseen(app, step);
  }
  changeSkyInTime(app);
  dressRider(app);
  graphics.passes.beginFrame();
  app.renderer->renderFrame(graphics.commands, app.rideState, step, static_cast<float>(app.run.sceneClock));
  if (ridden) recordRide(app, step);
  graphics.passes.mark("upscale");
  copyFrameTo(app, picture);
  graphics.passes.mark("ui");
  refreshReadout(app, seconds, begun);
  if (app.run.uiOn)
    drawInterface(app, std::min(longestStep, seconds), Ui::Background::Keep);
  else
    app.renderer->drawReadout(graphics.commands, picture, app.readout.text);
  const double now = platform::nowSeconds();
  endMeasuredFrame(app, now - begun);
  graphics.passes.endFrame();
  stepRenderScale(app, now, seconds);
  if (benchIsOver(app, now)) app.run.quitRequested = true;
  present(app, app.run.vsync);
  recordFigures(app, platform::nowSeconds());
}

void pumpWhileBusy(App& app) {
  constexpr double interval = 0.03;
  if (!app.window) return;  // a capture
  const double now = platform::nowSeconds();
  const double seconds = now - app.run.lastPump;
  if (seconds < interval) return;
  app.run.lastPump = now;
  takeUrgentInput(app);
  if (app.run.minimized) return;
  if (app.run.resizePending) {
    app.run.resizePending = false;
    if (!resizeTargets(app)) return quitUnasked(app);
  }
  frameWithoutStage(app, std::min(longestStep, seconds));
}

platform::DialogOwner dialogOwner(App& app) {
  return {app.window->native(), [&app] {
            pumpWhileBusy(app);
            return !app.run.quitRequested;
          }};
}

}  // namespace pvw
