/*
 * Draws a world into pictures without a window. open() builds the stage from the world's folder
 * and hands it to a new renderer; draw(), save(), stage() and renderer() go through that renderer,
 * so open() must have succeeded first. draw() moves the ride and its company on and renders
 * frames, and save() reads the picture back and writes it as a PNG.
 */
#include "world_view.h"

#include <cstdio>

#include "pv/base/file.h"
#include "pv/base/image.h"
#include "pv/stage/stage_build.h"
#include "pv/world/files.h"
#include "road.h"

namespace {
void print(const char* kind, const std::vector<std::string>& lines) {
  for (const std::string& line : lines) std::printf("%s: %s\n", kind, line.c_str());
}
}  // namespace

bool WorldView::open(const std::string& folder, int width, int height, const std::string& rider,
                     Scenery scenery) {
  const Road road = openRoad(folder);
  // Files are looked up from two folders above the world: for "data/worlds/hill" that is "data".
  pv::FolderFiles files(pv::parentFolder(pv::parentFolder(folder)));
  const std::shared_ptr<pv::SceneData> stage = pv::buildStage(
      pv::fileName(folder), road.pack, pv::readJsonFile(pv::joinPath(folder, "look.json")), files, {});
  // Must happen before uploadWorld, so that the scenery does not go to the graphics card at all.
  if (scenery == Scenery::none) {
    stage->cardBatches.clear();
    stage->modelBatches.clear();
  }
  bool ready = pvw::createDevice(device_, false, false);
  if (ready) {
    // The renderer is declared after device_ and so destroyed before it, while the device it was
    // made with still exists.
    renderer_ = std::make_unique<pvw::Renderer>(device_);
    ready = renderer_->createPipelines() &&
            renderer_->setOutputSize(static_cast<std::uint32_t>(width), static_cast<std::uint32_t>(height)) &&
            renderer_->uploadWorld(stage, files, rider, [](const std::string&) {});
    // Printed after success too, since warnings do not stop the world from opening.
    print("error", renderer_->log.errors);
    print("warning", renderer_->log.warnings);
  }
  print("error", device_.errors);
  if (ready) commands_ = platform::gpu::Commands(device_.gpu, "view");
  return ready;
}

void WorldView::draw(pv::Ride& ride, double dt, int frames) {
  for (int i = 0; i < frames; ++i) {
    stepRide(ride, company_, stage().roadLine, dt);
    // follow() gets a copy, so whatever it changes there stays out of the caller's ride and the
    // next step.
    pv::Ride seen = ride;
    const pv::RideCamera camera = renderer_->follow(seen, 0);
    renderer_->renderFrame(commands_, {.ride = seen,
                                       .camera = camera,
                                       .company = pvw::drawnCompany(company_),
                                       .seconds = dt,
                                       .time = 1,
                                       .switches = switches});
  }
}

void WorldView::addOthers(int count, float ahead) {
  company_.roomRiders = [count, ahead](const pv::Ride& ride, float, double,
                                       std::vector<pv::mp::Rider>& riders) {
    constexpr float apart = 2.3f, aside = 0.7f;
    for (int i = 0; i < count; ++i)
      riders.push_back(
          {.id = i + 1,
           .distance = static_cast<float>(ride.distanceM) + ahead + apart * static_cast<float>(i / 2),
           .speed = 8,
           .lateral = i % 2 == 0 ? -aside : aside,
           .cadence = 85});
  };
}

bool WorldView::save(const std::string& file) {
  std::vector<std::uint8_t> rgba;
  std::uint32_t width = 0, height = 0;
  if (!renderer_->readback(commands_, rgba, width, height)) return false;
  pv::makeParentDirs(file);
  if (!pv::writePng(file, static_cast<int>(width), static_cast<int>(height), rgba.data())) return false;
  std::printf("%s\n", file.c_str());
  return true;
}
