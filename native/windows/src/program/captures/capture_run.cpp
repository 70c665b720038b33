#include "program/captures/capture_run.h"

#include <algorithm>
#include <cmath>

#include "kit/kit_shelf.h"
#include "picture/texture_registry.h"
#include "platform/error.h"
#include "program/app.h"
#include "program/events/begin_and_end.h"
#include "program/events/home_actions.h"
#include "program/events/ride_frame.h"
#include "program/events/riding_together.h"
#include "program/frame.h"
#include "program/renderer_setup.h"
#include "program/world_change.h"
#include "pv/base/file.h"
#include "pv/base/image.h"
#include "pv/races/bots.h"
#include "pv/ride/ride_step.h"
#include "ui/ui_numbers.h"

namespace pvw {
namespace {
constexpr double frameSeconds = 1.0 / 60;

// A race begins at its start line. The field rides on until it is round a rider who is a little before the picture's
// place.
void bringField(App& app) {
  pv::races::RaceBots* const race = app.company.bots.get();
  if (!race || app.road.startM() <= 0) return;
  constexpr double before = 60, step = 0.25;  // metres, seconds
  app.rideState.distanceM = std::max(app.road.startM() - before, 0.0);
  const auto distance = static_cast<float>(app.rideState.distanceM);
  const float finish = app.stage->roadLine.length();  // who is there is in nobody's way
  constexpr int longest = 4 * 3600;                   // seconds
  for (int i = 0; i * step < longest; ++i) {
    const auto [place, fieldSize] = race->placeOf(distance);
    if (3 * place > 2 * fieldSize) return;
    race->advance(step, 0, finish, 0, 0);
  }
}

// As fast as the next one ahead: a race is seen from within.
void rideWithField(App& app) {
  if (!app.company.bots || app.options.speedKmh >= 0) return;
  const auto ahead = [&](const pv::mp::Rider& rider) {
    const double gap = rider.distance - app.rideState.distanceM;
    return gap > 0 ? gap : 1000 - gap;
  };
  const auto next = std::ranges::min_element(app.company.riders, {}, ahead);
  if (next != app.company.riders.end()) app.rideState.pinnedSpeedKmh = 3.6f * next->speed;
}

}  // namespace

std::string reportPath(const std::string& picturePath) {
  const std::size_t dot = picturePath.rfind('.'), slash = picturePath.find_last_of("/\\");
  const bool hasExtension = dot != std::string::npos && (slash == std::string::npos || dot > slash);
  return picturePath.substr(0, hasExtension ? dot : std::string::npos) + ".json";
}

bool isFlatColour(std::span<const std::uint8_t> rgba) {
  constexpr std::size_t stride = 97;
  for (std::size_t pixel = 1; pixel < rgba.size() / 4; pixel += stride)
    if (!std::equal(rgba.begin(), rgba.begin() + 3, rgba.begin() + static_cast<std::ptrdiff_t>(pixel * 4)))
      return false;
  return true;
}

CaptureRun::~CaptureRun() {
  if (target_) app_.ui.releaseTarget();
  sharedTextures().clear();  // while the device exists: nothing static may outlive the driver
}

bool CaptureRun::startRenderer() {
  const Options& options = app_.options;
  app_.graphics.window = {static_cast<std::uint32_t>(options.width),
                          static_cast<std::uint32_t>(options.height)};
  if (!app_.graphics.createDevice(options, app_.errors) || !createRenderer(app_)) return false;
  constexpr int timed = 8;
  if (options.captureFrames == 0) app_.options.captureFrames = app_.graphics.passes.created() ? timed : 1;
  return true;
}

bool CaptureRun::startInterface() {
  Device& device = app_.graphics.device;
  platform::gpu::TextureDesc desc;
  desc.name = "capture target";
  desc.width = app_.graphics.window.width;
  desc.height = app_.graphics.window.height;
  desc.format = platform::gpu::Format::bgra8;
  desc.target = true;
  if (device.check(device.gpu.makeTexture(desc, target_), "capture target")) return false;
  app_.run.uiOn = app_.ui.createDevice(device.gpu, app_.graphics.commands) &&
                  app_.ui.bindTarget(target_, app_.options.width, app_.options.height);
  if (!app_.run.uiOn) return app_.errors.fail("the interface could not start: " + app_.ui.error);
  app_.loader.holdJobs();
  prepareFrontPage(app_);
  return true;
}

bool CaptureRun::loadWorld() {
  app_.renderer->setKitDesign(&app_.services.kits.shown());  // as on the road
  if (!loadWorldNow(app_)) return false;
  app_.rideState.speedPinned = true;
  if (app_.options.fakeRiders > 0) {
    prepareCompany(app_);
    beginCompany(app_, CompanyClock::pumped);
  }
  return true;
}

void CaptureRun::ride(double seconds) {
  rideWithField(app_);
  stepRide(app_.rideState, app_.company, app_.stage->roadLine, seconds);
  if (app_.run.phase == Phase::riding) return recordRide(app_, seconds);
  if (app_.rideState.crossing) pv::beginLap(app_.rideState, app_.stage->roadLine);
}

void CaptureRun::drawRide(const std::optional<PinnedCamera>& pinned) {
  bringField(app_);
  PictureSwitches switches = pictureSwitches(app_.options);
  switches.pinned = pinned;
  switches.belowFigures = app_.run.phase == Phase::riding && !app_.ui.hudHidden;
  constexpr double unseenStep = 0.1;
  for (int steps = 0; app_.company.bots && app_.rideState.distanceM < app_.road.startM() && steps < 300;
       steps++)
    ride(unseenStep);
  for (long steps = std::lround(app_.options.benchSeconds / unseenStep); steps > 0; steps--) ride(unseenStep);
  PassTimer& passes = app_.graphics.passes;
  drawRideFrame(switches);
  passes.collectAll();
  passes.takeAverages();  // the first frame makes what the others find ready
  for (int i = 1; i < app_.options.captureFrames; i++) drawRideFrame(switches);
  passes.collectAll();
}

void CaptureRun::drawRideFrame(const PictureSwitches& switches) {
  Graphics& graphics = app_.graphics;
  ride(frameSeconds);
  const pv::RideCamera camera = app_.renderer->follow(app_.rideState, frameSeconds);
  graphics.passes.beginFrame();
  app_.renderer->renderFrame(graphics.commands, {.ride = app_.rideState,
                                                 .camera = camera,
                                                 .company = drawnCompany(app_.company),
                                                 .seconds = frameSeconds,
                                                 .time = static_cast<float>(app_.options.captureTimeS),
                                                 .switches = switches});
  graphics.passes.endFrame();
  graphics.commands.submit();
}

bool CaptureRun::overRide() {
  if (!loadGpxDirect(app_)) return false;
  if (!sizeRenderer(app_) || !loadWorld()) return false;
  beginRoad(app_);
  app_.run.phase = Phase::riding;
  drawRide();
  app_.ui.showPage(Page::Ride);
  overRide_ = true;
  return true;
}

bool CaptureRun::leaveRide() {
  overRide_ = false;
  endRide(app_, RideCounts::no);
  return !app_.run.quitRequested;
}

void CaptureRun::settle(int frames) {
  for (int i = 0; i < frames; i++) {
    app_.loader.runWaiting();
    if (!overRide_) {
      drawPages(app_, target_, frameSeconds);
      continue;
    }
    copyFrameTo(app_, target_);
    drawInterface(app_, frameSeconds, Ui::Background::Keep);
  }
}

void CaptureRun::type(std::string_view text) {
  settle(1);
  for (const char letter : text) app_.ui.character(static_cast<unsigned char>(letter));
}

void CaptureRun::takeFrame() {
  Picture picture;
  const bool read =
      app_.renderer->readback(app_.graphics.commands, picture.rgba, picture.width, picture.height);
  take(read, picture);
}

void CaptureRun::takePicture(const platform::gpu::Texture& drawn) {
  Picture picture{.width = drawn->width, .height = drawn->height, .rgba = {}};
  const bool read = app_.graphics.readBack(drawn, picture.rgba);
  take(read, picture);
}

void CaptureRun::takeInterface() {
  takePicture(target_);
  if (!app_.ui.error.empty()) app_.errors.fail("interface: " + app_.ui.error);
}

bool writePicture(const std::string& path, const Picture& picture) {
  constexpr int quality = 86;
  const int width = static_cast<int>(picture.width), height = static_cast<int>(picture.height);
  const std::string kind = pv::fileExtension(path);
  pv::makeParentDirs(path);
  return kind == ".jpg" || kind == ".jpeg" ? pv::writeJpeg(path, width, height, picture.rgba.data(), quality)
                                           : pv::writePng(path, width, height, picture.rgba.data());
}

void CaptureRun::take(bool read, const Picture& picture) {
  const std::string& path = app_.options.capturePath;
  if (!read) {
    app_.errors.fail("reading the frame back failed");
  } else {
    written_ = writePicture(path, picture);
    if (!written_) app_.errors.fail("cannot write " + path);
    if (checks_.flatColour && isFlatColour(picture.rgba))
      app_.errors.fail("the captured frame is one flat colour");
  }
  const platform::gpu::Code lost = app_.graphics.device.gpu.lostReason();
  if (checks_.lostDevice && lost != 0) app_.errors.fail("device removed: " + platform::errorText(lost));
}

int CaptureRun::finish(pv::Json report) {
  const bool ok = report["ok"].asBool().value_or(false) && written_;
  report.set("ok", ok);
  const std::string path = reportPath(app_.options.capturePath);
  pv::makeParentDirs(path);
  const bool reported = pv::writeFile(path, report.dump(2));
  if (ok && reported) {
    say("capture written: " + app_.options.capturePath);
    return 0;
  }
  say("capture FAILED (see " + path + ")");
  if (!reported) printErrorLine("error: cannot write " + path);
  const pv::Json errors = report["errors"];
  if (checks_.firstErrorLine && errors.size() > 0)
    printErrorLine("first error: " + pv::jsonStringOr(errors.at(0), ""));
  return 1;
}

}  // namespace pvw
