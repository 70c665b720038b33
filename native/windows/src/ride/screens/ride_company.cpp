// Who else is on the road: the race block at the left, the riders of a shared ride at the right.
#include <algorithm>
#include <cmath>

#include "pv/base/format.h"
#include "ride/screens/ride_events.h"
#include "ride/screens/ride_screen.h"
#include "ui/kit/figures.h"
#include "ui/kit/texts.h"

namespace pvw {
namespace {

constexpr Colour yellow{0.96f, 0.78f, 0.00f, 1};
constexpr Colour roomGreen{0.30f, 0.80f, 0.42f, 1};
constexpr Colour amber{0.98f, 0.62f, 0.22f, 1};

// Dark words on an accent plate.
PillLook tagLook(float size, float padding, float height, float radius) {
  return {.colour = accent,
          .fillAlpha = 1,
          .textColour = panelColour,
          .size = size,
          .weight = 700,
          .padding = padding,
          .height = height,
          .radius = radius,
          .spacing = 0.6f};
}

// --- race ---

Colour jerseyColour(std::string_view word) {
  // Words not listed here end up red. White for "kom" is just the ground, on which jerseys draws
  // the dots.
  if (word == "gc") return yellow;
  if (word == "points") return {0.12f, 0.61f, 0.29f, 1};
  return word == "kom" ? white : Colour{0.78f, 0.06f, 0.18f, 1};
}

// Units from one jersey to the next: a disc 12 wide and 3 of space. raceRow reserves room by the
// same number, so the two can't drift apart.
constexpr float jerseyPitch = 15;

// Draws a disc for each word, starting at x, and answers where the next thing can go: three words
// move x on by 45 units, an empty list leaves it as it is.
float jerseys(Ui::Impl& impl, const std::vector<std::string>& words, float x, float rowTop) {
  constexpr Colour polkaDot{0.84f, 0.10f, 0.11f, 1};
  const float s = impl.scale;
  for (const std::string& word : words) {
    const float cx = x + 6 * s, cy = rowTop + 10 * s;
    // The dark disc is one unit larger in radius than the coloured one and shows as a rim around
    // it.
    impl.circle(cx, cy, 6 * s, faded(panelColour, 0.9f));
    impl.circle(cx, cy, 5 * s, jerseyColour(word));
    if (word == "kom")
      for (const Point dot : {Point{-2, -2}, Point{2, -1}, Point{0, 2.2f}})
        impl.circle(cx + dot.x * s, cy + dot.y * s, 1.3f * s, polkaDot);
    x += jerseyPitch * s;
  }
  return x;
}

// Lays the row out from both ends. The detail is set against the right edge first, because the
// name gets the room that its measured width leaves over.
void raceRow(Ui::Impl& impl, const RaceRow& row, float left, float right, float top) {
  const float s = impl.scale, baseline = top + 16 * s;
  float x = left;
  if (row.you) {
    impl.fillRoundRect({left - 4 * s, top - 2 * s, right - left + 6 * s, 22 * s}, 4 * s,
                       faded(accent, 0.16f));
    x = pill(impl, "YOU", x, top + 1 * s, tagLook(10, 4, 16, 2)) + 6 * s;
    // The rider's own jerseys stand between the tag and the name, those in row.jerseys behind the
    // name. The extra space is added only if there are some.
    x = jerseys(impl, row.yourJerseys, x, top) + (row.yourJerseys.empty() ? 0 : 3 * s);
  }
  const float detail =
      impl.baselineLabel(row.detail, right, baseline, {.size = 15 * s, .weight = 600, .maxWidth = 140 * s},
                         row.you ? accent : faded(ink, 0.85f), Align::Right);
  const float worn = static_cast<float>(row.jerseys.size()) * jerseyPitch * s;
  // The 20 units are 8 between name and jerseys and 12 before the detail. With 374 units from x to
  // the right edge, a detail of 60 and two jerseys, the name gets 374 - 60 - 30 - 20 = 264. The
  // lower bound keeps the width positive when the rest takes everything.
  const float room = std::max(right - x - detail - worn - 20 * s, 30 * s);
  const float name = impl.baselineLabel(
      row.name, x, baseline, {.size = 15 * s, .weight = row.you ? 700 : 400, .maxWidth = room}, ink);
  jerseys(impl, row.jerseys, x + name + 8 * s, top);
}

// Steps down by the same amounts that raceBlock adds up for the height: 20 for a subtitle and 24
// for each line and row. Change one and the other must follow, or the text leaves its plate.
void wholeRace(Ui::Impl& impl, const RideHud& hud, const UiRect& rect) {
  const float s = impl.scale, x = rect.x + 12 * s, room = rect.w - 24 * s;
  // The title begins behind the tag, so its greatest width is what remains up to the right margin.
  const float title = pill(impl, "RACE", x, rect.y + 10 * s, tagLook(11, 5, 18, 3)) + 10 * s;
  impl.label(hud.race.title, title, rect.y + 9 * s,
             {.size = 15 * s, .weight = 600, .maxWidth = x + room - title}, ink);
  float y = rect.y + 36 * s;
  if (!hud.race.subtitle.empty()) {
    impl.label(hud.race.subtitle, x, y - 2 * s, {.size = 13 * s, .maxWidth = room}, secondaryText);
    y += 20 * s;
  }
  for (const std::string& line : hud.race.lines) {
    impl.label(line, x, y, {.size = 14 * s, .weight = 600, .maxWidth = room}, ink);
    y += 24 * s;
  }
  for (const RaceRow& row : hud.race.rows) {
    raceRow(impl, row, x, rect.x + rect.w - 14 * s, y);
    y += 24 * s;
  }
  impl.label(hud.race.footer, x, y + 2 * s, {.size = 13 * s, .maxWidth = room}, yellow);
}

// --- riding with others ---

std::string roomMessage(const RideHud& hud) {
  constexpr std::pair<std::string_view, std::string_view> messages[] = {
      {"signed-out", "Sign in to ride with others"},
      {"elsewhere", "Riding on another device"},
      {"world-update", "Update this world to ride with others"},
      {"update-app", "Update Pelvantir to ride with others"},
      {"not-invited", "This ride is not open to you"},
      {"unavailable", "Riding with others is not available here"},
  };
  // Handled before the table because its words depend on the number of riders.
  if (hud.room.status == "riding")
    return hud.room.riders == 0 ? "Riding alone" : std::to_string(hud.room.riders) + " riding with you";
  for (const auto& [status, message] : messages)
    if (hud.room.status == status) return std::string(message);
  // A status that isn't in the table, such as "connecting" or "reconnecting", ends here.
  return "Connecting…";
}

Colour roomDot(std::string_view status) {
  if (status == "riding") return roomGreen;
  return status == "connecting" || status == "reconnecting" ? amber : faded(ink, 0.45f);
}

std::string gapText(double metres, bool imperial) {
  // Cleaned up before the unit is chosen, so that the test and the text use the same number.
  metres = shownNumber(metres);
  constexpr double feetPerMetre = 3.28084, metresPerMile = 1609.344;
  // The change to the long unit comes at 1000 metres in both systems: 999 m reads "+3278 ft", 1000
  // m reads "+0.6 mi". The plus flag in the formats gives gaps ahead a sign too.
  if (std::abs(metres) < 1000)
    return pv::formatNumber(imperial ? "%+.0f ft" : "%+.0f m", metres * (imperial ? feetPerMetre : 1));
  return pv::formatNumber(imperial ? "%+.1f mi" : "%+.1f km", metres / (imperial ? metresPerMile : 1000));
}

}  // namespace

// Answers the place it has taken, or an empty one if there is no race to show.
UiRect raceBlock(Ui::Impl& impl, const RideHud& hud, float top) {
  if (!hud.race.shown) return {};
  const float s = impl.scale, edge = std::max(s, 1.0f);
  // A reference into the screen's kept state, so the choice made by a click lasts beyond this
  // draw.
  bool& compact = impl.state<RideScreen>().raceCompact;
  const auto rows = static_cast<float>(hud.race.lines.size() + hud.race.rows.size());
  // With a subtitle, a footer, one line and five rows this is 44 + 22 + 20 + 24 × 6 = 230 units.
  const float height =
      compact ? 34
              : 44 + (hud.race.footer.empty() ? 0 : 22) + (hud.race.subtitle.empty() ? 0 : 20) + 24 * rows;
  const UiRect rect{40 * s, top, std::min(400 * s, 0.34f * impl.width), height * s};
  const float radius = (compact ? 10 : 12) * s;
  impl.fillRoundRect(rect, radius, faded(panelColour, 0.72f));
  impl.strokeInside(rect, radius, faded(accent, 0.35f), edge);
  if (compact)
    impl.label(hud.race.compactTitle, rect.x + 12 * s, rect.y + 7 * s,
               {.size = 15 * s, .weight = 600, .maxWidth = rect.w - 24 * s}, ink);
  else
    wholeRace(impl, hud, rect);
  // Tested after drawing: the answered place matches what is on screen, and the new size comes
  // with the next draw.
  if (impl.clicked(rect)) compact = !compact;
  return rect;
}

// Goes over the same riders twice, first to find the widest row and then to draw, since the panel
// hangs from its right edge and needs its width beforehand. Answers its lower edge, or top
// unchanged if nothing is drawn.
float roomPanel(Ui::Impl& impl, const RideHud& hud, float right, float top, bool imperial) {
  if (hud.room.status.empty() || hud.room.status == "off") return top;
  constexpr std::size_t mostRiders = 4;
  constexpr PillLook simulated{.colour = secondaryText,
                               .fillAlpha = 0.3f,
                               .size = 11,
                               .weight = 700,
                               .padding = 4,
                               .height = 16,
                               .spacing = 0};
  const float s = impl.scale;
  const TextStyle nameStyle{.size = 14 * s, .maxWidth = 170 * s}, gapStyle{.size = 13 * s};
  const std::size_t count = std::min(hud.room.nearby.size(), mostRiders);
  const TextEntry& message =
      impl.text(roomMessage(hud), {.size = 15 * s, .weight = 600, .maxWidth = 300 * s});
  const float tag = pillWidth(impl, "SIM", simulated) + 6 * s;

  // The dot takes 16 units of the first line. A message 180 wide gives a content of 196 and a
  // panel of 220, with the words from 28 to 208 and 12 left at the edge.
  float content = 16 * s + message.width;
  for (std::size_t i = 0; i < count; ++i) {
    const RoomRider& rider = hud.room.nearby[i];
    // Uses the styles and gaps of the drawing loop below, so that the widest row just fits.
    content = std::max(content, (rider.simulated ? tag : 0) + impl.text(rider.name, nameStyle).width + 8 * s +
                                    impl.text(gapText(rider.gap, imperial), gapStyle).width);
  }
  const UiRect panel{right - content - 24 * s, top, content + 24 * s,
                     18 * s + message.height + 20 * s * static_cast<float>(count)};
  impl.fillRoundRect(panel, 10 * s, faded(panelColour, 0.72f));
  const float middle = top + 9 * s + message.height / 2;
  impl.circle(panel.x + 16 * s, middle, 4 * s, roomDot(hud.room.status));
  impl.drawMiddle(message, panel.x + 28 * s, middle, ink);

  const float end = panel.x + panel.w - 12 * s;
  for (std::size_t i = 0; i < count; ++i) {
    const RoomRider& rider = hud.room.nearby[i];
    const float y = top + 11 * s + message.height + 20 * s * static_cast<float>(i), baseline = y + 15 * s;
    const float gap = impl.baselineLabel(gapText(rider.gap, imperial), end, baseline, gapStyle,
                                         faded(ink, 0.75f), Align::Right);
    // Rows are set from right to left: gap, name, then the tag, whose width already includes the
    // space before the name.
    const float nameEnd = end - gap - 8 * s;
    const float name = impl.baselineLabel(rider.name, nameEnd, baseline, nameStyle, ink, Align::Right);
    if (rider.simulated) pill(impl, "SIM", nameEnd - name - tag, y + 2 * s, simulated);
  }
  return panel.y + panel.h;
}

}  // namespace pvw
