#include "ui/kit/draft.h"

namespace pvw {

void DiscardQuestion::leave(Ui& ui, bool changed) {
  if (changed)
    asking_ = true;
  else
    ui.popSheet();
}

bool DiscardQuestion::draw(Ui& ui, Ui::Impl& impl, std::string_view question, float x, float y) {
  if (!asking_) return false;
  const float s = impl.scale, h = 54 * s;
  impl.label(question, x, y + 14 * s, {.size = 20 * s, .weight = 600}, accent);
  if (impl.button("Discard", {x + 260 * s, y, 170 * s, h}, ButtonStyle::Secondary))
    ui.popSheet();
  else if (impl.button("Keep editing", {x + 442 * s, y, 190 * s, h}, ButtonStyle::Primary))
    asking_ = false;
  return true;
}

}  // namespace pvw
