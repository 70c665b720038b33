/*
 * Draws what appears for a while over the ride: banners, countdown, notices and the choice at a
 * stage's end. Each function returns before it takes any room if it has nothing to show. Those in
 * the middle share a MiddleColumn, which hands out places from top to bottom, so the order of the
 * calls is the order on screen. The commentary stands apart and grows upwards from a given lower
 * edge.
 */
#include "ride/screens/ride_events.h"

#include <algorithm>
#include <cmath>

#include "live/live_view.h"
#include "pv/base/format.h"
#include "ui/kit/figures.h"
#include "ui/kit/texts.h"
#include "ui/ui_numbers.h"

namespace pvw {
namespace {

constexpr Colour liveRed{0.93f, 0.20f, 0.20f, 1};
constexpr Colour goodGreen{0.36f, 0.72f, 0.45f, 1};

// Where plates begin, as a share of the height: the riders' heads are below 0.35.
constexpr float aboveRiders = 0.16f;

// A dark plate with a coloured edge; answers its place.
UiRect plate(Ui::Impl& impl, MiddleColumn& middle, float wantedTop, float width, float height, float alpha,
             Colour edge) {
  const float s = impl.scale, radius = 16 * s;
  // The width is a wish that place may cut down, so what goes on the plate has to be laid out by
  // the answered rectangle.
  const UiRect rect = middle.place(wantedTop, width * s, height * s, 10 * s);
  impl.fillRoundRect(rect, radius, faded(panelColour, alpha));
  impl.strokeInside(rect, radius, edge, 1.5f * s);
  return rect;
}

// A line in the middle of a plate, offset from its top.
void centredLine(Ui::Impl& impl, std::string_view text, const UiRect& rect, float offset, float size,
                 int weight, Colour colour) {
  const float s = impl.scale;
  fittedLabel(impl, text, rect.x + rect.w / 2, rect.y + offset * s,
              {.size = size * s, .weight = weight, .maxWidth = rect.w - 32 * s}, colour, Align::Centre);
}

}  // namespace

// Gives out a centred place and moves bottom to its lower edge, so the next one lands below it
// even if it wants the same top.
UiRect MiddleColumn::place(float wantedTop, float wantedWidth, float height, float gap) {
  const float top = std::max(wantedTop, bottom + gap);
  // Next to the block at the side, its width is kept free on both sides, since the place is
  // centred. With width 1200, side 440, sideBottom 300 and gap 10, a place at 160 gets at most
  // 1200 - 2 × 450 = 300, one at 320 gets 1180.
  const float room = width - 2 * (top < sideBottom + gap ? side + gap : gap);
  const float w = std::min(wantedWidth, room);
  bottom = top + height;
  return {(width - w) / 2, top, w, height};
}

void lapBanner(Ui::Impl& impl, const RideHud& hud, MiddleColumn& middle) {
  if (hud.lapTitle.empty()) return;
  const float s = impl.scale, centre = impl.width / 2;
  const TextStyle large{.size = 26 * s, .weight = 700, .maxWidth = impl.width / 3};
  const float height = (hud.lapDetail.empty() ? 48 : 70) * s;
  // Measured in the style in which the title is drawn. A short title still gets 120 units, and 22
  // are added at either end.
  const float width = std::max(120 * s, impl.text(hud.lapTitle, large).width) + 44 * s;
  const UiRect rect = middle.place(112 * s, width, height, 10 * s);
  if (hud.lapFinal) {
    impl.fillRoundRect(rect, height / 2, accent);
  } else {
    impl.fillRoundRect(rect, height / 2, faded(panelColour, 0.78f));
    impl.strokeInside(rect, height / 2, faded(accent, 0.55f), std::max(s, 1.0f));
  }
  const Colour colour = hud.lapFinal ? panelColour : ink;
  impl.label(hud.lapTitle, centre, rect.y + 7 * s, large, colour, Align::Centre);
  impl.label(hud.lapDetail, centre, rect.y + 43 * s,
             {.size = 14 * s, .weight = 600, .maxWidth = width - 44 * s}, faded(colour, 0.75f),
             Align::Centre);
}

void livePill(Ui::Impl& impl, const LiveView* live, MiddleColumn& middle) {
  using State = LiveView::State;
  // Idle and Failed leave before the text is chosen, so Reconnecting is what remains beside
  // Starting and Live.
  if (!live || live->state == State::Idle || live->state == State::Failed) return;
  const float s = impl.scale;
  const bool onAir = live->state == State::Live;
  std::string text = live->state == State::Starting ? "GOING LIVE…" : "RECONNECTING…";
  if (onAir) text = "LIVE  " + pv::clockText(live->liveFor);
  // Without a measured rate the text ends at the time; 6000 kbps adds "6.0 Mbps".
  if (onAir && live->kbps > 0) text += "  ·  " + pv::formatNumber("%.1f Mbps", live->kbps / 1000);
  const TextEntry& entry = impl.text(text, {.size = 17 * s, .weight = 600});
  // The words start 36 units in, behind the dot, which leaves 20 at the right end.
  const float width = 56 * s + entry.width, height = 36 * s;
  const UiRect rect = middle.place(112 * s, width, height, 14 * s);
  Colour dot = faded(ink, 0.6f);
  // Red is the usual colour of a live stream here, not an alarm; poor and fair health replace it.
  if (onAir)
    dot = live->health == LiveView::Health::Poor   ? warning
          : live->health == LiveView::Health::Fair ? accent
                                                   : liveRed;
  impl.fillRoundRect(rect, height / 2, faded(panelColour, 0.78f));
  impl.circle(rect.x + 20 * s, rect.y + height / 2, 6 * s, dot);
  impl.drawMiddle(entry, rect.x + 36 * s, rect.y + height / 2, ink);
}

void startPen(Ui::Impl& impl, const RideHud& hud, MiddleColumn& middle) {
  // A negative time means that no start is pending. Written as a negation so that a value that is
  // not a number also draws nothing.
  if (!(hud.race.startIn >= 0)) return;
  const bool go = hud.race.startIn <= 0;
  const float height = go || hud.race.startNote.empty() ? 132 : 170;
  const UiRect rect = plate(impl, middle, aboveRiders * impl.height, 420, height, 0.88f, faded(accent, 0.7f));
  if (go) return centredLine(impl, "GO", rect, 18, 64, 600, accent);
  // Rounded up, so the count shows 1 until the last moment and GO follows it directly: 0.2 s left
  // reads 1. From 60 s on the time is written as a clock.
  const double seconds = std::ceil(shownNumber(hud.race.startIn));
  centredLine(impl, "START PEN", rect, 14, 14, 600, faded(ink, 0.65f));
  centredLine(impl, hud.race.startIn < 60 ? wholeText(seconds) : pv::clockText(seconds), rect, 36, 64, 600,
              ink);
  centredLine(impl, hud.race.startNote, rect, 130, 15, 400, faded(ink, 0.75f));
}

void checkpointNotice(Ui::Impl& impl, const RideHud& hud, MiddleColumn& middle) {
  // The same test by which startPen appears, so a notice and the countdown are not shown together.
  if (hud.race.startIn >= 0) return;
  const float s = impl.scale, top = aboveRiders * impl.height;
  if (!hud.race.noticeTitle.empty()) {
    const Colour edge = hud.race.noticeGood ? faded(goodGreen, 0.8f) : faded(accent, 0.7f);
    const UiRect rect = plate(impl, middle, top, 460, 76, 0.9f, edge);
    centredLine(impl, hud.race.noticeTitle, rect, 10, 14, 600, accent);
    centredLine(impl, hud.race.noticeText, rect, 34, 21, 600, ink);
  }
  if (hud.race.noticeHint.empty()) return;
  // Wants the same top as the notice but is pushed below it by the column. On a height of 1000 at
  // scale 1 the notice takes 160 to 236 and the hint starts at 244; without a notice it moves up
  // to 160.
  const UiRect rect = middle.place(top, 460 * s, 34 * s, 8 * s);
  impl.fillRoundRect(rect, rect.h / 2, faded(panelColour, 0.75f));
  centredLine(impl, hud.race.noticeHint, rect, 7, 15, 400, ink);
}

void summitBanner(Ui::Impl& impl, const RideHud& hud, MiddleColumn& middle) {
  if (hud.summitTitle.empty()) return;
  // A guess at the width from the length of the text, without measuring. size() counts bytes, so a
  // letter beyond ASCII counts more than once in UTF-8.
  const bool wide = hud.summitDetail.size() >= 49 || hud.summitNote.size() >= 61;
  const UiRect rect =
      plate(impl, middle, aboveRiders * impl.height, wide ? 820 : 520, 118, 0.9f, faded(accent, 0.6f));
  centredLine(impl, hud.summitTitle, rect, 14, 24, 600, ink);
  centredLine(impl, hud.summitDetail, rect, 51, 19, 400, ink);
  centredLine(impl, hud.summitNote, rect, 83, 15, 400, faded(ink, 0.7f));
}

void stageEndPanel(Ui::Impl& impl, const RideHud& hud, MiddleColumn& middle) {
  if (hud.stageEnd.nextStage.empty()) return;
  const float s = impl.scale;
  // The choice is 1 for the next stage and 2 for the loop, the same numbers that the buttons post.
  // With any other value the next stage is the bright button, as it is what follows if nothing is
  // chosen.
  const bool loop = hud.stageEnd.choice == 2;
  const UiRect rect = plate(impl, middle, aboveRiders * impl.height, 620, 158, 0.92f, faded(accent, 0.6f));
  centredLine(impl, "THE END OF THIS STAGE IS NEAR", rect, 14, 13, 600, faded(ink, 0.6f));

  std::string onward = "On to " + hud.stageEnd.nextStage;
  // "On to " takes 6 bytes, so a stage name of 29 or more gives way to the general words.
  if (onward.size() >= 35) onward = "On to the next stage";
  // Margins of 24 at both sides and 12 between: a plate of 620 gives two buttons of 280. Taken
  // from the real width, as the column may have narrowed the plate.
  const float half = (rect.w - 60 * s) / 2;
  UiRect button{rect.x + 24 * s, rect.y + 44 * s, half, 58 * s};
  if (impl.button(onward, button, loop ? ButtonStyle::Secondary : ButtonStyle::Primary, {.focusable = false}))
    impl.ui.post(Action::StageEnd, 1);
  button.x += half + 12 * s;
  if (impl.button("Loop this stage", button, loop ? ButtonStyle::Primary : ButtonStyle::Secondary,
                  {.focusable = false}))
    impl.ui.post(Action::StageEnd, 2);

  progressBar(impl, {rect.x + 24 * s, rect.y + 116 * s, rect.w - 48 * s, 6 * s}, hud.stageEnd.timeLeft);
  centredLine(impl,
              loop                       ? "N next stage  ·  L loop (chosen)"
              : hud.stageEnd.choice == 1 ? "N next stage (chosen)  ·  L loop"
                                         : "N next stage  ·  L loop  ·  the next stage if you choose nothing",
              rect, 128, 13, 400, faded(ink, 0.6f));
}

void commentaryLine(Ui::Impl& impl, const RideHud& hud, float bottom) {
  // Nearly invisible text is skipped, and so is an alpha that is not a number.
  if (hud.race.commentary.empty() || !(hud.race.commentaryAlpha > 0.01f)) return;
  // The capped alpha goes into each colour below, so plate, bar, tag and words fade together.
  const float s = impl.scale, margin = 40 * s, alpha = std::min(hud.race.commentaryAlpha, 1.0f);
  const Colour colour = faded(hud.race.commentaryPlay ? accent : secondaryText, alpha);
  const float width = std::min(640 * s, impl.width - 2 * margin);
  const TextEntry& line =
      impl.text(hud.race.commentary, {.size = 17 * s, .maxWidth = width - 32 * s, .wrap = true});
  // The wrapped text has to be measured first, because the plate grows upwards from bottom. The
  // words start 34 units down and keep 14 below them, so a text 44 high makes a plate of 92.
  const float height = 48 * s + line.height;
  const UiRect rect{margin, bottom - height, width, height};
  impl.fillRoundRect(rect, 10 * s, faded(panelColour, 0.78f * alpha));
  impl.fillRoundRect({rect.x + 4 * s, rect.y + 8 * s, 3 * s, height - 16 * s}, 1.5f * s, colour);
  if (!hud.race.commentaryKind.empty())
    pill(impl, hud.race.commentaryKind, rect.x + 16 * s, rect.y + 10 * s,
         {.colour = colour,
          .fillAlpha = 1,
          .textColour = faded(panelColour, alpha),
          .size = 11,
          .weight = 700,
          .padding = 6,
          .height = 18,
          .radius = 3,
          .spacing = 0.6f});
  impl.drawText(line, rect.x + 16 * s, rect.y + 34 * s, faded(ink, alpha));
}

}  // namespace pvw
