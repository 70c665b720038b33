/*
 * Moves the rider between pages and keeps the stack of sheets over the current one. Page changes
 * go through go(), which stores what the old page needs to be found again, empties the stack and
 * applies the start values that the Way selects. Sheets are pushed and popped without leaving the
 * page; its focus is saved when the first one covers it and may be restored after the last. The
 * hooks and flags of each screen come from the registry's records.
 */
#include "ui/navigation.h"

#include <cstdio>

#include "ui/ui_numbers.h"

namespace pvw {
namespace {

enum class Set { Keep, Off, On };
enum class Card { Keep, None, Selected };  // the selected card of the home page
enum class Scroll { Keep, Jump, EaseToTop, JumpToTop, JumpToSaved };

// What one Way changes in the interface; Keep leaves a value as the rider had it.
struct Start {
  Card card;
  Set keyboardNav;
  Set focusVisible;
  Scroll scroll;
};

constexpr Start startOf(Way way) {
  switch (way) {
    case Way::Open:
      return {Card::Selected, Set::On, Set::On, Scroll::Jump};
    case Way::Journey:
      return {Card::None, Set::On, Set::On, Scroll::JumpToTop};
    case Way::Tab:
      return {Card::Keep, Set::Off, Set::On, Scroll::Keep};
    case Way::Road:
      return {Card::Keep, Set::Keep, Set::On, Scroll::Keep};
    case Way::View:
      return {Card::Keep, Set::Keep, Set::Keep, Scroll::Keep};
    case Way::HomeTop:
      return {Card::None, Set::On, Set::On, Scroll::EaseToTop};
    case Way::HomeCard:
      return {Card::Selected, Set::Off, Set::On, Scroll::Keep};
    case Way::JourneyBack:
      return {Card::Keep, Set::Keep, Set::On, Scroll::JumpToSaved};
  }
  return {};
}

void apply(bool& value, Set set) {
  if (set != Set::Keep) value = set == Set::On;
}

// After the last sheet. On a long page the first widget may be out of sight; elsewhere Enter is for that.
void focusAsBefore(Ui& ui) {
  // Without the restore the focus stays reset, as every caller has just called resetFocus.
  const PageRecord& page = pageOf(ui);
  if (page.scrolls || page.hasFirst) ui.impl->focusId = ui.at(ui.page).focus;
}

}  // namespace

void go(Ui& ui, Page page, Way way) {
  Ui::Impl& impl = *ui.impl;
  if (page == Page::HomeAgain) page = Page::Home;
  // With a sheet open, focusId belongs to that sheet, and stackSheet has already saved the page's
  // own.
  if (ui.sheets.empty()) ui.at(ui.page).focus = impl.focusId;
  // Has to come before ui.page changes. Going to the page that is already open keeps its old
  // origin, so a page never becomes its own predecessor.
  if (page != ui.page) ui.at(page).from = ui.page;
  ui.page = page;
  ui.sheets.clear();
  impl.resetFocus();
  impl.sliderDrag = false;

  const Start start = startOf(way);
  apply(impl.keyboardNav, start.keyboardNav);
  apply(impl.focusVisible, start.focusVisible);
  // A card is selected only on arrival at the home page: Way::Open to any other page clears the
  // selection, while Way::Tab leaves it alone.
  if (start.card != Card::Keep)
    ui.at(Page::Home).id = start.card == Card::Selected && page == Page::Home ? ui.about(Page::Route) : "";
  if (start.scroll == Scroll::Jump || start.scroll == Scroll::JumpToTop ||
      start.scroll == Scroll::JumpToSaved)
    impl.scrollJump = true;
  if (start.scroll == Scroll::JumpToTop) impl.scroll = 0;
  // EaseToTop moves only the target and leaves scroll where it is; JumpToTop sets both to 0 and
  // raises scrollJump as well.
  if (start.scroll == Scroll::JumpToTop || start.scroll == Scroll::EaseToTop) impl.scrollTarget = 0;
  if (start.scroll == Scroll::JumpToSaved) impl.scroll = impl.scrollTarget = ui.at(page).scroll;
}

const PageRecord& pageOf(const Ui& ui) {
  static const PageRecord none;
  const PageRecord* record = ui.impl->registry.find(ui.page);
  return record ? *record : none;
}
const SheetRecord& topSheetOf(const Ui& ui) {
  static const SheetRecord none;
  const SheetRecord* record = ui.impl->registry.find(ui.topSheet());
  return record ? *record : none;
}

void leaveToHome(Ui& ui, Ui::Impl&) {
  go(ui, Page::Home, Way::HomeTop);
}
void leaveAllSheets(Ui& ui, Ui::Impl&) {
  ui.closeSheets();
}

void leaveSheets(Ui& ui, UiFrame& frame) {
  for (const Sheet number : ui.sheets) {
    // A keep without an unsaved test runs every time. It must not open or close sheets, because
    // this loop is walking the stack.
    const SheetRecord* sheet = ui.impl->registry.find(number);
    if (sheet && sheet->keep && (!sheet->unsaved || sheet->unsaved(*ui.impl))) sheet->keep(ui, *ui.impl);
  }
  ui.sheets.clear();
  // Runs once the stack is empty, so the steps already see the sheets as left.
  for (const DrawScreen step : ui.impl->registry.steps) step(ui, *ui.impl, frame);
}

bool Ui::hasPage(Page number) const {
  return impl->registry.find(number) != nullptr;
}
bool Ui::hasSheet(Sheet number) const {
  return impl->registry.find(number) != nullptr;
}

void Ui::showPage(Page number) {
  go(*this, number, Way::Open);
}
const std::string& Ui::about(Page number) const {
  static const std::string nothing;
  const auto place = places_.find(number);
  return place == places_.end() ? nothing : place->second.id;
}

void Ui::open(Page number, std::string_view id) {
  // Stored before go(), which may read ids through about(), and before the opened hook, which runs
  // when the new page is already current.
  at(number).id = id;
  const PageRecord* record = impl->registry.find(number);
  go(*this, number, record ? record->way : Way::Open);
  if (record && record->opened) record->opened(*this, id);
}

void Ui::leavePage() {
  if (const LeaveScreen leave = pageOf(*this).leave) leave(*this, *impl);
}

void Ui::openSheet(Sheet number) {
  // Only the top is compared: asking again for the sheet on top does nothing, but one further down
  // can be stacked a second time.
  if (number == Sheet::None || topSheet() == number) return;
  if (!hasSheet(number)) {
    std::fprintf(stderr, "sheet %d is not there\n", static_cast<int>(number));
    return;
  }
  const auto covered = pageOf(*this).covered;
  // The hook runs before stackSheet, while the page still has its focus and the stack is empty.
  if (covered && sheets.empty()) covered(*this, number);
  stackSheet(number);
  hudHidden = false;
}

void Ui::stackSheet(Sheet number) {
  if (sheets.empty()) at(page).focus = impl->focusId;
  sheets.push_back(number);
  impl->resetFocus();
  impl->focusVisible = true;
}

void Ui::popSheet() {
  if (!sheets.empty()) sheets.pop_back();
  impl->resetFocus();
  // With another sheet below, that one starts with a reset focus instead.
  if (sheets.empty()) focusAsBefore(*this);
}

void Ui::closeSheets() {
  // Noted before the stack is emptied: without an open sheet, neither the focus is restored nor
  // the uncovered hook called.
  const bool covered = !sheets.empty();
  sheets.clear();
  impl->resetFocus();
  if (covered) focusAsBefore(*this);
  const auto uncovered = pageOf(*this).uncovered;
  if (covered && uncovered) uncovered(*this);
}

void Ui::leaveSheet() {
  const LeaveScreen leave = topSheetOf(*this).leave;
  leave ? leave(*this, *impl) : popSheet();
}

bool Ui::mayInterrupt() const {
  const PageRecord& record = pageOf(*this);
  return sheets.empty() && !record.holdsWork && !record.ownKeys;
}

}  // namespace pvw
