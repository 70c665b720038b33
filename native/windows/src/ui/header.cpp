#include "ui/header.h"

#include <algorithm>

#include "pv/base/text.h"
#include "pv/base/version.h"
#include "ui/navigation.h"
#include "ui/ui_frame.h"
#include "ui/ui_numbers.h"

namespace pvw {
namespace {

// What it remembers: impl.state<TopBar>().
struct TopBar {
  Tab tab = Tab::Ride;  // of the page, or of the one before a ride
};

struct TabRow {
  Tab tab;
  const char* label;
  Page page;
};
constexpr TabRow tabs[] = {{Tab::Ride, "Ride", Page::Home},
                           {Tab::Train, "Train", Page::TrainingLog},
                           {Tab::Studio, "Studio", Page::Studio},
                           {Tab::Groups, "Groups", Page::Groups}};

std::string chipName(const UiFrame& frame) {
  if (!frame.account.offered) return "You";
  if (!frame.account.signedIn) return "Sign in";
  const std::string name(frame.account.name);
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
  const std::string first = pv::toUpper(name.substr(0, pv::nextCharEnd(name, 0)));
  impl.drawMiddle(impl.text(first, {.size = 0.94f * radius, .weight = 600}), x, y, inkOnAccent,
                  Align::Centre);
}

bool hasTab(const Ui& ui, Tab tab) {
  return ui.hasPage(tabs[static_cast<int>(tab)].page) && (tab != Tab::Train || ui.impl->trainTabShown);
}

void switchTab(Ui& ui, Tab tab) {
  ui.impl->state<TopBar>().tab = tab;
  go(ui, tabs[static_cast<int>(tab)].page, tab == Tab::Ride ? Way::HomeTop : Way::Tab);
  if (tab == Tab::Train) ui.post(Action::RefreshAccount);
  ui.post(Action::TabShown, static_cast<std::int32_t>(tab));
}

void leaveToRideTab(Ui& ui, Ui::Impl&) {
  switchTab(ui, Tab::Ride);
}

void topBar(Ui& ui, Ui::Impl& impl, const UiFrame&, Brand brand) {
  const float s = impl.scale;
  TopBar& bar = impl.state<TopBar>();
  bar.tab = pageOf(ui).tab.value_or(bar.tab);

  const TextEntry& name = impl.text("Pelvantir", {.size = 26 * s, .weight = 600});
  const TextEntry& version = impl.text(pv::appVersion, {.size = 13 * s});
  if (brand == Brand::Shown) {
    impl.drawText(name, 64 * s, 34 * s, ink);
    impl.drawText(version, 64 * s + name.width + 14 * s, 45 * s, faded(ink, 0.35f));
  }

  float x = 64 * s + name.width + 14 * s + version.width + 36 * s;
  for (const TabRow& row : tabs) {
    if (!hasTab(ui, row.tab)) continue;
    const float labelWidth = impl.text(row.label, {.size = 17 * s, .weight = 600}).width;
    const UiRect rect{x, 29 * s, labelWidth + 36 * s, 42 * s};
    if (impl.button(row.label, rect, ButtonStyle::Quiet)) return switchTab(ui, row.tab);
    if (row.tab == bar.tab) impl.fillRoundRect({x + 18 * s, 76 * s, labelWidth, 3 * s}, 1.5f * s, accent);
    x += rect.w + 8 * s;
  }
}

void accountChip(Ui& ui, Ui::Impl& impl, const UiFrame& frame) {
  if (!ui.hasSheet(Sheet::SettingsHub)) return;  // it would lead nowhere
  const float s = impl.scale;
  const std::string name = chipName(frame);
  const float nameWidth = impl.text(name, {.size = 17 * s, .weight = 600}).width;
  const float w = std::max((40 + 38 + 6) * s + nameWidth, 120 * s);
  const UiRect rect{impl.width - 64 * s - w, 30 * s, w, 44 * s};
  // Blanks before the name leave room for the picture.
  const bool clicked =
      impl.button("\u00A0\u00A0\u00A0\u00A0\u00A0\u00A0\u00A0" + name, rect, ButtonStyle::Quiet);
  drawAvatar(impl, frame.account.signedIn, name, rect.x + 29 * s, rect.y + 22 * s);
  if (clicked) ui.openSheet(Sheet::SettingsHub);
}

}  // namespace pvw
