/*
 * Asks before unsaved work is thrown away. The pending question is kept in impl.asked, as one of
 * the two texts below: leaveDraft or asksBeforeQuit sets it, and discardQuestion draws it and
 * carries out the answer.
 */
#include "ui/kit/draft.h"

#include "ui/ui_numbers.h"

namespace pvw {
namespace {

constexpr std::string_view discard = "discard", discardAndQuit = "discard and quit";

}  // namespace

void leaveDraft(Ui& ui, bool changed) {
  if (changed)
    ui.impl->asked = discard;
  else
    ui.popSheet();
}

bool discardQuestion(Ui& ui, std::string_view question, float x, float y) {
  Ui::Impl& impl = *ui.impl;
  const bool quits = quitIsAsked(ui);
  if (!quits && impl.asked != discard) return false;
  const float s = impl.scale, h = 54 * s;
  impl.label(question, x, y + 14 * s, {.size = 20 * s, .weight = 600}, accent);
  // First in the order of the keys, where "Cancel" was: a second Enter discards nothing.
  if (impl.button("Keep editing", {x + 442 * s, y, 190 * s, h}, ButtonStyle::Primary)) {
    impl.asked = {};
  } else if (impl.button("Discard", {x + 260 * s, y, 170 * s, h}, ButtonStyle::Secondary)) {
    // quits was read before the sheet goes, so the answer holds whatever popSheet does to asked.
    ui.popSheet();
    if (quits) ui.post(Action::Quit);
  }
  return true;
}

bool asksBeforeQuit(Ui& ui) {
  if (quitIsAsked(ui)) return false;
  // From the top sheet down. With three sheets and unsaved work on the middle one, the top one is
  // closed and the middle one asks.
  for (std::size_t i = ui.sheets.size(); i-- > 0;) {
    const SheetRecord* sheet = ui.impl->registry.find(ui.sheets[i]);
    if (!sheet || !sheet->unsaved || !sheet->unsaved(*ui.impl)) continue;
    while (ui.sheets.size() > i + 1) ui.popSheet();
    ui.impl->asked = discardAndQuit;
    return true;
  }
  return false;
}

bool quitIsAsked(const Ui& ui) {
  return ui.impl->asked == discardAndQuit;
}

}  // namespace pvw
