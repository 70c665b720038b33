/*
 * Draws groups of choices, wrapped chips and a stepper, and answers a click from the same call
 * that draws. choices and wrappedChips lay out the rectangles, and choice draws each one and tests
 * it for a click. chips and toggleChips share wrappedChips and differ in how they tell what is on
 * and in which clicks they pass on. Nothing is stored here: the caller hands in what is chosen and
 * has to keep the answer itself.
 */
#include "ui/kit/choices.h"

#include <algorithm>

namespace pvw {
namespace {

void centred(Ui::Impl& impl, std::string_view label, const UiRect& rect, float size, Colour colour) {
  const TextEntry& entry =
      impl.text(label, {.size = size, .weight = 600, .maxWidth = rect.w - 12 * impl.scale});
  impl.drawMiddle(entry, rect.x + rect.w / 2, rect.y + rect.h / 2, colour, Align::Centre);
}

// One choice; the look tells the chosen one.
bool choice(Ui::Impl& impl, std::string_view label, const UiRect& rect, bool chosen, ChoiceLook look) {
  const float s = impl.scale, radius = look == ChoiceLook::Ring ? 12 * s : rect.h / 2;
  // Comes before the drawing, since the fill depends on whether the choice is highlighted.
  const Interaction state = impl.interact(rect, true);
  const bool solid = chosen && look == ChoiceLook::Primary;
  // The later line wins: the plain card, then a tint for a chosen Ring or Pill, then full accent
  // for a chosen Primary.
  Colour fill = state.highlighted ? cardHighlighted : cardColour;
  if (chosen && !solid) fill = faded(accent, state.highlighted ? 0.30f : 0.22f);
  if (solid) fill = accent;
  impl.fillRoundRect(rect, radius, fill);
  if (chosen && look == ChoiceLook::Ring) impl.strokeInside(rect, radius, accent, 2 * s);
  // The focus ring lies 3 units outside, and its radius grows by as much to stay parallel to the
  // edge. It is ink where accent is already the fill or may be the outline.
  if (state.focused && impl.focusVisible)
    impl.strokeInside(grown(rect, 3 * s), radius + 3 * s, solid || look == ChoiceLook::Ring ? ink : accent,
                      2 * s);
  centred(impl, label, rect, 16.5f * s,
          solid                                ? inkOnAccent
          : chosen && look == ChoiceLook::Pill ? accent
                                               : ink);
  return state.clicked;
}

// Labels of their own width, wrapped. isOn(i) tells whether one stands out.
template <typename IsOn>
int wrappedChips(Ui::Impl& impl, float x, float& y, float maxWidth, std::span<const std::string_view> labels,
                 float padding, float height, IsOn isOn) {
  // gap is in pixels from here on, while padding and height stay in units and are scaled where
  // they are used.
  const float s = impl.scale, gap = 8 * s;
  float left = x;
  int clicked = -1;
  for (int i = 0; i < static_cast<int>(labels.size()); ++i) {
    const std::string_view label = labels[static_cast<std::size_t>(i)];
    // Measured in the size and weight that choice draws with. centred leaves the text w - 12
    // units, so a padding below 6 would cut it.
    const float w =
        std::min(impl.text(label, {.size = 16.5f * s, .weight = 600}).width + 2 * padding * s, maxWidth);
    // The first chip of a line never wraps, so one as wide as maxWidth leaves no empty line above
    // it. With maxWidth 300 and chips of 120 at scale 1, the third would reach from 256 to 376 and
    // goes to the next line, 38 + 8 lower.
    if (left > x && left + w > x + maxWidth) {
      left = x;
      y += height * s + gap;
    }
    // No early return on a click: the chips after it must still be drawn.
    if (choice(impl, label, {left, y, w, height * s}, isOn(i), ChoiceLook::Pill)) clicked = i;
    left += w + gap;
  }
  return clicked;
}

}  // namespace

int choices(Ui::Impl& impl, const UiRect& area, std::span<const std::string_view> labels, int chosen,
            const ChoiceOptions& options) {
  const float s = impl.scale, gap = options.gap * s;
  // At least 1, so that an empty list doesn't divide by zero below.
  const int columns = options.columns > 0 ? options.columns : std::max(static_cast<int>(labels.size()), 1);
  const float w = (area.w - gap * static_cast<float>(columns - 1)) / static_cast<float>(columns);
  int clicked = -1;
  for (int i = 0; i < static_cast<int>(labels.size()); ++i) {
    const UiRect rect{area.x + static_cast<float>(i % columns) * (w + gap),
                      area.y + static_cast<float>(i / columns) * (options.height * s + gap), w,
                      options.height * s};
    // choice has to stand first in the condition, because it also draws: behind i != chosen, the
    // chosen one would vanish.
    if (choice(impl, labels[static_cast<std::size_t>(i)], rect, i == chosen, options.look) &&
        (i != chosen || options.chosenClickable))
      clicked = i;
  }
  return clicked;
}

int chips(Ui::Impl& impl, float x, float y, float maxWidth, std::span<const std::string_view> labels,
          int chosen, float* bottom, float padding, float height) {
  const int clicked =
      wrappedChips(impl, x, y, maxWidth, labels, padding, height, [chosen](int i) { return i == chosen; });
  // wrappedChips has moved y, which it takes by reference, to the top of the last line.
  if (bottom) *bottom = y + height * impl.scale;
  // A click on the one already chosen counts as none.
  return clicked == chosen ? -1 : clicked;
}

int toggleChips(Ui::Impl& impl, float x, float y, float maxWidth, std::span<const std::string_view> labels,
                const std::vector<bool>& on, float* bottom) {
  constexpr float height = 38;
  // on is read without a check of its size, so it needs an entry for each label. A click on a chip
  // that is on is answered too, as the caller may want to turn it off.
  const int clicked = wrappedChips(impl, x, y, maxWidth, labels, 16, height,
                                   [&](int i) { return on[static_cast<std::size_t>(i)]; });
  if (bottom) *bottom = y + height * impl.scale;
  return clicked;
}

int stepper(Ui::Impl& impl, const UiRect& rect, std::string_view label, std::string_view value,
            std::string_view note) {
  // Laid out from the right. In a rectangle 500 wide and 50 high at x = 0 and scale 1, plus stands
  // at 456, minus at 456 - 120 - 44 = 292, and 280 are left for label and note.
  const float s = impl.scale, knob = std::min(rect.h, 44 * s), valueWidth = 120 * s;
  const float middle = rect.y + rect.h / 2;
  const UiRect plus{rect.x + rect.w - knob, middle - knob / 2, knob, knob};
  const UiRect minus{plus.x - valueWidth - knob, plus.y, knob, knob};
  const float room = minus.x - rect.x - 12 * s;
  const TextEntry& name = impl.text(label, {.size = 18 * s, .maxWidth = room});
  impl.drawMiddle(name, rect.x, middle, ink);
  // The note gets what the label leaves, but at least 1, so that a long label can't make the width
  // negative.
  const TextEntry& aside =
      impl.text(note, {.size = 14.5f * s, .maxWidth = std::max(room - name.width - 12 * s, 1.0f)});
  impl.drawMiddle(aside, rect.x + name.width + 12 * s, middle, faded(ink, 0.55f));
  // Only the direction is told; limits and the new value are up to the caller.
  int step = 0;
  if (impl.button("−", minus, ButtonStyle::Quiet)) step = -1;
  centred(impl, value, {minus.x + knob, minus.y, valueWidth, knob}, 19 * s, ink);
  if (impl.button("+", plus, ButtonStyle::Quiet)) step = 1;
  return step;
}

}  // namespace pvw
