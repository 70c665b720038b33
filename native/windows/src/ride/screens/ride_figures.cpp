/*
 * Draws the large figures along the foot of the ride screen: watts with their pills, speed,
 * distance, a line of smaller values, and the grade with the height profile. RideGrid turns the
 * window's size and scale into columns and baselines, which most of these functions take;
 * gradeAndProfile gets its left and right edge from the caller instead. The bits in blocks choose
 * what is shown. powerBlock and bottomLine answer how far they reached, so they have to be drawn
 * before whatever is placed by their answer.
 */
#include "ride/screens/ride_figures.h"

#include <algorithm>
#include <cmath>

#include "pv/base/format.h"
#include "ride/screens/ride_screen.h"
#include "ride/screens/ride_screen_settings.h"
#include "ui/kit/figures.h"
#include "ui/kit/texts.h"

namespace pvw {
namespace {

constexpr double metresPerMile = 1609.344;
constexpr Colour captionColour = faded(ink, 0.8f);
constexpr std::string_view wideDot = "   ·   ";

// --- pills beside "POWER" ---

PillLook statusLook(Colour colour, float alpha) {
  return {.colour = colour, .fillAlpha = alpha, .size = 12, .weight = 700, .padding = 8, .height = 21};
}

// From left to right; a pill that would reach the next figure begins a row above.
struct PillRows {
  // Rows grow upwards, so top is that of the highest row so far; powerBlock reads it once the
  // pills are placed.
  float left, right, x, top, rowHeight;

  void make(float width) {
    // A pill already at the row's start stays there even when it is too wide, since a new row
    // would give it no more room.
    if (x + width <= right || x <= left) return;
    x = left;
    top -= rowHeight;
  }
};

void placePill(Ui::Impl& impl, const RideHud& hud, PillRows& rows) {
  if (hud.race.fieldSize < 1) return;
  const std::string text = std::to_string(hud.race.place) + "/" + std::to_string(hud.race.fieldSize);
  PillLook look = statusLook(panelColour, 0.6f);
  look.textColour = accent;
  rows.make(pillWidth(impl, text, look));
  rows.x = pill(impl, text, rows.x, rows.top, look) + 8 * impl.scale;
}

// Leaves rows.x as it was, so this has to be the last pill of the row.
void draftPill(Ui::Impl& impl, const RideHud& hud, PillRows& rows) {
  // Written as a negation so that a NaN draws nothing either.
  if (!(hud.draft >= 0.01f)) return;
  constexpr int bars = 5;
  constexpr float strongest = 0.45f;
  const float s = impl.scale;
  // The bars are full at a draft of 0.45, not at 1. 0.20 gives 0.20 / 0.45 * 5 = 2.2, so three
  // bars; 0.01 still lights one. The inner limit of 1 keeps a huge value from overflowing the
  // cast.
  const int lit =
      std::clamp(static_cast<int>(std::ceil(std::min(hud.draft, 1.0f) / strongest * bars)), 1, bars);
  const TextEntry& text = impl.text("DRAFT " + wholeText(hud.draft * 100) + " %",
                                    {.size = 12 * s, .weight = 700, .spacing = 0.6f * s});
  // The 52 are 43 before the text, where the bars stand, and 9 after it.
  const float width = text.width + 52 * s;
  rows.make(width);
  const UiRect rect{rows.x, rows.top, width, 21 * s};
  impl.fillRoundRect(rect, rect.h / 2, faded(panelColour, 0.6f));
  // Heights are 4, 6, 8, 10 and 12, all on one foot 5 above the pill's lower edge; the last bar
  // ends at 37, 6 before the text.
  for (int i = 0; i < bars; ++i) {
    const float height = static_cast<float>(4 + 2 * i) * s;
    impl.fillRoundRect(
        {rect.x + static_cast<float>(9 + 6 * i) * s, rect.y + rect.h - 5 * s - height, 4 * s, height}, 0,
        i < lit ? secondaryText : faded(ink, 0.18f));
  }
  impl.drawMiddle(text, rect.x + 43 * s, rect.y + rect.h / 2, secondaryText);
}

// The chart's colours are too dark for a text over the road.
Colour gradeTextColour(double percent) {
  const Colour c = gradeColour(static_cast<float>(percent));
  return {pv::mix(c.r, 1.0f, 0.35f), pv::mix(c.g, 1.0f, 0.35f), pv::mix(c.b, 1.0f, 0.35f), 1};
}

// A figure with its unit on one baseline.
void figureWithUnit(Ui::Impl& impl, std::string_view caption, const std::string& value, std::string_view unit,
                    float x, float baseline) {
  const float s = impl.scale;
  // The same 88 as for POWER in powerBlock, so that the captions stand in one line.
  impl.sectionLabel(caption, x, baseline - 88 * s, captionColour);
  const float width = impl.baselineLabel(value, x, baseline, {.size = 56 * s, .weight = 600}, ink);
  impl.baselineLabel(unit, x + width + 7 * s, baseline, {.size = 21 * s}, faded(ink, 0.7f));
}

}  // namespace

RideGrid::RideGrid(const Ui::Impl& impl) {
  const float s = impl.scale;
  margin = 40 * s;
  // At scale 1 a window 1280 wide gives the full 240, one 1000 wide only 220. rightColumn is
  // worked out from this, so the order matters.
  columnWidth = std::min(240 * s, 0.22f * impl.width);
  rightColumn = impl.width - margin - columnWidth;
  baseline = impl.height - 86 * s;
  speed = margin + 290 * s;
  distance = margin + 505 * s;
  buttonsTop = impl.height - 120 * s;
}

PowerPill powerPill(const RideHud& hud) {
  switch (hud.power.from) {
    case pv::PowerFrom::simulated:
      return {"SIM · NOT SAVED", accent};
    case pv::PowerFrom::trainer:
      return {"TRAINER", secondaryText};
    case pv::PowerFrom::powerMeter:
      return {"POWER METER", secondaryText};
    case pv::PowerFrom::awaited:
      return {hud.power.awaitedIsTrainer ? "WAITING FOR TRAINER" : "WAITING FOR POWER METER", accent};
    case pv::PowerFrom::lost:
      return {"SENSOR LOST", warning};
  }
  // Reached only by a source without a case above; its text is empty.
  return {};
}

float powerBlock(Ui::Impl& impl, const RideHud& hud, const RideGrid& grid, std::uint32_t blocks) {
  const float s = impl.scale, x = grid.margin, b = grid.baseline;
  const float caption = impl.sectionLabel("POWER", x, b - 88 * s, captionColour);
  // The pills may run as far as the first figure that is shown to their right, or to the middle of
  // the screen when both are off.
  const float next = blocks & HudSpeed ? grid.speed : blocks & HudDistance ? grid.distance : impl.width / 2;
  // The first row begins after the caption, later ones at the margin. With speed shown at scale 1
  // the limit is 40 + 290 - 14 = 316.
  PillRows pills{x, next - 14 * s, x + caption + 10 * s, b - 103 * s, 27 * s};
  const PowerPill source = powerPill(hud);
  const PillLook look = statusLook(source.colour, 0.16f);
  const UiRect plate{pills.x, pills.top, pillWidth(impl, source.text, look), 21 * s};
  // The pill's own fill is only 0.16 strong, so a dark plate of the same size goes under it first.
  impl.fillRoundRect(plate, plate.h / 2, faded(panelColour, 0.6f));
  pills.x = pill(impl, source.text, plate.x, plate.y, look) + 10 * s;
  placePill(impl, hud, pills);
  draftPill(impl, hud, pills);

  const float watts =
      impl.baselineLabel(wholeText(hud.power.watts), x, b, {.size = 84 * s, .weight = 600}, accent);
  impl.baselineLabel("W", x + watts + 8 * s, b, {.size = 26 * s}, faded(ink, 0.7f));

  // Only now is pills.top final: each pill above may have begun another row.
  if (hud.trainerNote.empty()) return pills.top;
  const float top = pills.top - 31 * s;
  impl.label(hud.trainerNote, x, top, {.size = 14 * s, .weight = 600, .maxWidth = 520 * s}, accent);
  return top;
}

void speedAndDistance(Ui::Impl& impl, const RideHud& hud, const RideGrid& grid, std::uint32_t blocks,
                      bool imperial) {
  // Both values are metric and are divided by this: 16093.44 m are 16.09 km or 10.00 mi.
  const double kilometresPerUnit = imperial ? metresPerMile / 1000 : 1;
  if (blocks & HudSpeed)
    figureWithUnit(impl, "SPEED", pv::formatNumber("%.1f", shownNumber(hud.speedKmh) / kilometresPerUnit),
                   imperial ? "mph" : "km/h", grid.speed, grid.baseline);
  if (blocks & HudDistance)
    figureWithUnit(impl, "DISTANCE",
                   pv::formatNumber("%.2f", shownNumber(hud.rideDistance) / 1000 / kilometresPerUnit),
                   imperial ? "mi" : "km", grid.distance, grid.baseline);
}

float bottomLine(Ui::Impl& impl, const RideHud& hud, const RideGrid& grid, std::uint32_t blocks,
                 bool imperial) {
  const float s = impl.scale, baseline = impl.height - 40 * s;
  const TextStyle style{.size = 19 * s};
  const Colour colour = faded(ink, 0.8f);
  std::string body, ride;
  if (blocks & HudCadenceHeart)
    body = (hud.hasCadence ? wholeText(hud.cadence) : "—") + " rpm" + std::string(wideDot) +
           (hud.hasHeartRate ? wholeText(hud.heartRate) : "—") + " bpm";
  if (blocks & HudCalories) body = joinDots({body, wholeText(hud.energy) + " kcal"}, wideDot);
  if (blocks & HudClimbed) ride = pv::heightText(shownNumber(hud.climbed), imperial) + " climbed";
  if (blocks & HudRideTime) ride = joinDots({ride, pv::clockText(shownNumber(hud.rideTime))}, wideDot);

  // The width drawn is added to the margin, so left is where the first part ends.
  const float left = grid.margin + impl.baselineLabel(body, grid.margin, baseline, style, colour);
  if (ride.empty()) return left;
  // Without the distance the column begins where the first part may still run.
  const float x =
      std::max(blocks & HudDistance ? grid.distance : grid.speed, body.empty() ? 0 : left + 36 * s);
  return x + impl.baselineLabel(ride, x, baseline, style, colour);
}

void gradeAndProfile(Ui::Impl& impl, const RideHud& hud, float left, float right, bool imperial) {
  const float s = impl.scale;
  const UiRect chart{left, impl.height - 132 * s, right - left, 92 * s};
  // This also catches a right edge that lies left of the left one, where the width is negative.
  if (chart.w <= 220 * s) return;
  const float baseline = chart.y - 16 * s;
  float x = left + impl.sectionLabel("GRADE", left, baseline, captionColour) + 12 * s;
  double grade = shownNumber(hud.road.grade * 100);
  // A tiny slope downhill would otherwise read "-0.0 %".
  if (std::abs(grade) < 0.05) grade = 0;
  x += impl.baselineLabel(pv::formatNumber("%+.1f %%", grade), x, baseline, {.size = 34 * s, .weight = 600},
                          gradeTextColour(grade));

  // Leaving here also keeps max_element below from being read on an empty profile.
  if (!hud.road.profile || hud.road.profile->size() < 2) return;
  const double length = shownNumber(hud.road.length);
  profileChart(impl, impl.state<RideScreen>().profile, *hud.road.profile, length, chart,
               length > 0 ? hud.road.distance / length : 0);
  const std::string peak =
      "Peak " +
      pv::heightText(*std::max_element(hud.road.profile->begin(), hud.road.profile->end()), imperial);
  // The longer text is tried first, then the peak alone; x is the end of the grade, so neither may
  // come closer to it than 20. If both are too long, nothing is written.
  for (const std::string& text : {peak + "  ·  " + pv::distanceText(length, imperial, 1), peak}) {
    const TextStyle style{.size = 17 * s};
    if (impl.text(text, style).width > right - x - 20 * s) continue;
    impl.baselineLabel(text, right, baseline, style, captionColour, Align::Right);
    return;
  }
}

}  // namespace pvw
