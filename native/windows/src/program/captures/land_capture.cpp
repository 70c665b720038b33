/*
 * Draws a sample land in the land editor, without its window's usual screens, and hands the
 * picture to a capture run. A road is laid through the wood, the forest is given a limited time to
 * come, and one frame is drawn into a texture as large as the window. What was drawn is counted
 * into the report, and the run's finish gives the exit code whether or not the drawing succeeded.
 */
#include "platform/clock.h"
#include "program/app.h"
#include "program/captures/capture_run.h"
#include "program/captures/captures.h"
#include "program/measure/report.h"
#include "studio/land_editor.h"
#include "studio/sample_land.h"

namespace pvw {
namespace {

constexpr double patience = 20;  // seconds

// Metres from the land's south-western corner.
const pv::tile::Path throughTheWood = {{4300, 3900}, {4750, 4450}, {5150, 4700}, {5000, 5000},
                                       {4800, 5300}, {5200, 5700}, {5900, 6000}, {6500, 6700}};

// Returns the counts for the report, or an empty value when the texture or the view can't be made.
pv::Json drawLand(App& app, CaptureRun& run) {
  Graphics& graphics = app.graphics;
  platform::gpu::Texture picture;
  const platform::gpu::TextureDesc desc = {.name = "land",
                                           .width = graphics.window.width,
                                           .height = graphics.window.height,
                                           .format = platform::gpu::Format::bgra8,
                                           .target = true};
  // State and view are declared before the editor that is built on them, so they are destroyed
  // after it.
  TileStudioView state;
  TileView view;
  view.still = true;
  if (graphics.device.check(graphics.device.gpu.makeTexture(desc, picture), "land picture")) return {};
  if (!view.init(graphics.device.gpu, "")) return app.errors.fail("the land view: " + view.error), pv::Json();

  LandEditor editor(state, view, app.log);
  editor.setViewSize(desc.width, desc.height);
  pv::tile::LoadedTile land = sampleLand("temperate", platform::wallSeconds());
  // The road is replaced while the land is still held here: open takes it over by move, and it
  // mustn't be used afterwards.
  land.doc.road.points = pv::tile::smoothRoad(throughTheWood, false, 10);
  editor.open(std::move(land));
  // A failure to get the forest's cards doesn't end the capture. The text goes into the report,
  // and the frame is drawn with what there is.
  const std::string cardError = showSampleForest(editor, app.stores.loader(), patience);
  editor.draw(graphics.commands, picture);
  // The commands are submitted before the picture is taken, as until then the texture doesn't hold
  // the drawing.
  graphics.commands.submit();
  run.takePicture(picture);
  // Cones count as trees too, so only a frame with neither is an error. The counts are those of
  // the draw above.
  if (view.cardsDrawn() + view.conesDrawn() == 0) app.errors.fail("no tree was drawn");
  return pv::Json::object()
      .set("cards", view.cardsDrawn())
      .set("cones", view.conesDrawn())
      .set("kinds", view.cardKinds())
      .set("error", cardError);
}

}  // namespace

int runLandCapture(App& app) {
  CaptureRun run(app, {});
  pv::Json land;
  if (run.startRenderer()) land = drawLand(app, run);
  return run.finish(diagnosticsReport(app, "capture").set("land", land));
}

}  // namespace pvw
