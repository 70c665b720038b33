// One journey: how far the rider is, where to go on, and every stage. None is locked.
#include <algorithm>
#include <cmath>
#include <map>

#include "home/home_view.h"
#include "home/screens/world_cards.h"
#include "pv/base/format.h"
#include "pv/base/text.h"
#include "pv/collections/summary.h"
#include "ui/kit/figures.h"
#include "ui/kit/lists.h"
#include "ui/navigation.h"
#include "ui/ui_frame.h"
#include "ui/ui_numbers.h"
#include "workouts/pace_plan_state.h"
#include "worlds/collections_view.h"

namespace pvw {
namespace {

constexpr float margin = 64, top = 104;  // units of scale
constexpr Colour doneColour{0.36f, 0.60f, 0.45f, 1};

struct JourneyState {
  ScrollState scroll;
  std::map<std::string, std::size_t> shown;  // for each journey the stage on its card
};

std::string whole(double metres, bool imperial) {
  return pv::distanceText(metres, imperial, 1);
}

// What a click on the page leads to; drawing ends there.
struct JourneyPage {
  Ui& ui;
  Ui::Impl& impl;
  const UiFrame& frame;
  const CollectionView& journey;
  JourneyState& state;

  void ride(const std::string& world, double atM) const {
    ui.at(Page::Route).id = world;
    ui.post({.kind = Action::Ride, .id = world, .value = atM});
  }
  void openDetails(const StageView& stage) const {
    ui.at(Page::Route).id = stage.worldId;
    ui.post({.kind = Action::OpenWorld, .id = stage.worldId});
    go(ui, Page::Route, Way::Road);
  }
};

// --- the rider's progress, at the right ---

// Runs down the card. Lengths are units of scale.
class ProgressCard {
 public:
  ProgressCard(const JourneyPage& page, float x, float width)
      : page_(page), impl_(page.impl), x_(x), width_(width) {}

  void draw() {
    const float s = impl_.scale;
    const CollectionView& journey = page_.journey;
    const bool resumes = journey.resumeStage >= 0, unbuilt = journey.distanceM > journey.ridableM + 1;
    const float buttons = resumes + (journey.course.empty() ? 0 : page_.frame.pace ? 2 : 1);
    const UiRect card{x_, top * s, width_, (226 + 66 * buttons + (unbuilt ? 30 : 0)) * s};
    impl_.fillRoundRect(card, 18 * s, listRowColour);
    impl_.strokeInside(card, 18 * s, faded(ink, 0.08f), std::max(s, 1.0f));
    x_ += 24 * s, width_ -= 48 * s, y_ = card.y;

    impl_.sectionLabel("YOUR JOURNEY", x_, y_ + 38 * s, faded(ink, 0.62f));
    impl_.label(pv::formatString("%d of %zu", journey.completedCount, journey.stages.size()), x_, y_ + 48 * s,
                {.size = 34 * s, .weight = 600}, ink);
    y_ += 94 * s;
    line(journey.allDone ? "every published stage ridden" : "stages completed", 15, 26, 0.62f);
    progressBar(impl_, {x_, y_, width_, 6 * s},
                journey.ridableM > 0 ? journey.riddenM / journey.ridableM : 0);
    y_ += 16 * s;
    const bool imperial = page_.frame.imperial;
    const std::string ridden = whole(journey.riddenM, imperial);
    line(ridden + " of " + whole(journey.ridableM, imperial) + " ridden", 16, 30, 1);
    if (unbuilt)
      line(ridden + " of the whole " + whole(journey.distanceM, imperial) + " journey", 15, 30, 0.62f);
    y_ += 10 * s;
    drawButtons();
    line("Any published stage can be ridden: nothing is locked.", 14, 0, 0.62f);
  }

 private:
  void line(const std::string& text, float size, float height, float strength) {
    const float s = impl_.scale;
    fittedLabel(impl_, text, x_, y_, {.size = size * s, .maxWidth = width_}, faded(ink, strength));
    y_ += height * s;
  }
  bool button(const std::string& label, float height, ButtonStyle style) {
    const UiRect rect{x_, y_, width_, height * impl_.scale};
    y_ += 66 * impl_.scale;
    return impl_.button(label, rect, style);
  }
  void drawButtons() {
    const CollectionView& journey = page_.journey;
    if (journey.resumeStage >= 0) {
      const StageView& next = journey.stages[static_cast<std::size_t>(journey.resumeStage)];
      const int number = journey.resumeStage + 1;
      const std::string label = journey.resumeM > 0
                                    ? pv::formatString("Resume: stage %d at %s", number,
                                                       whole(journey.resumeM, page_.frame.imperial).c_str())
                                    : pv::formatString("Next: stage %d, ", number) + next.from;
      if (button(label, 58, ButtonStyle::Primary)) page_.ride(next.worldId, std::max(journey.resumeM, 0.0));
    }
    if (journey.course.empty()) return;
    const ButtonStyle style = journey.resumeStage >= 0 ? ButtonStyle::Secondary : ButtonStyle::Primary;
    if (button("Ride it all", 52, style)) page_.ride(journey.course, 0);
    if (!page_.frame.pace) return;
    const char* label = page_.frame.pace->coachOn(journey.course) ? "Pace plan for Ride it all · coach on"
                                                                  : "Pace plan for Ride it all";
    if (button(label, 52, ButtonStyle::Secondary))
      page_.ui.post({.kind = Action::Pace, .text = "open", .text2 = journey.course});
  }

  const JourneyPage& page_;
  Ui::Impl& impl_;
  float x_, width_, y_ = 0;
};

// --- one stage after the other, as a picture ---

const char* notHereText(const StageView& stage) {
  if (stage.state == "built") return "Built, not published yet";
  return stage.state == "published" ? "Not available in this app" : "Not built yet";
}

// A swipe moves to the stage at its side.
int swipeOf(const Ui::Impl& impl, const UiRect& card) {
  const bool began = impl.pressX >= card.x && impl.pressX < card.x + card.w && impl.pressY >= card.y &&
                     impl.pressY < card.y + card.h;
  const float moved = impl.pointerX - impl.pressX;
  if (!impl.interactive || !impl.pointerReleased || !began || std::abs(moved) <= 60 * impl.scale) return 0;
  return moved < 0 ? 1 : -1;
}

void drawStagePicture(const JourneyPage& page, const StageView& stage, std::size_t index,
                      const UiRect& card) {
  Ui::Impl& impl = page.impl;
  const float s = impl.scale;
  const pv::WorldEntry* here = page.frame.catalog->list->find(stage.worldId);
  const std::int32_t picture = !here ? -1 : here->largePicture >= 0 ? here->largePicture : here->smallPicture;
  cardImage(impl, picture, card, 18 * s);
  const float width = std::min(card.w - 140 * s, 460 * s), height = (here ? 74 : 98) * s;
  const UiRect panel{card.x + 62 * s, card.y + card.h - height - 16 * s, width, height};
  impl.fillRoundRect(panel, 12 * s, faded(panelColour, 0.75f));
  const float x = panel.x + 16 * s, room = panel.w - 32 * s;
  impl.label("STAGE " + std::to_string(index + 1), x, panel.y + 12 * s, {.size = 12 * s, .weight = 600},
             secondaryText);
  impl.label(stage.title, x, panel.y + 34 * s, {.size = 18 * s, .weight = 600, .maxWidth = room}, ink);
  if (!here)
    impl.label(notHereText(stage), x, panel.y + 64 * s, {.size = 13 * s, .maxWidth = room},
               faded(ink, 0.62f));
}

// False when the click led to another page.
[[nodiscard]] bool drawStageCard(const JourneyPage& page, const UiRect& card) {
  Ui::Impl& impl = page.impl;
  const float s = impl.scale;
  const std::vector<StageView>& stages = page.journey.stages;
  std::size_t& shown = page.state.shown[page.journey.id];
  shown = std::min(shown, stages.size() - 1);
  const StageView& stage = stages[shown];
  drawStagePicture(page, stage, shown, card);

  const int swipe = swipeOf(impl, card);
  int move = swipe;
  if (stages.size() > 1) {
    const std::string pager = pv::formatString("%zu / %zu", shown + 1, stages.size());
    const PillLook look{
        .colour = panelColour, .fillAlpha = 0.75f, .textColour = ink, .size = 13, .padding = 12};
    pill(impl, pager, card.x + card.w - 16 * s - pillWidth(impl, pager, look), card.y + 14 * s, look);
    const float size = 46 * s, y = card.y + (card.h - size) / 2;
    const auto arrow = [&](const char* label, float x) {
      const UiRect rect{x, y, size, size};
      impl.fillRoundRect(rect, size / 2, faded(panelColour, 0.75f));
      return impl.button(label, rect, ButtonStyle::Quiet);
    };
    if (shown > 0 && arrow("‹", card.x + 8 * s)) move = -1;
    if (shown + 1 < stages.size() && arrow("›", card.x + card.w - 8 * s - size)) move = 1;
  }
  if (move != 0) {
    const auto next = static_cast<std::int64_t>(shown) + move;
    shown = static_cast<std::size_t>(
        std::clamp<std::int64_t>(next, 0, static_cast<std::int64_t>(stages.size()) - 1));
    return true;
  }
  // Behind the last arrow lies the card: who leafs fast means no page.
  if (!stage.ridable || !impl.clicked(card) || !impl.isFor("")) return true;
  page.openDetails(stage);
  return false;
}

// --- every stage ---

std::string statusOf(const StageView& stage, bool imperial) {
  if (!stage.ridable) return notHereText(stage);
  if (!stage.done) {
    const std::string ridden = whole(stage.riddenM, imperial);
    // Who rolls on behind a finish is some metres into the next stage.
    if (ridden == whole(0, imperial)) return "Not ridden yet";
    return "Ridden " + ridden + " of " + whole(stage.distanceM, imperial);
  }
  std::string text = "Completed";
  if (stage.completions > 1) text += " ×" + std::to_string(stage.completions);
  return stage.bestTimeS ? text + "  ·  best " + pv::clockTextRounded(*stage.bestTimeS) : text;
}

void drawStageMark(Ui::Impl& impl, const StageView& stage, std::size_t index, float x, float y,
                   float strength) {
  const float s = impl.scale, radius = 17 * s;
  const UiRect ring{x - radius, y - radius, 2 * radius, 2 * radius};
  if (stage.done)
    impl.fillRoundRect(ring, radius, faded(doneColour, strength));
  else
    impl.strokeInside(ring, radius, faded(ink, 0.35f * strength), 2 * s);
  impl.drawMiddle(impl.text(stage.done ? "✓" : std::to_string(index + 1), {.size = 16 * s, .weight = 600}), x,
                  y, faded(ink, strength), Align::Centre);
}

void drawStageTexts(const JourneyPage& page, const StageView& stage, const UiRect& row, float room,
                    float strength) {
  Ui::Impl& impl = page.impl;
  const float s = impl.scale, x = row.x + 70 * s;
  const bool imperial = page.frame.imperial;
  impl.label(stage.title, x, row.y + 12 * s, {.size = 19 * s, .weight = 600, .maxWidth = room},
             faded(ink, strength));
  const std::string route = stage.from + " → " + stage.to + "  ·  " + whole(stage.distanceM, imperial) +
                            "  ·  ↑ " + pv::heightText(stage.ascentM, imperial) +
                            pv::formatString("  ·  from km %.0f", stage.offsetM / 1000);
  fittedLabel(impl, route, x, row.y + 39 * s, {.size = 15 * s, .maxWidth = room},
              faded(secondaryText, strength));
  const Colour colour = stage.done ? doneColour : faded(ink, 0.62f);
  impl.label(statusOf(stage, imperial), x, row.y + 63 * s, {.size = 14 * s, .maxWidth = 0.6f * room},
             faded(colour, strength));
  if (stage.ridable && !stage.done && stage.fraction > 0)
    progressBar(impl, {x + 0.62f * room, row.y + 70 * s, 0.38f * room, 4 * s}, stage.fraction);
}

// Who has two stages begun goes on in each where he left it.
double leftAt(const JourneyPage& page, const StageView& stage) {
  const pv::WorldEntry* world = page.frame.catalog->list->find(stage.worldId);
  if (stage.done || !world) return 0;
  // This road's own place is older when he has come on since, in one of the ways below.
  const CollectionView& journey = page.journey;
  const bool isNext = journey.resumeStage == &stage - journey.stages.data();
  if (isNext && journey.resumeM > 0) return journey.resumeM;
  // On another PC, or on the road that has the whole journey.
  return world->resumeM <= 0 && stage.riddenM >= pv::collections::worthResumingM ? stage.riddenM
                                                                                 : world->resumeM;
}

enum class RowClick { none, details, ride };

RowClick drawStageRow(const JourneyPage& page, const StageView& stage, std::size_t index, const UiRect& row) {
  Ui::Impl& impl = page.impl;
  const float s = impl.scale, strength = stage.ridable ? 1 : 0.42f;
  const float buttons = stage.ridable ? (2 * 125 + 10 + 16) * s : 0;
  impl.fillRoundRect(row, 14 * s, faded(listRowColour, stage.ridable ? 1 : 0.55f));
  drawStageMark(impl, stage, index, row.x + 36 * s, row.y + row.h / 2, strength);
  drawStageTexts(page, stage, row, row.w - 90 * s - buttons, strength);
  if (!stage.ridable) return RowClick::none;
  UiRect button{row.x + row.w - buttons, row.y + (row.h - 48 * s) / 2, 125 * s, 48 * s};
  const bool details = impl.button("Details", button, ButtonStyle::Secondary);
  button.x += 135 * s;
  if (impl.button(stage.done ? "Ride again" : "Ride", button, ButtonStyle::Secondary)) return RowClick::ride;
  const UiRect texts{row.x, row.y, row.w - buttons, row.h};
  return details || impl.clicked(texts) ? RowClick::details : RowClick::none;
}

void drawStageList(const JourneyPage& page, const UiRect& view) {
  constexpr float pitch = 102, rowHeight = 92;
  const float s = page.impl.scale;
  const std::vector<StageView>& stages = page.journey.stages;
  RowClick click = RowClick::none;
  std::size_t at = 0;
  {
    const ScrollView list(page.impl, page.state.scroll, (static_cast<float>(stages.size()) * pitch + 30) * s,
                          view, {.notch = 170, .wholePage = true});
    for (std::size_t i = 0; i < stages.size(); ++i) {
      const float y = list.top() + static_cast<float>(i) * pitch * s;
      const RowClick here = drawStageRow(page, stages[i], i, {view.x, y, view.w - 14 * s, rowHeight * s});
      if (here != RowClick::none) click = here, at = i;
    }
  }
  if (click == RowClick::ride) page.ride(stages[at].worldId, leftAt(page, stages[at]));
  if (click == RowClick::details) page.openDetails(stages[at]);
}

// --- the page ---

// The last page's scroll tells where this one was left.
void placeScroll(Ui::Impl& impl, JourneyState& state) {
  if (!std::exchange(impl.scrollJump, false)) return;
  state.scroll = {.position = impl.scroll, .target = impl.scroll, .jump = true};
}

void drawHeader(const JourneyPage& page, float width) {
  Ui::Impl& impl = page.impl;
  const float s = impl.scale, x = margin * s;
  const CollectionView& journey = page.journey;
  const std::string figures = std::string(collectionKindLabel(journey)) + " · " +
                              std::to_string(journey.stages.size()) + " STAGES · " +
                              whole(journey.distanceM, page.frame.imperial) + " · ↑ " +
                              pv::heightText(journey.ascentM, page.frame.imperial);
  impl.sectionLabel(figures, x + 170 * s, 62 * s, faded(ink, 0.62f));
  impl.label(page.frame.collections->note, impl.width - margin * s, 46 * s, {.size = 14 * s},
             faded(accent, 0.8f), Align::Right);
  impl.label(journey.title, x, 92 * s, {.size = 40 * s, .weight = 600, .maxWidth = width}, ink);
  impl.label(journey.location, x, 142 * s, {.size = 19 * s, .maxWidth = width}, secondaryText);
}

void drawJourney(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  const std::vector<CollectionView>& list = frame.collections->list;
  const auto journey = std::ranges::find(list, ui.about(Page::Journey), &CollectionView::id);
  if (journey == list.end()) return ui.goHome();  // it has gone from the server
  JourneyState& state = impl.state<JourneyState>();
  const JourneyPage page{ui, impl, frame, *journey, state};
  placeScroll(impl, state);
  ui.at(Page::Journey).scroll = state.scroll.position;

  const float s = impl.scale, panelWidth = std::min(0.3f * impl.width, 420 * s);
  const float panelX = impl.width - margin * s - panelWidth, width = panelX - (margin + 40) * s;
  ProgressCard(page, panelX, panelWidth).draw();  // first, so that Enter goes on with the journey
  if (impl.button("‹  Ride", {margin * s, 34 * s, 150 * s, 46 * s}, ButtonStyle::Quiet))
    return ui.leavePage();
  drawHeader(page, width);
  const UiRect card{margin * s, 184 * s, width, std::min(300 * s, 0.42f * width)};
  if (!drawStageCard(page, card)) return;
  const float listTop = card.y + card.h + 16 * s;
  drawStageList(page, {card.x, listTop, width, impl.height - listTop});
}

bool hasJourney(const UiFrame& frame) {
  return frame.collections && frame.catalog && frame.catalog->list;
}

}  // namespace

ScreenFamily journeyScreens() {
  return {.pages = {{.number = Page::Journey,
                     .draw = drawJourney,
                     .shownWhen = hasJourney,
                     .otherwise = Otherwise::Leave,
                     .leave = leaveToHome,
                     .tab = Page::Home,
                     .way = Way::Journey,
                     .switchesUnits = true}}};
}

}  // namespace pvw
