/*
 * Draws the world editor's page over the 3D view, and registers it with its sheets and its
 * question about unsaved changes. On each draw the page empties the list of areas that belong to
 * the interface, and the panels put theirs back through EditorPage::covers as they are drawn. The
 * view is only read: clicks and drags leave as Editor actions with a name, and the result shows
 * once the view has changed. An error or a view that is not ready replaces the whole page.
 */
#include "studio/screens/editor_page.h"

#include <algorithm>

#include "pv/base/format.h"
#include "social/social_state.h"
#include "studio/screens/land_page.h"
#include "ui/kit/gizmo.h"
#include "ui/kit/lists.h"
#include "ui/kit/sheets.h"
#include "ui/kit/texts.h"
#include "ui/ui_numbers.h"

namespace pvw {

// The texts are copied into the action, so the caller's views need to live only until this
// returns. A row in the object list, for example, sends "select" with the object's id and leaves
// the index at -1.
void EditorPage::ask(std::string_view action, std::string_view text, std::int32_t index, double value) const {
  ui.post({.kind = Action::Editor,
           .text = std::string(action),
           .text2 = std::string(text),
           .index = index,
           .value = value});
}

// Gives back the stored rectangle, so a call can be wrapped around the one that draws. Copy it if
// it is needed for longer: the next call adds to the same list and may move its elements.
const UiRect& EditorPage::covers(const UiRect& rect) const {
  return impl.state<EditorUi>().interfaceAreas.emplace_back(rect);
}

void EditorPage::heading(std::string_view text, float x, float baselineY) const {
  impl.sectionLabel(text, x, baselineY, faded(ink, 0.62f));
}

// The caller's number is not touched: the control works on the copy in now, and the new value
// travels with the action. The text on the right was made before the drag was read, so it follows
// once the view has the new value.
void EditorPage::slider(std::string_view label, std::string_view value, double now, double least, double most,
                        std::string_view action, const UiRect& rect) const {
  impl.label(label, rect.x, rect.y, {.size = units(14), .weight = 600}, faded(ink, 0.85f));
  impl.label(value, rect.x + rect.w, rect.y, {.size = units(14)}, faded(ink, 0.7f), Align::Right);
  const UiRect track = {rect.x, rect.y + units(30), rect.w, units(6)};
  // The action's name also identifies the control, so two sliders on screen together need
  // different actions.
  const SliderResult result = impl.slider(controlId(action), &now, least, most, track);
  if (result != SliderResult::None) ask(action, {}, result == SliderResult::Changed ? 1 : 0, now);
}

// Uses the land page's pill, so that both editors look alike. Only the selection, the enabled
// state and the text size can differ.
bool editorPill(Ui::Impl& impl, std::string_view label, const UiRect& rect, const EditorPillLook& look) {
  return landPill(impl, label, rect,
                  {.selected = look.selected, .enabled = look.enabled, .size = look.size, .radius = -1});
}

namespace {

// The practice colour has two uses: the banner of a practice copy, and a world that is light
// enough in the phone budget.
constexpr Colour practiceColour{0.784f, 0.949f, 0.353f, 1}, heavyColour{0.929f, 0.659f, 0.251f, 1},
    tooHeavyColour{0.859f, 0.298f, 0.251f, 1};

// A line of text in a pill that stands in the middle of the window.
void middlePill(const EditorPage& page, const TextEntry& text, float y, float height, float padding,
                Colour fill, Colour colour, Colour outline = {0, 0, 0, 0}) {
  Ui::Impl& impl = page.impl;
  // The padding is for both sides together: 40 leaves 20 at either end of the text. A long text
  // must be limited by the caller, through the maxWidth with which it was measured.
  const float width = text.width + page.units(padding);
  const UiRect rect = page.covers({(impl.width - width) / 2, y, width, page.units(height)});
  impl.fillRoundRect(rect, rect.h / 2, fill);
  // An outline with no alpha means none. The line never gets thinner than a pixel: at scale 0.5 it
  // would be 0.75 and becomes 1.
  if (outline.a > 0) impl.strokeInside(rect, rect.h / 2, outline, std::max(page.units(1.5f), 1.0f));
  impl.drawMiddle(text, impl.width / 2, rect.y + rect.h / 2, colour, Align::Centre);
}

// Stands in for the whole page when the view carries an error. The second button appears only if
// there is an address for the web Studio.
void drawFailure(const EditorPage& page, bool hasWebStudio) {
  Ui::Impl& impl = page.impl;
  const Dialog dialog =
      dialogFrame(impl, "The editor could not open", 600, 300, {.inset = 32, .titleSize = 26});
  page.covers(dialog.panel);
  impl.paragraph(page.view.error, dialog.content.x, dialog.content.y, dialog.content.w, page.units(17),
                 faded(ink, 0.85f));
  const FooterButton close = {"Close", ButtonStyle::Primary};
  // The footer answers with the position of the clicked button, so the order in these lists
  // decides what 0 and 1 mean below. With one button, 1 cannot come back.
  const int clicked = hasWebStudio
                          ? footer(impl, dialog.panel, {close, {"Open the web Studio  ↗"}}, {.inset = 32})
                          : footer(impl, dialog.panel, {close}, {.inset = 32});
  if (clicked == 0) page.ask("close");
  if (clicked == 1) page.ui.post(Action::WebStudio);
}

// Shown until the view is ready. Cancel sends the same "close" as the button in the top bar.
void drawOpening(const EditorPage& page) {
  Ui::Impl& impl = page.impl;
  const float middle = impl.width / 2, y = impl.height / 2;
  impl.label(page.view.practice ? "Opening your practice copy…" : "Checking who can edit…", middle,
             y - page.units(12), {.size = page.units(20)}, faded(ink, 0.8f), Align::Centre);
  const UiRect cancel = {middle - page.units(90), y + page.units(30), page.units(180), page.units(46)};
  if (editorPill(impl, "Cancel", page.covers(cancel))) page.ask("close");
}

void drawTopBar(const EditorPage& page) {
  Ui::Impl& impl = page.impl;
  const EditorView& view = page.view;
  // Takes units, not pixels, and registers the area at the same time, so a button placed with it
  // cannot let a click through to the world.
  const auto at = [&](float x, float width) {
    return page.covers({page.units(x), page.units(16), page.units(width), page.units(46)});
  };
  if (editorPill(impl, "✕  Close", at(18, 110))) page.ask("close");
  if (editorPill(impl, "↶  Undo", at(138, 110), {.enabled = view.canUndo})) page.ask("undo");
  if (editorPill(impl, "↷  Redo", at(258, 110), {.enabled = view.canRedo})) page.ask("redo");

  const TextEntry& title =
      impl.text(view.banner, {.size = page.units(16), .weight = 600, .maxWidth = 0.34f * impl.width});
  // A practice copy gets its own fill, text colour and outline, to tell it from the real world at
  // a glance.
  middlePill(page, title, page.units(18), 42, 40,
             view.practice ? faded(fieldColour, 0.92f) : faded(panelColour, 0.8f),
             view.practice ? practiceColour : ink, view.practice ? practiceColour : Colour{0, 0, 0, 0});
  const TextEntry& status =
      impl.text(view.statusLine, {.size = page.units(13.5f), .maxWidth = impl.width / 2});
  // The colour depends on how the line begins. If the wording "Not saved" changes where the line
  // is made, it must change here too.
  middlePill(page, status, page.units(66), 28, 28, faded(panelColour, 0.72f),
             view.statusLine.starts_with("Not saved") ? accent : faded(ink, 0.85f));

  // The helper scales what it gets, so the window's width is turned into units first. At 1920
  // pixels and scale 1.5 that is 1280 - 168 = 1112 units, and the button ends 18 units from the
  // edge.
  const UiRect save = at(impl.width / impl.scale - 168, 150);
  // A practice copy has nothing to publish: a disabled pill fills the place, and its result is not
  // used.
  if (view.practice)
    editorPill(impl, "Kept on this PC", save, {.enabled = false, .size = 14});
  else if (impl.button(view.saving ? "Saving…" : "Save", save, ButtonStyle::Primary, {.focusable = false}) &&
           !view.saving)
    page.ask("save");
}

void drawObjects(const EditorPage& page, const UiRect& area) {
  Ui::Impl& impl = page.impl;
  if (page.view.objects.empty()) {
    impl.paragraph("Nothing placed yet. Add an object, then click the ground to place it.", area.x, area.y,
                   area.w, page.units(14), faded(ink, 0.6f));
    return;
  }
  // A row of 32 units and a gap of 4. The same pitch gives the height of the scrolled content, so
  // the two cannot drift apart.
  const float pitch = page.units(36);
  ScrollView list(impl, impl.state<EditorUi>().objects, pitch * static_cast<float>(page.view.objects.size()),
                  area, {.notch = 72});
  UiRect row = {area.x, list.top(), area.w, page.units(32)};
  for (const EditorView::Object& object : page.view.objects) {
    if (list.shows(row)) {
      const bool selected = object.id == page.view.selected;
      // Selection goes before hovering, so the chosen row keeps its colour under the mouse.
      impl.fillRoundRect(row, page.units(8),
                         selected           ? faded(accent, 0.22f)
                         : impl.hovers(row) ? cardColour
                                            : faded(listRowColour, 0.7f));
      const TextEntry& name = impl.text(
          object.label,
          {.size = page.units(14.5f), .weight = selected ? 600 : 400, .maxWidth = row.w - page.units(20)});
      impl.drawMiddle(name, row.x + page.units(10), row.y + row.h / 2, ink);
      if (impl.clicked(row)) page.ask("select", object.id);
    }
    // Outside the test above, because rows that are not drawn still take up their place.
    row.y += pitch;
  }
}

// How much a phone has to draw.
void drawBudget(const EditorPage& page, float x, float y, float width) {
  // Both limits belong to the lower step: exactly 300,000 triangles still counts as light, and
  // exactly 1,500,000 as heavy. Anything above that is too heavy.
  constexpr double most = 1'500'000, much = 300'000;
  Ui::Impl& impl = page.impl;
  const auto triangles = static_cast<double>(page.view.triangles);
  const Colour colour = triangles > most ? tooHeavyColour : triangles > much ? heavyColour : practiceColour;
  impl.label("ON PHONES", x, y, {.size = page.units(12), .weight = 600}, faded(ink, 0.6f));
  impl.label(plural(page.view.triangles, "triangle"), x + width, y, {.size = page.units(12.5f)},
             faded(ink, 0.75f), Align::Right);
  const UiRect track = {x, y + page.units(22), width, page.units(8)};
  impl.fillRoundRect(track, track.h / 2, faded(ink, 0.14f));
  // 750,000 triangles fill half the track, and more than the maximum fills it without running past
  // the end. The least width equals the track's height, so the round ends fit even for an empty
  // world.
  const float filled = std::max(page.units(8), width * static_cast<float>(std::min(1.0, triangles / most)));
  impl.fillRoundRect({track.x, track.y, filled, track.h}, track.h / 2, colour);
  // Marks where heavy begins, at a fifth of the track.
  const float mark = x + width * static_cast<float>(much / most), beyond = page.units(3);
  impl.canvas->line({mark, track.y - beyond}, {mark, track.y + track.h + beyond},
                    std::max(page.units(1.5f), 1.0f), faded(ink, 0.6f));
  if (!page.view.weightWarning.empty())
    impl.paragraph(page.view.weightWarning, x, y + page.units(36), width, page.units(12.5f), colour);
}

void drawSidePanel(const EditorPage& page) {
  Ui::Impl& impl = page.impl;
  const EditorView& view = page.view;
  // The panel starts 108 units down and keeps 18 free at the bottom, so in a low window it shrinks
  // instead of running out of sight.
  const float y = page.units(108), height = std::min(page.units(560), impl.height - page.units(126));
  const UiRect panel = page.covers({page.units(18), y, page.units(300), height});
  impl.fillRoundRect(panel, page.units(16), faded(panelColour, 0.9f));
  const float x = page.units(34), width = page.units(268);
  // The top is counted from the window's edge, not from the panel's: 124 is 16 units inside the
  // panel.
  const auto row = [&](float top, float rowHeight) {
    return UiRect{x, page.units(top), width, page.units(rowHeight)};
  };
  // Ends the panel for this frame, so nothing below it can react to the same click.
  if (impl.button("+  Add an object", row(124, 50), ButtonStyle::Primary, {.focusable = false}))
    return openObjectBrowser(page);
  // The range ends at 1 or more, so a route without length still gives the slider a span to work
  // with.
  page.slider("Along the road",
              pv::distanceText(view.routeDistance, page.imperial, 1) + " of " +
                  pv::distanceText(view.routeLength, page.imperial, 1),
              view.routeDistance, 0, std::max(view.routeLength, 1.0), "route", row(188, 48));
  // One action serves both directions. The label and the selected look follow bikeView.
  if (editorPill(impl, view.bikeView ? "Back to the editor's view" : "From the bike", row(246, 40),
                 {.selected = view.bikeView}))
    page.ask("bike");
  page.heading("OBJECTS · " + std::to_string(view.objects.size()), x, page.units(310));
  // The budget hangs from the bottom and the list gets what remains. At full height that is 668 -
  // 96 - 320 = 252 units, or seven rows; in a low window at least one row is kept.
  const float bottom = panel.y + panel.h, top = page.units(320);
  drawObjects(page, {x, top, width, std::max(bottom - page.units(96) - top, page.units(36))});
  drawBudget(page, x, bottom - page.units(84), width);
}

void drawPlacing(const EditorPage& page) {
  Ui::Impl& impl = page.impl;
  const float width = std::min(page.units(620), impl.width - page.units(40)), height = page.units(66);
  const UiRect banner =
      page.covers({(impl.width - width) / 2, impl.height - height - page.units(24), width, height});
  impl.fillRoundRect(banner, page.units(18), faded(panelColour, 0.94f));
  const std::string text = page.view.chosenReady ? "Click the ground to place " + page.view.chosenLabel + "."
                                                 : "Downloading " + page.view.chosenLabel + "…";
  // The text begins 20 units in and the buttons begin 262 from the right, so taking off 290 leaves
  // 8 between them.
  impl.drawMiddle(
      impl.text(text, {.size = page.units(16), .weight = 600, .maxWidth = width - page.units(290)}),
      banner.x + page.units(20), banner.y + height / 2, ink);
  // Measured from the banner's right edge to the button's left one: 262 and 132 leave 10 between
  // the two and 12 at the end. The banner is registered already, so the buttons need not be.
  const auto at = [&](float fromRight) {
    return UiRect{banner.x + width - page.units(fromRight), banner.y + page.units(11), page.units(120),
                  page.units(44)};
  };
  if (editorPill(impl, "Another", at(262))) return openObjectBrowser(page);
  if (editorPill(impl, "Done", at(132), {.selected = true})) page.ask("done-placing");
}

// Needs frame.editor, which hasEditor checks. The adjusting panel and the placing banner depend on
// separate fields, so both can be on screen.
void drawEditorPage(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  const EditorPage page{ui, impl, *frame.editor, frame.imperial};
  // Must come before anything is drawn: areas of the last frame would otherwise go on holding the
  // mouse where no panel stands any more.
  impl.state<EditorUi>().interfaceAreas.clear();
  if (!page.view.error.empty())
    return drawFailure(page, frame.community && !frame.community->studioUrl.empty());
  if (!page.view.ready) return drawOpening(page);
  // Drawn before the panels, so that they cover it where they overlap.
  if (page.view.gizmoVisible) drawGizmo(impl, page.view.gizmo);
  drawTopBar(page);
  drawSidePanel(page);
  if (!page.view.selected.empty()) drawAdjustPanel(page);
  if (!page.view.chosenAsset.empty()) drawPlacing(page);
  if (!page.view.bikeView) return;
  const TextEntry& hint =
      impl.text("The view from the bike · click or press Esc to go back", {.size = page.units(15)});
  // Not registered as an interface area, so the mouse over this hint still belongs to the world.
  const UiRect pill = {(impl.width - hint.width) / 2 - page.units(18), impl.height - page.units(70),
                       hint.width + page.units(36), page.units(40)};
  impl.fillRoundRect(pill, page.units(20), faded(panelColour, 0.75f));
  impl.drawMiddle(hint, impl.width / 2, pill.y + pill.h / 2, ink, Align::Centre);
}

void drawSaveChanges(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  const EditorPage page{ui, impl, *frame.editor};
  const Dialog dialog = dialogFrame(impl, "Save your changes?", 560, 330, {.inset = 32, .titleSize = 26});
  impl.paragraph(
      "Save publishes them to the world: riders see them on their next ride. A draft stays on this PC until "
      "you come back.",
      dialog.content.x, dialog.content.y, dialog.content.w, page.units(16), faded(ink, 0.8f));
  // The sheet is taken off before the answer is sent. Callers return or finish after it, as the
  // dialog no longer stands.
  const auto answer = [&](std::string_view action) {
    ui.popSheet();
    page.ask(action);
  };
  const UiRect save = {dialog.content.x, dialog.panel.y + dialog.panel.h - page.units(150), dialog.content.w,
                       page.units(52)};
  if (impl.button("Save", save, ButtonStyle::Primary)) return answer("close-save");
  const int clicked = footer(impl, dialog.panel, {{"Keep as a draft"}, {"Keep editing"}},
                             {.fromBottom = 86, .height = 48, .inset = 32});
  if (clicked == 0) answer("close-draft");
  if (clicked == 1) answer("close-cancel");
}

bool hasEditor(const UiFrame& frame) {
  return frame.editor != nullptr;
}

// Puts the question on top while the editor wants one. The search keeps a second copy from being
// stacked for as long as closePrompt stays set.
void askBeforeClosing(Ui& ui, Ui::Impl&, UiFrame& frame) {
  if (ui.page != Page::Editor || !frame.editor || !frame.editor->closePrompt) return;
  if (std::ranges::find(ui.sheets, Sheet::SaveChanges) == ui.sheets.end()) ui.stackSheet(Sheet::SaveChanges);
}

// Only asks, exactly as the Close button does: the page itself is not changed here.
void leaveEditor(Ui& ui, Ui::Impl&) {
  ui.post({.kind = Action::Editor, .text = "close"});
}
// For leaving without a choice. A clicked card takes the sheet off itself and sends "choose"
// instead.
void leaveBrowser(Ui& ui, Ui::Impl&) {
  ui.popSheet();
  ui.post({.kind = Action::Editor, .text = "browser"});
}
// Leaving the question counts as "Keep editing": both send "close-cancel", so the editor gets an
// answer either way.
void keepEditing(Ui& ui, Ui::Impl&) {
  ui.popSheet();
  ui.post({.kind = Action::Editor, .text = "close-cancel"});
}

}  // namespace

ScreenFamily editorScreens() {
  return {.pages = {{.number = Page::Editor,
                     .draw = drawEditorPage,
                     .shownWhen = hasEditor,
                     .keys = escapeLeaves,
                     .leave = leaveEditor,
                     .way = Way::View,
                     .ownKeys = true,
                     .noticesAbove = true}},
          .sheets = {{.number = Sheet::WorldEditor,
                      .draw = drawWorldChooser,
                      .shownWhen = hasEditor,
                      .leave = leaveAllSheets},
                     {.number = Sheet::AddObject,
                      .draw = drawObjectBrowser,
                      .shownWhen = hasEditor,
                      .leave = leaveBrowser},
                     {.number = Sheet::SaveChanges,
                      .draw = drawSaveChanges,
                      .shownWhen = hasEditor,
                      .leave = keepEditing}},
          .steps = {askBeforeClosing}};
}

}  // namespace pvw
