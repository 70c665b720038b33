// A rider puts a tour together: NewTour, and AddTourStage with the roads to choose from.
#include <algorithm>
#include <utility>

#include "social/screens/social_page.h"
#include "social/screens/tour_pieces.h"
#include "ui/kit/lists.h"
#include "ui/ui_frame.h"
#include "ui/ui_numbers.h"

namespace pvw {
namespace {

using pv::social::TourStage;

// From this many stages on, drawStages leaves out the row that adds one.
constexpr std::size_t mostStages = 30;

// Kept between frames and shared by both sheets and followNewTour. It holds only what is being
// typed and where the lists are scrolled to; the stages and the chosen group live in
// state.tours.made.
struct NewTourForm {
  bool open = false;  // else the texts are kept with the stages
  std::string title, about;
  LongSheet sheet, roads;
  RequestNumber sent = 0;
};

// index counts from 0, as postTour gets it; only the label adds 1. The buttons just post a verb,
// so the row changes when state.tours.made does.
void drawStage(Ui& ui, Ui::Impl& impl, const TourStage& stage, std::int32_t index, const UiRect& row,
               bool imperial) {
  const float s = impl.scale;
  impl.drawMiddle(impl.text(std::to_string(index + 1) + ". " + stageName(stage),
                            {.size = 15.5f * s, .maxWidth = 0.40f * row.w}),
                  row.x, row.y + 22 * s, ink);
  const float badge = row.x + 0.42f * row.w;
  stageBadge(impl, stage, badge, row.y);
  if (stage.sizeKnown)
    impl.label(stageSize(stage, imperial), badge, row.y + 26 * s, {.size = 12 * s, .maxWidth = 0.21f * row.w},
               faded(ink, 0.65f));
  // The first button is 76 wide and the others 52, with 4 between them: 76 + 3 × 52 + 3 × 4 = 244,
  // which fits into the 248 kept free at the end of the row.
  UiRect button{row.x + row.w - 248 * s, row.y + 2 * s, 76 * s, 40 * s};
  const struct {
    std::string_view label, verb;
    ButtonStyle style = ButtonStyle::Quiet;
  } buttons[] = {
      {stage.timeTrial ? "TT ✓" : "TT", "tt", stage.timeTrial ? ButtonStyle::Primary : ButtonStyle::Quiet},
      {"↑", "up"},
      {"↓", "down"},
      {"×", "remove"}};
  for (const auto& [label, verb, style] : buttons) {
    if (impl.button(label, button, style, {.once = verb != "tt"})) postTour(ui, verb, index);
    button.x += button.w + 4 * s;
    button.w = 52 * s;
  }
}

// "Only me", then the rider's groups, then "Only me" again.
void drawSharing(Ui& ui, Ui::Impl& impl, const SocialState& state, const UiRect& row) {
  const std::string& chosen = state.tours.made.groupId;
  const auto& groups = state.myGroups;
  const auto found = std::ranges::find(groups, chosen, &pv::social::GroupSummary::id);
  const bool known = !chosen.empty() && found != groups.end();
  if (!impl.button("Share with", row, ButtonStyle::Row, {.detail = known ? found->name : "Only me"})) return;
  // With groups A and B the clicks go from "" to A, to B and back to "". An id that is no longer
  // among the groups is shown as "Only me", and the next click clears it. At end() the id is not
  // read.
  const auto next = known ? found + 1 : chosen.empty() ? groups.begin() : groups.end();
  postTour(ui, "group", -1, next == groups.end() ? "" : next->id);
}

// True when the sheet with the roads has opened.
bool drawStages(Ui& ui, Ui::Impl& impl, const SocialState& state, float x, float w, float& y, bool imperial) {
  const float s = impl.scale;
  impl.sectionLabel("STAGES", x, y + 12 * s, faded(ink, 0.62f));
  y += 26 * s;
  const std::vector<TourStage>& stages = state.tours.made.stages;
  for (std::size_t i = 0; i < stages.size(); ++i, y += 50 * s)
    drawStage(ui, impl, stages[i], static_cast<std::int32_t>(i), {x, y, w, 50 * s}, imperial);
  // A full list returns before y makes room for the button, so the text below moves up.
  if (stages.size() >= mostStages) return false;
  const bool adds = impl.button("+  Add a stage", {x, y, w, 48 * s}, ButtonStyle::Row,
                                {.detail = "Pelvantir, yours, your groups'"});
  y += 60 * s;
  if (adds) ui.openSheet(Sheet::AddTourStage);
  return adds;
}

// --- the roads ---

struct RoadRow {
  std::string_view heading;  // of a section that begins here
  std::string id, title, origin;
};

// Collects the rider's own roads, then those from groups, then the choices of the app. Only the
// first row of a section carries its heading, so a section without roads shows none. The headings
// are views of literals and stay valid in the returned rows.
std::vector<RoadRow> stageRoads(const SocialState& state) {
  std::vector<RoadRow> rows;
  const auto add = [&](std::string_view heading, bool mine) {
    bool first = true;
    for (const pv::social::TourRoad& road : state.tours.roads)
      if (road.mine == mine)
        rows.push_back({std::exchange(first, false) ? heading : "", road.world, road.title,
                        mine ? "Built by you" : "Built by " + road.creatorName});
  };
  add("BUILT BY YOU", true);
  add("FROM YOUR GROUPS", false);
  bool first = true;
  for (const SocialChoice& world : state.worldChoices)
    rows.push_back({std::exchange(first, false) ? "PELVANTIR" : "", world.id, world.name, "Pelvantir"});
  return rows;
}

}  // namespace

// Has to keep running while the sheet is closed, because both the answer to a creation and the
// saving of a draft are handled here. The texts are cleared before the draft is looked at, so a
// tour that has just been created does not leave its title behind in a new draft.
void followNewTour(Ui& ui, Ui::Impl& impl, UiFrame&) {
  NewTourForm& form = impl.state<NewTourForm>();
  if (ui.answerTo(form.sent).state == Outcome::Done) {
    form.sent = 0;
    form.title.clear();
    form.about.clear();
  }
  const bool open = std::ranges::find(ui.sheets, Sheet::NewTour) != ui.sheets.end();
  // The flag is only dropped once NewTour is nowhere in ui.sheets, so another sheet on top does
  // not count as closing. Dropping it in the same test posts the draft once per closing.
  if (open || !std::exchange(form.open, false)) return;
  ui.post({.kind = Action::Tour, .text = "draft", .text2 = form.title, .text3 = form.about});
}

void drawNewTour(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  const SocialState& state = communityOf(frame);
  NewTourForm& form = impl.state<NewTourForm>();
  // Only the first frame takes the texts from the draft; doing it in later ones would overwrite
  // what is being typed.
  if (!std::exchange(form.open, true)) {
    form.title = state.tours.made.title;
    form.about = state.tours.made.about;
  }
  const float s = impl.scale;
  const UiRect panel = impl.sheet(760 * s, 940 * s);
  impl.label("New tour", panel.x + 36 * s, panel.y + 26 * s, {.size = 30 * s, .weight = 600}, ink);
  const float message = state.message.empty() ? 0 : 34 * s;
  const UiRect view{panel.x + 24 * s, panel.y + 76 * s, panel.w - 48 * s, panel.h - 172 * s - message};
  {
    ScrollView list(impl, form.sheet.scroll, form.sheet.height, view);
    const float x = view.x + 12 * s, w = view.w - 24 * s;
    float y = list.top() + 28 * s;
    // The limit counts bytes and a UTF-8 character takes up to four, so the limit in characters is
    // the one that is reached first.
    impl.textField("TITLE", &form.title, {x, y, w, 52 * s},
                   {.limit = 4 * pv::social::longestGivenName, .characters = pv::social::longestGivenName});
    y += 92 * s;
    impl.textField("ABOUT (OPTIONAL)", &form.about, {x, y, w, 52 * s}, {.limit = 600});
    y += 74 * s;
    // Leaves in the middle of the sheet once the roads have opened; form.sheet.height keeps its
    // value from the last full frame.
    if (drawStages(ui, impl, state, x, w, y, frame.imperial)) return;
    y += impl.paragraph(
        "Flat, hilly or mountain comes from the climbing per mile (under 35 ft/mi flat, 100 and over "
        "mountain). A time trial is ridden alone, in reverse GC order, 30 s apart, with no sprint or "
        "mountain points.",
        x, y, w, 14 * s, faded(ink, 0.6f));
    y += 14 * s;
    drawSharing(ui, impl, state, {x, y, w, 46 * s});
    // Measured from list.top(), so it is a length and not a place on the screen. The ScrollView
    // gets it in the next frame.
    form.sheet.height = y + 60 * s - list.top();
  }
  if (socialFooter(ui, impl, panel, state, {"Create", "Creating…"}))
    form.sent =
        askAndClose(ui, {.kind = Action::Tour, .text = "create", .text2 = form.title, .text3 = form.about},
                    Sheet::TourDetail);
}

void drawAddTourStage(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  constexpr float pitch = 58, headingHeight = 34;
  LongSheet& sheet = impl.state<NewTourForm>().roads;
  const float s = impl.scale;
  const UiRect panel = impl.sheet(700 * s, 900 * s);
  impl.label("Add a stage", panel.x + 36 * s, panel.y + 26 * s, {.size = 28 * s, .weight = 600}, ink);
  const UiRect view{panel.x + 24 * s, panel.y + 76 * s, panel.w - 48 * s, panel.h - 172 * s};
  // Remembered here and acted on after the loop, so the list is still drawn to its end and its
  // height measured.
  std::string chosen;
  {
    ScrollView list(impl, sheet.scroll, sheet.height, view);
    const float x = view.x + 12 * s, w = view.w - 24 * s;
    float y = list.top();
    for (const RoadRow& road : stageRoads(communityOf(frame))) {
      if (!road.heading.empty()) {
        impl.sectionLabel(road.heading, x, y + 22 * s, faded(ink, 0.62f));
        y += headingHeight * s;
      }
      const UiRect row{x, y, w, (pitch - 6) * s};
      y += pitch * s;
      // Rows out of view are not drawn, but they are reported to the focus and still move y on, so
      // the height covers the whole list.
      if (!list.shows(row))
        impl.skipFocus(row);
      else if (twoLineRow(impl, row, road.title, road.origin))
        chosen = road.id;
    }
    sheet.height = y - list.top();
  }
  const float w = panel.w - 72 * s;
  if (!chosen.empty()) postTour(ui, "add", -1, chosen);
  // The button stands first in the condition so that it is drawn even in the frame in which a road
  // is chosen; the other way round, || would skip it.
  if (impl.button("Cancel", {panel.x + 36 * s, panel.y + panel.h - 82 * s, w, 54 * s},
                  ButtonStyle::Secondary) ||
      !chosen.empty())
    ui.leaveSheet();
}

}  // namespace pvw
