// The keys, for those who ride with a keyboard on the handlebar. ui/keys.cpp does what is written here.
#include <span>

#include "ui/kit/sheets.h"
#include "ui/ui_impl.h"
#include "ui/ui_numbers.h"

namespace pvw {
namespace {

// Both are views on literals, which live as long as the program, so the tables can be constexpr.
struct Shortcut {
  std::string_view keys, what;
};
// The order here is the order on the sheet. Nine lines end 100 + 18 + 9 × 36 = 442 units down a
// panel whose height is fixed at 564, so added lines use up what is left.
constexpr Shortcut riding[] = {
    {"1 / 2 / 3", "Camera: 3rd person, far, 1st person"},
    {"C", "Next camera"},
    {"Up / Down", "Simulated power ± 10 W"},
    {"Space", "Pause, resume"},
    {"Esc", "Pause, close a dialog"},
    {"H", "Hide or show the HUD"},
    {"M", "Map: around you, or the whole road"},
    {"U", "Miles or kilometres"},
    {"F", "Headlight: low, medium, high, off"},
};
constexpr Shortcut everywhere[] = {
    {"Ctrl + 1 … 4", "Ride, Train, Studio, Groups"},
    {"Arrows / Tab", "Move between controls"},
    {"Enter", "Press the highlighted button"},
    {"Esc / Backspace", "Back"},
    {"F11  or  Alt + Enter", "Fullscreen"},
    {"F3", "Performance line"},
    {"Ctrl + arrows, + −", "Kit studio: turn the rider, zoom"},
};

// Answers its bottom. keysWidth in units.
float column(Ui::Impl& impl, std::string_view title, std::span<const Shortcut> shortcuts, const UiRect& area,
             float keysWidth) {
  // room is what the key names leave of the width, and it limits the explanations. The area's
  // height isn't read, which is why the callers pass 0.
  const float s = impl.scale, room = area.w - keysWidth * s;
  impl.sectionLabel(title, area.x, area.y, faded(ink, 0.62f));
  float y = area.y + 18 * s;
  for (const Shortcut& shortcut : shortcuts) {
    impl.label(shortcut.keys, area.x, y, {.size = 17 * s, .weight = 600}, accent);
    impl.label(shortcut.what, area.x + keysWidth * s, y, {.size = 17 * s, .maxWidth = room},
               faded(ink, 0.85f));
    y += 36 * s;
  }
  return y;
}

void shortcutsSheet(Ui&, Ui::Impl& impl, UiFrame&) {
  const float s = impl.scale;
  const Dialog dialog = dialogFrame(impl, "Keyboard shortcuts", 1080, 564, {.inset = 40, .titleSize = 32});
  const UiRect& panel = dialog.panel;
  // In a panel 1080 units wide, half is 480: the left column runs from 40 to 520 and the right one
  // from 560 to 1040.
  const float y = panel.y + 100 * s, half = panel.w / 2 - 60 * s, right = panel.x + panel.w / 2 + 20 * s;
  column(impl, "IN A RIDE", riding, {panel.x + 40 * s, y, half, 0}, 150);
  // Only this column's bottom is kept, because the paragraph hangs below it. A longer right-hand
  // table pushes the paragraph down.
  const float bottom = column(impl, "EVERYWHERE", everywhere, {right, y, half, 0}, 190);
  impl.paragraph(
      "Up / Down do nothing with a trainer or power meter connected: measured power is never replaced by the "
      "keyboard.",
      right, bottom + 10 * s, half, 15 * s, faded(ink, 0.5f));
  closeButton(impl, panel, "Close", 180, 52, 78);
}

}  // namespace

ScreenFamily shortcutsSheets() {
  return {.sheets = {{.number = Sheet::Shortcuts, .draw = shortcutsSheet, .backspaceLeaves = true}}};
}

}  // namespace pvw
