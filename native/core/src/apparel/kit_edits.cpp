/*
 * Applies single edits to a KitDesign in place: region colours, the pattern and its settings, and
 * marks. choosePattern creates the pattern for a kind other than solid, and it has to come before
 * the setters for pattern colour, parameter and region, which use design.pattern without testing
 * that it is there. Two small helpers at the end make the name for a copied design.
 */
#include "pv/apparel/kit_edits.h"

#include <algorithm>

namespace pv::apparel {
namespace {

constexpr const char* usualRegion = "jersey.body";
constexpr std::uint32_t lightInk = 0xF2F2F2, darkInk = 0x15171A;

// Falls back to the first region that comes by way of the map and is no trim, and to an empty
// string if there is none.
std::string firstRegionFor(const GarmentManifest& garments) {
  if (garments.findRegion(usualRegion)) return usualRegion;
  const auto region = std::ranges::find_if(garments.regions,
                                           [](const GarmentRegion& r) { return r.via == "map" && !r.trim; });
  return region == garments.regions.end() ? "" : region->id;
}

}  // namespace

// A negative colour takes the region's own entry away instead of storing one.
void setRegionColour(KitDesign& design, const std::string& region, std::int32_t colour) {
  if (colour < 0)
    design.colours.erase(region);
  else
    design.colours[region] = static_cast<std::uint32_t>(colour);
}

void choosePattern(KitDesign& design, const PatternKind& kind, const GarmentManifest& garments) {
  // Solid changes just the kind. Regions, colours and parameters stay, so they are back when
  // another kind is chosen, and a design without a pattern gets none.
  if (kind.code == PatternKind::solid) {
    if (design.pattern) design.pattern->kind = kind.id;
    return;
  }
  if (!design.pattern) design.pattern.emplace();
  KitPattern& pattern = *design.pattern;
  pattern.kind = kind.id;
  if (pattern.on.empty() && pattern.off.empty()) {
    if (std::string region = firstRegionFor(garments); !region.empty()) pattern.on = {std::move(region)};
  }
  if (pattern.colours.empty()) pattern.colours = {lightInk, darkInk};
  // Values already set are kept, so an "offset" chosen for one kind carries over to the next kind
  // that has that key.
  for (const PatternParamSpec& param : kind.params) pattern.params.try_emplace(param.key, param.standard);
}

void setPatternColour(KitDesign& design, std::size_t index, std::uint32_t colour) {
  std::vector<std::uint32_t>& colours = design.pattern->colours;
  // Gaps are filled with white: setting index 2 in a list of one colour leaves index 1 white.
  if (colours.size() <= index) colours.resize(index + 1, 0xFFFFFF);
  colours[index] = colour;
}

void setPatternParam(KitDesign& design, const std::string& key, std::int32_t value) {
  design.pattern->params[key] = value;
}

// Here covered is the state before the toggle: a covered region moves from on to off, any other
// from off to on. A region already in the target list is not added twice.
void togglePatternRegion(KitDesign& design, const std::string& region, bool covered) {
  KitPattern& pattern = *design.pattern;
  std::vector<std::string>&from = covered ? pattern.on : pattern.off,
  &to = covered ? pattern.off : pattern.on;
  std::erase(from, region);
  if (std::ranges::find(to, region) == to.end()) to.push_back(region);
}

void addMark(KitDesign& design, const GarmentManifest& garments) {
  const std::vector<const GarmentSlot*> slots = garments.textSlots();
  if (slots.empty()) return;
  // Takes the first text slot without a mark. When each has one, the new mark shares the first
  // slot.
  const auto free = std::ranges::find_if(slots, [&](const GarmentSlot* slot) {
    return std::ranges::find(design.marks, slot->id, &KitMark::slot) == design.marks.end();
  });
  design.marks.push_back({.slot = (free == slots.end() ? slots.front() : *free)->id, .colour = lightInk});
}

std::string lowerFirst(std::string_view text) {
  std::string lowered(text);
  // Changes plain A to Z alone, so a name that starts with any other letter stays as it is.
  if (!lowered.empty() && lowered[0] >= 'A' && lowered[0] <= 'Z') lowered[0] += 'a' - 'A';
  return lowered;
}

std::string nameOfCopy(const KitDesign& design, bool ofPreset) {
  return ofPreset ? "My " + lowerFirst(design.name) : design.name + " copy";
}

}  // namespace pv::apparel
