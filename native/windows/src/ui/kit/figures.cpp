/*
 * Draws pills, fitted labels, figures and progress bars, none of which react to the pointer. Each
 * call measures its text through impl.text and places it from the result, so nothing is kept here
 * between calls.
 */
#include "ui/kit/figures.h"

#include <algorithm>

namespace pvw {

namespace {

// Shared by pillWidth and pill, so that the width a caller reserves is the width that gets drawn.
const TextEntry& pillText(Ui::Impl& impl, std::string_view text, const PillLook& look) {
  const float s = impl.scale;
  return impl.text(text, {.size = look.size * s, .weight = look.weight, .spacing = look.spacing * s});
}

}  // namespace

float pillWidth(Ui::Impl& impl, std::string_view text, const PillLook& look) {
  return pillText(impl, text, look).width + 2 * look.padding * impl.scale;
}

float pill(Ui::Impl& impl, std::string_view text, float x, float y, const PillLook& look) {
  const float s = impl.scale;
  const TextEntry& entry = pillText(impl, text, look);
  const UiRect rect{x, y, entry.width + 2 * look.padding * s, look.height * s};
  impl.fillRoundRect(rect, look.radius < 0 ? rect.h / 2 : look.radius * s,
                     faded(look.colour, look.fillAlpha));
  impl.drawMiddle(entry, x + look.padding * s, y + rect.h / 2,
                  look.textColour.a > 0 ? look.textColour : look.colour);
  return rect.x + rect.w;
}

float fittedLabel(Ui::Impl& impl, std::string_view text, float x, float y, const TextStyle& style,
                  Colour colour, Align align) {
  // Measured without maxWidth, to get the width of the uncut text.
  const float whole = impl.text(text, {.size = style.size, .weight = style.weight}).width;
  // With a maxWidth of 100, a text of 110 shrinks by 0.85 to about 94, and one of 120, above 100 /
  // 0.85 = 117.6, by 0.72 to about 86. One of 150 would still take 108 and is cut.
  TextStyle fitted = style;
  // Steps, so that a running time doesn't make the line breathe.
  if (whole > style.maxWidth) fitted.size *= whole > style.maxWidth / 0.85f ? 0.72f : 0.85f;
  // The smaller text moves down by part of what it lost, 2.16 for 20 to 17, so that it doesn't
  // hang at the top of the line.
  return impl.label(text, x, y + (style.size - fitted.size) * 0.72f, fitted, colour, align);
}

void figure(Ui::Impl& impl, std::string_view value, std::string_view caption, const UiRect& rect,
            const FigureLook& look) {
  const float s = impl.scale, middle = rect.x + rect.w / 2, room = rect.w - 12 * s;
  if (look.box) impl.fillRoundRect(rect, 12 * s, listRowColour);
  const TextEntry& number = impl.text(value, {.size = look.size * s, .weight = 600, .maxWidth = room});
  const TextEntry& name =
      impl.text(caption, {.size = 12.5f * s, .weight = 600, .maxWidth = room, .spacing = 1.1f * s});
  // Value and caption are centred as one block, so both heights must be known before either is
  // drawn.
  const float top = rect.y + (rect.h - number.height - name.height) / 2;
  impl.drawText(number, middle, top, look.colour, Align::Centre);
  impl.drawText(name, middle, top + number.height, faded(ink, 0.55f), Align::Centre);
}

void progressBar(Ui::Impl& impl, const UiRect& rect, double fraction) {
  // Zero, negative and NaN all fail the comparison and give an empty bar; above 1 it stays full.
  const float filled = fraction > 0 ? static_cast<float>(std::min(fraction, 1.0)) * rect.w : 0;
  impl.fillRoundRect(rect, rect.h / 2, faded(ink, 0.14f));
  // Never shorter than it is high, so the round ends keep their shape: 1% of a bar of 200 by 8 is
  // drawn 8 wide, not 2.
  if (filled > 0) impl.fillRoundRect({rect.x, rect.y, std::max(filled, rect.h), rect.h}, rect.h / 2, accent);
}

void sampleMark(Ui::Impl& impl, float x, float y) {
  impl.label("SAMPLE DATA (capture only)", x, y, {.size = 13 * impl.scale, .weight = 700}, accent);
}

}  // namespace pvw
