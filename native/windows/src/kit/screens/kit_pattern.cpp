// The kit studio's patterns: which one, its measures and colours, and where it lies.
#include <algorithm>
#include <cmath>

#include "kit/screens/kit_studio.h"
#include "pv/apparel/kit_edits.h"
#include "pv/base/text.h"
#include "ui/kit/choices.h"
#include "ui/kit/texts.h"

namespace pvw {
namespace {

using pv::apparel::GarmentRegion;
using pv::apparel::KitDesign;
using pv::apparel::PatternKind;
using pv::apparel::PatternParamSpec;
using pv::apparel::ResolvedKit;

// Parameters with neither unit are in thousandths, and the division drops the remainder: 255 reads
// "25 %". Where the least value is negative the number is a shift from the middle, positive to the
// left, so -120 reads "12 % right".
std::string valueText(const PatternParamSpec& param, std::int32_t value) {
  const std::string_view unit = param.unit;
  if (unit == "°") return pv::formatString("%d°", value);
  if (unit == "n") return std::to_string(value);
  if (param.least >= 0) return pv::formatString("%d %%", value / 10);
  if (value == 0) return "Centre";
  return pv::formatString(value > 0 ? "%d %% left" : "%d %% right", std::abs(value) / 10);
}

// Needs a design that has a pattern, since it reads through design.pattern unchecked;
// drawPatternPanel settles that before it calls.
void drawShape(KitPanel& panel, const PatternKind& kind, float y) {
  Ui::Impl& impl = panel.impl;
  const float s = impl.scale;
  const UiRect& area = panel.area;
  for (const PatternParamSpec& param : kind.params) {
    // The design may lack a parameter, and then the pattern's standard value is shown.
    const auto set = panel.kit.design.pattern->params.find(param.key);
    const std::int32_t value = set == panel.kit.design.pattern->params.end() ? param.standard : set->second;
    std::int32_t wanted = value;
    // A parameter that goes no higher than 1 is a switch; the others get a slider.
    if (param.most == 1) {
      if (impl.button(param.label, {area.x, y, area.w, 48 * s}, ButtonStyle::Row,
                      {.detail = value == 1 ? "On" : "Off"}))
        wanted = value == 1 ? 0 : 1;
      y += 58 * s;
    } else {
      impl.label(param.label, area.x, y, {.size = 15 * s, .weight = 600}, ink);
      impl.label(valueText(param, value), area.x + area.w, y, {.size = 13 * s}, faded(ink, 0.6f),
                 Align::Right);
      double slid = value;
      impl.slider(controlId(param.key), &slid, param.least, param.most,
                  {area.x + 8 * s, y + 35 * s, area.w - 16 * s, 6 * s});
      // The slider works in fractions but the design holds whole numbers, so 12.6 becomes 13. A
      // slider that nobody moves rounds back to the value it was given.
      wanted = static_cast<std::int32_t>(std::lround(slid));
      y += 64 * s;
    }
    if (wanted == value) continue;
    // The edit replaces panel.kit.design, which ends the life of the iterator above. The next
    // round therefore looks its parameter up afresh.
    KitDesign changed = panel.kit.design;
    setPatternParam(changed, param.key, wanted);
    applyKitEdit(panel, std::move(changed));
  }
}

// Also needs a design with a pattern. The chosen colour is an index into the pattern's colours,
// which may be a shorter list than the chips.
void drawColours(KitPanel& panel, const PatternKind& kind, float y) {
  const float s = panel.impl.scale;
  const std::string_view further = kind.code == PatternKind::geometric ? "Accent" : "Stripe colour";
  // With three colours the chips read "Second colour" and then the further name twice; with one,
  // or none, there is a single "Colour".
  std::vector<std::string_view> names{kind.colourCount < 2 ? "Colour" : "Second colour"};
  while (static_cast<std::int32_t>(names.size()) < kind.colourCount) names.push_back(further);
  // patternColour outlives a change of pattern, so it may point past this one's colours. It is
  // limited here without being overwritten: an index of 2 shows colour 0 in a pattern of one
  // colour and is 2 again in a pattern of three.
  const int chosen = std::min(static_cast<int>(names.size()) - 1, panel.kit.patternColour);
  const int clicked = chips(panel.impl, panel.area.x, y, panel.area.w, names, chosen, &y);
  if (clicked >= 0) panel.kit.patternColour = clicked;

  // Uses the choice from before the click, so the picker follows a clicked chip in the next frame.
  const auto index = static_cast<std::size_t>(chosen);
  const std::vector<std::uint32_t>& colours = panel.kit.design.pattern->colours;
  const auto picked =
      colourPicker(panel.impl, panel.kit.picker,
                   {panel.area.x, y + 12 * s, panel.area.w, panel.area.y + panel.area.h - y - 12 * s},
                   index < colours.size() ? static_cast<std::int32_t>(colours[index]) : -1,
                   {.id = controlId("pattern." + std::to_string(chosen)), .palette = kitPalette()});
  // A pattern's colours are stored unsigned, so a negative pick has no meaning here and would turn
  // into a huge number.
  if (!picked || *picked < 0) return;
  KitDesign changed = panel.kit.design;
  setPatternColour(changed, index, static_cast<std::uint32_t>(*picked));
  applyKitEdit(panel, std::move(changed));
}

// The group's name is put in front where the region's title alone could be unclear: "Left leg" in
// a group "Shorts" becomes "Shorts left leg". The jersey's regions, and those of a rider with a
// single group, go without it.
std::string regionLabel(const KitPanel& panel, const GarmentRegion& region) {
  if (region.group == "jersey" || panel.garments.groups.size() < 2) return region.title;
  const auto& groups = panel.garments.groups;
  const auto group = std::ranges::find(groups, region.group, &pv::apparel::GarmentGroup::id);
  if (group == groups.end()) return region.title;
  const std::string lowered = pv::apparel::lowerFirst(region.title);
  // "Gloves and socks" would only be said again.
  const bool named = pv::apparel::lowerFirst(group->title).find(lowered) != std::string::npos;
  return named ? region.title : group->title + " " + lowered;
}

// Regions, labels and covered are filled side by side, so a chip's index finds its entry in all
// three. A region is left out if it is a trim, is not reached through the map, or shows bare skin.
void drawWhere(KitPanel& panel, const ResolvedKit& resolved, float y) {
  std::vector<const GarmentRegion*> regions;
  std::vector<std::string> labels;
  std::vector<bool> covered;
  for (const GarmentRegion& region : panel.garments.regions) {
    const auto fill = resolved.fills.find(region.id);
    const bool hidden = fill != resolved.fills.end() && fill->second.mode == ResolvedKit::Fill::skin;
    if (region.via != "map" || region.trim || hidden) continue;
    regions.push_back(&region);
    labels.push_back(regionLabel(panel, region));
    covered.push_back(resolved.patternRegions.contains(region.id));
  }
  // These views point into labels, so labels must be complete by now; growing it later could leave
  // them dangling.
  const std::vector<std::string_view> names(labels.begin(), labels.end());
  const int clicked = toggleChips(panel.impl, panel.area.x, y, panel.area.w, names, covered);
  if (clicked < 0) return;
  const auto at = static_cast<std::size_t>(clicked);
  KitDesign changed = panel.kit.design;
  // The region's present state goes along, taken from the resolved kit and not from the design, so
  // the click reverses what the chip showed.
  togglePatternRegion(changed, regions[at]->id, covered[at]);
  applyKitEdit(panel, std::move(changed));
}

void chooseKind(KitPanel& panel, const std::vector<const PatternKind*>& kinds, const std::string& chosen,
                float& y) {
  std::vector<std::string_view> labels;
  // Stays -1 when the design's pattern is not among those offered, so no chip is marked.
  int index = -1;
  for (const PatternKind* const kind : kinds) {
    if (kind->id == chosen) index = static_cast<int>(labels.size());
    labels.push_back(kind->label);
  }
  const int clicked = chips(panel.impl, panel.area.x, y, panel.area.w, labels, index, &y);
  if (clicked < 0) return;
  KitDesign changed = panel.kit.design;
  choosePattern(changed, *kinds[static_cast<std::size_t>(clicked)], panel.garments);
  applyKitEdit(panel, std::move(changed));
}

}  // namespace

void drawPatternPanel(KitPanel& panel) {
  Ui::Impl& impl = panel.impl;
  const float s = impl.scale;
  const UiRect& area = panel.area;
  const std::vector<const PatternKind*> kinds = panel.garments.offeredPatternKinds();
  // With fewer than two kinds there is nothing to choose between.
  if (kinds.size() < 2) {
    impl.paragraph(
        "This rider takes colours only. A pattern stays in your design for a rider that can wear it.", area.x,
        area.y + 6 * s, area.w, 15 * s, faded(ink, 0.75f));
    return;
  }
  // Reads the design anew at each call. It is asked again after chooseKind, which may just have
  // replaced the pattern.
  const auto chosen = [&] { return panel.kit.design.pattern ? panel.kit.design.pattern->kind : "solid"; };
  float y = area.y;
  chooseKind(panel, kinds, chosen(), y);
  const PatternKind* const kind = pv::apparel::findPatternKind(chosen());
  if (!kind || kind->code == PatternKind::solid) return;

  // Has to follow chooseKind, or the sections below would work from the pattern before the click.
  const ResolvedKit resolved = panel.garments.resolve(panel.kit.design);
  y += 12 * s;
  // The resolved kit can differ from the design where the garments do not allow the pattern. The
  // notice explains that, and the controls below still edit the design.
  if (resolved.pattern != kind->code) {
    impl.label("This rider cannot wear “" + std::string(kind->label) + "”. It stays in your design.", area.x,
               y, {.size = 14 * s, .maxWidth = area.w}, faded(ink, 0.75f));
    y += 26 * s;
  }
  constexpr std::string_view sections[] = {"Shape", "Colours", "Where"};
  const int clicked =
      choices(impl, {area.x, y, area.w, 0}, sections, panel.kit.patternSection, {.gap = 8, .height = 40});
  if (clicked >= 0) panel.kit.patternSection = clicked;
  y += 56 * s;
  if (panel.kit.patternSection == 0) return drawShape(panel, *kind, y);
  panel.kit.patternSection == 1 ? drawColours(panel, *kind, y) : drawWhere(panel, resolved, y);
}

}  // namespace pvw
