// Where a rider's lands, worlds and other creations are found.
#include <algorithm>

#include "platform/lettering.h"
#include "pv/base/format.h"
#include "pv/base/text.h"
#include "rider/sign_in.h"
#include "roads/known_roads.h"
#include "social/creations_view.h"
#include "social/screens/event_card.h"
#include "studio/editor_view.h"
#include "studio/screens/studio_screens.h"
#include "studio/tile_studio_view.h"
#include "ui/kit/cards.h"
#include "ui/kit/texts.h"
#include "ui/ui_frame.h"
#include "ui/ui_numbers.h"
#include "worlds/catalog_view.h"

namespace pvw {
namespace {

constexpr Colour green = {0.784f, 0.949f, 0.353f, 1};
constexpr Colour darkCard = {0.043f, 0.059f, 0.078f, 1};

// What the page is made from, and what follows from it.
struct StudioHome {
  // Lives for one drawing of the page and holds references and pointers into the frame's data, so
  // it must not be kept. The members are set in the order of their declaration, not of this list:
  // first reads lands, and has to stay declared after it.
  StudioHome(PageColumn& page, const SocialState& social)
      : column(page),
        ui(page.ui),
        impl(page.impl),
        community(social),
        lands(page.frame.tiles ? *page.frame.tiles : noLands()),
        editor(page.frame.editor ? *page.frame.editor : noEditor()),
        first(lands.ready && !lands.tiles.empty() ? &lands.tiles.front() : nullptr),
        worldEditor(page.ui.hasPage(Page::Editor)) {
    // Points at the rows instead of copying them; the list of rows must not change while this
    // struct is in use.
    for (const CreationRow& row : social.creations.rows)
      if (row.isWorld) editable.push_back(&row);
  }

  // The view is held by reference and needs something to refer to when the frame has none. An
  // empty static view does that: it holds no lands, so first stays null.
  static const TileStudioView& noLands() {
    static const TileStudioView none;
    return none;
  }
  static const EditorView& noEditor() {
    static const EditorView none;
    return none;
  }

  float u(float count) const { return count * impl.scale; }
  // The action tells what to do, the second text which land. The buttons and rows for lands that
  // exist go through here.
  void land(const char* action, const std::string& id) const {
    ui.post({.kind = Action::Studio, .text = action, .text2 = id});
  }
  void edit(const std::string& world) const {
    ui.post({.kind = Action::Editor, .text = "open", .text2 = world});
  }
  std::string length(double metres) const { return pv::distanceText(metres, column.frame.imperial, 1); }

  PageColumn& column;
  Ui& ui;
  Ui::Impl& impl;
  const SocialState& community;
  const TileStudioView& lands;
  const EditorView& editor;
  const TileListEntry* first;  // the newest land
  bool worldEditor;            // there is one
  std::vector<const CreationRow*> editable;
};

// Building comes first: a land that has a world and is being built again reads "Building", not
// "Built".
const char* stateOf(const TileListEntry& land) {
  return land.building ? "Building" : land.hasWorld ? "Built" : "Draft";
}

// --- the large card ---

// At the picture's lower left or right.
void statusPill(Ui::Impl& impl, std::string_view text, const UiRect& card, Align side) {
  const float s = impl.scale;
  const PillLook look{.colour = {0.043f, 0.059f, 0.078f, 1},
                      .fillAlpha = 0.78f,
                      .textColour = ink,
                      .padding = 10,
                      .height = 26,
                      .radius = 6,
                      .spacing = 0.6f};
  // Measured before drawing, since the right-hand pill is placed by its end.
  const float width = pillWidth(impl, text, look);
  const float x = side == Align::Right ? card.x + card.w - width - 12 * s : card.x + 12 * s;
  // 26 units of pill and 10 below it.
  pill(impl, text, x, card.y + card.h - 36 * s, look);
}

void drawPicture(const StudioHome& home, const UiRect& pane) {
  Ui::Impl& impl = home.impl;
  const float s = impl.scale;
  // These are the texts for a rider without a land: the first world they can edit, or the practice
  // road when there is none. A land replaces all four below.
  std::string status = home.editable.empty() ? "○  NO WORLD YET" : "●  HEIGHTFIELD READY";
  std::string name = home.editable.empty() ? "Six Gap · Choestoe" : home.editable.front()->title;
  std::string left = home.editable.empty() ? "PRACTICE ON A REAL ROAD" : "YOUR WORLD",
              right = "1 M LIDAR · USGS";
  if (const TileListEntry* land = home.first) {
    status = "●  LAND · " + pv::toUpper(stateOf(*land));
    name = land->name;
    left = "10 × 10 KM";
    if (land->roadLength > 0) left += " · ROAD " + home.length(land->roadLength);
    right = pv::toUpper(land->landLabel);
  }
  // Each text gets half the pane less 30 units. With 820 units the left one ends at 400 at the
  // latest and the right one starts at 420 at the earliest, so long names cannot run into the
  // status.
  const TextStyle small = {
      .size = 12.5f * s, .weight = 600, .maxWidth = pane.w / 2 - 30 * s, .spacing = 1.2f * s};
  impl.label(status, pane.x + 20 * s, pane.y + 16 * s, small, green);
  impl.label(platform::upperCaseSimple(name), pane.x + pane.w - 20 * s, pane.y + 16 * s, small,
             {0.435f, 0.498f, 0.447f, 1}, Align::Right);

  // Below the line of texts, and one unit short of the card's left and bottom edges, where its
  // outline runs. On the right it fills the pane to the end.
  const UiRect picture = {pane.x + s, pane.y + 44 * s, pane.w - s, pane.h - 45 * s};
  if (home.first)
    cardImage(impl, home.lands.recentPicture, picture, 14 * s);
  else
    roadPicture(home.column, "six-gap-choestoe", picture, 14 * s);
  statusPill(impl, left, picture, Align::Left);
  statusPill(impl, right, picture, Align::Right);
}

// Picks the first case that fits: a land, then a rider who is not signed in, then no world to
// edit. Lands come before the sign-in, so a rider who has one is not asked to sign in here.
std::string introduction(const StudioHome& home) {
  if (const TileListEntry* land = home.first) {
    // May point into the land's own summary, which stays alive in the view while the sentence is
    // put together.
    const char* state = land->building   ? "its world is being built; we tell you when it is ready"
                        : land->hasWorld ? "built, ready to ride"
                                         : land->summary.c_str();
    return land->name + " · your land · " + state;
  }
  if (!home.community.signedIn)
    return "Shape your own land from blank land, or place trees, walls, fences and lamps in a world." +
           std::string(signInText(home.column.frame, " Sign in to see the worlds you can edit."));
  if (home.editable.empty())
    return "Start a new world from blank land: shape it, draw a road, grow trees, then build its world.";
  return "Pick up where you like: " + std::to_string(home.editable.size()) + " of your roads " +
         (home.editable.size() == 1 ? "has" : "have") + " a world. Or start a new world from blank land.";
}

// Buttons one below the other; a row of two shares its width.
struct Buttons {
  // y is the cursor: each call draws at it and moves it below what was drawn. The functions that
  // draw the buttons take this struct by value, so moving it there leaves the caller's copy alone.
  const StudioHome& home;
  float x, y, width;

  bool wide(std::string_view label, ButtonStyle style, float height, const ButtonOptions& options = {}) {
    const UiRect rect = {x, y, width, home.u(height)};
    // The rectangle is taken before the cursor moves on. A button of 56 moves it by 68 units, 12
    // of them the gap.
    y += home.u(height + 12);
    return home.impl.button(label, rect, style, options);
  }
  // Answers 0 or 1, -1 for none. An empty label leaves the other one the whole row.
  int pair(std::string_view left, std::string_view right) {
    // A button that stands alone still answers the number of its side, so callers need not know
    // whether the other one was there. One of the labels must have text, or an empty button would
    // be drawn.
    if (left.empty()) return wide(right, ButtonStyle::Secondary, 50) ? 1 : -1;
    if (right.empty()) return wide(left, ButtonStyle::Secondary, 50) ? 0 : -1;
    const float half = (width - home.u(10)) / 2;
    // Both are called before the answer is made. Testing the second only when the first was not
    // clicked would leave it undrawn in that frame.
    const bool first = home.impl.button(left, {x, y, half, home.u(50)}, ButtonStyle::Secondary);
    const bool second =
        home.impl.button(right, {x + half + home.u(10), y, half, home.u(50)}, ButtonStyle::Secondary);
    y += home.u(62);
    return first ? 0 : second ? 1 : -1;
  }
};

// Needs a land: home.first is used without a check, and drawCard comes here only when there is
// one. rows must leave out the first land, as drawCard counts it.
void drawLandButtons(const StudioHome& home, Buttons buttons, float width, std::size_t rows) {
  if (buttons.wide("Continue", ButtonStyle::Primary, 56)) home.land("open", home.first->id);
  // The second button is there only if the app has the sheet it opens; otherwise "New world" takes
  // the whole row.
  const int clicked = buttons.pair("New world", home.ui.hasSheet(Sheet::WorldEditor) ? "Open a world" : "");
  if (clicked >= 0) home.ui.openSheet(clicked == 0 ? Sheet::NewWorld : Sheet::WorldEditor);
  if (buttons.wide("Duplicate " + home.first->name, ButtonStyle::Secondary, 42, {.once = true}))
    home.land("duplicate", home.first->id);

  const float s = home.impl.scale;
  // Starts at 1, since land 0 is the one in the large card. rows is at most the number of lands
  // less one, so the last index still fits.
  for (std::size_t i = 1; i <= rows; ++i) {
    const TileListEntry& land = home.lands.tiles[i];
    const UiRect rect = {buttons.x, buttons.y, std::min(buttons.width, width), 40 * s};
    const float middle = rect.y + rect.h / 2;
    buttons.y += 46 * s;
    const bool opened = home.impl.listRow(rect, 10 * s);
    home.impl.drawMiddle(
        home.impl.text(land.name, {.size = 15.5f * s, .weight = 600, .maxWidth = rect.w - 110 * s}),
        rect.x + 16 * s, middle, ink);
    home.impl.drawMiddle(home.impl.text(land.hasWorld ? "built  ›" : "draft  ›", {.size = 13 * s}),
                         rect.x + rect.w - 12 * s, middle, faded(ink, 0.6f), Align::Right);
    // Asked for after the texts are drawn, so a clicked row is complete in its last frame too.
    if (opened) home.land("open", land.id);
  }
}

// The state of the sample goes first: while it downloads or after it failed, that is told even if
// there are drafts. Then comes the invitation for a rider without drafts, and last the newest
// entry at the front of the list with its count of objects.
std::string editorStatus(const StudioHome& home, bool webStudio) {
  const EditorView& editor = home.editor;
  // A percentage below zero is shown as 0.
  if (editor.sampleState == EditorView::Sample::downloading)
    return "Getting the Six Gap sample ready · " + std::to_string(std::max(editor.samplePercent, 0)) +
           " %. You can start from blank land meanwhile.";
  if (editor.sampleState == EditorView::Sample::failed) return editor.sampleError;
  if (editor.drafts.empty())
    return std::string("Place trees, walls, fences and lamps here in the editor.") +
           (webStudio ? " The web Studio is still there for the vegetation brush." : "");
  const std::string& draft = editor.drafts.front();
  // Goes with the first draft by its place in the list. When no counts have come, it says 0
  // objects.
  const int objects = editor.draftObjects.empty() ? 0 : editor.draftObjects.front();
  const KnownRoads* roads = home.column.frame.knownRoads;
  // A draft whose id starts with "practice:" is named as such. Others get the title of their road,
  // or the bare id when the roads are not known.
  return (draft.starts_with("practice:") ? "Practice copy" : roads ? roads->titleOf(draft, draft) : draft) +
         " · draft on this PC · " + plural(objects, "object") + " placed";
}

// Without a land. A draft of the world editor comes first, then its sample, then a land. The sample has its place
// from the moment it is fetched: when it arrives, no button moves away from under the pointer.
void drawStartButtons(const StudioHome& home, Buttons buttons, float width) {
  using Sample = EditorView::Sample;
  // At most one of draft, sample and landFirst is true, so there is never more than one primary
  // button: a draft rules out the sample, and either of them rules out landFirst.
  const bool draft = home.worldEditor && !home.editor.drafts.empty();
  const bool sample = home.worldEditor && !draft && home.editor.sampleState != Sample::nothing;
  // The button for the sample is drawn while it is still downloading and after a failure, but it
  // can be pressed only when the sample is ready.
  const ButtonOptions onceHere = {.enabled = home.editor.sampleState == Sample::ready};
  const bool land = home.lands.ready;
  if (draft && buttons.wide("Continue editing", ButtonStyle::Primary, 56))
    home.edit(home.editor.drafts.front());
  if (sample && buttons.wide("Edit the sample", ButtonStyle::Primary, 56, onceHere)) home.edit("sample");
  const bool landFirst = !draft && !sample && land;
  if (landFirst && buttons.wide("From blank land", ButtonStyle::Primary, 56)) openNewLand(home.ui);
  // Blank land moves to the second row when something else came first. With a draft and a ready
  // studio, "Continue editing" is on top and "From blank land" below it.
  const bool chooser = home.ui.hasSheet(Sheet::WorldEditor), landToo = land && !landFirst;
  // Keeps pair from being called with two empty labels, which would draw a button without text.
  if (chooser || landToo) {
    const int clicked = buttons.pair(chooser ? "Open a world" : "", landToo ? "From blank land" : "");
    if (clicked == 0) home.ui.openSheet(Sheet::WorldEditor);
    if (clicked == 1) openNewLand(home.ui);
  }
  const bool webStudio = !home.community.studioUrl.empty();
  if (webStudio && buttons.wide("Open the web Studio  ↗", ButtonStyle::Secondary, 42))
    home.ui.post(Action::WebStudio);
  // The cursor has passed the buttons by now, so the text stands below however many were drawn.
  if (home.worldEditor)
    home.impl.paragraph(editorStatus(home, webStudio), buttons.x, buttons.y, width, home.u(14.5f),
                        faded(ink, 0.55f));
}

void drawCard(const StudioHome& home) {
  PageColumn& column = home.column;
  const float s = home.impl.scale;
  // The lands after the first, four at most: seven lands give 4 rows, a single one gives 0.
  // Subtracting 1 cannot wrap around, because first is only set when the list has an entry.
  const std::size_t rows = home.first ? std::min<std::size_t>(4, home.lands.tiles.size() - 1) : 0;
  // The card is sized before its contents. 52 makes room for the button that duplicates and 46 is
  // the step of a row in drawLandButtons, so four rows give 440 + 52 + 184 = 676 units.
  const UiRect card = {column.x, column.y, column.width,
                       (440 + (home.first ? 52 : 0) + 46 * static_cast<float>(rows)) * s};
  home.impl.fillRoundRect(card, 16 * s, darkCard);
  home.impl.strokeInside(card, 16 * s, {0.118f, 0.165f, 0.133f, 1}, std::max(s, 1.0f));
  // The picture takes 56 % of the card up to 820 units: 672 of a card of 1200, but 820 of one of
  // 1600, where the share would be 896.
  const float pane = std::min(820 * s, 0.56f * card.w);
  drawPicture(home, {card.x, card.y, pane, card.h});

  // 36 units of margin on each side of the texts, hence 72 off the width.
  const float x = card.x + pane + 36 * s, width = card.w - pane - 72 * s;
  float y = card.y + 70 * s;
  home.impl.label("World editor", x, y, {.size = 32 * s, .weight = 600, .maxWidth = width}, ink);
  y += 52 * s;
  // The height of the wrapped text decides where the buttons start, so a long introduction pushes
  // them down. The card does not grow with it.
  y += home.impl.paragraph(introduction(home), x, y, width, 18 * s, faded(ink, 0.82f)) + 28 * s;
  // Moves the page's cursor past the card already; the buttons have their own position in x and y.
  column.y += card.h + 36 * s;
  const Buttons buttons = {home, x, y, width};
  home.first ? drawLandButtons(home, buttons, width, rows) : drawStartButtons(home, buttons, width);
}

// --- the lists below it ---

struct Columns {
  // The headings and the rows both take their columns from here, which keeps them in line. The
  // kind starts at 40 % of the page's width, the third column at 55 %.
  explicit Columns(const PageColumn& column)
      : name(column.x), kind(column.x + 0.4f * column.width), third(column.x + 0.55f * column.width) {}
  float name, kind, third;
};

void drawRowTexts(const StudioHome& home, std::string_view name, std::string_view kind,
                  std::string_view third, float thirdRoom) {
  const Columns at(home.column);
  // Half of a row of 56 units, measured from the page's cursor. Callers must therefore draw the
  // texts before they move column.y to the next row.
  const float s = home.impl.scale, middle = home.column.y + 28 * s;
  const auto text = [&](std::string_view words, float x, float room, int weight, Colour colour) {
    const float size = (weight > 400 ? 17.0f : 16.0f) * s;
    home.impl.drawMiddle(home.impl.text(words, {.size = size, .weight = weight, .maxWidth = room}), x, middle,
                         colour);
  };
  // Each text ends 10 units before the next column: the name starts 20 units in, so it gives up
  // 30.
  text(name, at.name + 20 * s, at.kind - at.name - 30 * s, 600, ink);
  text(kind, at.kind, at.third - at.kind - 10 * s, 400, secondaryText);
  text(third, at.third, thirdRoom, 400, faded(ink, 0.75f));
}

void drawLands(const StudioHome& home) {
  PageColumn& column = home.column;
  const float s = home.impl.scale, right = column.x + column.width;
  // Leaves the cursor where it is, so without lands there is no gap either.
  if (!home.lands.ready || home.lands.tiles.empty()) return;
  for (const TileListEntry& land : home.lands.tiles) {
    // A land can be ridden only with a world that has an id. Without it there is no button, and
    // the card is wider.
    const bool rides = land.hasWorld && !land.world.empty();
    // 104 for "Delete", and 120 with a gap of 10 for "Ride". On a page of 1200 the card of a land
    // with a world is 1200 - 10 - 234 = 956 wide. The place of "Delete" is kept while a land is
    // being built, so the card keeps its width when the button comes back.
    const float buttons = (104 + (rides ? 130 : 0)) * s;
    const UiRect card = {column.x, column.y, column.width - 10 * s - buttons, 56 * s};
    if (home.impl.listRow(card, 12 * s)) home.land("open", land.id);
    std::string state = std::string(stateOf(land)) + " · on this PC";
    if (land.roadLength > 0) state += " · road " + home.length(land.roadLength);
    // From the start of the third column to 12 units before the card's end.
    drawRowTexts(home, land.name, "Land", state, card.x + card.w - Columns(column).third - 12 * s);
    if (rides && home.impl.button("▶  Ride", {right - buttons, column.y + 4 * s, 120 * s, 48 * s},
                                  ButtonStyle::Primary))
      home.land("ride", land.id);
    // A land cannot be deleted from here while its world is being built.
    if (!land.building && home.impl.button("Delete", {right - 104 * s, column.y + 4 * s, 104 * s, 48 * s},
                                           ButtonStyle::Secondary))
      openDeleteLand(home.ui, {.land = land.id, .world = land.world, .name = land.name});
    column.y += 62 * s;
  }
  column.y += 8 * s;
}

void drawCreationRows(const StudioHome& home) {
  PageColumn& column = home.column;
  const float s = home.impl.scale;
  const Columns at(column);
  const TextStyle heading = {.size = 14 * s, .weight = 600};
  home.impl.label("Name", at.name + 20 * s, column.y, heading, faded(ink, 0.5f));
  home.impl.label("Kind", at.kind, column.y, heading, faded(ink, 0.5f));
  home.impl.label("Who can see it", at.third, column.y, heading, faded(ink, 0.5f));
  column.y += 28 * s;
  for (const CreationRow& row : home.community.creations.rows) {
    const UiRect card = {column.x, column.y, column.width, 56 * s};
    const bool world = row.isWorld && home.worldEditor;
    // A group wins over a world. A world can be opened only if the app has the page of the editor.
    // What is left has no link, and its row is a plain plate that takes no clicks.
    const char* where = !row.groupId.empty() ? "Open" : world ? "Open in the world editor" : "";
    bool clicked = false;
    if (*where)
      clicked = home.impl.listRow(card, 12 * s);
    else
      home.impl.fillRoundRect(card, 12 * s, faded(listRowColour, 0.6f));
    // Measured before the other texts, because its width limits the third column. An empty link
    // takes no visible part, but the call stays the same for all rows.
    const TextEntry& link = home.impl.text(where, {.size = 16 * s, .weight = 600});
    home.impl.drawMiddle(link, card.x + card.w - 20 * s, card.y + card.h / 2, accent, Align::Right);
    // 40 units are the link's margin of 20 at the right and 20 between it and the text.
    drawRowTexts(home, row.title, row.kind, row.audience, card.x + card.w - at.third - link.width - 40 * s);
    column.y += 62 * s;
    // The row is complete and the cursor has moved on before a click is acted on.
    if (!clicked) continue;
    if (row.groupId.empty()) {
      home.edit(row.worldId);
      continue;
    }
    // Opens the page and has the group itself asked for by a separate action. Then the function
    // ends: the remaining rows and the hint are not drawn in this frame.
    home.ui.open(Page::Group, row.groupId);
    home.ui.post({.kind = Action::OpenGroup, .text = row.groupId});
    return;
  }
  wrapped(column,
          "Who can see a road, workout or plan: Share with a group on its page (Your roads, Train). Your "
          "creator page lists everything.",
          14, faded(ink, 0.45f));
}

// One text or the list, by the first case that fits. Signing in goes first, whatever was fetched
// earlier. Rows that are there are shown even with an error set; the error appears only when the
// loaded list is empty. When nothing is loaded or loading, nothing is drawn.
void drawCreationsList(const StudioHome& home) {
  const SocialState& community = home.community;
  const SocialFetch& fetch = community.creations.fetch;
  const auto say = [&](std::string_view text) { wrapped(home.column, text, 18, faded(ink, 0.7f), 20); };
  if (!community.signedIn)
    say(community.available ? signInText(home.column.frame, "Sign in to see what you have made.")
                            : "Your creations need the network session of the app.");
  else if (fetch.loaded && !community.creations.rows.empty())
    return drawCreationRows(home);
  else if (fetch.loaded)
    say(fetch.error.empty()
            ? "Nothing else yet. Roads with a world you can edit and groups you run appear here."
            : std::string_view(fetch.error));
  else if (fetch.loading)
    say("Loading…");
}

// What happened meanwhile: a world is built, a land could not be deleted.
void drawNews(const StudioHome& home) {
  const CatalogView* catalog = home.column.frame.catalog;
  // A message about the lands goes before the status of the catalog. With neither, or without a
  // catalog, the text is empty and the banner takes no room.
  const std::string& news = home.lands.message.empty() && catalog ? catalog->statusLine : home.lands.message;
  if (news.empty()) return;
  PageColumn& column = home.column;
  const float s = home.impl.scale;
  const UiRect banner = {column.x, column.y, column.width, 48 * s};
  home.impl.fillRoundRect(banner, 14 * s, faded(secondaryText, 0.14f));
  home.impl.drawMiddle(home.impl.text(news, {.size = 16 * s, .maxWidth = banner.w - 36 * s}),
                       banner.x + 18 * s, banner.y + banner.h / 2, ink);
  column.y += 62 * s;
}

}  // namespace

// Draws from top to bottom. Each part starts at column.y and moves it below itself, so the order
// of the calls is the order on the page, and a part that draws nothing lets the next one move up.
void drawStudioHome(PageColumn& column, const SocialState& community) {
  const StudioHome home(column, community);
  Ui::Impl& impl = column.impl;
  const float s = impl.scale, right = column.x + column.width;
  // Before the title, so a banner pushes the whole page down by 62 units.
  drawNews(home);
  impl.label("Studio", column.x, column.y, {.size = 46 * s, .weight = 600}, ink);
  if (community.sampleData)
    impl.label("SAMPLE DATA (capture only)", right - 260 * s, column.y + 20 * s,
               {.size = 14 * s, .weight = 600}, accent, Align::Right);
  if (impl.button("+  New world", {right - 240 * s, column.y + 6 * s, 240 * s, 52 * s}, ButtonStyle::Primary))
    column.ui.openSheet(Sheet::NewWorld);
  column.y += 74 * s;
  impl.sectionLabel("YOUR WORLDS", column.x, column.y + 14 * s, faded(ink, 0.62f));
  // Placed from the right edge and level with the section's label; it does not move the cursor.
  const UiRect creator = {right - 260 * s, column.y - 8 * s, 260 * s, 44 * s};
  if (column.frame.worldEditing && impl.button("Your creator page  ›", creator, ButtonStyle::Quiet))
    openCreations(column.ui);
  column.y += 44 * s;
  drawCard(home);
  drawLands(home);
  drawCreationsList(home);
}

}  // namespace pvw
