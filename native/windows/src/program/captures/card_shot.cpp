#include "picture/frame_statistics.h"
#include "program/app.h"
#include "program/captures/capture_run.h"
#include "program/captures/captures.h"
#include "program/captures/card_view.h"
#include "program/captures/share_card.h"
#include "pv/base/file.h"

// A world's share card: its best view, without a rider.
namespace pvw {
int runCardShot(App& app) {
  const std::string& path = app.options.capturePath;
  CaptureRun run(app, {});
  pv::Json report = pv::Json::object().set("world", app.road.world());
  std::string error, fault;
  double lumaStd = 0;
  bool written = false;
  if (run.startRenderer() &&
      app.renderer->setOutputSize(app.graphics.window.width, app.graphics.window.height) && run.loadWorld()) {
    const ShareCard card = takeShareCard(app);
    error = card.error;
    if (error.empty()) {
      report = card.description;
      fault = cardPictureFault(card.picture.rgba, &lumaStd);
      written = writePicture(path, card.picture);
    }
  }
  const auto drawn = [&](const char* pass) {
    return app.renderer ? drawsOf(app.renderer->drawStats, pass) : 0;
  };
  const bool plants = app.stage && !app.stage->cardBatches.empty();
  const bool ok = written && fault.empty() && drawn("rider") == 0 && drawn("riderShadow") == 0 &&
                  drawn("terrain") > 0 && (!plants || drawn("cards") > 0);
  pv::Json errors = pv::Json::array();
  for (const std::string& text : app.errors.all()) errors.push(text);
  report.set("lumaStd", lumaStd).set("why", fault).set("error", error);
  report.set("terrain", drawn("terrain"))
      .set("cards", drawn("cards"))
      .set("riderShadow", drawn("riderShadow"));
  const bool restored = app.renderer && app.renderer->targets.width == app.graphics.window.width &&
                        app.renderer->targets.height == app.graphics.window.height;
  report.set("restored", restored).set("errors", errors).set("ok", ok);
  pv::makeParentDirs(reportPath(path));
  if (!pv::writeFile(reportPath(path), report.dump(2)))
    printErrorLine("error: cannot write " + reportPath(path));
  say((ok ? "card shot written: " : "card shot FAILED: ") + path);
  return ok ? 0 : 1;
}

}  // namespace pvw
