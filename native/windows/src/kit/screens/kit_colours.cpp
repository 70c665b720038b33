// The kit studio's colours: a garment, one of its regions, a colour.
#include <algorithm>
#include <vector>

#include "kit/screens/kit_studio.h"
#include "pv/apparel/kit_edits.h"
#include "ui/kit/choices.h"
#include "ui/kit/texts.h"

namespace pvw {
namespace {

using pv::apparel::GarmentGroup;
using pv::apparel::GarmentRegion;
using pv::apparel::ResolvedKit;

// In the order turn, tilt, distance, height: the helmet is seen from 1.7 metres at a height of
// 1.72, the bike from 3.9 metres and a quarter turn, which is its side. An id not named here gets
// the last view.
RiderCamera viewOf(std::string_view garment) {
  if (garment == "bibs") return {2.7f, 0.1f, 2.6f, 0.95f};
  if (garment == "helmet") return {2.1f, 0.1f, 1.7f, 1.72f};
  if (garment == "bike") return {1.57f, 0.1f, 3.9f, 0.62f};
  if (garment == "shoes") return {1.8f, 0.1f, 1.9f, 0.38f};
  if (garment == "extras") return {2.4f, 0.1f, 3.0f, 0.75f};  // hands and feet
  return {2.25f, 0.1f, 2.6f, 1.35f};
}

// Chips of everything that has an id and a title. Answers the chosen one; y moves below them.
template <typename Thing>
const Thing* chooseOne(KitPanel& panel, const std::vector<const Thing*>& things, const std::string& chosen,
                       float& y) {
  // The titles are views into the things, which must outlive the call. Both lists have the same
  // order, so a chip's index is also that of its thing; an index of -1 marks no chip.
  std::vector<std::string_view> titles;
  int index = -1;
  for (const Thing* const thing : things) {
    if (thing->id == chosen) index = static_cast<int>(titles.size());
    titles.push_back(thing->title);
  }
  float bottom = y;
  const int clicked = chips(panel.impl, panel.area.x, y, panel.area.w, titles, index, &bottom);
  y = bottom + 8 * panel.impl.scale;
  return clicked < 0 ? nullptr : things[static_cast<std::size_t>(clicked)];
}

// Such as whether the rider wears gloves at all.
void drawVariants(KitPanel& panel, float& y) {
  const float s = panel.impl.scale;
  for (const pv::apparel::GarmentVariant& variant : panel.garments.variants) {
    // A variant belongs to the garment on show if one of that garment's regions names it in
    // skinUnless; that region also lends the row its title. With fewer than two values there is
    // nothing to switch.
    const auto region = std::ranges::find_if(panel.garments.regions, [&](const GarmentRegion& r) {
      return r.group == panel.kit.garment && r.skinUnless.contains(variant.id);
    });
    if (region == panel.garments.regions.end() || variant.values.size() < 2) continue;
    const auto chosen = panel.kit.design.variants.find(variant.id);
    const std::string& value =
        chosen == panel.kit.design.variants.end() ? variant.defaultValue : chosen->second;
    std::string shown = value;
    // For display only: the search below needs the value as it is stored.
    if (!shown.empty() && shown[0] >= 'a' && shown[0] <= 'z') shown[0] += 'A' - 'a';
    const UiRect row{panel.area.x, y, panel.area.w, 46 * s};
    y += 54 * s;
    if (!panel.impl.button(region->title, row, ButtonStyle::Row, {.detail = shown})) continue;
    // Each click goes one value on and from the last back to the first: of three values, the third
    // leads to the first. A stored value that the variant does not list also leads to the first.
    auto next = std::ranges::find(variant.values, value);
    if (next == variant.values.end() || ++next == variant.values.end()) next = variant.values.begin();
    pv::apparel::KitDesign changed = panel.kit.design;
    changed.variants[variant.id] = *next;
    applyKitEdit(panel, std::move(changed));
  }
}

// Asked only for a region without a colour of its own. An empty answer leaves the line out and
// gives its room to the picker.
std::string whereFrom(const KitPanel& panel, const GarmentRegion& region, const ResolvedKit::Fill& fill) {
  const GarmentRegion* const source = panel.garments.findRegion(fill.source);
  if (source && source->id != region.id)
    return "It follows the " + pv::apparel::lowerFirst(source->title) +
           " until you give it a colour of its own.";
  return region.via == "map" ? "The kit's own colour until you choose one." : "";
}

void drawRegionColour(KitPanel& panel, const ResolvedKit& resolved, const GarmentRegion& region, float y) {
  const float s = panel.impl.scale;
  const auto fill = resolved.fills.find(region.id);
  const bool coloured = fill != resolved.fills.end() && fill->second.mode == ResolvedKit::Fill::colour;
  const bool own = panel.kit.design.colours.contains(region.id);
  float bottom = panel.area.y + panel.area.h;
  const std::string source =
      own || fill == resolved.fills.end() ? "" : whereFrom(panel, region, fill->second);
  if (!source.empty()) {
    panel.impl.paragraph(source, panel.area.x, bottom - 16 * s, panel.area.w, 13 * s, faded(ink, 0.6f));
    bottom -= 30 * s;
  }
  // An empty label makes the picker leave out its reset cell, as there is nothing of the rider's
  // own to take back.
  const std::string_view reset = !own ? "" : region.via == "repaint" ? "As photographed" : "Back to its own";
  const auto picked =
      colourPicker(panel.impl, panel.kit.picker, {panel.area.x, y, panel.area.w, bottom - y},
                   coloured ? static_cast<std::int32_t>(fill->second.rgb) : -1,
                   {.id = controlId(region.id), .palette = kitPalette(), .resetLabel = reset});
  if (!picked) return;
  pv::apparel::KitDesign changed = panel.kit.design;
  // The picker's -1 from the reset cell comes through here too, so setRegionColour has to take it
  // as well as a colour.
  setRegionColour(changed, region.id, *picked);
  applyKitEdit(panel, std::move(changed));
}

}  // namespace

void drawColoursPanel(KitPanel& panel) {
  KitUi& kit = panel.kit;
  // Resolved once for the whole frame: garments are listed only if they have regions under this
  // result, and the same result is asked again below. That is why regions.front() finds something
  // there, even if drawVariants has changed the design in between.
  const ResolvedKit resolved = panel.garments.resolve(kit.design);
  const auto regionsOf = [&](const std::string& garment) {
    return panel.garments.paintableRegions(garment, resolved);
  };
  std::vector<const GarmentGroup*> garments;
  for (const GarmentGroup& group : panel.garments.groups)
    if (!regionsOf(group.id).empty()) garments.push_back(&group);
  if (garments.empty()) return;
  if (std::ranges::none_of(garments, [&](const GarmentGroup* group) { return group->id == kit.garment; }))
    kit.garment = garments.front()->id;

  float y = panel.area.y;
  if (const GarmentGroup* const garment = chooseOne(panel, garments, kit.garment, y)) {
    kit.garment = garment->id;
    // The old region belongs to the garment before; emptied, it is replaced by the new garment's
    // first one below. The camera moves only on this click, so the rider's own view is otherwise
    // left alone.
    kit.region.clear();
    moveCamera(kit, viewOf(kit.garment));
  }
  drawVariants(panel, y);
  const std::vector<const GarmentRegion*> regions = regionsOf(kit.garment);
  if (std::ranges::none_of(regions, [&](const GarmentRegion* region) { return region->id == kit.region; }))
    kit.region = regions.front()->id;
  if (regions.size() > 1) {
    if (const GarmentRegion* const region = chooseOne(panel, regions, kit.region, y)) kit.region = region->id;
  }
  drawRegionColour(panel, resolved, *panel.garments.findRegion(kit.region), y + 4 * panel.impl.scale);
}

}  // namespace pvw
