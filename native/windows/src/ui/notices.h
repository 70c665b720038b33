#pragma once
#include <deque>
#include <string>
#include <string_view>

#include "platform/canvas.h"
#include "ui/ui.h"

namespace pvw {

// What the rider should know though no screen waits for it: "Saved on this PC." One after the other, at the lower
// edge of every page, and at the top of a 3D view and its menu. The time of each runs only while it is seen; a click
// takes it away.
class Notices {
 public:
  void add(std::string text, Ui::Told where = Ui::Told::WhereItFits);  // nothing for one that waits already
  void remove(std::string_view text);                                  // it isn't true any more
  std::string_view first() const { return row_.empty() ? std::string_view() : row_.front().text; }
  void takeClick(Ui::Impl& impl);  // before the page is drawn, which is not to get that click
  void draw(Ui& ui, Ui::Impl& impl, double dt);

 private:
  struct Notice {
    std::string text;
    Ui::Told where;
    double seconds;  // left to be seen
  };
  std::deque<Notice> row_;
  platform::Rect place_;  // where one was drawn last
  std::string drawn_;     // its text
  std::string pressed_;   // the one that took the last press; "": what was below the pointer did
};

}  // namespace pvw
