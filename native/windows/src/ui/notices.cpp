#include "ui/notices.h"

#include <algorithm>
#include <utility>

#include "ui/kit/page_scroll.h"
#include "ui/navigation.h"

namespace pvw {
namespace {

constexpr float inset = 20;  // of the words

// Long enough to be noticed and read.
double secondsFor(const std::string& text) {
  constexpr double toNotice = 5, bytesASecond = 14;
  return toNotice + static_cast<double>(text.size()) / bytesASecond;
}

// Under another sheet it would not be seen, and who hides the figures wants the picture alone.
bool fits(const Ui& ui) {
  return ui.sheets.empty() ? !ui.hudHidden : topSheetOf(ui).noticesBeside;
}

// The upper edge belongs to the headings of a page, the lower one to the figures and tools of a 3D view.
float topOn(const Ui& ui, const Ui::Impl& impl, float height) {
  if (!pageOf(ui).noticesAbove)
    return impl.height - height - std::max(24 * impl.scale, impl.foot + 12 * impl.scale);
  return (ui.sheets.empty() ? pageHeaderHeight + 8 : 14) * impl.scale;
}

struct NoticePlace {
  float middle, widest;
};
// A sheet that leaves its sides to them fills the window from top to bottom.
NoticePlace placeOn(const Ui& ui, const Ui::Impl& impl) {
  constexpr float sheetWidth = 560, gap = 14;
  const float s = impl.scale;
  if (!topSheetOf(ui).noticesBeside) return {impl.width / 2, std::min(1000 * s, 0.8f * impl.width)};
  const float left = (impl.width - sheetWidth * s) / 2;
  return {left / 2, std::max(left - 2 * (gap + inset) * s, 160 * s)};
}

}  // namespace

void Notices::add(std::string text, Ui::Told where) {
  if (text.empty() || std::ranges::find(row_, text, &Notice::text) != row_.end()) return;
  const double seconds = secondsFor(text);
  row_.push_back({std::move(text), where, seconds});
}

void Notices::remove(std::string_view text) {
  std::erase_if(row_, [&](const Notice& notice) { return notice.text == text; });
}

void Notices::takeClick(Ui::Impl& impl) {
  const UiRect place = std::exchange(place_, {});
  const bool over = place.w > 0 && contains(place, impl.pointerX, impl.pointerY);
  if (impl.pointerPressed) pressed_ = over ? drawn_ : "";
  if (!over || pressed_ != drawn_) return;
  if (impl.pointerReleased) remove(drawn_);
  impl.pointerPressed = impl.pointerReleased = false;
}

void Notices::draw(Ui& ui, Ui::Impl& impl, double dt) {
  const auto shown =
      fits(ui) ? row_.begin() : std::ranges::find(row_, Ui::Told::OverSheetsToo, &Notice::where);
  if (shown == row_.end()) return;
  const float s = impl.scale;
  const NoticePlace place = placeOn(ui, impl);
  const TextEntry& text =
      impl.text(shown->text, {.size = 17 * s, .weight = 600, .maxWidth = place.widest, .wrap = true});
  const float height = text.height + 22 * s, width = text.width + 2 * inset * s;
  place_ = {place.middle - width / 2, topOn(ui, impl, height), width, height};
  constexpr Colour back{0.161f, 0.129f, 0.122f, 0.98f};  // nothing below shines through the words
  impl.fillRoundRect(place_, 16 * s, back);
  impl.strokeInside(place_, 16 * s, faded(accent, 0.4f), std::max(s, 1.0f));
  impl.drawText(text, place_.x + inset * s, place_.y + 11 * s, ink);
  drawn_ = shown->text;
  if ((shown->seconds -= dt) <= 0) row_.erase(shown);
}

}  // namespace pvw
