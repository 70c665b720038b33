/*
 * Draws a ride, takes its last frame as a picture, and writes a report of what was drawn and how
 * long it took. runFrameCapture loads the world, lets the ride run, and then asks missingPasses
 * which expected passes have no draw calls; each of those is recorded as an error. The helpers
 * read the renderer's draw statistics, so they are called after the drawing. The report is written
 * even when starting the renderer or loading the world fails.
 */
#include "picture/frame_statistics.h"
#include "program/app.h"
#include "program/captures/capture_run.h"
#include "program/captures/captures.h"
#include "program/captures/kit_options.h"
#include "program/events/begin_and_end.h"
#include "program/measure/performance.h"
#include "program/measure/report.h"
#include "program/world_change.h"
#include "pv/base/file.h"

namespace pvw {
namespace {

constexpr int firstPerson = 2;  // of pv::Ride::cameraMode

bool hasCompany(const App& app) {
  return app.options.fakeRiders > 0 || app.raceRide.on();
}

// The passes that must have drawn something, in the order of the report.
std::vector<std::string> missingPasses(const App& app) {
  // In first person the rider is not expected in the picture, and neither is the rider's shadow.
  const bool rider = !app.renderer->world.rider.empty() && app.rideState.cameraMode != firstPerson;
  const bool shadows = app.renderer->frameConstants.shadow.z > 0;      // the sun is up
  const bool others = hasCompany(app) && app.options.kitView.empty();  // which may look past them
  // Shadows of others are expected only when someone is more than 5 and less than 20 ahead.
  const bool near = std::ranges::any_of(app.renderer->others.placements, [](const auto& placement) {
    return placement.gap > 5 && placement.gap < 20;  // ahead: those far away throw none
  });
  const struct {
    const char* name;
    bool expected;
    const char* pass = nullptr;  // where the renderer calls it otherwise
  } rows[] = {
      {"remoteRiders", others, "remote"},
      {"otherShadows", others && shadows && near},
      {"sky", true},
      {"terrain", true},
      {"road", true},
      {"cards", !app.stage->cardBatches.empty()},
      {"rider", rider},
      {"riderShadow", rider && shadows},
  };
  std::vector<std::string> missing;
  // The pass defaults to the row's name. For the first row the statistics are searched for
  // "remote", while the report says "remoteRiders".
  for (const auto& row : rows) {
    const char* pass = row.pass ? row.pass : row.name;
    if (row.expected && drawsOf(app.renderer->drawStats, pass) == 0) missing.emplace_back(row.name);
  }
  return missing;
}

// Also called after a failed start, so stage and renderer may be null: the route distance then
// falls back to the ride's own, and the chunks to 0.
pv::Json captureSection(const App& app, bool written) {
  const Options& options = app.options;
  const pv::Ride& ride = app.rideState;
  pv::Json json = pv::Json::object();
  json.set("file", options.capturePath).set("written", written);
  json.set("at", app.road.startM()).set("camera", cameraNames[std::clamp(ride.cameraMode, 0, 2)]);
  json.set("time", options.captureTimeS).set("frames", options.captureFrames);
  json.set("distance", ride.distanceM).set("grade", ride.gradient).set("elevation", ride.elevationM);
  json.set("routeDistance", app.stage ? app.stage->roadLine.sourceDistance(static_cast<float>(ride.distanceM))
                                      : ride.distanceM);
  json.set("physicalCardChunks", app.renderer ? app.renderer->world.cards.size() : 0);
  return json;
}

// Beside the frame's statistics when others ride too.
void addOtherRiders(const Renderer& renderer, pv::Json& frame) {
  const auto drawn = renderer.drawStats.find("remote");
  const pv::RiderModel* model = renderer.rider.gpu.model.get();
  // Without a "remote" entry in the statistics this is 0, even if riders have been placed.
  frame.set("remoteRiders", drawn == renderer.drawStats.end() ? 0 : renderer.others.placements.size());
  frame.set("remoteSeen", renderer.others.gathered);
  frame.set("remoteTris", drawn == renderer.drawStats.end() ? 0 : drawn->second.triangles);
  frame.set("riderLods", model ? model->lods.size() : 0);
  frame.set("otherShadows", drawsOf(renderer.drawStats, "otherShadows"));
}

// How long the card took for each pass, on average and without the first frame.
pv::Json perfSection(App& app) {
  PassTimer& timer = app.graphics.passes;
  pv::Json perf = renderStatsJson(app, timer.takeAverages());
  // The first frame is left out of the count: 30 frames give 29, and 0 or 1 give 0.
  return perf.set("frames", timer.created() ? std::max(1, app.options.captureFrames) - 1 : 0);
}

}  // namespace

int runFrameCapture(App& app) {
  // This happens before there is a CaptureRun, so the report is written here by hand, next to the
  // picture's path, with the errors so far.
  if (!loadGpxDirect(app)) {
    const std::string path = app.options.capturePath + ".json";
    pv::makeParentDirs(path);
    if (!pv::writeFile(path, diagnosticsReport(app, "capture").dump(2)))
      printErrorLine("error: cannot write " + path);
    return 1;
  }
  CaptureRun run(app, {});
  pv::Json frame, perf, missing = pv::Json::array();
  if (run.startRenderer() &&
      app.renderer->setOutputSize(app.graphics.window.width, app.graphics.window.height) && run.loadWorld()) {
    applyCaptureKitOptions(app);
    if (!app.options.raceBots.empty()) beginRace(app);
    run.drawRide();
    // Read before takeFrame, so that nothing done for the picture itself enters the averages.
    perf = perfSection(app);
    run.takeFrame();
    frame = frameStatistics(app.renderer->drawStats);
    if (hasCompany(app)) addOtherRiders(*app.renderer, frame);
    for (const std::string& name : missingPasses(app)) {
      missing.push(name);
      app.errors.fail("pass did not run: " + name);
    }
  }
  pv::Json report = diagnosticsReport(app, "capture");
  report.set("capture", captureSection(app, run.written()));
  // Both keys are left out when the run did not get as far as drawing. "passesMissing" is set
  // regardless, so an empty list there means something only together with "frame".
  if (frame) report.set("frame", frame);
  report.set("passesMissing", missing);
  if (perf) report.set("perf", perf);
  return run.finish(report);
}

}  // namespace pvw
