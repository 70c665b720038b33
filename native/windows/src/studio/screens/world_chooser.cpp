#include <algorithm>

#include "pv/base/format.h"
#include "rider/sign_in.h"
#include "social/social_state.h"
#include "studio/screens/editor_page.h"
#include "studio/screens/studio_screens.h"
#include "studio/tile_studio_view.h"
#include "ui/kit/lists.h"
#include "ui/kit/sheets.h"
#include "ui/ui_numbers.h"

// All that the rider can open for editing.
namespace pvw {
namespace {

constexpr std::string_view practice = "practice:", samplesCopy = "practice:six-gap-choestoe";

// Rows one below the other. Each answers true when it was chosen; the sheet is closed by then.
struct Chooser {
  Ui& ui;
  Ui::Impl& impl;
  float x, y, width;

  void heading(std::string_view text) {
    impl.sectionLabel(text, x, y, faded(ink, 0.62f));
    y += 14 * impl.scale;
  }
  void note(std::string_view text) {
    y += impl.paragraph(text, x, y, width, 14.5f * impl.scale, faded(ink, 0.7f)) + 34 * impl.scale;
  }
  bool row(std::string_view title, std::string_view detail, bool enabled = true) {
    const float s = impl.scale;
    const UiRect rect{x, y, width, 62 * s};
    y += 70 * s;
    if (!enabled) {  // takes no focus
      impl.fillRoundRect(rect, 12 * s, faded(listRowColour, 0.5f));
      twoLineTexts(impl, rect, title, detail);
      return false;
    }
    if (!twoLineRow(impl, rect, title, detail, "›")) return false;
    ui.closeSheets();
    return true;
  }
  void endGroup() { y += 22 * impl.scale; }
  void open(const std::string& world) { ui.post({.kind = Action::Editor, .text = "open", .text2 = world}); }
};

std::string landLine(const TileListEntry& land, bool imperial) {
  const std::string state = land.building ? "building" : land.hasWorld ? "built" : "draft";
  return "Land · " + state +
         (land.roadLength > 0 ? " · road " + pv::distanceText(land.roadLength, imperial, 1)
                              : " · no road yet");
}

bool drawLands(Chooser& chooser, const TileStudioView* studio, bool imperial) {
  if (!studio || studio->tiles.empty()) return false;
  chooser.heading("YOUR TILES");
  for (const TileListEntry& land : studio->tiles) {
    if (!chooser.row(land.name, landLine(land, imperial))) continue;
    chooser.ui.post({.kind = Action::Studio, .text = "open", .text2 = land.id});
    return true;
  }
  return false;
}

bool drawWorlds(Chooser& chooser, const UiFrame& frame) {
  std::vector<const CreationRow*> worlds;
  if (frame.community)
    for (const CreationRow& creation : frame.community->creations.rows)
      if (creation.isWorld) worlds.push_back(&creation);
  const SocialFetch asked = frame.community ? frame.community->creations.fetch : SocialFetch();
  const std::string_view none =
      !frame.account.signedIn          ? signInText(frame, "Sign in to see the worlds you can edit.")
      : asked.loading && !asked.loaded ? "Loading…"
      : !asked.error.empty()           ? std::string_view(asked.error)
                             : "No worlds yet. Build one from blank land (its Build tab), or From a GPX.";
  if (worlds.empty() && none.empty()) return false;
  chooser.heading("YOUR WORLDS");
  for (const CreationRow* world : worlds) {
    if (!chooser.row(world->title, "With its world")) continue;
    world->worldId.empty() ? chooser.ui.post(Action::WebStudio) : chooser.open(world->worldId);
    return true;
  }
  worlds.empty() ? chooser.note(none) : chooser.endGroup();
  return false;
}

std::string sampleLine(const EditorView& view) {
  if (view.sampleState == EditorView::Sample::ready)
    return "A private copy. Nothing you do here is published.";
  if (view.sampleState == EditorView::Sample::failed) return view.sampleError;
  return view.samplePercent < 0 ? "Downloading"
                                : "Downloading · " + std::to_string(view.samplePercent) + " %";
}

bool drawPractice(Chooser& chooser, const EditorView& view) {
  if (view.sampleKnown || view.sampleState != EditorView::Sample::nothing) {
    chooser.heading("SAMPLE");
    if (chooser.row("Choestoe · Six Gap", sampleLine(view), view.sampleState == EditorView::Sample::ready))
      return chooser.open("sample"), true;
  }
  for (const std::string& draft : view.drafts) {
    if (!draft.starts_with(practice) || draft == samplesCopy) continue;
    if (chooser.row(draft.substr(practice.size()), "Your earlier practice copy · private"))
      return chooser.open(draft), true;
  }
  return false;
}

struct ChooserUi {
  ScrollState scroll;
  float height = 0;  // of all rows, as last drawn
};

// True when the rider has chosen something.
bool drawChoices(Chooser& chooser, const UiFrame& frame) {
  const float s = chooser.impl.scale;
  if (drawLands(chooser, frame.tiles, frame.imperial)) return true;
  if (chooser.ui.hasSheet(Sheet::NewLand)) {
    const UiRect rect = {chooser.x, chooser.y, 220 * s, 46 * s};
    if (chooser.impl.button("From blank land", rect, ButtonStyle::Secondary)) {
      chooser.ui.popSheet();
      openNewLand(chooser.ui);
      return true;
    }
    chooser.y += 76 * s;
  }
  return drawWorlds(chooser, frame) || drawPractice(chooser, *frame.editor);
}

}  // namespace

void drawWorldChooser(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  const float s = impl.scale;
  const Dialog dialog =
      dialogFrame(impl, "World editor", 680, std::min(720.0f, impl.height / s - 40), {.titleSize = 30});
  const UiRect& content = dialog.content;
  const float foot = dialog.panel.y + dialog.panel.h - 80 * s;
  {
    ChooserUi& state = impl.state<ChooserUi>();
    const float ring = 6 * s;  // round the focused row
    ScrollView list(impl, state.scroll, state.height,
                    {content.x - ring, content.y, content.w + 2 * ring, foot - 16 * s - content.y});
    Chooser chooser{ui, impl, content.x, list.top() + 16 * s, content.w};
    if (drawChoices(chooser, frame)) return;
    state.height = chooser.y - list.top();
  }
  const bool web = frame.community && !frame.community->studioUrl.empty();
  if (web &&
      impl.button("Open the web Studio  ↗", {content.x, foot, 280 * s, 52 * s}, ButtonStyle::Secondary)) {
    ui.closeSheets();
    return ui.post(Action::WebStudio);
  }
  closeButton(impl, dialog.panel, "Close");
}

}  // namespace pvw
