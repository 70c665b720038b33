#include "program/graphics.h"

#include <algorithm>

#include "platform/clock.h"
#include "platform/error.h"
#include "program/app.h"
#include "program/leave.h"

namespace pvw {

bool Graphics::createDevice(const Options& options, Errors& errors) {
  const double begun = platform::nowSeconds();
  if (!pvw::createDevice(device, options.warp, options.debugLayer)) {
    for (const std::string& text : device.errors) errors.fail(text);
    return false;
  }
  deviceMs = (platform::nowSeconds() - begun) * 1000;
  if (device.software) scale.drawnByProcessor();
  for (const std::string& note : device.notes) say("note: " + note);
  say("Vulkan 1.3 on " + device.adapterName + " (feature level " + device.featureLevelName +
      (device.software ? ", SOFTWARE rasteriser)" : ")"));
  commands = platform::gpu::Commands(device.gpu, "frame");
  // The software device would begin and end a drawing of its own for each time stamp, and all counts for one pass.
  if (device.software) return true;
  if (stamps.create(device.gpu, commands, PassTimer::stampCount)) passes.setSource(&stamps);
  if (frameStamps.create(device.gpu, commands, GpuFrameTimer::stampCount)) frameTimer.setSource(&frameStamps);
  return true;
}

bool Graphics::readBack(const platform::gpu::Texture& texture, std::vector<std::uint8_t>& rgba) {
  platform::gpu::Readback copy;
  commands.read(texture, copy);
  return !device.check(commands.submit(), "readback texture") &&
         !device.check(copy.take(rgba, true), "readback map");
}

bool resizeTargets(App& app) {
  Graphics& graphics = app.graphics;
  const PixelSize size{static_cast<std::uint32_t>(std::max(1, app.window->clientWidth())),
                       static_cast<std::uint32_t>(std::max(1, app.window->clientHeight()))};
  if (size == graphics.window && graphics.device.surface) return true;
  if (app.run.uiOn) app.ui.releaseTarget();
  const bool made = graphics.device.surface
                        ? graphics.device.resizeBuffers(size.width, size.height)
                        : graphics.device.createSwapChain(app.window->native(), size.width, size.height);
  if (!made) return false;
  graphics.window = size;
  app.rideState.smoothEye.reset();  // another shape of picture is another camera
  app.rideState.smoothTarget.reset();

  if (app.run.uiOn && !app.ui.bindTarget(graphics.device.surface.backBuffer(), app.window->clientWidth(),
                                         app.window->clientHeight())) {
    app.run.uiOn = false;
    say("note: the interface cannot draw on the back buffer (" + app.ui.error +
        "): the readout line is used instead");
  }

  graphics.scale.reset(size.width, size.height, app.options.maxPixels);
  graphics.display = displayRefresh(app.window->refreshRate());
  graphics.scale.setTarget(graphics.display.refreshHz, app.run.vsync);
  return !app.renderer->world.stage || sizeRenderer(app);  // the next world's renderer will ask for its size
}

void present(App& app, bool vsync) {
  Device& device = app.graphics.device;
  if (!device.surface) return;  // nobody looks: a test
  app.live.capture(app.graphics.commands, device.surface.backBuffer(), platform::nowSeconds());
  // A window that nobody sees may keep its pictures for as long as it likes.
  const platform::gpu::Code code = app.run.minimized ? app.graphics.commands.submit()
                                                     : device.surface.present(app.graphics.commands, vsync);
  if (code != platform::errorDeviceRemoved && code != platform::errorDeviceReset) return;
  if (app.window->lost()) return quitUnasked(app);  // the device went with its display: no fault of this run
  app.errors.fail("the graphics device was lost: " + platform::errorText(device.gpu.lostReason()));
  quitUnasked(app);
}

}  // namespace pvw
