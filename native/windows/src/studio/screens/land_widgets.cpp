/*
 * Draws the controls of the land page and carries what the rider does with them to the studio. The
 * widgets take their state as arguments in each frame and answer a click or a change; the calling
 * panel then uses LandPage::ask, which posts a Studio action. Apart from the slider, which writes
 * the caller's value, they change nothing they show, so a new state appears when the view brings
 * it. LandPage::panel paints the background and claims its area from the land, and so has to run
 * before the controls on it.
 */
#include <algorithm>

#include "pv/base/format.h"
#include "studio/screens/land_page.h"
#include "ui/kit/texts.h"
#include "ui/ui_numbers.h"

namespace pvw {

void LandPage::ask(std::string_view action, std::int32_t index, double value, std::string_view text) const {
  ui.post({.kind = Action::Studio,
           .text = std::string(action),
           .text2 = std::string(text),
           .index = index,
           .value = value});
}

// The reference is to the entry just stored in the list of areas. Use it at once, as panel does
// for its fill, and don't keep it while more are added.
const UiRect& LandPage::covers(const UiRect& rect) const {
  return impl.state<TileUi>().interfaceAreas.emplace_back(rect);
}

UiRect LandPage::panel(float height) const {
  const float width = std::min(impl.width - units(40), units(720));
  // Centred, with 46 units left free below it. In a window of 1280 by 800 at scale 1, a panel of
  // 250 is 720 wide and reaches from 504 to 754.
  const UiRect rect = {(impl.width - width) / 2, impl.height - units(46 + height), width, units(height)};
  impl.fillRoundRect(covers(rect), units(18), faded(panelColour, 0.88f));
  return rect;
}

bool landPill(Ui::Impl& impl, std::string_view label, const UiRect& rect, const LandPillLook& look) {
  const float s = impl.scale, radius = look.radius < 0 ? rect.h / 2 : look.radius * s;
  const bool hovered = look.enabled && impl.hovers(rect);
  impl.fillRoundRect(rect, radius,
                     look.selected ? accent
                     : hovered     ? cardColour
                                   : faded(listRowColour, 0.96f));
  const TextEntry& text =
      impl.text(label, {.size = look.size * s, .weight = 600, .maxWidth = rect.w - 12 * s});
  impl.drawMiddle(text, rect.x + rect.w / 2, rect.y + rect.h / 2,
                  look.selected ? inkOnAccent : faded(ink, look.enabled ? 1 : 0.38f), Align::Centre);
  return impl.interact(rect, false, look.enabled).clicked && impl.isFor(label);
}

int landPills(Ui::Impl& impl, std::span<const std::string_view> labels, int chosen, const UiRect& row,
              float size) {
  const float gap = 6 * impl.scale, count = static_cast<float>(labels.size());
  UiRect rect = {row.x, row.y, (row.w - gap * (count - 1)) / count, row.h};
  int clicked = -1;
  // Goes on after a click, or the pills to the right of it would not be drawn in that frame.
  for (int i = 0; i < static_cast<int>(labels.size()); ++i) {
    if (landPill(impl, labels[static_cast<std::size_t>(i)], rect, {.selected = i == chosen, .size = size}))
      clicked = i;
    rect.x += rect.w + gap;
  }
  return clicked;
}

bool landSlider(Ui::Impl& impl, const std::string& label, double& value, const ToolRange& range, float x,
                float y, float width) {
  const float s = impl.scale;
  impl.label(label, x, y, {.size = 14 * s, .weight = 600, .maxWidth = width}, faded(ink, 0.85f));
  // The label's first word stays; its value changes while the rider drags.
  const int id = controlId("land " + label.substr(0, label.find(' ')));
  // The id is made from the first word alone, so two sliders shown together need different first
  // words. An id from the full label would change with every new value and lose the drag.
  return impl.slider(id, &value, range.least, range.most, {x, y + 30 * s, width, 6 * s}) ==
         SliderResult::Changed;
}

// The entire row takes the click, not just the track at its right end.
bool landSwitch(Ui::Impl& impl, std::string_view label, bool on, const UiRect& row) {
  const float s = impl.scale, middle = row.y + row.h / 2;
  impl.drawMiddle(impl.text(label, {.size = 15.5f * s, .maxWidth = row.w - 70 * s}), row.x, middle, ink);
  const UiRect track = {row.x + row.w - 52 * s, middle - 14 * s, 52 * s, 28 * s};
  impl.fillRoundRect(track, 14 * s, on ? accent : impl.hovers(row) ? cardColour : faded(ink, 0.2f));
  impl.circle(on ? track.x + track.w - 14 * s : track.x + 14 * s, middle, 11 * s, on ? inkOnAccent : ink);
  return impl.clicked(row);
}

void viewToggle(const LandPage& page, const UiRect& rect) {
  if (landPill(page.impl, page.view.topView ? "3D view" : "Top view", rect)) page.ask("top");
}

void roadFigures(const LandPage& page, const std::string_view (&captions)[3], float x, float y, float width) {
  const float s = page.impl.scale;
  // The steepest part is a fraction: 0.085 reads "8.5 %".
  const std::string values[] = {pv::distanceText(page.view.roadLength, page.frame.imperial, 1),
                                pv::heightText(page.view.roadClimb, page.frame.imperial),
                                pv::formatNumber("%.1f %%", page.view.roadSteepest * 100)};
  for (int i = 0; i < 3; ++i) {
    // The middles of three equal columns: a sixth, a half and five sixths of the width, so 100,
    // 300 and 500 of 600.
    const float middle = x + width * (2 * static_cast<float>(i) + 1) / 6;
    page.impl.label(values[i], middle, y, {.size = 21 * s, .weight = 600, .maxWidth = width / 3}, ink,
                    Align::Centre);
    page.impl.label(captions[i], middle, y + 28 * s, {.size = 12.5f * s, .maxWidth = width / 3},
                    faded(ink, 0.65f), Align::Centre);
  }
}

}  // namespace pvw
