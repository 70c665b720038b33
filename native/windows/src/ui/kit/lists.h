#pragma once
#include <string_view>

#include "ui/ui_impl.h"

// Lists and rows.
namespace pvw {

// Settings rows one below the other: rows.row("Units", "Kilometres") is true when clicked. Lengths are units of
// scale.
class RowList {
 public:
  RowList(Ui::Impl& impl, float x, float y, float width, float rowHeight = 58, float gap = 8);
  bool row(std::string_view label, std::string_view detail = {}, bool enabled = true);
  float bottom() const { return y_; }

 private:
  Ui::Impl& impl_;
  float x_, y_, width_, rowHeight_, gap_;
};

// A list row with its texts: a title, a smaller line under it, something at the right.
bool twoLineRow(Ui::Impl& impl, const UiRect& rect, std::string_view title, std::string_view secondLine,
                std::string_view right = {});

// The same as a button among others: it leads somewhere.
bool twoLineButton(Ui::Impl& impl, const UiRect& rect, std::string_view title, std::string_view secondLine);

// Its texts alone, for a row that cannot be chosen.
void twoLineTexts(Ui::Impl& impl, const UiRect& rect, std::string_view title, std::string_view secondLine,
                  std::string_view right = {});

struct ScrollLook {
  float notch = 110;  // units that a notch of the wheel moves
  bool eased = true;
  bool thumb = true;
  bool wholePage = false;  // the page's one list: the wheel means it wherever the pointer rests
};
// While it lives, everything drawn is cut to the view and hits outside don't count. The focused widget is brought
// into view when the focus moves by keys.
//
//   ScrollView list(impl, state.scroll, contentHeight, view);
//   for (…) if (list.shows(rect = {x, list.top() + i * pitch, w, h})) …   // or draw all: focus counts by drawing
class ScrollView {
 public:
  ScrollView(Ui::Impl& impl, ScrollState& state, float contentHeight, const UiRect& view,
             const ScrollLook& look = {});
  ~ScrollView();
  ScrollView(const ScrollView&) = delete;

  float top() const { return view_.y - state_.position; }  // of the content, in pixels
  bool shows(const UiRect& rect) const { return rect.y < view_.y + view_.h && rect.y + rect.h > view_.y; }

 private:
  Ui::Impl& impl_;
  ScrollState& state_;
  float contentHeight_;
  UiRect view_;
  ScrollLook look_;
  std::optional<UiRect> outerHitArea_;
};

// "and 12 more" under a list that was cut; nothing for 0.
void moreLine(Ui::Impl& impl, std::int64_t count, float x, float y, float size = 16);

}  // namespace pvw
