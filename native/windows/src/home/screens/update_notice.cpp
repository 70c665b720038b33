#include <algorithm>

#include "home/screens/home_pieces.h"
#include "ui/ui_frame.h"
#include "ui/ui_numbers.h"
#include "worlds/catalog_view.h"

// An update on its way, at the foot of the home page.
namespace pvw {
namespace {

// Nothing else is to be done until the program is back.
void drawRestart(Ui::Impl& impl) {
  const float s = impl.scale, middle = impl.width / 2, y = impl.height / 2, most = 0.8f * impl.width;
  impl.fillRoundRect({0, 0, impl.width, impl.height}, 0, faded(panelColour, 0.94f));
  impl.spinner(middle, y - 40 * s, 26 * s, accent);
  impl.label("Updating Pelvantir…", middle, y + 10 * s, {.size = 30 * s, .weight = 600, .maxWidth = most},
             ink, Align::Centre);
  impl.label(
      "It closes and opens again by itself in a few seconds. Your worlds, rides and settings stay as they "
      "are.",
      middle, y + 56 * s, {.size = 17 * s, .maxWidth = most}, faded(ink, 0.7f), Align::Centre);
}

const TextEntry& lineOf(Ui::Impl& impl, const CatalogView& view) {
  return impl.text(view.updateLine, {.size = 16 * impl.scale, .weight = 600, .maxWidth = 0.6f * impl.width});
}

}  // namespace

UiRect updateNoticePlace(Ui::Impl& impl, const CatalogView& view) {
  const float s = impl.scale, beside = view.updateState == UpdateState::downloading ? 30 : 272;
  const float width = lineOf(impl, view).width + (36 + beside) * s;
  return {(impl.width - width) / 2, impl.height - 62 * s, width, 46 * s};
}

void drawUpdateNotice(PageColumn& column) {
  Ui::Impl& impl = column.impl;
  const CatalogView& view = *column.frame.catalog;
  const UpdateState state = view.updateState;
  if (state == UpdateState::none) return;
  if (state == UpdateState::restarting) return drawRestart(impl);

  const float s = impl.scale;
  const UiRect pill = updateNoticePlace(impl, view);
  impl.foot = 62 * s;
  constexpr Colour warm{0.161f, 0.129f, 0.122f, 0.97f};
  impl.fillRoundRect(pill, 23 * s, warm);
  impl.strokeInside(pill, 23 * s, faded(accent, 0.35f), std::max(s, 1.0f));
  const float middle = pill.y + pill.h / 2;
  float x = pill.x + 18 * s;
  if (state == UpdateState::downloading) {
    impl.spinner(x + 10 * s, middle, 9 * s, ink);
    x += 30 * s;
  }
  const TextEntry& text = lineOf(impl, view);
  impl.drawMiddle(text, x, middle, accent);
  const UiRect button{x + text.width + 14 * s, pill.y + 5 * s, 258 * s, 36 * s};
  if (state == UpdateState::ready && impl.button("Restart and update", button, ButtonStyle::Primary))
    column.ui.post(Action::RestartAndUpdate);
}

}  // namespace pvw
