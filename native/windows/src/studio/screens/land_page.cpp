/*
 * Draws the page on which a rider shapes a piece of land: the bars, the tabs, the notices, and the
 * panel of the chosen tool. As on the editor's page, the list of interface areas is emptied first
 * and filled again through LandPage::covers while drawing. Clicks become requests through ask, and
 * the view is only read. An error or land that is not open yet ends the drawing before the tools
 * appear.
 */
#include "studio/screens/land_page.h"

#include "studio/screens/studio_screens.h"
#include "ui/kit/sheets.h"

namespace pvw {
namespace {

void drawFailure(const LandPage& page) {
  Ui::Impl& impl = page.impl;
  const float s = impl.scale;
  const Dialog dialog =
      dialogFrame(impl, "The land could not open", 560, 260, {.inset = 32, .titleSize = 26});
  // Keeps the mouse over the dialog from reaching the land behind it.
  page.covers(dialog.panel);
  impl.paragraph(page.view.openError, dialog.content.x, dialog.content.y, dialog.content.w, 16 * s,
                 faded(ink, 0.8f));
  const UiRect close = {dialog.content.x, dialog.panel.y + dialog.panel.h - 80 * s, 200 * s, 52 * s};
  if (impl.button("Close", close, ButtonStyle::Primary)) page.ask("close");
}

void drawTopBar(const LandPage& page) {
  Ui::Impl& impl = page.impl;
  const float s = impl.scale;
  struct Row {
    const char* label;
    const char* action;
    bool enabled;
  };
  // The order here is the order on screen. Undo and Redo stay in place when there is nothing to
  // do, only disabled, so the buttons do not jump.
  const Row rows[] = {{"✕  Close", "close", true},
                      {"↶  Undo", "undo", page.view.canUndo},
                      {"↷  Redo", "redo", page.view.canRedo}};
  UiRect rect = {20 * s, 18 * s, 110 * s, 46 * s};
  for (const Row& row : rows) {
    if (landPill(impl, row.label, page.covers(rect), {.enabled = row.enabled, .radius = -1}))
      page.ask(row.action);
    // A width of 110 and a gap of 10.
    rect.x += 120 * s;
  }

  const TextEntry& name =
      impl.text(page.view.tileName, {.size = 16 * s, .weight = 600, .maxWidth = 0.3f * impl.width});
  // The box is made from the measured name, with 18 units on either side, so a short name gets a
  // small box and a long one stops at 30% of the window.
  const UiRect title = {(impl.width - name.width) / 2 - 18 * s, 22 * s, name.width + 36 * s, 38 * s};
  impl.fillRoundRect(page.covers(title), title.h / 2, faded(panelColour, 0.75f));
  impl.drawMiddle(name, impl.width / 2, title.y + title.h / 2, ink, Align::Centre);

  // Sends the same "close" as the button on the left.
  const UiRect done = {impl.width - 140 * s, 18 * s, 120 * s, 46 * s};
  if (impl.button("Done", page.covers(done), ButtonStyle::Primary, {.focusable = false})) page.ask("close");
}

void drawTabs(const LandPage& page) {
  Ui::Impl& impl = page.impl;
  const float s = impl.scale, y = 76 * s, height = 38 * s;
  float x = 20 * s;
  constexpr const char* tabs[] = {"Shape", "Road", "Trees", "Build"};
  // The position of a tab is compared with the tool's number and sent as the index, so this list
  // must keep the order of LandTool.
  for (int i = 0; i < 4; ++i) {
    const UiRect rect = {x, y, impl.text(tabs[i], {.size = 15 * s, .weight = 600}).width + 34 * s, height};
    const bool chosen = i == static_cast<int>(page.view.tool);
    const LandPillLook look = {.selected = chosen, .size = 15, .radius = -1};
    // The pill comes first in the test, so the open tab is still drawn and still covers its area;
    // a click on it just asks for nothing.
    if (landPill(impl, tabs[i], page.covers(rect), look) && !chosen) page.ask("tool", i);
    x += rect.w + 8 * s;
  }
  // Only a picture of a tab: no click is read. It is registered all the same, so that the mouse
  // does not work on the land beneath it.
  const UiRect water = {x, y, 78 * s, height};
  impl.fillRoundRect(page.covers(water), height / 2, faded(panelColour, 0.5f));
  impl.label("Water", x + 39 * s, y + 3 * s, {.size = 13 * s, .weight = 600}, faded(ink, 0.5f),
             Align::Centre);
  impl.label("soon", x + 39 * s, y + 20 * s, {.size = 10.5f * s}, faded(ink, 0.45f), Align::Centre);
}

void drawNotice(const LandPage& page) {
  Ui::Impl& impl = page.impl;
  // A notice goes before a message, and the message shows again once the notice is empty.
  const std::string& notice = page.view.notice.empty() ? page.view.message : page.view.notice;
  if (notice.empty()) return;
  const float s = impl.scale;
  // The 66 units are the 20 before the pill, the 26 of padding inside it and 20 kept free on the
  // right.
  const TextEntry& text =
      impl.text(notice, {.size = 13.5f * s, .weight = 600, .maxWidth = impl.width - 66 * s});
  const UiRect pill = {20 * s, 126 * s, text.width + 26 * s, 30 * s};
  impl.fillRoundRect(pill, pill.h / 2, faded(panelColour, 0.85f));
  impl.drawMiddle(text, pill.x + 13 * s, pill.y + pill.h / 2, ink);
}

void drawHints(const LandPage& page) {
  Ui::Impl& impl = page.impl;
  const float s = impl.scale;
  const TextEntry& text = impl.text(
      "Left drag: the tool  ·  Right drag: turn and tilt  ·  Middle drag or Shift + drag: move  ·  Wheel: "
      "zoom  ·  Ctrl+Z / Ctrl+Y  ·  [ ] size  ·  T top view",
      {.size = 12.5f * s, .maxWidth = impl.width - 40 * s});
  // The longest text is the window less 40 units. With 24 of padding and 8 on the left, 8 remain
  // on the right.
  const UiRect pill = {8 * s, impl.height - 36 * s, text.width + 24 * s, 28 * s};
  impl.fillRoundRect(pill, pill.h / 2, faded(panelColour, 0.65f));
  impl.drawMiddle(text, pill.x + 12 * s, pill.y + pill.h / 2, faded(ink, 0.85f));
}

}  // namespace

void drawLandPage(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  // Gives the page something to read when the frame has no tiles. It is static, so it outlives any
  // reference to it.
  static const TileStudioView none;
  LandPage page{ui, impl, frame, frame.tiles ? *frame.tiles : none};
  const float s = impl.scale;
  // Must come before the first call to covers, or areas of the last frame would stay in the list.
  impl.state<TileUi>().interfaceAreas.clear();
  // Tested before tileOpen: land that failed to open would otherwise show the waiting text and no
  // way to close it.
  if (!page.view.openError.empty()) return drawFailure(page);
  if (!page.view.tileOpen) {
    impl.label("Opening the land…", impl.width / 2, impl.height / 2, {.size = 20 * s}, faded(ink, 0.8f),
               Align::Centre);
    return;
  }
  drawTopBar(page);
  drawTabs(page);
  drawNotice(page);
  drawHints(page);
  // Just one tool's panel is drawn, after the bars. A new tool needs a case here and a tab in
  // drawTabs.
  switch (page.view.tool) {
    case LandTool::shape:
      return drawShapePanel(page);
    case LandTool::road:
      return drawRoadPanel(page);
    case LandTool::trees:
      return drawTreesPanel(page);
    case LandTool::build:
      return drawBuildPanel(page);
  }
}

}  // namespace pvw
