// The kit studio's rider: hair, face and skin. These are no part of a design, so they stay in every kit.
#include <algorithm>

#include "kit/screens/kit_studio.h"
#include "ui/kit/choices.h"

namespace pvw {
namespace {

// These index LookChoices, whose ten entries end with lenses at 9. The same numbers go out through
// postLook as the entry to change, so they have to keep the order of the stored looks.
enum LookEntry : int { hairColour = 5, hairStyle, skinColour, beard, lenses };
using LookChoices = std::array<std::int32_t, 10>;

constexpr std::int32_t hairPalette[] = {0x17120E, 0x3B2416, 0x6B4423, 0x9A6A3A, 0xD9B36A,
                                        0xB5462A, 0x8E8E8E, 0xE9E4DA, 0x2F6FD0, 0xD03C8C};
constexpr std::int32_t skinPalette[] = {0xEFCDB6, 0xE3B594, 0xD19F7C, 0xBD8763, 0xA3704C,
                                        0x875838, 0x6A4129, 0x4D2E1D, 0x352015};

// The picker gets what is left of the panel below y. A negative pick is posted like any other,
// because a negative colour means that none is set; the pattern's drawColours drops it instead.
void pickColour(KitPanel& panel, const LookChoices& look, LookEntry entry, float y,
                const ColourPickerLook& how) {
  const UiRect area{panel.area.x, y, panel.area.w, panel.area.y + panel.area.h - y};
  if (const auto picked = colourPicker(panel.impl, panel.kit.picker, area, look[entry], how))
    postLook(panel, entry, *picked);
}

void drawHair(KitPanel& panel, const LookChoices& look, float y) {
  // Maps a button's place to the stored style: a click on the second button posts 6, not 1.
  constexpr std::int32_t order[] = {0, 6, 4, 1, 5, 3, pv::look::bareHead};  // from short to long
  Ui::Impl& impl = panel.impl;
  const float s = impl.scale;
  const UiRect& area = panel.area;
  std::vector<std::string_view> names;
  for (const std::int32_t style : order) names.push_back(pv::look::hairStyleLabel(style));
  // A style that is missing from the list gives 7, one past the last button's index, so it matches
  // none of them.
  const auto chosen = std::ranges::find(order, look[hairStyle]) - order;
  const int clicked = choices(impl, {area.x, y, area.w, 0}, names, static_cast<int>(chosen),
                              {.columns = 4, .gap = 8, .height = 44});
  if (clicked >= 0) postLook(panel, hairStyle, order[clicked]);
  // Seven buttons in four columns make two rows, 2 * 44 + 8 = 96 high, which leaves a gap of 12.
  y += 108 * s;
  if (look[hairStyle] == pv::look::bareHead) {
    impl.label("No hair under the helmet.", area.x, y + 6 * s, {.size = 17 * s}, faded(ink, 0.7f));
    return;
  }
  if (!pv::look::hairStyleAsset(look[hairStyle]).empty())
    y += 12 * s + impl.paragraph("The helmet presses it down: what shows is what a helmet leaves out.",
                                 area.x, y, area.w, 14 * s, faded(ink, 0.6f));
  pickColour(panel, look, hairColour, y,
             {.id = hairColour, .palette = hairPalette, .resetLabel = "As the model has it"});
}

void drawFace(KitPanel& panel, const LookChoices& look, float y) {
  Ui::Impl& impl = panel.impl;
  const float s = impl.scale;
  const UiRect& area = panel.area;
  std::vector<std::string_view> names;
  // Here the button's index is the stored value itself, so the names must stay in the order of the
  // codes 0 to 4.
  for (std::int32_t face = 0; face < 5; ++face) names.push_back(pv::look::faceFeatureName(face));
  const int clicked =
      choices(impl, {area.x, y, area.w, 0}, names, look[beard], {.columns = 3, .gap = 8, .height = 44});
  if (clicked >= 0) postLook(panel, beard, clicked);
  y += 110 * s;
  // Zero means dark, so the click posts the reverse of what a plain flag would: 1 turns the dark
  // lenses off.
  const bool dark = look[lenses] == 0;
  if (impl.button("Dark lenses", {area.x, y, area.w, 52 * s}, ButtonStyle::Row,
                  {.detail = dark ? "On" : "Off"}))
    postLook(panel, lenses, dark ? 1 : 0);
  impl.paragraph("A beard takes the hair's colour, set under Hair.", area.x, y + 62 * s, area.w, 14 * s,
                 faded(ink, 0.6f));
}

void drawSkinBar(KitPanel& panel, const LookChoices& look, const UiRect& bar) {
  Ui::Impl& impl = panel.impl;
  // The dot's travel is inset by 16 at both ends, which is the radius of the 32 high bar, so its
  // centre stays out of the round ends. The floor of 1 keeps the division below from meeting zero
  // in a very narrow bar.
  const float s = impl.scale, first = bar.x + 16 * s, length = std::max(bar.w - 32 * s, 1.0f);
  platform::Gradient tones;
  for (std::size_t i = 0; i < std::size(skinPalette); ++i)
    tones.stops.push_back({static_cast<float>(i) / (std::size(skinPalette) - 1), toColour(skinPalette[i])});
  impl.canvas->fill(bar, bar.h / 2, {tones, {bar.x, 0}, {bar.x + bar.w, 0}});

  // A drag must begin on the bar but may then leave it; the clamp below holds it at the nearer
  // end.
  if (impl.interactive && impl.pointerPressed && contains(bar, impl.pressX, impl.pressY))
    panel.kit.skinDrag = true;
  if (panel.kit.skinDrag) {
    const float at = std::clamp((impl.pointerX - first) / length, 0.0f, 1.0f);
    const std::int32_t tone = pv::look::sliderToSkinTone(at);
    // Holding the pointer still gives the same tone in each frame, and without this test each of
    // them would post it again.
    if (tone != look[skinColour]) postLook(panel, skinColour, tone);
    // Cleared after the tone is taken, so the position at which the pointer is released still
    // counts.
    panel.kit.skinDrag = impl.pointerDown;
  }
  if (look[skinColour] >= 0)
    colourDot(impl, first + pv::look::skinToneToSlider(look[skinColour]) * length, bar.y + bar.h / 2,
              look[skinColour]);
}

void drawSkin(KitPanel& panel, const LookChoices& look, float y) {
  Ui::Impl& impl = panel.impl;
  const float s = impl.scale;
  const UiRect& area = panel.area;
  impl.label("Skin tone", area.x, y, {.size = 18 * s, .weight = 600}, ink);
  const std::int32_t skin = look[skinColour];
  impl.label(skin < 0 ? "As photographed" : pv::look::formatHexColour(skin), area.x + area.w, y + 2 * s,
             {.size = 14 * s}, faded(ink, 0.6f), Align::Right);
  drawSkinBar(panel, look, {area.x, y + 32 * s, area.w, 32 * s});
  // Bar and picker both set skinColour; the picker adds the way back to the photographed skin.
  pickColour(panel, look, skinColour, y + 82 * s,
             {.id = skinColour, .palette = skinPalette, .resetLabel = "As photographed", .field = false});
}

}  // namespace

void drawLooksPanel(KitPanel& panel, const LookChoices& look) {
  constexpr std::string_view sections[] = {"Hair", "Face", "Skin"};
  float y = panel.area.y;
  // The chips move y on to where the section begins. A click changes riderSection before the
  // switch, so the new section is drawn in the same frame.
  const int clicked = chips(panel.impl, panel.area.x, y, panel.area.w, sections, panel.kit.riderSection, &y);
  if (clicked >= 0) {
    panel.kit.riderSection = clicked;
    lookAtRiderSection(panel.kit);
  }
  y += 12 * panel.impl.scale;
  switch (panel.kit.riderSection) {
    case 0:
      return drawHair(panel, look, y);
    case 1:
      return drawFace(panel, look, y);
    default:
      return drawSkin(panel, look, y);
  }
}

}  // namespace pvw
