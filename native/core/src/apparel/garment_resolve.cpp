/*
 * Checks a KitDesign against one garment's manifest and turns it into a ResolvedKit of plain
 * colours, numbers and regions. GarmentManifest::resolve passes one kit through four steps
 * (variants, fills, pattern, marks), and the fills read the variants settled before them. Choices
 * the garment doesn't know don't stop the work: they are left out and named in kit.notes as
 * "kind:value" strings. Regions can inherit from other regions, so colour and pattern cover are
 * found by walking that chain. The remaining queries tell which patterns, text slots and regions a
 * user can be offered.
 */
#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

#include "pv/apparel/garment_manifest.h"

namespace pv::apparel {
namespace {

// Also ends the walk when regions inherit from each other in a circle. Counting starts at 0, so
// the starting region and up to eight behind it are looked at.
constexpr int deepest = 8;  // of regions that follow each other
constexpr std::uint32_t white = 0xFFFFFF, grey = 0x808080;

template <typename List, typename Value>
bool holds(const List& list, const Value& value) {
  return std::find(list.begin(), list.end(), value) != list.end();
}

// With duplicate ids the first one wins. The pointer goes into the list itself, so it is valid
// only while that list is neither changed nor destroyed.
template <typename T>
const T* findById(const std::vector<T>& list, std::string_view id) {
  const auto found = std::find_if(list.begin(), list.end(), [&](const T& item) { return item.id == id; });
  return found == list.end() ? nullptr : &*found;
}

// A dark colour gets a little lighter where others get darker, or the trim would not show.
std::uint32_t toned(std::uint32_t colour, double tone) {
  const std::array<double, 3> channels = {(colour >> 16 & 255) / 255.0, (colour >> 8 & 255) / 255.0,
                                          (colour & 255) / 255.0};
  // Dark means that even the strongest channel is 63 or less, as 63 / 255 is 0.247 and 64 / 255 is
  // 0.251.
  const bool dark = *std::max_element(channels.begin(), channels.end()) < 0.25;
  std::uint32_t out = 0;
  for (const double x : channels) {
    // A positive tone moves towards white and a negative one towards black. With tone -0.5,
    // channel 128 becomes 64, but on a dark colour channel 0 rises by 0.16 * 0.5 = 0.08 and
    // becomes 20.
    const double changed = tone > 0 ? x + (1 - x) * tone : dark ? x + (1 - x) * -0.16 * tone : x * (1 + tone);
    // Clamping comes before rounding, so a tone beyond -1 to 1 can't spill into the neighbouring
    // channel.
    out = out << 8 | static_cast<std::uint32_t>(std::lround(std::clamp(changed, 0.0, 1.0) * 255));
  }
  return out;
}

// The source is the id of the region whose design colour was used, which may be further up the
// chain. It is empty when the colour is a manifest default.
struct RegionColour {
  std::uint32_t rgb = 0;
  std::string source;
};

std::optional<RegionColour> colourOf(const GarmentManifest& manifest, const KitDesign& design,
                                     const std::string& id, int depth = 0) {
  // A missing colour is negative, so black (0) still counts as chosen. A region's own colour is
  // used as it stands, without its tone.
  if (const std::int32_t own = designColour(design, id); own >= 0)
    return RegionColour{static_cast<std::uint32_t>(own), id};
  const GarmentRegion* const region = manifest.findRegion(id);
  if (!region) return std::nullopt;
  if (depth < deepest && region->inherit) {
    // What the followed region yields, even its default, goes before this region's own default.
    // Each region adds its tone on the way back, so tones along a chain build up.
    if (auto followed = colourOf(manifest, design, *region->inherit, depth + 1)) {
      if (region->tone != 0) followed->rgb = toned(followed->rgb, region->tone);
      return followed;
    }
  }
  if (region->defaultColour) return RegionColour{*region->defaultColour, ""};
  return std::nullopt;
}

// The nearest region named in either list decides, and off beats on for the same id. A region that
// inherits from jersey.body is thus covered when only jersey.body is on, unless it is off itself.
bool covers(const GarmentManifest& manifest, const KitPattern& pattern, const std::string& id,
            int depth = 0) {
  if (holds(pattern.off, id)) return false;
  if (holds(pattern.on, id)) return true;
  const GarmentRegion* const region = manifest.findRegion(id);
  // Trim takes the pattern only when it is listed by its own id, never through inheritance.
  if (!region || depth >= deepest || region->trim || !region->inherit) return false;
  return covers(manifest, pattern, *region->inherit, depth + 1);
}

void resolveVariants(const GarmentManifest& manifest, const KitDesign& design, ResolvedKit& kit) {
  const auto note = [&](const auto& choice) {
    kit.notes.push_back("variant:" + choice.first + "=" + choice.second);
  };
  for (const GarmentVariant& variant : manifest.variants) {
    const auto chosen = design.variants.find(variant.id);
    const bool known = chosen != design.variants.end() && holds(variant.values, chosen->second);
    // Every variant of the garment gets a value here, so later steps never have to look at the
    // design's own choices.
    kit.variants[variant.id] = known ? chosen->second : variant.defaultValue;
    if (!known && chosen != design.variants.end()) note(*chosen);
  }
  // Needs the loop above to be done: kit.variants then holds the garment's variants, and a choice
  // not among them belongs to some other garment.
  for (const auto& choice : design.variants)
    if (!kit.variants.contains(choice.first)) note(choice);
}

void resolveFills(const GarmentManifest& manifest, const KitDesign& design, ResolvedKit& kit) {
  for (const GarmentRegion& region : manifest.regions) {
    // One unmet condition is enough to make the region bare skin. With no conditions listed any_of
    // is false, so the region is always cloth.
    const bool skin =
        std::any_of(region.skinUnless.begin(), region.skinUnless.end(), [&](const auto& needed) {
          const auto chosen = kit.variants.find(needed.first);
          return chosen == kit.variants.end() || chosen->second != needed.second;
        });
    ResolvedKit::Fill& fill = kit.fills[region.id];
    // Skin is tested first, so a colour chosen for a region that this cut leaves bare has no
    // effect.
    if (skin) {
      fill = {ResolvedKit::Fill::skin, 0};
    } else if (auto colour = colourOf(manifest, design, region.id)) {
      fill = {ResolvedKit::Fill::colour, colour->rgb, std::move(colour->source)};
    } else if (region.via == "repaint") {
      fill = {ResolvedKit::Fill::unpainted, 0};
    } else {
      fill = {ResolvedKit::Fill::colour, grey};
    }
  }
  for (const auto& [id, colour] : design.colours)
    if (!manifest.findRegion(id)) kit.notes.push_back("region:" + id);
}

// The four numbers mean something different for each kind, so they can only be read together with
// kit.pattern. Lengths scale with the torso, which lets one design fit garments of other sizes.
std::array<double, 4> geometryOf(const PatternKind& kind, const KitPattern& pattern,
                                 const TorsoSpace& torso) {
  const double span = torso.span();
  // These parameters are thousandths: 588 becomes 0.588.
  const auto share = [&](const char* key) { return patternParam(kind, pattern, key) / 1000; };
  const auto cell = [&] { return std::max(share("cell") * span, 0.006); };
  switch (kind.code) {
    case PatternKind::band:
      return {torso.height[0] + share("pos") * span, share("width") * span, share("pin") * span, 0};
    case PatternKind::diagonal:
      return {share("offset") * torso.halfWidth,
              patternParam(kind, pattern, "angle") * std::numbers::pi / 180, share("stripe") * span,
              torso.chestHeight};
    // The end is kept at least 0.01 past the start, so the fade never has zero or negative length:
    // from 500 and to 400 give 0.5 and 0.51.
    case PatternKind::gradient:
      return {share("from"), std::max(share("from") + 0.01, share("to")), patternParam(kind, pattern, "axis"),
              0};
    case PatternKind::split:
      return {share("offset") * torso.halfWidth, 0, share("stripe") * span, 0};
    case PatternKind::geometric:
      return {cell(), share("from"), std::max(share("from") + 0.01, share("to")),
              patternParam(kind, pattern, "seed")};
    case PatternKind::dots:
      return {cell(), share("dot"), 0, 0};
    case PatternKind::solid:
      break;
  }
  return {};
}

void resolvePattern(const GarmentManifest& manifest, const KitDesign& design, ResolvedKit& kit) {
  if (!design.pattern || design.pattern->kind == "solid") return;
  const KitPattern& pattern = *design.pattern;
  const std::vector<const PatternKind*> offered = manifest.offeredPatternKinds();
  const PatternKind* const kind = findPatternKind(pattern.kind);
  // This compares addresses, so findPatternKind must return pointers into the same table that
  // offeredPatternKinds walks.
  if (!kind || !holds(offered, kind)) {
    kit.notes.push_back("pattern:" + pattern.kind);
    return;
  }
  kit.pattern = kind->code;
  for (const GarmentRegion& region : manifest.regions)
    if (region.via == "map" && covers(manifest, pattern, region.id)) kit.patternRegions.insert(region.id);
  for (const auto* const list : {&pattern.on, &pattern.off})
    for (const std::string& id : *list)
      if (!manifest.findRegion(id)) kit.notes.push_back("pattern-region:" + id);
  // The defaults are laid down first and up to two pattern colours then overwrite them in order.
  // The dusk-fade preset has the single colour 0x2A1A52, so its second becomes the body colour
  // 0x1C8E93.
  const std::int32_t body = designColour(design, "jersey.body");
  kit.patternColours = {white, body < 0 ? white : static_cast<std::uint32_t>(body)};
  std::copy_n(pattern.colours.begin(), std::min<std::size_t>(pattern.colours.size(), 2),
              kit.patternColours.begin());
  kit.patternGeometry = geometryOf(*kind, pattern, manifest.torso);
}

void resolveMarks(const GarmentManifest& manifest, const KitDesign& design, ResolvedKit& kit) {
  for (const KitMark& mark : design.marks) {
    const GarmentSlot* const slot = manifest.findSlot(mark.slot);
    if (!slot) {
      kit.notes.push_back("slot:" + mark.slot);
      continue;
    }
    if (mark.kind != "text" || !holds(slot->kinds, "text")) {
      kit.notes.push_back("mark-kind:" + mark.kind);
      continue;
    }
    std::string text = cleanMarkText(mark.text);
    // Blank texts, and marks past the limit, are dropped without a note.
    if (text.find_first_not_of(' ') == std::string::npos || kit.marks.size() == ResolvedKit::mostMarks)
      continue;
    // The lower limit is applied before the slot's capMax, so capMax wins if the two conflict.
    const double height = std::max(mark.height * manifest.torso.span() / 1000, 0.008);
    kit.marks.push_back({*slot, std::move(text), mark.colour, std::min(height, slot->capMax),
                         mark.x * slot->room / 1000, mark.y * slot->room / 1000});
  }
}

}  // namespace

const GarmentRegion* GarmentManifest::findRegion(std::string_view id) const {
  return findById(regions, id);
}

const GarmentSlot* GarmentManifest::findSlot(std::string_view id) const {
  return findById(slots, id);
}

ResolvedKit GarmentManifest::resolve(const KitDesign& design) const {
  ResolvedKit kit;
  kit.mapVersion = mapVersion;
  // Has to come before the fills: with kit.variants still empty, every region that has skinUnless
  // conditions would turn into skin.
  resolveVariants(*this, design, kit);
  resolveFills(*this, design, kit);
  resolvePattern(*this, design, kit);
  resolveMarks(*this, design, kit);
  return kit;
}

// A kind needs an entry in the manifest, and the garment's fields must include what that entry
// asks for as well as what the kind itself needs. An empty list of needs passes.
std::vector<const PatternKind*> GarmentManifest::offeredPatternKinds() const {
  const auto measured = [&](const auto& need) { return holds(fields, need); };
  std::vector<const PatternKind*> offered;
  for (const PatternKind& kind : patternKinds()) {
    const auto listed = patterns.find(kind.id);
    if (listed != patterns.end() && std::all_of(listed->second.begin(), listed->second.end(), measured) &&
        std::all_of(kind.needs.begin(), kind.needs.end(), measured)) {
      offered.push_back(&kind);
    }
  }
  return offered;
}

std::vector<const GarmentSlot*> GarmentManifest::textSlots() const {
  std::vector<const GarmentSlot*> out;
  // Only this list looks at slot.offered; resolveMarks doesn't, so a design can still carry text
  // in a slot that isn't offered.
  for (const GarmentSlot& slot : slots)
    if (slot.offered && holds(slot.kinds, "text")) out.push_back(&slot);
  return out;
}

std::vector<const GarmentRegion*> GarmentManifest::paintableRegions(std::string_view group,
                                                                    const ResolvedKit& kit) const {
  std::vector<const GarmentRegion*> out;
  for (const GarmentRegion& region : regions) {
    const auto fill = kit.fills.find(region.id);
    // A region without an entry in kit.fills counts as paintable.
    const bool skin = fill != kit.fills.end() && fill->second.mode == ResolvedKit::Fill::skin;
    if (region.group == group && !skin) out.push_back(&region);
  }
  return out;
}

}  // namespace pv::apparel
