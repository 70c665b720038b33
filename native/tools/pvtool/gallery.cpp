/*
 * Shows the gallery of interface widgets, either as one PNG file or in a live window.
 * galleryCommand checks the size, opens the device and picks the way. drawPicture renders section
 * after section into an offscreen target and joins the pixels into one tall image; showWindow
 * loops over events, resizing, drawing and presenting until the time is up or the window closes.
 * Both draw through a Ui made from galleryScreens().
 */
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <string>
#include <thread>
#include <vector>

#include "gallery_pages.h"
#include "offscreen.h"
#include "platform/clock.h"
#include "platform/error.h"
#include "platform/gpu.h"
#include "platform/text.h"
#include "platform/window.h"
#include "pv/base/file.h"
#include "pv/base/image.h"
#include "pv/base/number.h"
#include "shared/command.h"
#include "ui/ui_frame.h"
#include "ui/ui_impl.h"
#include "ui/ui_numbers.h"

namespace {

namespace gpu = platform::gpu;
using platform::WindowEvent;
using pvw::Ui;

// Gives back the exit code 1, so callers can report and leave in one statement.
int failed(const std::string& text) {
  std::fprintf(stderr, "%s\n", text.c_str());
  return 1;
}

// The sections below each other in one picture.
int drawPicture(gpu::Device& device, const std::string& out, int width, int height, bool routes) {
  platform::useShippedFontsOnly();
  Offscreen picture;
  if (const std::string error = picture.make(device, width, height); !error.empty()) return failed(error);
  Ui ui(nullptr, galleryScreens());
  if (!ui.createDevice(device, picture.commands) || !ui.bindTarget(picture.target, width, height))
    return failed(ui.error);
  // Lets pose() set pointer and focus for the widgets. The window leaves it false, and there the
  // real pointer counts.
  ui.impl->state<Gallery>().still = true;

  std::vector<std::uint8_t> all;
  // Routes is the last value of GallerySection, so the plain picture takes sections 0 to 4 and the
  // routes picture only 5. A section added behind Routes would land in the routes picture.
  const int first = routes ? static_cast<int>(GallerySection::Routes) : 0;
  const int end = routes ? gallerySections : static_cast<int>(GallerySection::Routes);
  for (int section = first; section < end; ++section) {
    showSection(ui, static_cast<GallerySection>(section));
    pvw::UiFrame frame;
    // Three frames are drawn and only the pixels after the last are taken. The time is set back
    // before each, so the caret does not depend on how many frames went before.
    for (int i = 0; i < 3; ++i) {
      ui.impl->time = 0.2;  // the caret is seen
      ui.frame(frame, 0.1, Ui::Background::Clear);
    }
    std::vector<std::uint8_t> rgba;
    if (const std::string error = picture.take(rgba); !error.empty()) return failed(error);
    // Sections have the same width, so appending their rows puts them below each other: five
    // sections of 1080 rows make 5400.
    all.insert(all.end(), rgba.begin(), rgba.end());
  }
  // Printed before the error is checked, so the device's messages are seen even when drawing
  // failed.
  for (const std::string& message : device.takeMessages()) std::fprintf(stderr, "%s\n", message.c_str());
  if (!ui.error.empty()) return failed(ui.error);
  pv::makeParentDirs(out);
  return pv::writePng(out, width, height * (end - first), all.data()) ? 0 : failed("cannot write " + out);
}

// False when the window shall close.
bool feed(Ui& ui, platform::Window& window, const WindowEvent& event) {
  using Kind = WindowEvent::Kind;
  switch (event.kind) {
    case Kind::KeyDown:
      ui.key(event.key, event.repeat, event.shift, event.control);
      return true;
    case Kind::Character:
      ui.character(event.unit);
      return true;
    case Kind::PointerMove:
      ui.pointerMove(event.x, event.y);
      return true;
    case Kind::PointerLeave:
      ui.pointerLeave();
      return true;
    case Kind::ButtonDown:
    case Kind::ButtonUp:
      // Button 0 alone reaches the Ui; other buttons are dropped and the window stays open.
      if (event.button == 0) ui.pointerButton(event.kind == Kind::ButtonDown, event.x, event.y);
      return true;
    case Kind::Wheel:
      ui.wheel(event.notches);
      return true;
    case Kind::AltEnter:
      window.setFullScreen(!window.fullScreen());
      return true;
    case Kind::CloseRequest:
    case Kind::Terminate:
      return false;
    case Kind::FilesDropped:
    case Kind::Posted:
      return true;
  }
  return true;
}

int showWindow(gpu::Device& device, int width, int height, double seconds) {
  std::string error;
  const auto window =
      platform::Window::create({"Pelvantir: gallery (G: next section)", width, height}, error);
  if (!window) return failed(error);
  window->show();
  // The events of showing the window are handled before its size is read for the surface.
  window->pump();
  gpu::Surface surface;
  if (const gpu::Code code =
          surface.create(device, window->native(), static_cast<std::uint32_t>(window->clientWidth()),
                         static_cast<std::uint32_t>(window->clientHeight())))
    return failed(platform::errorText(code));
  gpu::Commands commands(device, "gallery");
  Ui ui(nullptr, galleryScreens());
  if (!ui.createDevice(device, commands)) return failed(ui.error);

  const double end = platform::nowSeconds() + seconds;
  // The time of the last frame also decides when to stop, so the window closes with the first
  // frame that reaches the end.
  for (double last = platform::nowSeconds(); last < end;) {
    window->pump();
    WindowEvent event;
    while (window->next(event)) {
      if (!feed(ui, *window, event)) return 0;
    }
    if (window->takeSizeChanged()) {
      // The Ui lets go of the old back buffer before the surface is resized, and is bound to the
      // new one afterwards.
      ui.releaseTarget();
      // At least one pixel each way, for a window whose client area has shrunk to nothing.
      const int w = std::max(window->clientWidth(), 1), h = std::max(window->clientHeight(), 1);
      if (surface.resize(static_cast<std::uint32_t>(w), static_cast<std::uint32_t>(h)) != 0)
        return failed("resize");
      if (!ui.bindTarget(surface.backBuffer(), w, h)) return failed(ui.error);
    }
    const double now = platform::nowSeconds();
    pvw::UiFrame frame;
    // After a stall of two seconds the interface moves on by 0.1 seconds only, so animations do
    // not jump.
    ui.frame(frame, std::min(now - last, 0.1), Ui::Background::Clear);
    last = now;
    for (const pvw::UiAction& action : ui.takeActions()) {
      std::printf("action %d index %d value %g \"%s\"\n", static_cast<int>(action.kind), action.index,
                  action.value, action.text.c_str());
      // Full screen is the one action carried out here; the others are just printed for whoever
      // clicks.
      if (action.kind == pvw::Action::FullScreen) window->setFullScreen(!window->fullScreen());
    }
    // Makes the actions appear at once when the output goes to a pipe or a file.
    std::fflush(stdout);
    if (const gpu::Code code = surface.present(commands, true)) return failed(platform::errorText(code));
    std::this_thread::sleep_for(std::chrono::milliseconds(4));
  }
  return 0;
}

}  // namespace

int galleryCommand(tools::Arguments& arguments) {
  const std::string size = arguments.option("--size").value_or("1560x1080");
  const std::size_t cross = size.find('x');
  // Without an x, find gives npos and substr takes the whole text; the height is then 0 and the
  // check below refuses it. Text that is no number becomes 0 as well. "1560x1080" is cut at
  // position 4.
  const int width = pv::toInt32(pv::parseNumber(size.substr(0, cross)).value_or(0));
  const int height =
      cross == std::string::npos ? 0 : pv::toInt32(pv::parseNumber(size.substr(cross + 1)).value_or(0));
  if (width < 1 || height < 1 || width > 8192 || height > 8192) return failed("--size wants WxH");

  gpu::Device device;
  if (const std::string error = openDevice(arguments, device); !error.empty()) return failed(error);
  if (arguments.flag("--window"))
    return showWindow(device, width, height, arguments.number("--seconds", 1e9));
  const bool routes = arguments.flag("--route");
  return drawPicture(device, arguments.option("--out").value_or(routes ? "out/routes.png" : "out/kit.png"),
                     width, height, routes);
}
