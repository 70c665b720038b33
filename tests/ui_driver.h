#pragma once
#include <memory>
#include <string>
#include <string_view>

#include "platform/keys.h"
#include "platform/recording_canvas.h"
#include "pv/base/text.h"
#include "rider/rider.h"
#include "support.h"
#include "ui/clicks.h"
#include "ui/ui_frame.h"
#include "ui/ui_impl.h"

namespace support {

// Plays a rider in front of the interface, without GPU or display: draws frames onto a recording canvas, points at
// texts, presses keys. Each call draws the frames that it needs.
class UiDriver {
 public:
  explicit UiDriver(const pvw::Registry& screens = pvw::allScreens(), int width = 1560, int height = 1080)
      : UiDriver(std::make_unique<platform::RecordingCanvas>(), screens, width, height) {}

  void draw(double dt = 1 / 60.0) {
    if (whose) showRider(*whose, frame);
    ui.frame(frame, dt, pvw::Ui::Background::Clear);
  }

  void pointAt(float x, float y) {
    ui.pointerMove(x, y);
    draw();
  }
  void click(float x, float y) {
    ui.pointerMove(x, y);
    ui.pointerButton(true, x, y);
    draw();
    ui.pointerButton(false, x, y);
    draw();
    draw();  // what the click opened
  }
  // In the middle of a text that is on the screen.
  void click(std::string_view text) {
    const auto place = canvas.placeOf(text);
    ASSERT_TRUE(place) << "nowhere to be seen: " << text << "\nin\n" << canvas.texts();
    if (!hasty) ui.impl->sincePress = 1;
    click(place->x + place->w / 2, place->y + place->h / 2);
  }

  // False when the interface had no use for it.
  bool key(int code, bool shift = false, bool control = false) {
    if (!hasty) ui.impl->sincePress = 1;
    const bool used = ui.key(code, false, shift, control);
    draw();
    return used;
  }
  void type(std::string_view text) {
    for (const char16_t unit : pv::toWide(text)) ui.character(unit);
    draw();
  }

  // The kinds of all actions since the last call, such as "4 25".
  std::string actions() {
    std::string kinds;
    for (const pvw::UiAction& action : ui.takeActions())
      kinds += (kinds.empty() ? "" : " ") + std::to_string(static_cast<int>(action.kind));
    return kinds;
  }

  platform::RecordingCanvas& canvas;
  pvw::Ui ui;
  pvw::UiFrame frame;
  const pvw::Rider* whose = nullptr;  // the rider whom the screens see
  bool hasty = false;                 // he clicks again at once, without having read what is there now
  inline static std::string clipboard;

 private:
  UiDriver(std::unique_ptr<platform::RecordingCanvas> given, const pvw::Registry& screens, int width,
           int height)
      : canvas(*given), ui(std::move(given), screens) {
    platform::useShippedFontsOnly();
    ui.impl->readClipboard = [] { return clipboard; };
    ui.impl->writeClipboard = [](const std::string& text) { clipboard = text; };
    EXPECT_TRUE(ui.bindTarget(nullptr, width, height));
  }
};

}  // namespace support
