/*
 * Renders a world to a picture file and writes a JSON report beside it. The steps build on each
 * other: the renderer is started, the world loaded and the frames drawn; then take stores the
 * picture that was read back, and finish turns the outcome into an exit code. Failures on the way
 * are collected in the program's errors.
 */
#include "captures/capture_run.h"

#include <algorithm>

#include "app/app.h"
#include "app/renderer_setup.h"
#include "app/world_change.h"
#include "platform/error.h"
#include "pv/base/file.h"
#include "pv/base/image.h"

namespace pvw {

// A dot counts only after the last slash: "out/a.png" gives "out/a.json", while "out.v2/a" keeps
// its folder and gives "out.v2/a.json".
std::string reportPath(const std::string& picturePath) {
  const std::size_t dot = picturePath.rfind('.'), slash = picturePath.find_last_of("/\\");
  const bool hasExtension = dot != std::string::npos && (slash == std::string::npos || dot > slash);
  return picturePath.substr(0, hasExtension ? dot : std::string::npos) + ".json";
}

// Compares red, green and blue of every 97th pixel with the first one and ignores alpha; at 1920 x
// 1080 that is 21378 pixels. Since 97 is prime, the samples wander across the columns unless the
// width is a multiple of it. An empty picture counts as flat.
bool isFlatColour(std::span<const std::uint8_t> rgba) {
  constexpr std::size_t stride = 97;
  for (std::size_t pixel = 1; pixel < rgba.size() / 4; pixel += stride)
    if (!std::equal(rgba.begin(), rgba.begin() + 3, rgba.begin() + static_cast<std::ptrdiff_t>(pixel * 4)))
      return false;
  return true;
}

bool CaptureRun::startRenderer(std::uint32_t width, std::uint32_t height) {
  app_.run.sceneClock = app_.options.captureTimeS;
  // Each step needs the one before it, and the first failure skips the rest.
  return app_.graphics.createDevice(app_.options, app_.errors) && createRenderer(app_) &&
         app_.renderer->setOutputSize(width, height);
}

bool CaptureRun::loadWorld() {
  if (!loadWorldNow(app_)) return false;
  app_.rideState.speedPinned = true;
  return true;
}

int CaptureRun::frameCount() const {
  // Zero or a negative option still draws one frame.
  return std::max(1, app_.options.captureFrames);
}

void CaptureRun::drawRideFrame(int number) {
  constexpr double step = 1.0 / 60;
  Graphics& graphics = app_.graphics;
  graphics.passes.beginFrame();
  // Step and time are fixed, so the picture does not depend on how fast the machine draws.
  app_.renderer->renderFrame(graphics.commands, app_.rideState, step,
                             static_cast<float>(app_.options.captureTimeS));
  graphics.passes.endFrame();
  graphics.commands.submit();
  if (number > 0) return;
  graphics.passes.collectAll();
  graphics.passes.takeAverages();  // the first frame makes what the others find ready
}

void CaptureRun::take(bool read, const Picture& picture) {
  const std::string& path = app_.options.capturePath;
  if (!read) {
    app_.errors.fail("reading the frame back failed");
  } else {
    pv::makeParentDirs(path);
    // Written before the checks, so a flat picture can still be looked at.
    written_ = pv::writePng(path, static_cast<int>(picture.width), static_cast<int>(picture.height),
                            picture.rgba.data());
    if (!written_) app_.errors.fail("cannot write " + path);
    if (checks_.flatColour && isFlatColour(picture.rgba))
      app_.errors.fail("the captured frame is one flat colour");
  }
  const platform::gpu::Code lost = app_.graphics.device.gpu.lostReason();
  if (checks_.lostDevice && lost != 0) app_.errors.fail("device removed: " + platform::errorText(lost));
}

int CaptureRun::finish(pv::Json report) {
  // A report whose "ok" is missing or not a boolean counts as failed, and so does a picture that
  // was not written.
  const bool ok = report["ok"].asBool().value_or(false) && written_;
  report.set("ok", ok);
  const std::string path = reportPath(app_.options.capturePath);
  pv::makeParentDirs(path);
  const bool reported = pv::writeFile(path, report.dump(2));
  // Success needs the report on disk as well as the picture.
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
