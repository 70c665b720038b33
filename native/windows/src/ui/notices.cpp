#include "ui/notices.h"

#include <algorithm>
#include <utility>

#include "ui/kit/page_scroll.h"
#include "ui/ui_impl.h"

namespace pvw {
namespace {

// Long enough to be noticed and read.
double secondsFor(const std::string& text) {
  constexpr double toNotice = 5, bytesASecond = 14;
  return toNotice + static_cast<double>(text.size()) / bytesASecond;
}

// Under another sheet it would not be seen, and who hides the ride's figures wants the picture alone.
bool seenOn(const Ui& ui) {
  return ui.topSheet() == Sheet::Pause || (ui.sheets.empty() && !(ui.page == Page::Ride && ui.hudHidden));
}

// Below the top bar, which on a ride is the road's name. The pause menu leaves its room further up.
float topOn(const Ui& ui) {
  return ui.sheets.empty() && ui.page != Page::Loading ? pageHeaderHeight + 8 : 14;
}

}  // namespace

void Notices::add(std::string text) {
  if (text.empty() || std::ranges::find(row_, text, &Notice::text) != row_.end()) return;
  const double seconds = secondsFor(text);
  row_.push_back({std::move(text), seconds});
}

void Notices::takeClick(Ui::Impl& impl) {
  const UiRect place = std::exchange(place_, {});
  if (place.w <= 0 || !contains(place, impl.pointerX, impl.pointerY)) return;
  if (impl.pointerReleased && contains(place, impl.pressX, impl.pressY)) row_.pop_front();
  impl.pointerPressed = impl.pointerReleased = false;
}

void Notices::draw(Ui& ui, Ui::Impl& impl, double dt) {
  if (row_.empty() || !seenOn(ui)) return;
  const float s = impl.scale, inset = 20 * s;
  const TextEntry& text = impl.text(
      row_.front().text,
      {.size = 17 * s, .weight = 600, .maxWidth = std::min(1000 * s, 0.8f * impl.width), .wrap = true});
  place_ = {(impl.width - text.width) / 2 - inset, topOn(ui) * s, text.width + 2 * inset,
            text.height + 22 * s};
  constexpr Colour back{0.161f, 0.129f, 0.122f, 0.98f};  // nothing below shines through the words
  impl.fillRoundRect(place_, 16 * s, back);
  impl.strokeInside(place_, 16 * s, faded(accent, 0.4f), std::max(s, 1.0f));
  impl.drawText(text, place_.x + inset, place_.y + 11 * s, ink);
  if ((row_.front().seconds -= dt) <= 0) row_.pop_front();
}

}  // namespace pvw
