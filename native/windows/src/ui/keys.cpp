/*
 * Turns key presses and typed characters into focus moves, page changes, posted actions and text.
 * Ui::key offers a press to one handler after another, and the first that returns true ends the
 * search. Activation and Enter only set flags in Impl, which the next frame uses and endInput
 * clears. Where press.repeat is checked, a held key is still taken, but doesn't act again.
 */
#include "platform/keys.h"

#include <algorithm>
#include <utility>

#include "platform/clock.h"
#include "pv/base/text.h"
#include "ui/header.h"
#include "ui/navigation.h"
#include "ui/ui_numbers.h"

namespace pvw {
namespace {

using namespace platform;

// --- what pages have in common ---

int arrowStep(int key) {
  return key == keyLeft || key == keyUp ? -1 : key == keyRight || key == keyDown ? 1 : 0;
}

// Tab and the arrows.
bool focusKey(Ui::Impl& impl, const KeyPress& press) {
  const int step = press.key == keyTab ? (press.shift ? -1 : 1) : arrowStep(press.key);
  if (step) impl.moveFocus(step);
  return step != 0;
}

void activate(Ui::Impl& impl, const KeyPress& press) {
  impl.focusVisible = true;
  // A repeat leaves the flag alone, so it neither presses again nor cancels a press that still
  // waits for its frame.
  if (!press.repeat) impl.activate = impl.takesPress();
}

// fieldIds comes from the last drawn frame and is empty after a change of screen; until the next
// frame Enter then counts as outside a field.
bool inTextField(const Ui::Impl& impl) {
  return std::find(impl.fieldIds.begin(), impl.fieldIds.end(), impl.focusId) != impl.fieldIds.end();
}

// Enter in a text field goes on to the next field. In the last one it is for the button that the text is for; where
// there is none it ends the typing, and begins it again.
void enterKey(Ui::Impl& impl, const KeyPress& press) {
  if (!inTextField(impl)) return activate(impl, press);
  if (press.repeat || !impl.takesPress()) return;
  // Clears the mark in the same step: this Enter only resumes the typing, and the one after it
  // goes on below.
  if (std::exchange(impl.typingEnded, nullptr)) return;
  // Only the very next id counts. With fields at 2, 3 and 5, Enter moves from 2 to 3, but at 3 it
  // sets impl.enter.
  const std::int32_t next = impl.focusId + 1;
  if (std::ranges::find(impl.fieldIds, next) != impl.fieldIds.end())
    impl.moveFocus(1);
  else
    impl.enter = true;
}

// --- pages ---

bool pageKey(Ui& ui, const KeyPress& press) {
  Ui::Impl& impl = *ui.impl;
  const PageRecord& page = pageOf(ui);
  // Such a page gets none of the common keys; its own were offered earlier, by screenKey.
  if (page.ownKeys) return false;
  if (focusKey(impl, press)) return true;
  switch (press.key) {
    case keyEnter:
      enterKey(impl, press);
      return true;
    case keySpace:
      activate(impl, press);
      return true;
    case keyBackspace:
    case keyEscape:
      if (!page.leave) return false;
      if (!press.repeat) ui.leavePage();
      return true;
    case keyPageUp:
    case keyPageDown:
      if (!page.scrolls) return false;
      // Moves only the target, and beginFrame glides towards it. At a height of 1000 a step is
      // 800, so a fifth of the old view stays in sight.
      impl.scrollTarget += (press.key == keyPageUp ? -0.8f : 0.8f) * impl.height;
      return true;
    case keyHome:
      if (!page.hasFirst) return false;
      impl.focusId = 0;
      impl.focusVisible = impl.keyboardNav = true;
      impl.scrollTarget = 0;
      return true;
    case 'U':
      if (!page.switchesUnits) return false;
      if (!press.repeat) ui.post(Action::Units);
      return true;
    default:
      return false;
  }
}

// --- sheets ---

bool sheetKey(Ui& ui, const KeyPress& press) {
  Ui::Impl& impl = *ui.impl;
  const SheetRecord& top = topSheetOf(ui);
  const bool editing = impl.editTarget != nullptr;
  // While text is edited, left and right don't move the focus; Tab, up and down still do.
  if (press.key == keyTab || !editing || press.key == keyUp || press.key == keyDown) {
    if (focusKey(impl, press)) return true;
  }
  switch (press.key) {
    case keyEnter:
      enterKey(impl, press);
      break;
    case keySpace:
      // During editing a space is text and arrives through Ui::character.
      if (!press.repeat && !editing) activate(impl, press);
      break;
    case keyEscape:
      if (!press.repeat) ui.leaveSheet();
      break;
    case keyBackspace:
      // Not in a text field, where deleting one letter too many would close the sheet.
      if (!press.repeat && !inTextField(impl) && (top.backspaceLeaves || top.ofCommunity)) ui.leaveSheet();
      break;
    default:
      break;
  }
  return true;  // nothing behind a sheet hears a key
}

// --- everywhere ---

bool programKey(Ui& ui, const KeyPress& press) {
  switch (press.key) {
    case keyF11:
      if (!press.repeat) ui.post(Action::FullScreen);
      return true;
    case keyF3:
      if (!press.repeat) ui.showReadout = !ui.showReadout;
      return true;
    case keyF1:
      // Closes the list of shortcuts only when it is on top; over another sheet it opens above it.
      if (!press.repeat) ui.topSheet() == Sheet::Shortcuts ? ui.popSheet() : ui.openSheet(Sheet::Shortcuts);
      return true;
    default:
      return false;
  }
}

// Ctrl and a number go to a tab of the top bar, Ctrl+O opens a road.
bool tabKey(Ui& ui, const KeyPress& press) {
  if (!press.control) return false;
  if (press.key == 'O' && pageOf(ui).opensFiles && ui.sheets.empty()) {
    if (!press.repeat) ui.post(Action::OpenGpx);
    return true;
  }
  // A sheet blocks the tab numbers unless it is ofCommunity. The test for no sheets comes first,
  // so topSheetOf is asked only when there is one.
  if (pageOf(ui).ownKeys || !(ui.sheets.empty() || topSheetOf(ui).ofCommunity)) return false;
  const auto& tabs = ui.impl->tabs;
  // '3' - '0' is 3, the tabPlace to look for. A number without a visible tab stays unhandled.
  const auto tab = std::ranges::find(tabs, press.key - '0', &PageRecord::tabPlace);
  if (tab == tabs.end()) return false;
  if (!press.repeat) switchTab(ui, (*tab)->number);
  return true;
}

bool screenKey(Ui& ui, const KeyPress& press) {
  // With a sheet open, the page's own keys are not asked, even if the sheet has none.
  const ScreenKeys keys = ui.sheets.empty() ? pageOf(ui).keys : topSheetOf(ui).keys;
  return keys && keys(ui, *ui.impl, press);
}

}  // namespace

bool escapeLeaves(Ui& ui, Ui::Impl&, const KeyPress& press) {
  if (press.key != keyEscape) return false;
  if (!press.repeat) ui.leavePage();
  return true;
}

bool Ui::key(int key, bool repeat, bool shift, bool control) {
  const KeyPress press{key, repeat, shift, control};
  impl->idleTime = 0;
  impl->touchedAt = platform::nowSeconds();
  // The order matters: function keys work even during typing, and the edited text comes before the
  // screens' keys, so that a letter is typed rather than taken as a command.
  if (programKey(*this, press) || impl->editKey(press) || screenKey(*this, press) || tabKey(*this, press))
    return true;
  return sheets.empty() ? pageKey(*this, press) : sheetKey(*this, press);
}

void Ui::character(char16_t unit) {
  // Characters beyond 16 bits arrive as two units, the high one first. It waits here for one call
  // only: if no low unit follows, it is dropped, as is a low unit without a high one.
  const char16_t high = std::exchange(impl->pendingHighSurrogate, u'\0');
  const bool isHigh = unit >= 0xD800 && unit < 0xDC00, isLow = unit >= 0xDC00 && unit < 0xE000;
  if (isHigh) impl->pendingHighSurrogate = unit;
  if (isHigh || (isLow && !high)) return;
  // D83D and DE00 give 61 * 1024 + 512 + 65536 = 128512, which is U+1F600.
  const std::uint32_t codePoint = isLow ? (high - 0xD800u) * 1024 + (unit - 0xDC00u) + 0x10000 : unit;
  // Control characters such as Backspace, Tab and Enter are not text; Ui::key deals with those
  // keys.
  if (codePoint < 32 || codePoint == 127) return;

  std::string utf8;
  pv::appendUtf8(utf8, codePoint);
  if (impl->editTarget) impl->insertText(utf8);
}

}  // namespace pvw
