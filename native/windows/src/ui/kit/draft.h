#pragma once
#include <string_view>

#include "ui/ui_impl.h"

namespace pvw {

// Sheets on which a rider makes something ask before they throw it away. Each draft has one of these.
class DiscardQuestion {
 public:
  // The sheet's way out, by Esc or "Cancel": closes it when nothing would be lost, else it asks from now on.
  void leave(Ui& ui, bool changed);
  // Drawn in the place of the sheet's buttons, its top left at x and y. False: it asks nothing.
  bool draw(Ui& ui, Ui::Impl& impl, std::string_view question, float x, float y);

 private:
  bool asking_ = false;
};

}  // namespace pvw
