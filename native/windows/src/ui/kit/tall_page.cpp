/*
 * Builds a scroll view below the top 96 units from the state and last drawn height kept in the
 * page; the page keys shift the same target by 0.8 of the window's height.
 */
#include "ui/kit/tall_page.h"

#include "platform/keys.h"

namespace pvw {

ScrollView tallPageView(Ui::Impl& impl, TallPage& page) {
  const float top = 96 * impl.scale;
  return {impl,
          page.scroll,
          page.height,
          {0, top, impl.width - 12 * impl.scale, impl.height - top},
          {.notch = 170}};
}

bool tallPageKeys(const Ui::Impl& impl, TallPage& page, const KeyPress& press) {
  if (press.key != platform::keyPageUp && press.key != platform::keyPageDown) return false;
  page.scroll.target += (press.key == platform::keyPageUp ? -0.8f : 0.8f) * impl.height;
  return true;
}

}  // namespace pvw
