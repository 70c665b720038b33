#include <algorithm>
#include <cmath>
#include <optional>

#include "picture/frame_statistics.h"
#include "program/app.h"
#include "program/captures/capture_run.h"
#include "program/captures/captures.h"
#include "program/measure/report.h"
#include "program/stage_copy.h"
#include "pv/world/next_world.h"
#include "worlds/world_loader.h"

namespace pvw {
namespace {

constexpr int firstPerson = 2;  // of pv::Ride::cameraMode

// From above the end of the road along it, over the joint.
PinnedCamera stageJointCamera(const pv::RouteLine& road) {
  const float length = road.length();
  const pv::float3 end = road.pointAt(length), before = road.pointAt(std::max(length - 90, 0.0f));
  const pv::float3 along = pv::levelDirection(before, end);
  PinnedCamera camera;
  camera.eye = before - along * 10 + pv::float3{0, 25, 0};
  camera.target = end + along * 70;
  camera.fovDeg = 55;
  return camera;
}

double wholeMB(std::uint64_t bytes) {
  return std::round(static_cast<double>(bytes) / (1 << 20));
}

// Loads, builds and joins the next stage while nobody waits. False: the errors say why.
bool joinNext(App& app, const std::string& nextId, std::string& refused, pv::Json& section) {
  const auto next = app.stages.next = std::make_shared<NextStage>();
  next->worldId = nextId;
  loadNextStage(*next, prepareInput(app.options, nextId), app.stores.ride());
  if (next->state != NextStage::State::loaded)
    return app.errors.fail("the stage after (" + nextId + ") could not be built");
  prepareNextStage(*next, {.ridden = app.stage, .finish = Finish::here, .copy = stageCopier(*app.renderer)},
                   app.stores.ride());
  refused = next->refusal;
  if (next->state != NextStage::State::ready) return app.errors.fail("the next stage: " + next->error);
  if (!next->link) return app.errors.fail("the stages did not link: " + refused);
  app.stages.joinNext();
  showStages(app);
  const StageCopy& copy = *app.stages.beside->copy;
  section = next->link->stats;
  section.set("linkMs", std::round(next->linkMs)).set("nextBuildMs", std::round(next->loadMs));
  describeCopy(copy, section);
  section.set("nextTextureMB", wholeMB(copy.gpu.textures.bytes() + copy.gpu.textures.sharedBytes()));
  return true;
}

pv::Json drawJoint(App& app, CaptureRun& run) {
  pv::Ride& ride = app.rideState;
  const bool fromRoad = app.options.startAtM > 0;  // --at: as the rider sees it from there
  ride.distanceM = fromRoad ? app.options.startAtM : std::max(app.stage->roadLine.length() - 30, 0.0f);
  ride.speedPinned = ride.paused = true;
  ride.cameraMode = firstPerson;
  app.options.captureFrames = std::max(app.options.captureFrames, 2);
  app.options.benchSeconds = 0;
  run.drawRide(fromRoad ? std::nullopt : std::optional(stageJointCamera(app.stage->roadLine)));
  run.takeFrame();
  const DrawStats& drawn = app.renderer->drawStats;
  const auto beside = drawn.find("neighbour");
  return frameStatistics(drawn)
      .set("neighbourCalls", drawsOf(drawn, "neighbour"))
      .set("neighbourTris", beside == drawn.end() ? 0 : beside->second.triangles)
      .set("linked", app.renderer->neighbour() != nullptr);
}

}  // namespace

int runStageJointCapture(App& app) {
  const std::string world = app.road.world();
  const std::string next =
      app.options.stageNext.empty() ? pv::nextNumberedName(world) : app.options.stageNext;
  CaptureRun run(app, {.firstErrorLine = false});
  std::string refused;
  pv::Json link, frame, missing = pv::Json::array();
  if (next.empty())
    app.errors.fail("--capture-screen stage-joint: no stage after '" + world + "' (give --stage-next)");
  else if (run.startRenderer() &&
           app.renderer->setOutputSize(app.graphics.window.width, app.graphics.window.height) &&
           run.loadWorld() && joinNext(app, next, refused, link)) {
    frame = drawJoint(app, run);
    for (const char* pass : {"terrain", "road", "neighbour"}) {
      if (drawsOf(app.renderer->drawStats, pass) > 0) continue;
      missing.push(pass);
      app.errors.fail(std::string("pass did not run: ") + pass);
    }
  }
  pv::Json report = diagnosticsReport(app, "capture");
  report.set("capture", pv::Json::object()
                            .set("file", app.options.capturePath)
                            .set("screen", "stage-joint")
                            .set("written", run.written())
                            .set("world", world)
                            .set("next", next)
                            .set("refused", refused));
  if (link) report.set("link", link);
  if (frame) report.set("frame", frame);
  report.set("passesMissing", missing);
  app.stages.end();
  if (app.stages.takeChange()) showStages(app);
  return run.finish(report);
}

}  // namespace pvw
