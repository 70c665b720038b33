#pragma once
#include "ui/kit/lists.h"

namespace pvw {

// What stands below the way back of a page. In a low window it scrolls.
//
//   const ScrollView view = tallPageView(impl, page);
//   … from view.top() downwards …
//   page.height = bottom - view.top();
struct TallPage {
  ScrollState scroll;
  float height = 0;  // as it was drawn last, pixels
};
ScrollView tallPageView(Ui::Impl& impl, TallPage& page);
bool tallPageKeys(const Ui::Impl& impl, TallPage& page, const KeyPress& press);  // Page Up and Page Down

}  // namespace pvw
