#include "program/rider_preview.h"

#include <algorithm>
#include <exception>
#include <utility>

#include "pv/base/text.h"
#include "pv/route/gpx_import.h"
#include "pv/stage/road_stage.h"
#include "pv/stage/scene.h"
#include "pv/world/files.h"
#include "toolbox/errors.h"

namespace pvw {
namespace {

// A kilometre of level road due north.
pv::ImportedRoute previewRoad() {
  std::string gpx = "<gpx><trk><trkseg>";
  for (int i = 0; i <= 50; i++)
    gpx += pv::formatString("<trkpt lat=\"%.5f\" lon=\"-83.9\"><ele>400</ele></trkpt>", 34.6 + i * 0.00018);
  return pv::importGpxRoute(gpx + "</trkseg></trk></gpx>", "Preview");
}

std::uint32_t pixels(std::int32_t wanted) {
  return static_cast<std::uint32_t>(std::clamp(wanted & ~1, 64, 2048));
}

// The first pictures make what all others use, which takes longer than a frame may. Two: a renderer's very first takes
// the pipelines of a joint between two roads, the second those of a road alone.
void drawFirst(Renderer& renderer, const pv::Ride& ride) {
  if (!renderer.log.gpu || !renderer.setOutputSize(64, 64)) return;
  platform::gpu::Commands commands(renderer.log.gpu, "rider's first pictures");
  for (int i = 0; i < 2; i++) {
    renderer.renderAlone(commands, ride,
                         {.shadows = true,
                          .legacyPasses = false,
                          .stageBeside = false,
                          .stageCurtains = false,
                          .belowFigures = false,
                          .riderArt = true,
                          .riderAnimation = RiderAnimation::wholeBody,
                          .clothView = 0,
                          .pinned = {}});
    if (commands.finish() != 0) return;  // the next present says that the card is lost
  }
}

}  // namespace

void dress(Renderer& renderer, const RiderAppearance& rider) {
  renderer.rider.scale = rider.scale;
  renderer.setRiderLook(rider.look);
  renderer.setKitDesign(rider.kit);
}

std::string RiderPreview::build(Setup& setup) {
  const pv::Json look = pv::readJsonFile(setup.lookFile);
  if (look["ribbon"].type() != pv::Json::Object) return "no ribbon look: " + setup.lookFile;
  std::shared_ptr<pv::SceneData> stage = pv::buildRouteStage(previewRoad(), look);
  ride_.distanceM = stage->roadLine.length() / 2;
  if (renderer_->uploadWorld(std::move(stage), *setup.files, setup.riderPath, [](const std::string&) {}) &&
      renderer_->rider.gpu.model) {
    drawFirst(*renderer_, ride_);
    return "";
  }
  const std::vector<std::string>& errors = renderer_->log.errors;
  return errors.empty() ? "the rider's model was not loaded" : errors.back();
}

void RiderPreview::start(Device& device, Setup setup, const RiderAppearance& rider) {
  state_ = State::building;
  ride_.powerW = 0;
  ride_.holdRider = true;
  struct Job {
    Setup setup;
    RiderAppearance rider;
    std::optional<pv::apparel::KitDesign> kit;  // the rider may change it meanwhile
  };
  const auto job = std::make_shared<Job>(Job{std::move(setup), rider, std::nullopt});
  if (rider.kit) job->rider.kit = &job->kit.emplace(*rider.kit);
  const bool running = thread_.start([this, &device, job] {
    std::string failure;
    try {
      renderer_ = makeRenderer(device, job->setup.renderer);
      if (renderer_) dress(*renderer_, job->rider);
      failure = renderer_ ? build(job->setup) : "there is no renderer for it";
    } catch (const std::exception& error) {
      failure = error.what();
    }
    if (!failure.empty()) printErrorLine("warning: the rider's preview: " + failure);
    state_ = failure.empty() ? State::ready : State::failed;
  });
  if (!running) state_ = State::failed;
}

bool RiderPreview::fit(const KitPreviewRequest& request) {
  const std::uint32_t width = pixels(request.width), height = pixels(request.height);
  if (picture_ && picture_->width == width && picture_->height == height) return true;
  picture_ = nullptr;
  platform::gpu::TextureDesc desc;
  desc.name = "rider's picture";
  desc.width = width;
  desc.height = height;
  desc.format = platform::gpu::Format::bgra8;
  return renderer_->setOutputSize(width, height) &&
         renderer_->log.check(renderer_->log.gpu.makeTexture(desc, picture_), "rider's picture");
}

// Skin and hair are painted while the frame waits, so a colour that is being dragged is shown a few times a
// second only. Kits are painted elsewhere.
void RiderPreview::putOn(const RiderAppearance& rider, double seconds) {
  constexpr double pause = 0.08;
  sinceLook_ += seconds;
  renderer_->rider.scale = rider.scale;
  renderer_->setKitDesign(rider.kit);
  if (rider.look == renderer_->rider.look || sinceLook_ < pause) return;
  renderer_->setRiderLook(rider.look);
  sinceLook_ = 0;
}

platform::gpu::Texture RiderPreview::draw(platform::gpu::Commands& commands, const KitPreviewRequest& request,
                                          const RiderAppearance& rider, const PictureSwitches& switches,
                                          double seconds) {
  if (state_ != State::ready || !fit(request)) return nullptr;
  putOn(rider, seconds);
  ride_.orbitYaw = request.turn;
  ride_.orbitPitch = request.tilt;
  // The views are made for a rider of usual size: a short one's face is lower, a tall one needs more room.
  ride_.orbitDistance = request.distance * rider.scale.y;
  ride_.orbitHeight = request.lookHeight * rider.scale.y;
  const double step = std::clamp(seconds, 0.0, 0.1);
  clock_ += step;
  stepRide(ride_, company_, renderer_->world.stage->roadLine, step);
  renderer_->renderAlone(commands, ride_, switches, step, static_cast<float>(clock_));
  commands.copy(renderer_->targets.resolve, picture_);
  return picture_;
}

void RiderPreview::finish() {
  thread_.join();
  if (state_ == State::ready) renderer_->finishKit();
}

}  // namespace pvw
