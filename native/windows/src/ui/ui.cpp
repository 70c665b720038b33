/*
 * Gathers input between frames, queues what screens ask of the application, and keeps window size,
 * scale and pictures in Impl. Pointer and wheel calls only set flags and sums there, for the next
 * frame to use up. Requests go the other way: ask() numbers an action and queues it, takeActions()
 * hands over the queue, and whoever ends the work calls answer(), which answerTo() reads by the
 * same number. Width and height stay 0 until bindTarget() has succeeded.
 */
#include "ui/ui.h"

#include <algorithm>
#include <array>
#include <utility>

#include "platform/clipboard.h"
#include "platform/clock.h"
#include "platform/gpu.h"
#include "platform/secret.h"
#include "ui/navigation.h"

namespace pvw {
void wipe(std::vector<UiAction>& actions) {
  for (UiAction& action : actions) {
    // Goes through pointers, so that the queued strings themselves are overwritten and not copies;
    // clear() alone would free them with their bytes still in memory.
    for (std::string* text : {&action.id, &action.text, &action.text2, &action.text3}) platform::wipe(*text);
  }
  actions.clear();
}

Ui::Ui(std::unique_ptr<platform::Canvas> canvas, const Registry& screens)
    : fontName("Open Sans"), impl(std::make_unique<Impl>(*this, std::move(canvas), screens)) {}
// Defined here because the header only declares Impl, and unique_ptr needs the whole type to
// delete it.
Ui::~Ui() = default;

Ui::Impl::Impl(Ui& owner, std::unique_ptr<platform::Canvas> given, const Registry& screens)
    : ui(owner),
      canvas(std::move(given)),
      registry(screens),
      readClipboard(platform::clipboardText),
      writeClipboard(platform::setClipboardText) {
  accentGradient.stops = {{0, {1, 0.788f, 0.686f, 1}}, {0.5f, accent}, {1, {0.949f, 0.624f, 0.486f, 1}}};
  accentSheen.stops = {{0, faded(white, 0.55f)}, {1, faded(white, 0)}};
  shadeGradient.stops = {{0, panelColour}, {0.55f, faded(panelColour, 0.55f)}, {1, faded(panelColour, 0)}};
  // Drawn around the origin with y downwards: the tip is at -1.25, and the notch at 0.5 lies ahead
  // of the two rear corners at 0.95.
  const std::array<Point, 4> arrow{{{0, -1.25f}, {0.85f, 0.95f}, {0, 0.5f}, {-0.85f, 0.95f}}};
  riderArrow = platform::makePath(arrow, platform::PathEnd::closed);
}
Ui::Impl::~Impl() = default;

// A new key gets an empty slot, which state() fills. The reference points into the vector and may
// dangle once another key is added; the record itself stays where it is.
std::shared_ptr<void>& Ui::Impl::stateFor(const void* key) {
  for (auto& [known, state] : states_) {
    if (known == key) return state;
  }
  return states_.emplace_back(key, nullptr).second;
}

bool Ui::bindTarget(const platform::gpu::Texture& target, int width, int height) {
  if (!impl->canvas) return false;
  const std::string failure = impl->canvas->bind(target, width, height);
  // Keeps the first failure: a later one, or a success, does not replace it.
  if (error.empty()) error = failure;
  if (!failure.empty()) return false;
  impl->width = static_cast<float>(width);
  impl->height = static_cast<float>(height);
  // The tighter side decides: 1280 x 720 gives min(0.82, 0.67), so 0.67.
  impl->scale = std::clamp(std::min(impl->width / 1560, impl->height / 1080), 0.45f, 4.0f);
  return true;
}

void Ui::releaseTarget() {
  impl->width = impl->height = 0;
  if (impl->canvas) static_cast<void>(impl->canvas->bind(nullptr, 0, 0));
}

std::vector<UiAction> Ui::takeActions() {
  // Leaves an empty list behind, so no action is handed over twice.
  return std::exchange(actions, {});
}

RequestNumber Ui::ask(UiAction action) {
  if (action.request == 0) action.request = impl->outcomes.next();  // a held one is posted again
  actions.push_back(std::move(action));
  return actions.back().request;
}
void Ui::post(UiAction action) {
  static_cast<void>(ask(std::move(action)));
}
void Ui::post(Action kind, std::int32_t index, double value) {
  post({.kind = kind, .index = index, .value = value});
}
const Outcome& Ui::answerTo(RequestNumber request) {
  return impl->outcomes.of(request);
}
void Ui::answer(RequestNumber request, Outcome outcome) {
  impl->outcomes.set(request, std::move(outcome));
}
void Ui::done(RequestNumber request, std::string text, std::string made) {
  answer(request, {Outcome::Done, std::move(text), std::move(made)});
}
void Ui::refuse(RequestNumber request, std::string reason) {
  answer(request, {Outcome::Refused, std::move(reason)});
}

void Ui::tell(std::string text, Told where) {
  impl->notices.add(std::move(text), where);
}

// --- input: only noted here, and used up by the next frame ---

void Ui::pointerMove(float x, float y) {
  // A move reported at the same place is no movement, so a hidden cursor stays hidden.
  if (x != impl->pointerX || y != impl->pointerY) {
    impl->pointerMoved = true;
    impl->idleTime = 0;
  }
  impl->pointerX = x;
  impl->pointerY = y;
  impl->pointerInside = true;
}

void Ui::pointerButton(bool down, float x, float y) {
  pointerMove(x, y);
  impl->pointerMoved = true;
  impl->idleTime = 0;
  impl->touchedAt = platform::nowSeconds();
  // takesPress() notes a press, so it must not run for a release; the order of the two operands
  // sees to that. A refused press leaves pointerDown false and sets no press.
  impl->pointerDown = down && impl->takesPress();
  // Kept until a frame has used it: press and release may both come between two frames.
  impl->pointerReleased |= !down;
  if (!impl->pointerDown) return;
  impl->pressX = x;
  impl->pressY = y;
  impl->pointerPressed = true;
}

void Ui::pointerLeave() {
  impl->pointerInside = false;
}

void Ui::wheel(float notches) {
  impl->wheelNotches += notches;
  impl->idleTime = 0;
}

// --- questions of the application ---

bool Ui::cursorHidden() const {
  return pageOf(*this).hidesCursor && sheets.empty() && impl->idleTime > 3;
}
bool Ui::clicking() const {
  constexpr double longestClick = 0.6;  // seconds; who holds the button for longer drags something
  // A release renews touchedAt, so the end of a long drag counts as under way again until its flag
  // is cleared.
  const bool underWay = impl->pointerDown || impl->pointerReleased || impl->activate || impl->enter;
  return underWay && platform::nowSeconds() - impl->touchedAt < longestClick;
}
std::size_t Ui::textCacheSize() const {
  return impl->texts.size();
}

const UiRect* Ui::typingPlace() const {
  return impl->editTarget ? &impl->editArea : nullptr;
}

std::string* Ui::editTarget(bool* masked) const {
  // editOptions may still be those of an earlier field, so they count only while there is a
  // target.
  if (masked) *masked = impl->editTarget && impl->editOptions.masked;
  return impl->editTarget;
}

// --- pictures ---

std::int32_t Ui::addBitmap(const std::uint8_t* rgba, int width, int height) {
  const int number =
      impl->canvas && rgba && width > 0 && height > 0 ? impl->canvas->addPicture(rgba, width, height) : -1;
  if (number < 0) return -1;
  // Callers get the index in this list, not the canvas's own number; a failed picture takes up no
  // index.
  impl->images.push_back({number, width, height});
  return static_cast<std::int32_t>(impl->images.size()) - 1;
}

std::int32_t Ui::addBitmap(const platform::gpu::Texture& texture) {
  const int number = impl->canvas ? impl->canvas->addPicture(texture) : -1;
  if (number < 0) return -1;
  impl->images.push_back(
      {number, static_cast<std::int32_t>(texture->width), static_cast<std::int32_t>(texture->height)});
  return static_cast<std::int32_t>(impl->images.size()) - 1;
}

// Callers must keep the number returned: an index outside the list adds a new picture. Unusable
// pixels leave the old one in place.
std::int32_t Ui::replaceBitmap(std::int32_t index, const std::uint8_t* rgba, int width, int height) {
  if (index < 0 || index >= static_cast<std::int32_t>(impl->images.size()))
    return addBitmap(rgba, width, height);
  Impl::Picture& picture = impl->images[static_cast<std::size_t>(index)];
  if (!rgba || width <= 0 || height <= 0) return index;
  if (picture.number < 0) {
    picture = {impl->canvas->addPicture(rgba, width, height), width, height};
  } else if (impl->canvas->replacePicture(picture.number, rgba, width, height)) {
    picture = {picture.number, width, height};
  }
  return index;
}

}  // namespace pvw
