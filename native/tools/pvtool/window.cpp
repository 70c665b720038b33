/*
 * Opens a real window and prints what reaches it, so that keys, typing, pointer, dropped files,
 * clipboard and full screen can be tried by hand. Each round of the loop pumps the window, reports
 * a new size or a minimised state, then empties the event queue through print() and acts on a few
 * keys. It ends with a close request, a termination signal or the end of the given time.
 */
#include "platform/window.h"

#include <chrono>
#include <cstdio>
#include <string>
#include <thread>

#include "platform/clipboard.h"
#include "platform/clock.h"
#include "platform/keys.h"
#include "shared/command.h"

namespace {

using platform::WindowEvent;

void print(const WindowEvent& event) {
  using Kind = WindowEvent::Kind;
  switch (event.kind) {
    case Kind::KeyDown:
      std::printf("key %d scan %d%s%s%s%s\n", event.key, event.scanCode, event.shift ? " shift" : "",
                  event.control ? " ctrl" : "", event.alt ? " alt" : "", event.repeat ? " repeat" : "");
      break;
    case Kind::Character:
      std::printf("character U+%04X\n", static_cast<unsigned>(event.unit));
      break;
    case Kind::PointerMove:
      std::printf("pointer %.0f %.0f\n", event.x, event.y);
      break;
    case Kind::PointerLeave:
      std::printf("pointer left\n");
      break;
    case Kind::ButtonDown:
    case Kind::ButtonUp:
      std::printf("button %d %s %.0f %.0f%s\n", event.button, event.kind == Kind::ButtonDown ? "down" : "up",
                  event.x, event.y, event.shift ? " shift" : "");
      break;
    case Kind::Wheel:
      std::printf("wheel %g at %.0f %.0f\n", event.notches, event.x, event.y);
      break;
    case Kind::CloseRequest:
      std::printf("close request\n");
      break;
    case Kind::Terminate:
      std::printf("termination signal\n");
      break;
    case Kind::FilesDropped:
      for (const std::string& file : event.files) std::printf("file %s\n", file.c_str());
      break;
    case Kind::AltEnter:
      std::printf("alt+enter\n");
      break;
    case Kind::Posted:
      std::printf("posted %d %s\n", event.code, event.text.c_str());
      break;
  }
}

}  // namespace

// Ctrl+C copies a text, Ctrl+V prints the clipboard, F11 and Alt+Enter switch full screen.
int windowCommand(tools::Arguments& arguments) {
  // 1e9 seconds are more than 31 years: without the option the window stays until it is closed.
  const double seconds = arguments.number("--seconds", 1e9);
  std::string error;
  const auto window =
      platform::Window::create({.title = "Pelvantir — window test", .width = 800, .height = 600}, error);
  if (!window) {
    std::fprintf(stderr, "%s\n", error.c_str());
    return 1;
  }
  window->setAcceptFiles(true);
  window->startTyping({});
  window->show();
  bool minimised = false;
  const double end = platform::nowSeconds() + seconds;
  while (platform::nowSeconds() < end) {
    window->pump();
    if (window->takeSizeChanged())
      std::printf("size %d x %d, %d Hz%s\n", window->clientWidth(), window->clientHeight(),
                  window->refreshRate(), window->fullScreen() ? ", full screen" : "");
    if (window->minimised() != minimised) {
      minimised = !minimised;
      std::printf(minimised ? "minimised\n" : "restored\n");
    }
    WindowEvent event;
    // Takes what has piled up before sleeping again; one event a round would let fast pointer
    // movement fall behind.
    while (window->next(event)) {
      print(event);
      if (event.kind == WindowEvent::Kind::CloseRequest || event.kind == WindowEvent::Kind::Terminate)
        return 0;
      // A key held down sends repeats. Without this test F11 would flip full screen on and off for
      // as long as it is held.
      const bool key = event.kind == WindowEvent::Kind::KeyDown && !event.repeat;
      if (event.kind == WindowEvent::Kind::AltEnter || (key && event.key == platform::keyF11))
        window->setFullScreen(!window->fullScreen());
      // Accents, a curly apostrophe and a character beyond U+FFFF show whether text survives the
      // way to the clipboard and back.
      if (key && event.control && event.key == 'C') platform::setClipboardText("Côte d’Azur 🚲");
      if (key && event.control && event.key == 'V')
        std::printf("clipboard: %s\n", platform::clipboardText().c_str());
    }
    // Output into a pipe or file is buffered and would otherwise show up long after the event.
    std::fflush(stdout);
    // Holds the loop to about 100 rounds a second at most, instead of keeping a processor core
    // busy.
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
  }
  return 0;
}
