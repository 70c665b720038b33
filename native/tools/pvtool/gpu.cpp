/*
 * Opens a graphics device and exercises it as the options ask: it prints what the adapter can do,
 * draws a number of frames into a texture, or shows the scene in a window that changes size.
 * GpuScene draws the frames for both of the latter, and a Code of zero means success throughout.
 * The chosen parts run one after the other on the same device, and the messages it has gathered
 * are taken after it is idle. A single message is enough to turn the exit status into 1.
 */
#include "platform/gpu.h"

#include <atomic>
#include <cstdio>
#include <thread>

#include "gpu_scene.h"
#include "platform/clock.h"
#include "platform/error.h"
#include "platform/window.h"
#include "pv/base/image.h"
#include "shared/command.h"

using namespace platform::gpu;

namespace {

void printInfo(const Device& device) {
  const DeviceInfo& info = device.info();
  const auto& version = info.driverVersion;
  std::printf("adapter    %s%s\n", info.name.c_str(), info.software ? " (software)" : "");
  std::printf("driver     %s, %u.%u.%u.%u\n", info.driver.c_str(), version[0], version[1], version[2],
              version[3]);
  std::printf("ids        %04x:%04x\n", info.vendorId, info.deviceId);
  std::printf("memory     %llu MiB of its own, %llu MiB shared\n",
              static_cast<unsigned long long>(info.dedicatedMB),
              static_cast<unsigned long long>(info.sharedMB));
  std::printf("textures   up to %u\n", info.maxTextureSize);
  std::printf("samples   ");
  // A count is listed if both the colour and the depth format can be drawn with it, since a pass
  // uses the two together. GpuScene::resize asks the same pair of questions for 4 samples.
  for (const std::uint32_t samples : {1u, 2u, 4u, 8u}) {
    if (device.canDraw(Format::bgra8Srgb, samples) && device.canDraw(Format::depth32, samples)) {
      std::printf(" %u", samples);
    }
  }
  std::printf("\nformats   ");
  for (const Format format : {Format::bc7Srgb, Format::bc7, Format::bc5, Format::bc4}) {
    std::printf(" %u %s", static_cast<unsigned>(format), device.canSample(format) ? "yes" : "no");
  }
  std::printf("\n");
}

// What a worker does that prepares the next stage: it makes textures while the main thread draws.
void makeAndDrop(Device device, std::atomic<int>& made) {
  constexpr std::uint32_t size = 128;
  const std::vector<std::uint32_t> texels(size * size, 0xFF8040A0);
  // One entry for the single layer. It points into texels, which therefore has to outlive the
  // loop.
  const Pixels pixels[] = {{texels.data()}};
  for (int i = 0; i < 1000; ++i) {
    TextureDesc desc = {"passing", size, size, 1, Format::rgba8Srgb, Levels::generated};
    desc.pixels = pixels;
    Texture texture;
    // A Code other than 0 is a failure, so made counts the successes alone. The texture goes out
    // of scope at the end of each round, before the next one is made.
    if (!device.makeTexture(desc, texture)) ++made;
  }
}

// Draws while a second thread makes textures on the same device, then reads the last picture back.
// Memory use is noted early and again at the end, so growth from frame to frame shows in the
// printed line.
bool drawPictures(Device& device, int frames, const std::string& out) {
  GpuScene scene;
  std::string error;
  if (!scene.make(device, error)) {
    std::fprintf(stderr, "%s\n", error.c_str());
    return false;
  }
  Texture target;
  if (device.makeTexture({"picture", 960, 540, 1, Format::bgra8, Levels::one, 1, true}, target)) return false;
  Commands commands(device, "frame");
  std::atomic<int> made = 0;
  // Nothing may return between here and the join: destroying a joinable thread ends the program,
  // and the worker counts in a local variable of this function.
  std::thread worker([&] { makeAndDrop(device, made); });
  const double start = platform::nowSeconds();
  std::uint64_t early = 0;
  Code code = 0;
  for (int frame = 0; frame < frames && !code; ++frame) {
    // draw answers with true or false, so its failure gets a code here to share the error path
    // below. The scene's time moves 0.02 s a frame however long the frames take.
    if (!scene.draw(commands, target, frame * 0.02)) code = platform::errorOutOfMemory;
    if (!code) code = commands.finish();
    // With 100 frames this is after frame 25. With fewer than 4 the quotient is 0 and the first
    // frame is the early one.
    if (frame == frames / 4) early = device.memory().usedMB;
  }
  // Taken before the join, so waiting for the worker's remaining textures does not count as
  // drawing time.
  const double seconds = platform::nowSeconds() - start;
  worker.join();
  Readback readback;
  std::vector<std::uint8_t> pixels;
  commands.read(target, readback);
  if (!code) code = commands.submit();
  if (!code) code = readback.take(pixels, true);
  if (code) {
    std::fprintf(stderr, "drawing: %s\n", platform::errorText(code).c_str());
    return false;
  }
  std::printf(
      "%d frames, %.1f ms each; %d textures made beside them; memory %llu MB early, %llu MB at the end\n",
      frames, seconds * 1000 / frames, made.load(), static_cast<unsigned long long>(early),
      static_cast<unsigned long long>(device.memory().usedMB));
  return out.empty() || pv::writePng(out, static_cast<int>(readback.width()),
                                     static_cast<int>(readback.height()), pixels.data());
}

// The scene in a window that is resized, hidden and shown again.
bool showWindow(Device& device, double seconds) {
  std::string error;
  const auto window = platform::Window::create({"Pelvantir: test scene", 960, 540}, error);
  GpuScene scene;
  if (!window || !scene.make(device, error)) {
    std::fprintf(stderr, "%s\n", error.c_str());
    return false;
  }
  window->show();
  window->pump();
  Surface surface;
  Code code = surface.create(device, window->native(), 960, 540);
  Commands commands(device, "frame");
  const double start = platform::nowSeconds();
  int frames = 0;
  int step = 0;
  for (double now = 0; now < seconds && !code; now = platform::nowSeconds() - start) {
    // Splits the run into five equal parts, steps 0 to 4: with 10 seconds, 4.2 gives 2.1 and so
    // step 2. The loop's condition keeps the quotient below 5.
    const int wanted = static_cast<int>(now / seconds * 5);
    if (wanted != step) {
      step = wanted;
      if (step == 1) window->setClientSize(641, 777);
      if (step == 2) {
        window->hide();
        code = surface.resize(0, 0);  // as some systems say of a minimised window
      }
      if (step == 3) window->show();
      if (step == 4) window->setClientSize(1200, 500);
    }
    window->pump();
    for (platform::WindowEvent event; window->next(event);) {
      // Closing the window counts as success and skips the summary line.
      if (event.kind == platform::WindowEvent::Kind::CloseRequest) return true;
    }
    // Step 2 set the surface to no size without the window changing its own. In step 3 a back
    // buffer still 1 wide is therefore taken as a sign to fetch the client size again.
    if (window->takeSizeChanged() || (step == 3 && surface.backBuffer()->width == 1)) {
      code = surface.resize(static_cast<std::uint32_t>(window->clientWidth()),
                            static_cast<std::uint32_t>(window->clientHeight()));
      if (code) break;
    }
    if (!scene.draw(commands, surface.backBuffer(), now)) code = platform::errorOutOfMemory;
    // True in steps 0, 2 and 4 and false in 1 and 3, so one run presents both ways.
    if (!code) code = surface.present(commands, step % 2 == 0);
    ++frames;
  }
  std::printf("%d frames in %.1f s, %u buffers%s, last size %u × %u\n", frames, seconds,
              surface.bufferCount(), surface.tearing() ? ", tearing" : "",
              surface.backBuffer() ? surface.backBuffer()->width : 0,
              surface.backBuffer() ? surface.backBuffer()->height : 0);
  if (code) std::fprintf(stderr, "presenting: %s\n", platform::errorText(code).c_str());
  return !code;
}

}  // namespace

int gpuCommand(tools::Arguments& arguments) {
  const bool validate = arguments.flag("--validate");
  const bool info = arguments.flag("--info");
  const std::string out = arguments.option("--out").value_or("");
  // A path alone asks for one frame; without a path or --frames none is drawn.
  const int frames = static_cast<int>(arguments.number("--frames", out.empty() ? 0 : 1));
  const double window = arguments.number("--window", 0);
  const bool software = arguments.flag("--warp");
  if (!arguments.rest().empty() || (!info && frames < 1 && window <= 0)) {
    std::fprintf(stderr,
                 "usage: pvtool gpu [--info] [--out FILE.png] [--frames N] [--window SECONDS] [--validate] "
                 "[--warp]\n");
    return 64;
  }
  Device device;
  std::vector<std::string> notes;
  if (const Code code = openDevice({software, validate}, device, notes)) {
    std::fprintf(stderr, "create device: %s\n", platform::errorText(code).c_str());
    return 1;
  }
  for (const std::string& note : notes) std::fprintf(stderr, "note: %s\n", note.c_str());
  if (info) printInfo(device);
  bool fine = frames < 1 || drawPictures(device, frames, out);
  // The call stands left of the last &&, so the window is shown even if drawing the pictures
  // failed.
  fine = (window <= 0 || showWindow(device, window)) && fine;
  device.waitIdle();
  const auto messages = device.takeMessages();
  for (const std::string& message : messages) std::fprintf(stderr, "%s\n", message.c_str());
  return fine && messages.empty() ? 0 : 1;
}
