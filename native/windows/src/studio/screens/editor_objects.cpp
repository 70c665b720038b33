/*
 * Draws the sheet in which a rider picks an asset, and the panel that turns, sizes, lifts, copies
 * or deletes the selected object. Both read the frame's view of the editor, draw from it, and turn
 * a click or a drag into a named request through EditorPage::ask, so the world is not changed
 * here. The search, the category and the scroll position live in EditorUi between frames. Picking
 * a card closes the sheet first and then asks for "choose" with the asset's id.
 */
#include <algorithm>

#include "pv/base/format.h"
#include "pv/edits/asset_library.h"
#include "studio/screens/editor_page.h"
#include "ui/kit/lists.h"
#include "ui/kit/sheets.h"
#include "ui/kit/texts.h"
#include "ui/ui_numbers.h"

// The objects that a rider can place in a world, and how the selected one stands.
namespace pvw {

// Only the scroll position starts afresh: the category and the search of the last visit stay as
// they were.
void openObjectBrowser(const EditorPage& page) {
  page.impl.state<EditorUi>().browser = {};
  page.ui.openSheet(Sheet::AddObject);
}

namespace {

void drawCategories(Ui::Impl& impl, EditorUi& state, float x, float y) {
  const float s = impl.scale;
  const auto pill = [&](std::string_view label, const std::string& category) {
    // The pill is as wide as its label needs: at scale 1.5 the label is measured at 21 pixels and
    // gets 42 more around it.
    const float width = impl.text(label, {.size = 14 * s, .weight = 600}).width + 28 * s;
    if (editorPill(impl, label, {x, y, width, 36 * s},
                   {.selected = state.category == category, .size = 14})) {
      // Another category gives another list, so the old scroll position would no longer fit it.
      state.category = category;
      state.browser = {};
    }
    x += width + 8 * s;
  };
  // The order of these calls is the order on screen, because the lambda moves x past the pill it
  // has just drawn. The row does not wrap.
  pill("All", "");
  for (const pv::edits::AssetCategory& category : pv::edits::assetCategories())
    pill(category.name, category.name);
  pill("Other", "Other");
}

// Returns true when the card is clicked, on the picture or on the two lines of text beneath it.
// The card is 194 units high: 150 for the picture, the rest for the text.
bool assetCard(Ui::Impl& impl, const PaletteEntry& asset, float x, float y) {
  const float s = impl.scale, side = 150 * s;
  const UiRect picture = {x, y, side, side}, card = {x, y, side, 194 * s};
  const bool hovered = impl.hovers(card);
  impl.fillRoundRect(picture, 12 * s, hovered ? cardColour : listRowColour);
  // A thumbnail that could not be drawn leaves the plain square, with a glyph in its middle.
  if (!impl.image(asset.thumbnail, picture, 12 * s))
    impl.label("▢", x + side / 2, y + side / 2 - 14 * s, {.size = 22 * s}, faded(ink, 0.4f), Align::Centre);
  if (hovered) impl.strokeInside(picture, 12 * s, accent, std::max(2 * s, 1.0f));
  const float room = 146 * s;
  impl.label(asset.label, x + 2 * s, y + 156 * s, {.size = 13.5f * s, .weight = 600, .maxWidth = room}, ink);
  // For a heavy asset the warning takes the place of the category, so the card keeps its two
  // lines.
  impl.label(asset.heavy ? "Use sparingly" : asset.category, x + 2 * s, y + 176 * s,
             {.size = 12 * s, .maxWidth = room}, asset.heavy ? accent : faded(ink, 0.55f));
  return impl.clicked(card);
}

}  // namespace

void drawObjectBrowser(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  const float s = impl.scale;
  // Needs frame.editor to be set, which hasEditor checks for this sheet. The units stay at their
  // default, as no distance is shown here.
  const EditorPage page{ui, impl, *frame.editor};
  EditorUi& state = impl.state<EditorUi>();
  const UiRect panel =
      impl.sheet(std::min(1040 * s, impl.width - 40 * s), std::min(680 * s, impl.height - 40 * s));
  const float x = panel.x + 28 * s, width = panel.w - 56 * s;
  impl.label("Add an object", x, panel.y + 22 * s, {.size = 26 * s, .weight = 600}, ink);
  const UiRect close = {panel.x + panel.w - 158 * s, panel.y + 18 * s, 130 * s, 44 * s};
  if (impl.button("Close", close, ButtonStyle::Secondary, {.focusable = false})) return ui.leaveSheet();

  const UiRect search = {x, panel.y + 88 * s, std::min(420 * s, width), 46 * s};
  impl.textField("SEARCH", &state.search, search);
  // Drawn after the field so that the hint lies on top of it, and gone as soon as something is
  // typed.
  if (state.search.empty())
    impl.drawMiddle(impl.text("Fence, boulder, oak…", {.size = 18 * s}), search.x + 16 * s,
                    search.y + search.h / 2, faded(ink, 0.35f));
  drawCategories(impl, state, x, panel.y + 148 * s);

  const float top = panel.y + 198 * s;
  if (!page.view.assetsReady) {
    impl.label("Loading the library…", x, top, {.size = 17 * s}, faded(ink, 0.7f));
    return;
  }
  // Built again on every draw. The pointers lead into the view's palette, so they must not be kept
  // beyond this call.
  std::vector<const PaletteEntry*> found;
  for (const PaletteEntry& asset : page.view.palette)
    if (pv::edits::assetMatches(asset.label, asset.kind, state.category, state.search))
      found.push_back(&asset);
  if (found.empty()) {
    impl.label("Nothing matches.", x, top + 10 * s, {.size = 17 * s}, faded(ink, 0.7f));
    return;
  }
  const float across = 162 * s, down = 202 * s;
  // The last column needs no gap after it, hence the added 12. A sheet of full width leaves 984
  // units: 996 / 162 gives 6 columns. At least one is kept, since the lines below divide by this
  // number.
  const auto columns = std::max<std::size_t>(1, static_cast<std::size_t>((width + 12 * s) / across));
  // Rounds up, so that a row that is only partly filled still counts: 13 cards in 6 columns make 3
  // rows.
  const std::size_t rows = (found.size() + columns - 1) / columns;
  ScrollView grid(impl, state.browser, down * static_cast<float>(rows),
                  {x, top, width, panel.y + panel.h - 20 * s - top}, {.notch = 170});
  for (std::size_t i = 0; i < found.size(); ++i) {
    const float cardX = x + across * static_cast<float>(i % columns),
                cardY = grid.top() + down * static_cast<float>(i / columns);
    // Visibility is tested first, so a card that is scrolled out of sight is neither drawn nor
    // clickable.
    if (!grid.shows({cardX, cardY, across, down}) || !assetCard(impl, *found[i], cardX, cardY)) continue;
    ui.popSheet();
    return page.ask("choose", found[i]->id);
  }
}

void drawAdjustPanel(const EditorPage& page) {
  Ui::Impl& impl = page.impl;
  const EditorView& view = page.view;
  // The panel ends 18 units from the window's right edge. A card has no Turn row, which takes 58
  // units, so its panel is 60 lower.
  const UiRect panel = page.covers({impl.width - page.units(338), page.units(108), page.units(320),
                                    page.units(view.selectedIsCard ? 360 : 420)});
  impl.fillRoundRect(panel, page.units(16), faded(panelColour, 0.92f));
  const float x = panel.x + page.units(18), width = page.units(284);
  impl.label(view.selectedLabel, x, panel.y + page.units(16),
             {.size = page.units(19), .weight = 600, .maxWidth = width}, ink);
  if (view.selectedIsHeavy)
    impl.label("Use sparingly", x, panel.y + page.units(44), {.size = page.units(13), .weight = 600}, accent);
  page.heading("ADJUST", x, panel.y + page.units(78));

  // This one rectangle walks down the panel. The steps between rows are added by hand, so a new
  // row also needs a taller panel.
  UiRect row = {x, panel.y + page.units(92), width, page.units(48)};
  if (!view.selectedIsCard) {
    page.slider("Turn", wholeText(view.selectedYaw) + "°", view.selectedYaw, -180, 180, "yaw", row);
    row.y += page.units(58);
  }
  page.slider("Size", pv::formatNumber("×%.2f", view.selectedScale), view.selectedScale, 0.2, 4, "size", row);
  row.y += page.units(58);
  page.slider("Height", pv::formatNumber("%+.2f m", view.selectedLift), view.selectedLift, -2, 6, "lift",
              row);
  row.y += page.units(62);
  row.h = page.units(40);
  if (editorPill(impl, "Put it on the ground", row)) page.ask("snap");
  row.y += page.units(48);
  // Two halves of 137 and a gap of 10 fill the width of 284.
  const float half = page.units(137);
  if (editorPill(impl, "Duplicate", {x, row.y, half, row.h})) page.ask("duplicate");
  if (editorPill(impl, "Centre on it", {x + page.units(147), row.y, half, row.h})) page.ask("centre");
  row.y += page.units(48);

  // Drawn by hand because an editor pill has no colour of its own to set. The row still has its
  // full width, as the two halves above used rectangles of their own.
  const Colour danger =
      impl.hovers(row) ? Colour{0.549f, 0.180f, 0.161f, 1} : Colour{0.361f, 0.129f, 0.122f, 0.95f};
  impl.fillRoundRect(row, row.h / 2, danger);
  impl.drawMiddle(impl.text("Delete", {.size = page.units(15.5f), .weight = 600}), row.x + row.w / 2,
                  row.y + row.h / 2, ink, Align::Centre);
  if (impl.clicked(row) && impl.isFor("Delete")) page.ask("delete");
}

}  // namespace pvw
