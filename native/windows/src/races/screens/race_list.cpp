#include <algorithm>
#include <map>

#include "pv/base/dates.h"
#include "pv/base/format.h"
#include "races/screens/race_screens.h"
#include "social/screens/event_card.h"
#include "ui/kit/texts.h"
#include "ui/ui_frame.h"
#include "ui/ui_numbers.h"

namespace pvw {

std::string raceRoadText(const SocialState& state, const pv::social::Race& race, bool imperial) {
  const auto road = std::ranges::find(state.worldChoices, race.world, &SocialChoice::id);
  return joinDots({road == state.worldChoices.end() ? "" : road->name,
                   race.distanceM > 0 ? pv::distanceText(race.distanceM, imperial, 1) : ""},
                  "  ·  ");
}

bool numbersRow(Ui& ui, Ui::Impl& impl, std::string_view text, const UiRect& row) {
  const float s = impl.scale, middle = row.y + row.h / 2;
  const bool clicked = impl.button("", row, ButtonStyle::Row);
  impl.drawMiddle(impl.text(text, {.size = 16 * s, .maxWidth = row.w - 56 * s}), row.x + 16 * s, middle,
                  accent);
  impl.drawMiddle(impl.text("›", {.size = 19 * s}), row.x + row.w - 16 * s, middle, accent, Align::Right);
  if (clicked) ui.openSheet(Sheet::YourNumbers);
  return clicked;
}

void postRace(Ui& ui, std::string_view verb, const std::string& race, std::int32_t index) {
  ui.post({.kind = Action::Race, .text = std::string(verb), .text2 = race, .index = index});
}

namespace {

constexpr float cardHeight = 132;

std::string stateOf(const ListedRace& race, bool roomOpen) {
  if (race.result) return resultText(*race.result);
  if (race.entered.empty()) return "";
  return "You are in category " + race.entered +
         (roomOpen ? "." : ". The room opens a quarter of an hour before the start.");
}

// The start groups with their riders; the rider's own stands out.
void categoryChips(Ui::Impl& impl, const ListedRace& race, const std::string& riderCategory, float x,
                   float y) {
  const float s = impl.scale, size = 58 * s;
  const std::size_t count = std::min<std::size_t>(race.categories.size(), 4);
  for (std::size_t i = 0; i < count; ++i, x += size + 6 * s) {
    const pv::social::RaceCategory& category = race.categories[i];
    const bool entered = category.id == race.entered;
    const bool own = race.entered.empty() && category.id == riderCategory;
    const Colour fill = entered ? faded(accent, 0.35f) : own ? faded(accent, 0.15f) : fieldColour;
    impl.fillRoundRect({x, y, size, size}, 8 * s, fill);
    impl.label(category.id, x + size / 2, y + 6 * s, {.size = 19 * s, .weight = 700}, ink, Align::Centre);
    impl.label(std::to_string(category.field), x + size / 2, y + 32 * s, {.size = 14 * s}, faded(ink, 0.75f),
               Align::Centre);
  }
}

void drawCard(PageColumn& column, const ListedRace& race, const std::string& riderCategory, double now,
              std::size_t shownBefore) {
  Ui::Impl& impl = column.impl;
  const float s = impl.scale;
  const bool open = now >= race.roomOpensAt;
  const UiRect card{column.x, column.y, column.width, cardHeight * s};
  const float picture = cardHeight * 16 / 9 * s, x = card.x + picture + 24 * s;
  const float right = card.x + card.w - 20 * s, room = card.w - picture - 560 * s;
  impl.fillRoundRect(card, 16 * s, open ? openRoomColour : listRowColour);
  roadPicture(column, race.world, {card.x, card.y, picture, card.h}, 16 * s, shownBefore);
  impl.label(race.title, x, card.y + 14 * s, {.size = 21 * s, .weight = 600, .maxWidth = room}, ink);
  const std::string line =
      joinDots({pv::eventTimeText(race.startsAt), pv::distanceText(race.distanceM, column.frame.imperial, 1),
                raceHostLabel(race)},
               "  ·  ");
  impl.label(line, x, card.y + 48 * s, {.size = 16 * s, .maxWidth = room},
             open ? accent : faded(secondaryText, 0.9f));
  impl.label(stateOf(race, open), x, card.y + 82 * s, {.size = 15 * s, .weight = 600, .maxWidth = room},
             accent);
  categoryChips(impl, race, riderCategory, right - (4 * 64 + 250) * s, card.y + (cardHeight - 58) / 2 * s);

  const bool joins = mayJoin(race, now);
  UiRect button{right - 230 * s, card.y + (joins ? 14 : (cardHeight - 46) / 2) * s, 230 * s, 46 * s};
  if (joins) {
    if (!race.installed)
      impl.label("This road is not on this PC", right, button.y + 12 * s,
                 {.size = 15 * s, .maxWidth = button.w}, faded(ink, 0.55f), Align::Right);
    else if (impl.button("Join the race", button, ButtonStyle::Primary))
      postRace(column.ui, "join", race.id);
    button.y += 56 * s;
  }
  const bool enters = race.entered.empty() && now <= race.entriesCloseAt;
  if (impl.button(enters ? "Enter" : "Details", button, ButtonStyle::Secondary)) openRace(column.ui, race.id);
}

}  // namespace

void drawRacesSection(PageColumn& column, const SocialState& state) {
  const SocialRaces& races = state.races;
  if (!races.fetch.loaded && races.list.empty()) return;
  Ui::Impl& impl = column.impl;
  const float s = impl.scale;
  column.y += 12 * s;
  if (!races.riderCategory.empty()) {
    const std::string own = races.anyCategory ? "You: " + races.riderCategory + "  ·  any category"
                                              : "Your category: " + races.riderCategory;
    impl.label(own, column.x + column.width, column.y - 8 * s, {.size = 15 * s, .weight = 600}, accent,
               Align::Right);
  }
  sectionTitle(column, "RACES", 34);
  if (!races.fetch.error.empty()) wrapped(column, races.fetch.error, 16, faded(ink, 0.7f), 12);
  const double now = serviceClock(state);
  std::map<std::string_view, std::size_t> shown;  // how often, by road
  for (const ListedRace& race : races.list) {
    if (isPast(race, now)) continue;
    drawCard(column, race, races.riderCategory, now, shown[race.world]++);
    column.y += (cardHeight + 12) * s;
  }
  column.y += 16 * s;
}

}  // namespace pvw
