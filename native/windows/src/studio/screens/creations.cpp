/*
 * Lists the rider's worlds, plans and groups in one scrolling sheet. openCreations asks for the
 * library and opens the sheet; drawCreations then shows whatever the view holds in each frame,
 * with a placeholder for an empty list. The height of the list is worked out before anything is
 * drawn, so the sums there and the steps in the drawing loops have to agree.
 */
#include "social/creations_view.h"

#include <algorithm>

#include "rider/sign_in.h"
#include "studio/screens/studio_screens.h"
#include "ui/kit/figures.h"
#include "ui/kit/lists.h"
#include "ui/kit/sheets.h"
#include "ui/ui_frame.h"
#include "ui/ui_numbers.h"

// Everything that the rider has made, in one list.
namespace pvw {
namespace {

struct CreationsSheet {
  ScrollState scroll;
};

// Holds a reference and views, not copies, so it is made anew for each frame and not kept.
struct Section {
  std::string_view label;
  const std::vector<LibraryRow>& rows;
  std::string_view empty;

  float height() const {
    // 56 for the heading and padding, 52 for each row. An empty section still gets one row for its
    // placeholder: none or one make 108, three make 212.
    return 56 + 52 * static_cast<float>(std::max<std::size_t>(rows.size(), 1));
  }  // units
};

void drawSection(Ui::Impl& impl, const Section& section, float x, float y, float width) {
  const float s = impl.scale, inner = x + 20 * s, room = width - 40 * s;
  impl.fillRoundRect({x, y, width, section.height() * s}, 16 * s, listRowColour);
  impl.sectionLabel(section.label, inner, y + 32 * s, faded(ink, 0.62f));
  if (section.rows.empty())
    impl.label(section.empty, inner, y + 56 * s, {.size = 16 * s, .maxWidth = room}, faded(ink, 0.7f));
  for (const LibraryRow& row : section.rows) {
    impl.label(row.title, inner, y + 50 * s, {.size = 17 * s, .weight = 600, .maxWidth = room}, ink);
    impl.label(row.detail, inner, y + 74 * s, {.size = 14 * s, .maxWidth = room}, faded(ink, 0.7f));
    // The same 52 as in Section::height(); if only one changes, rows run out of their box or leave
    // a gap.
    y += 52 * s;
  }
}

}  // namespace

void openCreations(Ui& ui) {
  // A fresh scroll state, so the sheet doesn't open where it was left the last time.
  ui.impl->state<CreationsSheet>().scroll = {.jump = true};
  ui.post({.kind = Action::Share, .text = "creator-open"});
  ui.openSheet(Sheet::Creations);
}

void drawCreations(Ui&, Ui::Impl& impl, UiFrame& frame) {
  static const CreationsView none;
  const CreationsView& view = frame.worldEditing ? *frame.worldEditing : none;
  const float s = impl.scale;
  const Dialog dialog = dialogFrame(impl, view.riderName.empty() ? "Your creations" : view.riderName, 900,
                                    860, {.titleSize = 30});
  const UiRect& panel = dialog.panel;
  const float x = dialog.content.x, width = dialog.content.w, buttons = panel.y + panel.h - 86 * s;
  if (view.sample) sampleMark(impl, panel.x + panel.w - 250 * s, panel.y + 14 * s);
  impl.label("Everything you have made, and who can see it.", x, panel.y + 72 * s,
             {.size = 18 * s, .maxWidth = width}, secondaryText);

  const Section sections[] = {
      {"WORLDS", view.roads, "No routes yet."},
      {"PLANS", view.training, "No workouts or plans yet."},
      {"GROUPS", view.groups,
       !view.groupsUnknown.empty() ? std::string_view(view.groupsUnknown)
       : view.signedIn
           ? "You do not run a group yet."
           : signInText(frame, "Sign in to see the groups you run.", "You do not run a group yet.")},
  };
  // Someone signed out gets the sections without a loading line, even when no library has come.
  const bool loading = !view.libraryLoaded && view.signedIn;
  float height = loading ? 40 : 0;  // units
  // Three empty sections take 3 * (108 + 16) = 372 units, or 412 with the loading line. The loop
  // below takes the same steps.
  for (const Section& section : sections) height += section.height() + 16;
  const float top = panel.y + 112 * s;
  {
    // The view ends 110 units above the buttons, which leaves room for the paragraph that starts
    // 100 above them. The block ends the scroll view before that paragraph is drawn.
    const ScrollView list(impl, impl.state<CreationsSheet>().scroll, height * s,
                          {x, top, width, buttons - 110 * s - top}, {.wholePage = true});
    float y = list.top();
    if (loading) {
      impl.label("Loading…", x, y, {.size = 17 * s}, faded(ink, 0.6f));
      y += 40 * s;
    }
    for (const Section& section : sections) {
      drawSection(impl, section, x, y, width);
      y += (section.height() + 16) * s;
    }
  }
  impl.paragraph(
      "Not open yet: a public page under your name, and offering what you make for purchase or by "
      "membership. When they open, one offering will be able to hold any mix of your worlds, plans and "
      "groups. Until then nothing here is visible to anyone you have not shared it with.",
      x, buttons - 100 * s, width, 14 * s, faded(ink, 0.6f));
  closeButton(impl, panel, "Close", 150, 54, 86);
}

}  // namespace pvw
