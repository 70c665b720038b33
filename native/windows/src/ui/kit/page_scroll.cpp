/*
 * Scrolls a page through offsets kept in Ui::Impl. The constructor takes wheel steps into the
 * target and opens the clip and the hit area, the caller draws from top() downwards, and finish
 * closes both and then bounds the target by the height just drawn. The bounds can't be known
 * before the content is laid out.
 */
#include "ui/kit/page_scroll.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace pvw {

PageScroll::PageScroll(Ui::Impl& impl) : impl_(impl), header_(pageHeaderHeight * impl.scale) {
  if (impl.interactive) impl.scrollTarget -= 170 * impl.scale * impl.wheelNotches;
  if (impl.scrollJump) impl.scroll = impl.scrollTarget;
  const UiRect view{0, header_, impl.width, impl.height - header_};
  impl.canvas->pushClip(view);
  impl.hitArea = view;
  impl.focusedArea.reset();
}

PageScroll::~PageScroll() {
  close();
}

void PageScroll::close() {
  // finish closes early and the destructor calls again; without the exchange a second popClip
  // would take off a clip that belongs to someone else.
  if (!std::exchange(open_, false)) return;
  impl_.canvas->popClip();
  impl_.hitArea.reset();
}

float PageScroll::top() const {
  return header_ + 18 * impl_.scale - impl_.scroll;
}

bool PageScroll::shows(const UiRect& rect) const {
  return rect.y + rect.h > header_ && rect.y < impl_.height;
}

void PageScroll::finish(float contentBottom) {
  close();
  const float s = impl_.scale;
  if (impl_.focusedArea && impl_.keyboardNav && impl_.focusVisible) {
    const float y =
        impl_.focusedArea->y + impl_.scroll - impl_.scrollTarget;  // once the page has come to rest
    const float above = header_ + 12 * s - y;
    const float below = y + impl_.focusedArea->h - (impl_.height - 20 * s);
    if (above > 0)
      impl_.scrollTarget -= above;
    else if (below > 0)
      impl_.scrollTarget += below;
  }
  if (impl_.interactive) impl_.keyboardNav = false;

  const float visible = impl_.height - header_;
  // contentBottom already has the scroll taken off, so it is added back: height 800, scroll 100
  // and bottom 900 give 200.
  const float furthest = std::max(contentBottom + impl_.scroll - impl_.height, 0.0f);
  impl_.scrollTarget = std::clamp(impl_.scrollTarget, 0.0f, furthest);
  if (impl_.scrollJump || std::abs(impl_.scroll - impl_.scrollTarget) < 0.5f)
    impl_.scroll = impl_.scrollTarget;
  if (furthest <= 0) return;
  // With 600 visible and 200 to go the thumb is 450 long and travels the remaining 150.
  const float length = visible * visible / (furthest + visible);
  impl_.fillRoundRect(
      {impl_.width - 22 * s, header_ + impl_.scroll / furthest * (visible - length), 5 * s, length}, 2.5f * s,
      faded(ink, 0.22f));
}

}  // namespace pvw
