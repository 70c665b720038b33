// The kit studio's designs: those that ship with the program, and the rider's own.
#include <algorithm>
#include <utility>

#include "kit/kit_shelf.h"
#include "kit/screens/kit_studio.h"
#include "pv/apparel/kit_edits.h"
#include "ui/kit/sheets.h"
#include "ui/ui_numbers.h"

namespace pvw {
namespace {

using pv::apparel::KitDesign;
using pv::apparel::ResolvedKit;
using pv::apparel::StoredDesign;

void heading(Ui::Impl& impl, std::string_view text, const UiRect& area, float y) {
  const float size = 13.5f * impl.scale;
  impl.baselineLabel(text, area.x, y + 12 * impl.scale,
                     {.size = size, .weight = 600, .spacing = size * 0.09f}, faded(ink, 0.62f));
}

// --- a small picture of a design ---

struct KitShapes {
  // Outlines in units of one pixel at scale 1, about 44 wide and 45 high. drawThumbnail scales and
  // places them, and its band relies on the jersey's trunk lying between x = 11 and 33.
  platform::Path jersey, bibs;
  KitShapes() {
    constexpr Point top[] = {{12, 2},  {17, 5},  {27, 5},  {32, 2},  {43, 10}, {38, 18},
                             {33, 15}, {33, 28}, {11, 28}, {11, 15}, {6, 18},  {1, 10}};
    constexpr Point legs[] = {{11.5f, 29}, {32.5f, 29}, {34, 43}, {24, 43}, {22, 36}, {20, 43}, {10, 43}};
    jersey = platform::makePath(top, platform::PathEnd::closed);
    bibs = platform::makePath(legs, platform::PathEnd::closed);
  }
};

// The colour of the first region that has one.
std::uint32_t colourOf(const ResolvedKit& kit, std::initializer_list<const char*> regions,
                       std::uint32_t otherwise) {
  // The order of the names is their rank. A region whose fill is not a plain colour is passed over
  // like one that is absent.
  for (const char* const region : regions) {
    const auto fill = kit.fills.find(region);
    if (fill != kit.fills.end() && fill->second.mode == ResolvedKit::Fill::colour) return fill->second.rgb;
  }
  return otherwise;
}

void drawThumbnail(KitPanel& panel, const KitDesign& design, float x, float y) {
  Ui::Impl& impl = panel.impl;
  const float s = impl.scale;
  const ResolvedKit kit = panel.garments.resolve(design);
  const std::uint32_t jersey = colourOf(kit, {"jersey.front", "jersey.body"}, 0x808080);
  // Without a colour for sides or cuffs the band takes the jersey's and so disappears in it. A
  // pattern other than solid overrides both with its first colour.
  std::uint32_t band = colourOf(kit, {"jersey.sides", "jersey.cuffs"}, jersey);
  if (design.pattern && design.pattern->kind != "solid" && !design.pattern->colours.empty())
    band = design.pattern->colours.front();
  const auto colour = [](std::uint32_t rgb) { return toColour(static_cast<std::int32_t>(rgb)); };
  const KitShapes& shapes = impl.state<KitShapes>();
  const platform::Transform place = platform::Transform::scaled(s, {x, y});
  impl.canvas->fill(shapes.jersey, place, colour(jersey));
  // From 11 to 33 it spans the trunk exactly. The outlines are drawn last, or the band would cover
  // the jersey's edge.
  impl.fillRoundRect({x + 11 * s, y + 17 * s, 22 * s, 6 * s}, 0, colour(band));
  impl.canvas->fill(shapes.bibs, place, colour(colourOf(kit, {"bibs.body"}, 0x111214)));
  for (const platform::Path& shape : {shapes.jersey, shapes.bibs})
    impl.canvas->stroke(shape, place, std::max(s, 1.0f), faded(ink, 0.3f));
}

// --- those that ship with the program ---

void drawPresets(KitPanel& panel, const pv::apparel::KitDesigns& store, float y) {
  constexpr std::size_t most = 6;
  Ui::Impl& impl = panel.impl;
  const float s = impl.scale;
  const auto& presets = pv::apparel::kitPresets();
  // Six tiles have five gaps of 8 between them, hence the 40: a panel 640 wide at scale 1 gives
  // tiles of 100. The width stays the same if there are fewer presets.
  UiRect tile{panel.area.x, y, (panel.area.w - 40 * s) / most, 96 * s};
  for (std::size_t i = 0; i < std::min(presets.size(), most); ++i) {
    // The prefix tells presets from the rider's own designs; drawDesignsPanel tests for the same
    // text, so the two must agree.
    const std::string id = "preset:" + presets[i].id;
    if (impl.listRow(tile, 14 * s)) wearKitDesign(panel, store, id);
    if (id == panel.kit.designId) impl.strokeInside(tile, 14 * s, accent, 2.5f * s);
    drawThumbnail(panel, presets[i].design, tile.x + tile.w / 2 - 22 * s, tile.y + 10 * s);
    impl.label(presets[i].design.name, tile.x + tile.w / 2, tile.y + 66 * s,
               {.size = 13 * s, .maxWidth = tile.w - 8 * s}, ink, Align::Centre);
    tile.x += tile.w + 8 * s;
  }
}

// --- the rider's own ---

void rename(KitPanel& panel, const StoredDesign& own, const UiRect& row, const UiRect& second,
            const UiRect& third) {
  Ui::Impl& impl = panel.impl;
  const float s = impl.scale, x = row.x + 66 * s;
  KitUi& kit = panel.kit;
  // nextId is that of the control made next, so this has to stand directly before the text field.
  // The exchange takes the focus once and not in each frame.
  if (std::exchange(kit.typeAtOnce, false)) impl.focusId = impl.nextId;
  const bool entered = impl.textField("", &kit.renameText, {x, row.y + 10 * s, second.x - 12 * s - x, 40 * s},
                                      {.characters = pv::apparel::longestMarkText});
  const bool cancelled = impl.button("Cancel", second, ButtonStyle::Secondary);
  // Enter in the field counts as a press of this button, so both ways go through the same post.
  const bool saved = impl.button("Save", third, ButtonStyle::Primary, {.entered = entered});
  if (saved)
    panel.ui.post({.kind = Action::Kit,
                   .text = kit.renameText,
                   .text2 = own.id,
                   .index = static_cast<std::int32_t>(KitCommand::rename)});
  // Comes after the post, and makes the row an ordinary one again in the next frame. The text
  // itself stays until Rename fills it anew.
  if (saved || cancelled) kit.renameId.clear();
}

void duplicate(KitPanel& panel, const KitDesign& design) {
  // The design may be panel.kit.design itself, so the copy is complete before keepAsNewDesign is
  // given the panel to change.
  keepKitDesign(panel.ui, panel.kit);
  KitDesign copy = design;
  copy.name = nameOfCopy(design, false);
  keepAsNewDesign(panel, std::move(copy));
  panel.impl.forgetPress();  // a double click makes one copy
}

void drawOwnDesign(KitPanel& panel, const pv::apparel::KitDesigns& store, const StoredDesign& own,
                   const UiRect& row) {
  Ui::Impl& impl = panel.impl;
  const float s = impl.scale;
  const bool worn = own.id == panel.kit.designId;
  // The buttons are laid out from the right edge: 96 wide with gaps of 6, so each starts 102
  // before the next.
  const UiRect third{row.x + row.w - 102 * s, row.y + 10 * s, 96 * s, 40 * s};
  const UiRect second{third.x - 102 * s, third.y, third.w, third.h},
      first{second.x - 102 * s, third.y, third.w, third.h};
  const bool renaming = own.id == panel.kit.renameId;

  if (renaming) {
    impl.fillRoundRect(row, 14 * s, cardColour);
  } else if (impl.listRow({row.x, row.y, first.x - 6 * s - row.x, row.h}, 14 * s) && !worn) {
    wearKitDesign(panel, store, own.id);
  }
  if (worn) impl.strokeInside(row, 14 * s, accent, 1.5f * s);
  // What is being changed is shown as it is now.
  const KitDesign& design = worn ? panel.kit.design : own.design;
  drawThumbnail(panel, design, row.x + 10 * s, row.y + 8 * s);
  // The field and its two buttons take the place of the labels and the three buttons, so nothing
  // below may be drawn as well.
  if (renaming) return rename(panel, own, row, second, third);

  const float room = first.x - row.x - 80 * s;
  impl.label(own.design.name.empty() ? "Untitled" : own.design.name, row.x + 66 * s, row.y + 10 * s,
             {.size = 16 * s, .weight = 600, .maxWidth = room}, ink);
  impl.label(worn ? "Wearing" : "Click to wear", row.x + 66 * s, row.y + 34 * s,
             {.size = 13 * s, .maxWidth = room}, worn ? accent : faded(ink, 0.55f));
  // Only notes what is wanted: the next frame finds renameId equal to this design's id and draws
  // the text field, which typeAtOnce then focuses.
  if (impl.button("Rename", first, ButtonStyle::Quiet)) {
    panel.kit.renameId = own.id;
    panel.kit.renameText = own.design.name;
    panel.kit.typeAtOnce = true;
  }
  if (impl.button("Duplicate", second, ButtonStyle::Quiet)) duplicate(panel, design);
  if (impl.button("Delete", third, ButtonStyle::Quiet)) {
    // Nothing is deleted here. drawRemoveDesign asks the question as long as this id is set and
    // found in the store.
    panel.kit.removeId = own.id;
    impl.resetFocus();  // the question takes the screen
  }
}

void drawOwnDesigns(KitPanel& panel, const pv::apparel::KitDesigns& store, const UiRect& view) {
  Ui::Impl& impl = panel.impl;
  const float s = impl.scale, pitch = 68 * s;
  if (store.designs.empty()) {
    impl.paragraph("None yet. Wear a ready design and change anything: it becomes yours.", view.x + 14 * s,
                   view.y + 14 * s, view.w - 28 * s, 15 * s, faded(ink, 0.65f));
    return;
  }
  // Rows are 60 high and stand 68 apart, so five designs at scale 1 make 340 pixels to scroll
  // through.
  ScrollView list(impl, panel.kit.designsScroll, pitch * static_cast<float>(store.designs.size()), view,
                  {.notch = 90});
  UiRect row{view.x, list.top(), view.w, 60 * s};
  for (const StoredDesign& own : store.designs) {
    drawOwnDesign(panel, store, own, row);
    row.y += pitch;
  }
}

}  // namespace

void drawRemoveDesign(Ui& ui, Ui::Impl& impl, const pv::apparel::KitDesigns& store) {
  KitUi& kit = impl.state<KitUi>();
  const KitDesign* const design = findDesign(store, kit.removeId);
  // The design may have left the store while the question was open; then the question ends without
  // an answer.
  if (!design) return kit.removeId.clear();
  // Has to be found out before removeId is emptied below, as the last line still needs it.
  const bool worn = kit.removeId == kit.designId;
  const std::string title = "Delete “" + (design->name.empty() ? "Untitled" : design->name) + "”?";
  const Answer answer = confirm(
      impl, {.title = title,
             .body = worn ? "You are wearing it. Your rider puts on another design. This cannot be undone."
                          : "The design is removed from this PC. This cannot be undone.",
             .action = "Delete"});
  // No answer yet: removeId stays, and the question is drawn again in the next frame. Either
  // answer empties it.
  if (answer == Answer::None) return;
  const std::string id = std::exchange(kit.removeId, {});
  if (answer == Answer::No) return;
  kit.asked =
      ui.ask({.kind = Action::Kit, .text2 = id, .index = static_cast<std::int32_t>(KitCommand::remove)});
  if (worn) kit.read = kit.dirty = false;  // the application chooses another one
}

void drawDesignsPanel(KitPanel& panel, const pv::apparel::KitDesigns& store) {
  Ui::Impl& impl = panel.impl;
  const float s = impl.scale;
  const UiRect& area = panel.area;
  const float bottom = area.y + area.h;
  heading(impl, "READY TO WEAR", area, area.y);
  drawPresets(panel, store, area.y + 24 * s);
  const float own = area.y + 138 * s;
  heading(impl, "YOUR DESIGNS", area, own);
  const float top = own + 24 * s;
  // At scale 1 and a panel 600 high the list runs from 162 to 536, which leaves 12 above the
  // button at 548. In a low panel it keeps at least 60.
  drawOwnDesigns(panel, store, {area.x, top, area.w, std::max(bottom - 64 * s - top, 60 * s)});

  const bool coloursOnly = panel.garments.coloursOnly();
  if (coloursOnly)
    impl.paragraph(
        "This rider takes colours only. Patterns and lettering stay in your designs for a rider that can "
        "wear them.",
        area.x + 276 * s, bottom - 48 * s, area.w - 276 * s, 13 * s, faded(ink, 0.6f));
  if (!impl.button("Customise a copy", {area.x, bottom - 52 * s, 260 * s, 52 * s}, ButtonStyle::Primary))
    return;
  // Read while designId still names the design that is copied; keepAsNewDesign comes later and
  // makes the copy the one in use.
  const bool preset = panel.kit.designId.starts_with("preset:");
  keepKitDesign(panel.ui, panel.kit);
  KitDesign copy = panel.kit.design;
  copy.name = nameOfCopy(copy, preset);
  keepAsNewDesign(panel, std::move(copy));
  panel.kit.tab = KitTab::Colours;
  panel.impl.resetFocus();  // other controls lie there now
}

}  // namespace pvw
