/*
 * Draws small controls that several screens share and applies their clicks to the state they are
 * handed. The rows and chips move the caller's running place on by a fixed pitch, so a list is
 * laid out by calling them in order.
 */
#include "ui/kit/pieces.h"

#include "pv/base/format.h"
#include "pv/base/number.h"
#include "ui/kit/choices.h"
#include "ui/kit/figures.h"
#include "ui/kit/lists.h"
#include "ui/kit/sheets.h"
#include "ui/ui_numbers.h"

namespace pvw {

bool doneButton(Ui::Impl& impl, const UiRect& content, float y, bool& buildPending) {
  // Height and distance from the bottom are both 0, which puts the button's top at y itself.
  if (!closeButton(impl, {content.x, y, content.w, 0}, "Done", 150, 54, 0)) return false;
  buildPending = false;
  return true;
}

bool worldListEntry(Ui::Impl& impl, std::string_view title, std::string_view subtitle, bool enabled, float x,
                    float& y, float width) {
  const float s = impl.scale;
  const UiRect rect{x, y, width, 62 * s};
  // Moved before the branch, so an entry that can't be opened takes the same room.
  y += 70 * s;
  if (enabled) return twoLineRow(impl, rect, title, subtitle, "›");
  impl.fillRoundRect(rect, 12 * s, faded(listRowColour, 0.5f));
  twoLineTexts(impl, rect, title, subtitle);
  return false;
}

void statusPill(Ui::Impl& impl, std::string_view text, const UiRect& card, Align side) {
  const float s = impl.scale;
  const PillLook look{.colour = {0.043f, 0.059f, 0.078f, 1},
                      .fillAlpha = 0.78f,
                      .textColour = ink,
                      .padding = 10,
                      .height = 26,
                      .radius = 6,
                      .spacing = 0.6f};
  const float width = pillWidth(impl, text, look);
  const float x = side == Align::Right ? card.x + card.w - width - 12 * s : card.x + 12 * s;
  pill(impl, text, x, card.y + card.h - 36 * s, look);
}

void stepperRow(Ui::Impl& impl, std::string_view label, std::string_view value, std::string_view command,
                double step, const UiRect& rect) {
  const int clicked = stepper(impl, rect, label, value);
  // The result is a factor as well as a sign of a click: a negative one turns the step round.
  if (clicked) impl.ui.post({.kind = Action::Pace, .text = std::string(command), .value = clicked * step});
}

void switchWeightUnits(std::string& weight, bool& pounds, bool imperial) {
  constexpr double kilogramsPerPound = 0.45359237;
  // Repeated calls with the same units stop here, so the text isn't rounded again and again.
  if (pounds == imperial) return;
  pounds = imperial;
  const double typed = pv::parseNumber(weight).value_or(0);
  // Written as a negation so that NaN is turned away too; the units have changed by then, the text
  // has not.
  if (!(typed > 0)) return;
  // 70 kg becomes 154.3; going back gives 69.99, printed as 70.0 and cut to 70.
  weight = pv::formatNumber("%.1f", imperial ? typed / kilogramsPerPound : typed * kilogramsPerPound);
  if (weight.ends_with(".0")) weight.resize(weight.size() - 2);
}

void legendChip(Ui::Impl& impl, std::string_view swatch, std::string_view text, Colour colour, float& x,
                float y) {
  const float s = impl.scale;
  const UiRect box{x, y + 2 * s, 18 * s, 15 * s};
  impl.fillRoundRect(box, 3 * s, colour);
  impl.drawMiddle(impl.text(swatch, {.size = 11 * s, .weight = 600}), box.x + box.w / 2, box.y + box.h / 2,
                  panelColour, Align::Centre);
  impl.drawMiddle(impl.text(text, {.size = 13 * s, .maxWidth = 90 * s}), x + 24 * s, box.y + box.h / 2,
                  faded(ink, 0.75f));
  // The text starts at 24 and is at most 90 wide, so 6 units stay free before the next chip.
  x += 120 * s;
}

}  // namespace pvw
