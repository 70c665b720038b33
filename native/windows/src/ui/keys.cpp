#include "platform/keys.h"

#include <algorithm>
#include <utility>

#include "platform/clock.h"
#include "pv/base/text.h"
#include "ui/header.h"
#include "ui/navigation.h"
#include "ui/text_edit.h"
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
  if (!press.repeat) impl.activate = true;
}

bool inTextField(const Ui::Impl& impl) {
  return std::find(impl.fieldIds.begin(), impl.fieldIds.end(), impl.focusId) != impl.fieldIds.end();
}

// Enter in a text field goes on to the next field. In the last one it is for the button that the text is for; where
// there is none it ends the typing, and begins it again.
void enterKey(Ui::Impl& impl, const KeyPress& press) {
  if (!inTextField(impl)) return activate(impl, press);
  if (press.repeat) return;
  if (std::exchange(impl.typingEnded, nullptr)) return;
  const std::int32_t next = impl.focusId + 1;
  if (std::ranges::find(impl.fieldIds, next) != impl.fieldIds.end())
    impl.moveFocus(1);
  else
    impl.enter = true;
}

// --- pages ---

enum Abilities : unsigned {
  leaves = 1,    // Backspace and Esc
  scrolls = 2,   // Page Up and Page Down
  hasFirst = 4,  // Home goes to the first widget
  switchesUnits = 8,
  reloads = 16,
};

unsigned abilitiesOf(Page page) {
  switch (page) {
    case Page::Home:
    case Page::HomeAgain:
      return scrolls | hasFirst | switchesUnits;
    case Page::Route:
    case Page::Journey:
    case Page::Road:
    case Page::YourRoads:
      return leaves | switchesUnits;
    case Page::TrainingLog:
    case Page::Train:
    case Page::Account:
      return leaves | hasFirst;
    case Page::Groups:
    case Page::Group:
    case Page::Studio:
    case Page::Events:
      return leaves | scrolls | switchesUnits | reloads;
    case Page::Loading:
    case Page::Ride:
    case Page::Land:
    case Page::Editor:
      return 0;
  }
  return 0;
}

bool pageKey(Ui& ui, const KeyPress& press) {
  Ui::Impl& impl = *ui.impl;
  const unsigned can = abilitiesOf(ui.page);
  if (!can) return false;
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
      if (!(can & leaves)) return false;
      if (!press.repeat) ui.leavePage();
      return true;
    case keyPageUp:
    case keyPageDown:
      if (!(can & scrolls)) return false;
      impl.scrollTarget += (press.key == keyPageUp ? -0.8f : 0.8f) * impl.height;
      return true;
    case keyHome:
      if (!(can & hasFirst)) return false;
      impl.focusId = 0;
      impl.focusVisible = impl.keyboardNav = true;
      impl.scrollTarget = 0;
      return true;
    case 'U':
      if (!(can & switchesUnits)) return false;
      if (!press.repeat) ui.post(Action::Units);
      return true;
    case keyF5:
      if (!(can & reloads)) return false;
      if (!press.repeat) ui.post(Action::SocialBack);
      return true;
    default:
      return false;
  }
}

bool loadingKey(Ui& ui, const KeyPress& press) {
  if (press.key != keyBackspace && press.key != keyEnter && press.key != keyEscape) return false;
  if (press.repeat || !ui.impl->climbBackReady) return false;
  ui.leavePage();
  return true;
}

bool rideKey(Ui& ui, const KeyPress& press) {
  Ui::Impl& impl = *ui.impl;
  switch (press.key) {  // these two go on while the key is held
    case keyUp:
    case keyPadPlus:
    case keyPlus:
      if (impl.simPowerMode) ui.post(Action::PowerUp);
      return true;
    case keyDown:
    case keyPadMinus:
    case keyMinus:
      if (impl.simPowerMode) ui.post(Action::PowerDown);
      return true;
    default:
      break;
  }
  const auto once = [&](auto act) {
    if (!press.repeat) act();
    return true;
  };
  switch (press.key) {
    case keyEscape:
    case keySpace:
      return once([&] { ui.openSheet(Sheet::Pause); });
    case '1':
    case '2':
    case '3':
      return once([&] { ui.post(Action::Camera, press.key - '1'); });
    case 'B':
      return once([&] { ui.raceCompact = !ui.raceCompact; });
    case 'C':
      return once([&] { ui.post(Action::NextCamera); });
    case 'F':
      return once([&] { ui.post({.kind = Action::RideCommand, .text = "headlight"}); });
    case 'H':
      return once([&] {
        ui.hudHidden = !ui.hudHidden;
        impl.hintTime = 0;
        ui.post(Action::HudHidden, ui.hudHidden ? 1 : 0);
      });
    case 'L':
      return once([&] { ui.post(Action::StageEnd, 2); });
    case 'M':
      return once([&] { ui.mapWhole = !ui.mapWhole; });
    case 'N':
      return once([&] { ui.post(Action::StageEnd, 1); });
    case 'T':
      return once([&] { ui.post({.kind = Action::RideCommand, .text = "ride-light"}); });
    case 'U':
      return once([&] { ui.post(Action::Units); });
    default:
      return false;
  }
}

// --- sheets ---

bool sheetKey(Ui& ui, const KeyPress& press) {
  Ui::Impl& impl = *ui.impl;
  const Sheet top = ui.topSheet();
  const bool editing = impl.editTarget != nullptr;
  if (press.key == keyTab || !editing || press.key == keyUp || press.key == keyDown) {
    if (focusKey(impl, press)) return true;
  }
  switch (press.key) {
    case keyEnter:
      enterKey(impl, press);
      break;
    case keySpace:
      if (press.repeat || editing) break;
      top == Sheet::Pause ? ui.leaveSheet() : activate(impl, press);
      break;
    case keyEscape:
      if (!press.repeat) ui.leaveSheet();
      break;
    case keyBackspace:
      if (!press.repeat && !inTextField(impl) &&
          (top == Sheet::Shortcuts || top == Sheet::Sensors || isSocialSheet(top)))
        ui.leaveSheet();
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
      if (!press.repeat) ui.topSheet() == Sheet::Shortcuts ? ui.popSheet() : ui.openSheet(Sheet::Shortcuts);
      return true;
    default:
      return false;
  }
}

// Ctrl+1 to Ctrl+4 are the tabs of the top bar, Ctrl+O opens a road.
bool tabKey(Ui& ui, const KeyPress& press) {
  if (!press.control) return false;
  const bool roadPage =
      ui.page == Page::Home || ui.page == Page::Route || ui.page == Page::Road || ui.page == Page::YourRoads;
  if (press.key == 'O' && roadPage && ui.sheets.empty()) {
    if (!press.repeat) ui.post(Action::OpenGpx);
    return true;
  }
  if (press.key < '1' || press.key > '4') return false;
  const bool ownView =
      ui.page == Page::Loading || ui.page == Page::Ride || ui.page == Page::Land || ui.page == Page::Editor;
  if (ownView || !(ui.sheets.empty() || isSocialSheet(ui.topSheet()))) return false;
  const auto tab = static_cast<Tab>(press.key - '1');
  if (!press.repeat && hasTab(ui, tab)) switchTab(ui, tab);
  return true;
}

bool screenKey(Ui& ui, const KeyPress& press) {
  const Ui::Impl& impl = *ui.impl;
  const SheetRecord* sheet = impl.registry.find(ui.topSheet());
  const PageRecord* page = impl.registry.find(ui.page);
  const ScreenKeys keys = !ui.sheets.empty() ? (sheet ? sheet->keys : nullptr) : page ? page->keys : nullptr;
  return keys && keys(ui, *ui.impl, press);
}

}  // namespace

bool Ui::key(int key, bool repeat, bool shift, bool control) {
  const KeyPress press{key, repeat, shift, control};
  impl->idleTime = 0;
  impl->touchedAt = platform::nowSeconds();
  if (programKey(*this, press) || impl->editKey(press) || screenKey(*this, press) || tabKey(*this, press))
    return true;
  if (!sheets.empty()) return sheetKey(*this, press);
  if (page == Page::Ride) return rideKey(*this, press);
  if (page == Page::Loading) return loadingKey(*this, press);
  if ((page == Page::Land || page == Page::Editor) && key == keyEscape) {
    if (!repeat) leavePage();
    return true;
  }
  return pageKey(*this, press);
}

void Ui::character(char16_t unit) {
  const char16_t high = std::exchange(impl->pendingHighSurrogate, u'\0');
  const bool isHigh = unit >= 0xD800 && unit < 0xDC00, isLow = unit >= 0xDC00 && unit < 0xE000;
  if (isHigh) impl->pendingHighSurrogate = unit;
  if (isHigh || (isLow && !high)) return;
  const std::uint32_t codePoint = isLow ? (high - 0xD800u) * 1024 + (unit - 0xDC00u) + 0x10000 : unit;
  if (codePoint < 32 || codePoint == 127) return;

  std::string utf8;
  pv::appendUtf8(utf8, codePoint);
  if (impl->editTarget) impl->insertText(utf8);
}

}  // namespace pvw
