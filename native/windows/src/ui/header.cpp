/*
 * Draws the top of a page: program name, version, tabs and the account chip. Ui::frame refills
 * impl.tabs before the page is drawn; topBar lays them out from left to right and underlines the
 * one remembered in TopBar. A click on a tab and its keyboard shortcut both go through switchTab,
 * so they have the same effect.
 */
#include "ui/header.h"

#include <algorithm>

#include "platform/lettering.h"
#include "pv/base/text.h"
#include "pv/base/version.h"
#include "ui/navigation.h"
#include "ui/ui_frame.h"
#include "ui/ui_numbers.h"

namespace pvw {
namespace {

// What it remembers: impl.state<TopBar>().
struct TopBar {
  Page tab = Page::Home;  // of the page, or of the one before
};

std::string chipName(const UiFrame& frame) {
  if (!frame.account.offered) return "You";
  if (!frame.account.signedIn) return "Sign in";
  const std::string name(frame.account.name);
  // Counts bytes, not letters: 28 bytes stay whole, while 29 or more are cut to 26 and get an
  // ellipsis.
  return name.size() >= 29 ? pv::truncateBytes(name, 26) + "…" : name;
}

void drawAvatar(Ui::Impl& impl, bool signedIn, const std::string& name, float x, float y) {
  const float s = impl.scale;
  if (signedIn) return riderMark(impl, name, x, y, 17 * s);
  impl.circle(x, y, 17 * s, faded(ink, 0.25f));
  impl.circle(x, y - 4 * s, 5 * s, ink);
  impl.fillRoundRect({x - 9 * s, y + 3 * s, 18 * s, 8 * s}, 4 * s, ink);
}

}  // namespace

void riderMark(Ui::Impl& impl, std::string_view name, float x, float y, float radius, Colour colour) {
  impl.circle(x, y, radius, colour);
  // Takes the whole first character, since its UTF-8 form may be several bytes long.
  const std::string first = platform::upperCaseSimple(name.substr(0, pv::nextCharEnd(name, 0)));
  impl.drawMiddle(impl.text(first, {.size = 0.94f * radius, .weight = 600}), x, y, inkOnAccent,
                  Align::Centre);
}

// Looks at the tabs found for this frame, so a page whose shownWhen fails has none.
bool hasTab(const Ui& ui, Page page) {
  return std::ranges::find(ui.impl->tabs, page, &PageRecord::number) != ui.impl->tabs.end();
}

void switchTab(Ui& ui, Page page) {
  ui.impl->state<TopBar>().tab = page;
  go(ui, page, page == Page::Home ? Way::HomeTop : Way::Tab);
  // Read after go, so that it is the new page's record. Places count from 1 and the posted number
  // from 0: the first tab posts 0.
  const PageRecord& record = pageOf(ui);
  if (record.opened) record.opened(ui, "");
  ui.post(Action::TabShown, record.tabPlace - 1);
}

void leaveToHomeTab(Ui& ui, Ui::Impl&) {
  switchTab(ui, Page::Home);
}

void topBar(Ui& ui, Ui::Impl& impl, const UiFrame&) {
  const float s = impl.scale;
  TopBar& bar = impl.state<TopBar>();
  // A page that belongs to no tab leaves the earlier one underlined.
  bar.tab = pageOf(ui).tab.value_or(bar.tab);

  const TextEntry& name = impl.text("Pelvantir", {.size = 26 * s, .weight = 600});
  const TextEntry& version = impl.text(pv::appVersion, {.size = 13 * s});
  impl.drawText(name, 64 * s, 34 * s, ink);
  impl.drawText(version, 64 * s + name.width + 14 * s, 45 * s, faded(ink, 0.35f));

  float x = 64 * s + name.width + 14 * s + version.width + 36 * s;
  for (const PageRecord* tab : impl.tabs) {
    const float labelWidth = impl.text(tab->tabText, {.size = 17 * s, .weight = 600}).width;
    const UiRect rect{x, 29 * s, labelWidth + 36 * s, 42 * s};
    // Leaves at once, so the tabs to the right are not drawn in this frame.
    if (impl.button(tab->tabText, rect, ButtonStyle::Quiet)) return switchTab(ui, tab->number);
    if (tab->number == bar.tab) impl.fillRoundRect({x + 18 * s, 76 * s, labelWidth, 3 * s}, 1.5f * s, accent);
    x += rect.w + 8 * s;
  }
}

void accountChip(Ui& ui, Ui::Impl& impl, const UiFrame& frame) {
  if (!ui.hasSheet(Sheet::SettingsHub)) return;  // it would lead nowhere
  const float s = impl.scale;
  const std::string name = chipName(frame);
  const float nameWidth = impl.text(name, {.size = 17 * s, .weight = 600}).width;
  // At scale 1 a name 50 wide gives 134, while one 20 wide would give 104 and is raised to 120.
  // The right edge stays 64 from the window's, so the chip grows to the left.
  const float w = std::max((40 + 38 + 6) * s + nameWidth, 120 * s);
  const UiRect rect{impl.width - 64 * s - w, 30 * s, w, 44 * s};
  // Blanks before the name leave room for the picture.
  const bool clicked =
      impl.button("\u00A0\u00A0\u00A0\u00A0\u00A0\u00A0\u00A0" + name, rect, ButtonStyle::Quiet);
  // Drawn after the button, to lie on top of it.
  drawAvatar(impl, frame.account.signedIn, name, rect.x + 29 * s, rect.y + 22 * s);
  if (clicked) ui.openSheet(Sheet::SettingsHub);
}

}  // namespace pvw
