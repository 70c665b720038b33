/*
 * Draws a picker for one colour at a time and answers a new one in the frames in which the rider
 * types, drags, resets or clicks it. colourPicker calls followColour first, as that fills
 * state.hsv, from which the field, the strip and the marks are drawn. A drag writes into state.hsv
 * directly and hands out its RGB. state.colour and state.frame remember what was handed out, so
 * that the caller's older colour does not pull the marks back in the next few frames. swatches and
 * toColour also serve other screens.
 */
#include "kit/screens/colour_picker.h"

#include <algorithm>

namespace pvw {
namespace {

using pv::look::hsvToRgb;
using Drag = ColourPicker::Drag;

// Reads hsv anew when another id is shown, or when the colour differs from the remembered one and
// the wait is over: after a drag's pick in frame 100, a differing colour is ignored up to frame
// 103 and taken from 104 on. During a drag nothing is read, or the marks would leave the pointer.
void followColour(Ui::Impl& impl, ColourPicker& state, std::int32_t colour, std::int32_t id) {
  constexpr std::uint32_t takesOver = 3;  // frames until the application shows what was picked
  const bool other = colour != state.colour && impl.frameNumber - state.frame > takesOver;
  if (state.drag != Drag::None || (id == state.id && !other)) return;
  state.id = id;
  state.colour = colour;
  if (colour < 0) return;
  const pv::look::Hsv read = pv::look::rgbToHsv(colour);
  // Grey and black have no hue: the strip stays where it was.
  const float hue = read.saturation > 0.01f && read.value > 0.01f ? read.hue : state.hsv.hue;
  state.hsv = {hue, read.saturation, read.value};
}

// Two gradients lie on each other: white to the pure hue across is the saturation, clear to black
// downwards is the value. draggedColour reads the pointer along the same axes, so both must change
// together.
void drawField(Ui::Impl& impl, const ColourPicker& state, const UiRect& field) {
  const float radius = 10 * impl.scale;
  const platform::Gradient hue{{{0, white}, {1, toColour(hsvToRgb({state.hsv.hue, 1, 1}))}}};
  const platform::Gradient shade{{{0, faded(black, 0)}, {1, black}}};
  impl.canvas->fill(field, radius, {hue, {field.x, 0}, {field.x + field.w, 0}});
  impl.canvas->fill(field, radius, {shade, {0, field.y}, {0, field.y + field.h}});
  impl.strokeInside(field, radius, faded(ink, 0.14f), std::max(impl.scale, 1.0f));
}

void drawStrip(Ui::Impl& impl, const UiRect& strip) {
  platform::Gradient hues;
  // Between neighbouring sixths of the hue circle RGB runs in straight lines, so seven stops are
  // enough. i % 6 gives the last stop hue 0 again, where the strip began.
  for (int i = 0; i <= 6; ++i) {
    const float at = static_cast<float>(i) / 6;
    hues.stops.push_back({at, toColour(hsvToRgb({static_cast<float>(i % 6) / 6, 0.85f, 0.9f}))});
  }
  impl.canvas->fill(strip, strip.h / 2, {hues, {strip.x, 0}, {strip.x + strip.w, 0}});
}

// Takes the pointer when it is pressed on the area.
void grab(const Ui::Impl& impl, ColourPicker& state, const UiRect& area, Drag drag) {
  if (impl.interactive && impl.pointerPressed && state.drag == Drag::None &&
      contains(area, impl.pressX, impl.pressY))
    state.drag = drag;
}

// What the pointer picks on field and strip.
std::int32_t draggedColour(const Ui::Impl& impl, ColourPicker& state, std::int32_t colour,
                           const UiRect& field, const UiRect& strip) {
  pv::look::Hsv& hsv = state.hsv;
  if (state.drag == Drag::Field) {
    // Clamping lets a drag go on outside the field: if it starts at x = 100 and is 400 wide, a
    // pointer at 200 gives 0.25 and one at 600 gives 1.
    hsv.saturation = std::clamp((impl.pointerX - field.x) / field.w, 0.0f, 1.0f);
    hsv.value = 1 - std::clamp((impl.pointerY - field.y) / field.h, 0.0f, 1.0f);
  } else {
    hsv.hue = std::clamp((impl.pointerX - strip.x) / strip.w, 0.0f, 0.999f);
    // From grey a hue would change nothing.
    if (colour < 0 || hsv.saturation < 0.08f || hsv.value < 0.08f) hsv = {hsv.hue, 0.85f, 0.9f};
  }
  return hsvToRgb(hsv);
}

// The colour that was typed; -1: none, or the one that is there.
std::int32_t hexField(Ui::Impl& impl, ColourPicker& state, std::int32_t colour, const UiRect& box) {
  const bool typing = impl.editTarget == &state.hex;
  // Filled only while nobody types, or the text would change under the rider's hands. The -2 set
  // below equals no colour, so the field is filled again in the standard form once typing has
  // ended.
  if (!typing && state.hexOf != colour) {
    state.hex = colour < 0 ? "" : pv::look::formatHexColour(colour);
    state.hexOf = colour;
  }
  // A press on field or strip takes no focus, but the rider has done with typing.
  if (typing && impl.pointerPressed && !contains(box, impl.pressX, impl.pressY))
    impl.typingEnded = &state.hex;
  impl.textField("HEX", &state.hex, box, {.limit = 16});
  if (!typing) return -1;
  state.hexOf = -2;
  const std::int32_t typed = pv::look::parseHexColour(state.hex);
  // Text that names the colour already there must not count as a pick in each frame of typing.
  return typed == colour || typed == state.colour ? -1 : typed;
}

bool resetCell(Ui::Impl& impl, const UiRect& cell, bool chosen) {
  const Interaction state = impl.interact(cell, true);
  const float s = impl.scale, radius = cell.h / 2;
  impl.fillRoundRect(cell, radius, state.highlighted ? cardHighlighted : cardColour);
  impl.drawMiddle(impl.text("↺", {.size = 20 * s, .weight = 600}), cell.x + cell.w / 2, cell.y + cell.h / 2,
                  ink, Align::Centre);
  impl.strokeInside(cell, radius, chosen ? accent : faded(ink, 0.12f), chosen ? 2.5f * s : std::max(s, 1.0f));
  if (state.focused && impl.focusVisible)
    impl.strokeInside(grown(cell, 3 * s), radius + 3 * s, accent, 2 * s);
  return state.clicked && !chosen;
}

}  // namespace

Colour toColour(std::int32_t rgb) {
  const pv::float3 c = pv::look::channelsOf(rgb);
  return {c.x, c.y, c.z, 1};
}

void colourDot(Ui::Impl& impl, float x, float y, std::int32_t colour) {
  const float s = impl.scale;
  impl.circle(x, y, 9 * s, faded(black, 0.45f));
  impl.circle(x, y, 8 * s, white);
  impl.circle(x, y, 5.5f * s, toColour(colour));
}

std::optional<std::int32_t> swatches(Ui::Impl& impl, float x, float y, float cell, float gap,
                                     std::span<const std::int32_t> palette, std::int32_t colour) {
  const float s = impl.scale;
  std::optional<std::int32_t> picked;
  for (const std::int32_t entry : palette) {
    const UiRect rect{x, y, cell, cell};
    const Interaction state = impl.interact(rect, true);
    impl.fillRoundRect(rect, 12 * s, state.highlighted ? cardHighlighted : cardColour);
    impl.fillRoundRect(grown(rect, -4 * s), 9 * s, toColour(entry));
    if (entry == colour) impl.strokeInside(grown(rect, s), 13 * s, accent, 2.5f * s);
    if (state.focused && impl.focusVisible) impl.strokeInside(grown(rect, 3 * s), 15 * s, ink, 2 * s);
    if (state.clicked && entry != colour) picked = entry;
    x += cell + gap;
  }
  return picked;
}

std::optional<std::int32_t> colourPicker(Ui::Impl& impl, ColourPicker& state, const UiRect& area,
                                         std::int32_t colour, const ColourPickerLook& look) {
  const float s = impl.scale, gap = 6 * s;
  const auto count = static_cast<float>(look.palette.size());
  // Room for the palette and one reset cell: 9 colours in 400 pixels at scale 1 give (400 - 54) /
  // 10 = 34.6. Above 44 the cell grows no further.
  const float cell = std::min((area.w - gap * count) / (count + 1), 44 * s), bottom = area.y + area.h;
  followColour(impl, state, colour, look.id);

  impl.label("Any colour", area.x, area.y, {.size = 18 * s, .weight = 600}, ink);
  impl.label(colour < 0 ? std::string(look.resetLabel) : pv::look::formatHexColour(colour), area.x,
             area.y + 26 * s, {.size = 14 * s, .maxWidth = area.w - 200 * s}, faded(ink, 0.6f));
  std::optional<std::int32_t> picked;
  const std::int32_t typed =
      hexField(impl, state, colour, {area.x + area.w - 190 * s, area.y + 16 * s, 190 * s, 40 * s});
  if (typed >= 0) picked = typed;

  const float top = area.y + 68 * s;
  // The 50 are the strip's 26 and a gap of 12 on either side. At scale 1, in an area 400 high with
  // cells of 44, the field runs from 68 to 306, the strip from 318 to 344, and the swatches start
  // at 356.
  const UiRect field{area.x, top, area.w, std::max(bottom - cell - 50 * s - top, 40 * s)};
  const UiRect strip{area.x, look.field ? field.y + field.h + 12 * s : top, area.w, 26 * s};
  if (look.field) {
    drawField(impl, state, field);
    grab(impl, state, field, Drag::Field);
  }
  drawStrip(impl, strip);
  grab(impl, state, {strip.x, strip.y - 6 * s, strip.w, strip.h + 12 * s}, Drag::Strip);
  bool dragged = false;
  if (state.drag != Drag::None) {
    const std::int32_t wanted = draggedColour(impl, state, colour, field, strip);
    // A pointer at rest picks nothing, even while the caller still passes the older colour.
    dragged = wanted != colour && wanted != state.colour;
    if (dragged) picked = wanted;
    // Ends after the colour was read, so that the frame of the release still counts.
    if (!impl.pointerDown) state.drag = Drag::None;
  }
  if (colour >= 0 || state.drag != Drag::None) {
    const pv::look::Hsv& hsv = state.hsv;
    if (look.field)
      colourDot(impl, field.x + field.w * hsv.saturation, field.y + (1 - hsv.value) * field.h, hsvToRgb(hsv));
    colourDot(impl, strip.x + strip.w * hsv.hue, strip.y + strip.h / 2, hsvToRgb({hsv.hue, 0.85f, 0.9f}));
  }

  float x = area.x;
  const float row = look.field ? bottom - cell : strip.y + strip.h + 16 * s;
  if (!look.resetLabel.empty()) {
    if (resetCell(impl, {x, row, cell, cell}, colour < 0)) picked = -1;
    x += cell + gap;
  }
  // The last pick of a frame wins, in the order typed, dragged, reset, swatch.
  if (const auto swatch = swatches(impl, x, row, cell, gap, look.palette, colour)) picked = swatch;

  if (!picked) return picked;
  state.frame = impl.frameNumber;
  state.colour = *picked;
  // A colour from elsewhere moves the marks; a drag has moved them already.
  if (!dragged) {
    // No colour equals -2 and frame 0 ends the wait, so followColour reads hsv from the caller's
    // colour in the next frame.
    state.colour = -2;
    state.frame = 0;
  }
  return picked;
}

}  // namespace pvw
