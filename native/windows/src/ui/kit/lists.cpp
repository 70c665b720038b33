/*
 * Draws rows and scrolls what doesn't fit. A ScrollView works by its lifetime: the constructor
 * moves the position and sets clip and hit area, the caller draws the content from top(), and the
 * destructor undoes both, follows the focus and draws the thumb. The position lives in the
 * caller's ScrollState, where target is the goal and position glides after it.
 */
#include "ui/kit/lists.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "pv/base/format.h"

namespace pvw {

RowList::RowList(Ui::Impl& impl, float x, float y, float width, float rowHeight, float gap)
    : impl_(impl), x_(x), y_(y), width_(width), rowHeight_(rowHeight), gap_(gap) {}

bool RowList::row(std::string_view label, std::string_view detail, bool enabled) {
  const float s = impl_.scale;
  const UiRect rect{x_, y_, width_, rowHeight_ * s};
  // Moves on before the button is drawn, so rect has to be built from the old y_ first.
  y_ += (rowHeight_ + gap_) * s;
  return impl_.button(label, rect, ButtonStyle::Row, {.detail = detail, .enabled = enabled});
}

bool twoLineRow(Ui::Impl& impl, const UiRect& rect, std::string_view title, std::string_view secondLine,
                std::string_view right) {
  // The row goes first, so that the texts lie on top of its background.
  const bool clicked = impl.listRow(rect, 12 * impl.scale);
  twoLineTexts(impl, rect, title, secondLine, right);
  return clicked;
}

bool twoLineButton(Ui::Impl& impl, const UiRect& rect, std::string_view title, std::string_view secondLine) {
  const bool clicked = impl.button("", rect, ButtonStyle::Row);
  twoLineTexts(impl, rect, title, secondLine, "›");
  return clicked;
}

void twoLineTexts(Ui::Impl& impl, const UiRect& rect, std::string_view title, std::string_view secondLine,
                  std::string_view right) {
  const float s = impl.scale, inset = 18 * s;
  const TextEntry& side = impl.text(right, {.size = 16 * s, .maxWidth = 0.4f * rect.w});
  // Only a text at the right takes room. In a row of 400 at scale 1, one 40 wide leaves 400 - 36 -
  // 58 = 306.
  const float room = rect.w - 2 * inset - (side.width > 0 ? side.width + inset : 0);
  const TextStyle large{.size = 18 * s, .weight = 600, .maxWidth = room},
      small{.size = 14.5f * s, .maxWidth = room};
  const float titleHeight = impl.text(title, large).height;
  // An empty second line has no height here, so a title alone stands in the middle.
  const float height = titleHeight + (secondLine.empty() ? 0 : impl.text(secondLine, small).height);
  const float top = rect.y + (rect.h - height) / 2;
  impl.label(title, rect.x + inset, top, large, ink);
  impl.label(secondLine, rect.x + inset, top + titleHeight, small, faded(ink, 0.6f));
  impl.drawMiddle(side, rect.x + rect.w - inset, rect.y + rect.h / 2, faded(secondaryText, 0.95f),
                  Align::Right);
}

ScrollView::ScrollView(Ui::Impl& impl, ScrollState& state, float contentHeight, const UiRect& view,
                       const ScrollLook& look)
    : impl_(impl),
      state_(state),
      contentHeight_(contentHeight),
      view_(view),
      look_(look),
      outerHitArea_(impl.hitArea) {
  // Content shorter than the view gives 0, which also keeps the bounds of the clamp below in
  // order.
  const float furthest = std::max(contentHeight - view.h, 0.0f);
  if (impl.hovers(view) && impl.pointerPressed && !state.jump)
    state.target = state.position;  // else it glides on under the click
  if (look.wholePage ? impl.interactive : impl.hovers(view))
    state.target -= look.notch * impl.scale * impl.wheelNotches;
  // Done on every pass, not just after the wheel: when the content gets shorter, the target is
  // pulled back with it.
  state.target = std::clamp(state.target, 0.0f, furthest);
  // A jump counts once and goes all the way. Otherwise each pass covers 35% of what is left: from
  // 100 away to 65, then to 42.25.
  const bool direct = std::exchange(state.jump, false) || !look.eased;
  state.position += (state.target - state.position) * (direct ? 1 : 0.35f);
  // The steps get ever smaller, so the last half pixel is closed at once.
  if (std::abs(state.position - state.target) < 0.5f) state.position = state.target;
  impl.canvas->pushClip(view);
  impl.hitArea = view;
  // Cleared so that the destructor finds only a focused widget that was drawn inside this view.
  impl.focusedArea.reset();
}

ScrollView::~ScrollView() {
  impl_.canvas->popClip();
  impl_.hitArea = outerHitArea_;
  const float s = impl_.scale;
  // Follows the focus only when it has moved since the last pass; otherwise the wheel could never
  // scroll away from the focused widget.
  if (impl_.focusedArea && impl_.keyboardNav && impl_.focusVisible && impl_.focusId != state_.lastFocus) {
    const UiRect& focused = *impl_.focusedArea;
    // Subtracting top() turns window pixels into places in the content, with 12 units of air. In a
    // view 300 high with target 0, a widget from 280 to 340 gives to = 352 and a target of 52. The
    // next constructor clamps it and starts the move.
    const float from = focused.y - top() - 12 * s, to = focused.y + focused.h - top() + 12 * s;
    if (from < state_.target) state_.target = from;
    if (to > state_.target + view_.h) state_.target = to - view_.h;
  }
  // -1 when the focus is elsewhere, so that its return counts as a move.
  if (impl_.interactive) state_.lastFocus = impl_.focusedArea ? impl_.focusId : -1;
  // Content that fits has no thumb, and the division for share below never meets zero.
  if (!look_.thumb || contentHeight_ < view_.h + 0.5f) return;
  // As long a part of the view as the view is of the content: 300 of 1200 gives 75, but never
  // under 24 units, so that it can still be seen.
  const float length = std::max(view_.h * view_.h / contentHeight_, 24 * s);
  const float share = state_.position / (contentHeight_ - view_.h);
  const UiRect thumb{view_.x + view_.w - 5 * s, view_.y + share * (view_.h - length), 4 * s, length};
  impl_.fillRoundRect(thumb, 2 * s, faded(ink, 0.25f));
}

void moreLine(Ui::Impl& impl, std::int64_t count, float x, float y, float size) {
  if (count > 0)
    impl.label("and " + pv::groupThousands(count) + " more", x, y, {.size = size * impl.scale},
               faded(ink, 0.55f));
}

}  // namespace pvw
