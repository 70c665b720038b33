#include "kit/rider_picture.h"

#include <algorithm>
#include <cmath>

#include "platform/clock.h"
#include "platform/gpu.h"

namespace pvw {
namespace {

constexpr float buttonRoom = 60;  // units at the top that belong to the buttons over the picture

bool moveByPointer(Ui::Impl& impl, RiderPicture& view, const UiRect& rect, RiderCamera& camera,
                   RiderViewInput input) {
  const float s = impl.scale;
  const bool over = impl.hovers(rect);
  const float top = input == RiderViewInput::All ? rect.y + buttonRoom * s : rect.y;
  if (over && impl.pointerPressed && contains(rect, impl.pressX, impl.pressY) && impl.pressY > top) {
    view.dragging = true;
    view.grabbed = camera;
    view.grabbedAt = {impl.pressX, impl.pressY};
  }
  if (!impl.pointerDown) view.dragging = false;
  if (view.dragging) {
    camera.turn = view.grabbed.turn - (impl.pointerX - view.grabbedAt.x) / s * 0.012f;
    camera.tilt = view.grabbed.tilt;
    turnCamera(camera, 0, (impl.pointerY - view.grabbedAt.y) / s * 0.006f, 1);
  }
  const bool scrolled = input == RiderViewInput::All && over && impl.wheelNotches != 0;
  if (scrolled) turnCamera(camera, 0, 0, std::pow(0.9f, impl.wheelNotches));
  return view.dragging || scrolled;
}

// Under the pointer, where it hides nothing of the rider while nobody asks.
void drawHint(Ui::Impl& impl, const UiRect& rect, RiderViewInput input) {
  const float s = impl.scale;
  const TextEntry& text = impl.text(
      input == RiderViewInput::All ? "Drag to turn  ·  Scroll to zoom" : "Drag to turn", {.size = 13 * s});
  const float w = text.width + 20 * s, h = 26 * s;
  const UiRect pill{std::clamp(impl.pointerX - w / 2, rect.x, std::max(rect.x, rect.x + rect.w - w)),
                    std::clamp(impl.pointerY + 22 * s, rect.y, std::max(rect.y, rect.y + rect.h - h)), w, h};
  impl.fillRoundRect(pill, 13 * s, faded(black, 0.35f));
  impl.drawMiddle(text, pill.x + w / 2, pill.y + pill.h / 2, faded(ink, 0.8f), Align::Centre);
}

}  // namespace

void turnCamera(RiderCamera& camera, float turn, float tilt, float nearer) {
  camera.turn += turn;
  camera.tilt = std::clamp(camera.tilt + tilt, -0.1f, 1.2f);
  camera.distance = std::clamp(camera.distance * nearer, 0.9f, 6.0f);
}

bool drawRiderPreview(Ui::Impl& impl, const UiRect& rect, float radius, RiderCamera& camera,
                      RiderViewInput input) {
  constexpr std::uint32_t freshFrames = 3;
  const float s = impl.scale;
  RiderPicture& view = impl.state<RiderPicture>();
  impl.fillRoundRect(rect, radius, cardColour);
  bool moved = false;
  if (input != RiderViewInput::Off) {
    moved = moveByPointer(impl, view, rect, camera, input);
    const auto pixels = [](float length) { return std::max(static_cast<std::int32_t>(length), 64); };
    view.request = {true,        pixels(rect.w),  pixels(rect.h), camera.turn,
                    camera.tilt, camera.distance, camera.height};
  }
  const bool fresh = input == RiderViewInput::Off || impl.frameNumber - view.frame <= freshFrames;
  if (view.number >= 0 && fresh) {
    const auto w = static_cast<float>(view.picture->width), h = static_cast<float>(view.picture->height);
    const float k = std::max(rect.w / w, rect.h / h);
    const Point shift{rect.x + (rect.w - k * w) / 2, rect.y + (rect.h - k * h) / 2};
    impl.canvas->fill(rect, radius, platform::Paint::picture(view.number, k, shift));
    if (impl.hovers(rect) && !view.dragging) drawHint(impl, rect, input);
  } else if (input != RiderViewInput::Off) {
    impl.paragraph(view.message.empty() ? "Getting your rider ready…" : view.message, rect.x + 20 * s,
                   rect.y + rect.h / 2 - 12 * s, rect.w - 40 * s, 16 * s, faded(ink, 0.55f));
  }
  impl.strokeInside(rect, radius, faded(ink, 0.08f), std::max(1.0f, s));
  return moved;
}

KitPreviewRequest riderPictureWanted(const Ui& ui) {
  return ui.impl->state<RiderPicture>().request;
}

void setRiderPicture(Ui& ui, const platform::gpu::Texture& picture) {
  RiderPicture& view = ui.impl->state<RiderPicture>();
  if (picture != view.picture) {
    if (view.number >= 0) ui.impl->canvas->dropPicture(view.number);
    view.picture = picture;
    view.number = ui.impl->canvas->addPicture(picture);
  }
  view.frame = ui.impl->frameNumber;
  view.shown = view.request;
  view.shownAt = platform::nowSeconds();
  view.message.clear();
}

bool keepRiderPicture(Ui& ui) {
  constexpr double pause = 0.2;  // seconds
  RiderPicture& view = ui.impl->state<RiderPicture>();
  const KitPreviewRequest &a = view.shown, &b = view.request;
  const bool same = view.number >= 0 && a.width == b.width && a.height == b.height && a.turn == b.turn &&
                    a.tilt == b.tilt && a.distance == b.distance && a.lookHeight == b.lookHeight;
  if (!same || platform::nowSeconds() - view.shownAt > pause) return false;
  view.frame = ui.impl->frameNumber;
  return true;
}

void setRiderPictureMessage(Ui& ui, std::string_view text) {
  ui.impl->state<RiderPicture>().message = text;
}

}  // namespace pvw
