#pragma once
#include <deque>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "platform/recording_canvas.h"
#include "platform/text.h"
#include "program/app.h"
#include "program/frame_loop.h"
#include "program/leave.h"
#include "program/renderer_setup.h"
#include "program/start_up.h"
#include "pv/base/text.h"
#include "support.h"
#include "ui/ui_impl.h"
#include "wait.h"

namespace support {

// A window that nobody sees. What a rider does with a real one is told to happen().
class UnseenWindow final : public platform::Window {
 public:
  UnseenWindow(int width, int height) : width_(width), height_(height) {}
  void happen(platform::WindowEvent event) { events_.push_back(std::move(event)); }

  void pump() override {}
  bool next(platform::WindowEvent& event) override {
    if (events_.empty()) return false;
    event = std::move(events_.front());
    events_.pop_front();
    return true;
  }
  void post(int code, const std::string& text) override {
    happen({.kind = platform::WindowEvent::Kind::Posted, .code = code, .text = text});
  }
  void show() override {}
  void hide() override {}
  void restoreAndRaise() override {}
  void setTitle(const std::string&) override {}
  void setIcon(const pv::RgbaImage&) override {}
  void setClientSize(int width, int height) override { width_ = width, height_ = height; }
  void setFullScreen(bool on) override { fullScreen_ = on; }
  bool fullScreen() const override { return fullScreen_; }
  int clientWidth() const override { return width_; }
  int clientHeight() const override { return height_; }
  void minimise(bool on) { minimised_ = on; }
  bool minimised() const override { return minimised_; }
  bool inFront() const override { return true; }
  bool takeSizeChanged() override { return false; }
  int refreshRate() const override { return 60; }
  bool keyHeld(int) const override { return false; }
  void startTyping(const Field&) override {}
  void stopTyping() override {}
  void setPointerVisible(bool) override {}
  void setAcceptFiles(bool) override {}
  void askForAttention() override { ++asksForAttention; }
  void setKeepScreenOn(bool) override {}
  platform::NativeWindow native() const override { return {}; }
  bool lost() const override { return false; }
  void whenLostInACall(std::function<void()>) override {}

  int asksForAttention = 0;

 private:
  int width_, height_;
  bool fullScreen_ = false, minimised_ = false;
  std::deque<platform::WindowEvent> events_;
};

// Plays a rider in front of the whole program, without a display, a graphics card or a server: by the texts
// on the screen, the keys, files that are dropped. Its folder is that of a TemporaryHome; a second driver
// there is a restart.
class ProgramDriver {
 public:
  using Kind = platform::WindowEvent::Kind;

  // With the arguments of a command line. "--base URL" is a server; without one it rides offline.
  explicit ProgramDriver(const std::vector<std::string>& arguments = {"--offline"}) {
    platform::useShippedFontsOnly();
    std::string error;
    if (!pvw::parseOptions(arguments, app->options, error)) ADD_FAILURE() << error;
    auto recording = std::make_unique<platform::RecordingCanvas>();
    canvas = recording.get();
    app->ui.impl->canvas = std::move(recording);
    app->ui.impl->readClipboard = [] { return clipboard; };
    app->ui.impl->writeClipboard = [](const std::string& text) { clipboard = text; };
    constexpr int width = 1560, height = 1080;
    EXPECT_TRUE(app->ui.bindTarget(nullptr, width, height));
    auto unseen = std::make_unique<UnseenWindow>(width, height);
    window = unseen.get();
    app->window.use(std::move(unseen));
    EXPECT_TRUE(pvw::createRenderer(*app));
    app->run.uiOn = true;
    app->run.lastTurn = platform::nowSeconds();
    EXPECT_TRUE(pvw::startBehindWindow(*app));
    turn();
  }
  ~ProgramDriver() { leave(); }
  ProgramDriver(const ProgramDriver&) = delete;
  ProgramDriver& operator=(const ProgramDriver&) = delete;

  void turn() {
    pvw::takeTurn(*app);
    if (!app->run.unhandled.empty())
      ADD_FAILURE() << "nobody handled " << std::exchange(app->run.unhandled, "");
  }
  void turns(int count) {
    while (count-- > 0) turn();
  }
  // Takes turns until the condition holds.
  template <typename Condition>
  bool until(Condition condition, double seconds = patience) {
    return within(seconds, [&] {
      turn();
      return condition();
    });
  }
  bool sees(std::string_view text, double seconds = patience) {
    return until([&] { return shows(text); }, seconds);
  }
  bool shows(std::string_view text) const { return canvas->shows(text); }

  void click(float x, float y) {
    window->happen({.kind = Kind::PointerMove, .x = x, .y = y});
    for (const Kind kind : {Kind::ButtonDown, Kind::ButtonUp}) {
      window->happen({.kind = kind, .x = x, .y = y});
      turn();
    }
    turn();  // what the program makes of it
    turn();  // and what that opened
  }
  void wheel(float notches) {  // over the middle of the window; positive away from the rider
    window->happen({.kind = Kind::PointerMove, .x = 780, .y = 540});
    window->happen({.kind = Kind::Wheel, .x = 780, .y = 540, .notches = notches});
    turn();
  }
  // Scrolls down, a notch at a time, until a text is on the screen and stands still.
  bool finds(std::string_view text) {
    constexpr int mostNotches = 40;
    constexpr double easing = 0.4;  // seconds that the page takes to come to rest
    for (int i = 0; i < mostNotches && !shows(text); ++i) {
      wheel(-1);
      until([] { return false; }, easing);
    }
    return shows(text);
  }
  // In the middle of a text, once it is drawn.
  void click(std::string_view text) {
    ASSERT_TRUE(sees(text)) << "nowhere to be seen: " << text << "\nin\n" << canvas->texts();
    const platform::Rect place = *canvas->placeOf(text);
    app->ui.impl->sincePress = 1;  // he has read it: that is no double click
    click(place.x + place.w / 2, place.y + place.h / 2);
  }
  void key(int code, bool shift = false, bool control = false) {
    app->ui.impl->sincePress = 1;
    window->happen({.kind = Kind::KeyDown, .key = code, .shift = shift, .control = control});
    turns(2);
  }
  void type(std::string_view text) {
    for (const char16_t unit : pv::toWide(text)) window->happen({.kind = Kind::Character, .unit = unit});
    turns(2);
  }
  void drop(std::vector<std::string> files) {
    window->happen({.kind = Kind::FilesDropped, .files = std::move(files)});
    turns(2);
  }

  // Whether a text comes to stand in the same row as another one, behind it.
  bool beside(std::string_view left, std::string_view right, double seconds = patience) {
    return until(
        [&] {
          const auto first = canvas->placeOf(left);
          if (!first) return false;
          for (const auto& call : canvas->calls())
            if (call.kind == platform::RecordingCanvas::Kind::text && call.text == right &&
                call.rect.x > first->x && call.rect.y < first->y + first->h &&
                call.rect.y + call.rect.h > first->y)
              return true;
          return false;
        },
        seconds);
  }

  // The window is closed: everything is saved and ended as in the program. Once.
  int leave() {
    if (!app) return 0;
    const bool clean = app->errors.empty() && app->run.result == 0;
    app->run.result = 70;  // a thread that can't be stopped ends the process: that must not count as passed
    app->run.uploadSeconds = app->run.cancelSeconds = patience;
    (void)pvw::leave(*app);
    app.reset();
    return clean ? 0 : 1;
  }

  std::unique_ptr<pvw::App> app = std::make_unique<pvw::App>();
  platform::RecordingCanvas* canvas = nullptr;
  UnseenWindow* window = nullptr;
  inline static std::string clipboard;
};

}  // namespace support
