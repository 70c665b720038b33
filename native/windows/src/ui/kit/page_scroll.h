#pragma once
#include "ui/ui_impl.h"

namespace pvw {

inline constexpr float pageHeaderHeight = 110;  // units of scale

// A page that scrolls as a whole under its fixed header. While it lives, everything drawn is cut at the
// header and nothing under it can be hit. A page that is left in the middle of drawing just returns.
class PageScroll {
 public:
  explicit PageScroll(Ui::Impl& impl);
  ~PageScroll();
  PageScroll(const PageScroll&) = delete;

  float top() const;                     // where the content begins, in pixels
  bool shows(const UiRect& rect) const;  // for cards that cost something to draw

  // After the last piece: how far the page can go, the focused widget in view, the thumb.
  void finish(float contentBottom);

 private:
  Ui::Impl& impl_;
  float header_;
  bool open_ = true;
  void close();
};

}  // namespace pvw
