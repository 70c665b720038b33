/*
 * Supplies the built-in kit designs and translates between a design and the older list of five
 * colours. Colours are 0xRRGGBB values keyed by region id, and a region without an entry is left
 * for the garment's manifest to settle. The presets and the coach design are built once and shared
 * as constants, while tour jerseys and converted designs are new values that the caller owns. Code
 * that needs a single colour goes through designColour, where a negative number means that none is
 * set.
 */
#include "pv/apparel/kit_design.h"

#include <algorithm>
#include <array>
#include <utility>

namespace pv::apparel {
namespace {

using Colours = std::map<std::string, std::uint32_t>;
using Params = std::map<std::string, std::int32_t>;

// The height is in thousandths of the torso span, so 52 asks for 0.052 of it before the slot's
// limits apply. The position isn't set here and keeps its default.
KitMark textMark(std::string slot, std::string text, std::uint32_t colour, std::int32_t height) {
  return {.slot = std::move(slot), .text = std::move(text), .colour = colour, .height = height};
}

// The off list stays at its default, so these patterns are limited only by what they name in on
// and by what inherits from it.
KitPattern makePattern(std::string kind, std::vector<std::string> on, std::vector<std::uint32_t> colours,
                       Params params) {
  return {.kind = std::move(kind),
          .on = std::move(on),
          .colours = std::move(colours),
          .params = std::move(params)};
}

// Variants aren't set, so a design made here leaves the cut to each garment's defaults.
KitDesign makeDesign(std::string name, Colours colours, std::optional<KitPattern> pattern = {},
                     std::vector<KitMark> marks = {}) {
  return {.name = std::move(name),
          .colours = std::move(colours),
          .pattern = std::move(pattern),
          .marks = std::move(marks)};
}

// Region ids, slot ids and pattern kinds are plain strings that the compiler can't check. A
// misspelt one doesn't fail: when the kit is resolved it is left out and shows up in the notes.
std::vector<KitPreset> makePresets() {
  // Shared by the two band presets. Regions that inherit from one of these take the band too,
  // unless they are trim.
  const std::vector<std::string> trunk = {"jersey.front", "jersey.back", "jersey.sides", "jersey.sleeves"};
  // Most pattern numbers are thousandths: in chalk-band, pos 588 and width 131 put the band 0.588
  // of the span above the torso's lower height and make it 0.131 of the span wide. The angle is in
  // degrees, while axis and seed are passed on as they are. A pattern with a single colour gets
  // the body colour as its second.
  return {
      {"navy", makeDesign("Navy", {{"jersey.body", 0x13264A},
                                   {"jersey.sides", 0x1E3B6B},
                                   {"jersey.cuffs", 0x0C1830},
                                   {"jersey.collar", 0x0C1830},
                                   {"bibs.body", 0x0C0D10}})},
      {"chalk-band", makeDesign("Chalk band",
                                {{"jersey.body", 0xE8E4DA},
                                 {"jersey.sides", 0xD9D4C8},
                                 {"jersey.cuffs", 0x7A1E2C},
                                 {"jersey.collar", 0x18294A},
                                 {"jersey.zipper", 0xCFCABD},
                                 {"jersey.hem", 0x18294A},
                                 {"bibs.body", 0x121722},
                                 {"bibs.grippers", 0x7A1E2C}},
                                makePattern("band", trunk, {0x7A1E2C, 0x18294A},
                                            {{"pos", 588}, {"width", 131}, {"pin", 14}}))},
      {"ember-split", makeDesign("Ember split",
                                 {{"jersey.body", 0xD8461C},
                                  {"jersey.sides", 0xC23C15},
                                  {"jersey.cuffs", 0xEFE7D6},
                                  {"jersey.collar", 0x23262B},
                                  {"jersey.hem", 0x23262B},
                                  {"jersey.zipper", 0x23262B},
                                  {"bibs.body", 0x101113},
                                  {"bibs.grippers", 0xD8461C}},
                                 makePattern("diagonal", {"jersey.body"}, {0x23262B, 0xEFE7D6},
                                             {{"offset", -56}, {"angle", 31}, {"stripe", 14}}))},
      {"dusk-fade", makeDesign("Dusk fade",
                               {{"jersey.body", 0x1C8E93},
                                {"jersey.sides", 0x1C8E93},
                                {"jersey.collar", 0x14111F},
                                {"jersey.cuffs", 0x14111F},
                                {"jersey.hem", 0x14111F},
                                {"jersey.zipper", 0x14111F},
                                {"bibs.body", 0x0F0E16},
                                {"bibs.grippers", 0x14111F}},
                               makePattern("gradient", {"jersey.body"}, {0x2A1A52},
                                           {{"from", 275}, {"to", 843}, {"axis", 1}}))},
      {"facet",
       makeDesign("Facet",
                  {{"jersey.body", 0x1D4A39},
                   {"jersey.sides", 0x173B2D},
                   {"jersey.cuffs", 0xDCCDA6},
                   {"jersey.collar", 0x12301F},
                   {"jersey.hem", 0x12301F},
                   {"jersey.zipper", 0x12301F},
                   {"bibs.body", 0x0D0F0E},
                   {"bibs.grippers", 0x1D4A39}},
                  makePattern("geometric", {"jersey.shoulders", "jersey.sleeves"}, {0x2F7E58, 0xDCCDA6},
                              {{"cell", 52}, {"from", 588}, {"to", 922}, {"seed", 7}}))},
      {"house",
       makeDesign("Pelvantir",
                  {{"jersey.body", 0x191C21},
                   {"jersey.sides", 0x23272E},
                   {"jersey.cuffs", 0xFFB694},
                   {"jersey.collar", 0x101216},
                   {"jersey.zipper", 0xFFB694},
                   {"bibs.body", 0x0D0E10},
                   {"bibs.grippers", 0x17191D}},
                  makePattern("band", trunk, {0xFFB694, 0xADC8F5}, {{"pos", 463}, {"width", 23}, {"pin", 9}}),
                  {textMark("chest", "PELVANTIR", 0xF1EEE8, 52), textMark("back", "PELVANTIR", 0xF1EEE8, 59),
                   textMark("leg.left", "PELVANTIR", 0xDEE2ED, 56),
                   textMark("leg.right", "PELVANTIR", 0xDEE2ED, 56)})}};
}

// Kept out of kitPresets, so a list made from the presets doesn't show it; findKitPreset still
// finds it by id.
KitDesign makeCoachDesign() {
  constexpr std::uint32_t sky = 0xADC8F5, ink = 0x0F141B, peach = 0xFFB694, pale = 0xDEE2ED;
  // The sleeves aren't named for the band, unlike in the band presets, so they take it only if the
  // garment lets them inherit from a region that is named.
  return makeDesign("Pelvantir coach",
                    {{"jersey.body", sky},
                     {"jersey.cuffs", ink},
                     {"jersey.collar", ink},
                     {"jersey.hem", ink},
                     {"jersey.zipper", ink},
                     {"bibs.body", ink},
                     {"bibs.grippers", sky},
                     {"gloves", ink},
                     {"helmet", peach},
                     {"shoes", pale},
                     {"bike", ink}},
                    makePattern("band", {"jersey.front", "jersey.back", "jersey.sides"}, {peach, ink},
                                {{"pos", 400}, {"width", 46}, {"pin", 12}}),
                    {textMark("seat", "COACH", pale, 128), textMark("back", "COACH", ink, 128),
                     textMark("chest", "COACH", ink, 62)});
}

// The order is the format of the list: entry i belongs to region i in both directions, so moving a
// name would swap colours in lists already written. The jersey must stay first because
// legacyColours patches entry 0.
constexpr std::array<const char*, 5> legacyRegions = {"jersey.body", "bibs.body", "helmet", "bike", "shoes"};
// Used when a design does dress the jersey but has no colour for its body or front.
constexpr std::int32_t jerseyWithoutBody = 0xC8470D;

}  // namespace

// Colours use 24 bits, so -1 can't clash with one. Callers must test for less than zero, since
// black is 0.
std::int32_t designColour(const KitDesign& design, const std::string& region) {
  const auto found = design.colours.find(region);
  return found == design.colours.end() ? -1 : static_cast<std::int32_t>(found->second);
}

const std::vector<KitPreset>& kitPresets() {
  // Built on the first call, which the language makes safe across threads, and kept until the
  // program ends. Pointers from findKitPreset therefore stay valid.
  static const std::vector<KitPreset> presets = makePresets();
  return presets;
}

const KitDesign& coachKitDesign() {
  static const KitDesign design = makeCoachDesign();
  return design;
}

const KitDesign* findKitPreset(std::string_view id) {
  for (const KitPreset& preset : kitPresets())
    if (preset.id == id) return &preset.design;
  // The coach id is tried last, so a preset with the same id would hide it. Other unknown ids give
  // null.
  return id == "coach" ? &coachKitDesign() : nullptr;
}

// Puts a race leader's jersey over the rest of the rider's kit. The base may be null and then only
// the bibs get a colour besides the jersey.
KitDesign tourJersey(std::string_view classification, const KitDesign* base) {
  struct Jersey {
    std::string_view classification;
    const char* name;
    std::uint32_t body, trim;
  };
  // The last row is the fallback and has to stay last, because the search below relies on its
  // place.
  static constexpr Jersey jerseys[] = {{"gc", "Leader's jersey", 0xF5C800, 0x1A1A1A},
                                       {"points", "Points jersey", 0x1E9B4B, 0xF4F2EE},
                                       {"kom", "Mountains jersey", 0xF6F4EF, 0xD7191C},
                                       {"", "Most combative", 0xC8102E, 0xF4F2EE}};
  // The search stops one short of the end, so a miss yields the last row instead of an invalid
  // pointer. "gc" finds the first row, while an unlisted word such as "youth" gives "Most
  // combative".
  const Jersey& jersey = *std::find_if(std::begin(jerseys), std::end(jerseys) - 1,
                                       [&](const Jersey& j) { return j.classification == classification; });

  KitDesign design = makeDesign(jersey.name, {});
  if (base) {
    // Only the colours are taken over; the base's pattern, marks and variants stay behind.
    design.colours = base->colours;
    // All old jersey colours must go, not just those set below, or the base's sides or sleeves
    // would show through the new jersey.
    std::erase_if(design.colours, [](const auto& colour) { return colour.first.starts_with("jersey."); });
  } else {
    design.colours["bibs.body"] = 0x111214;
  }
  for (const char* const trim : {"jersey.cuffs", "jersey.collar", "jersey.hem", "jersey.zipper"})
    design.colours[trim] = jersey.trim;
  design.colours["jersey.body"] = jersey.body;
  // Dots 0.3 of a cell in size, with cells of 0.08 of the torso span. Only the red is given, so
  // the second pattern colour becomes the jersey's own 0xF6F4EF.
  if (jersey.classification == "kom") {
    design.pattern = makePattern("dots", {"jersey.front", "jersey.back", "jersey.sides", "jersey.sleeves"},
                                 {jersey.trim}, {{"cell", 80}, {"dot", 300}});
  }
  return design;
}

// Always returns five entries, with -1 for a region that has no colour. Patterns, marks and the
// remaining regions have no place in this list and are lost.
std::vector<std::int32_t> legacyColours(const KitDesign& design) {
  std::vector<std::int32_t> colours;
  for (const char* const region : legacyRegions) colours.push_back(designColour(design, region));
  // The front stands in for the body in designs that colour the jersey part by part.
  if (colours[0] < 0) colours[0] = designColour(design, "jersey.front");
  const bool anyJersey =
      design.pattern || std::any_of(design.colours.begin(), design.colours.end(),
                                    [](const auto& colour) { return colour.first.starts_with("jersey."); });
  // A design with only jersey.cuffs gets 0xC8470D here, while one that doesn't touch the jersey
  // keeps -1.
  if (colours[0] < 0 && anyJersey) colours[0] = jerseyWithoutBody;
  return colours;
}

// A short list leaves the later regions unset and extra entries are ignored.
KitDesign designFromLegacyColours(std::span<const std::int32_t> colours, std::string name) {
  KitDesign design = makeDesign(std::move(name), {});
  for (std::size_t i = 0; i < std::min(colours.size(), legacyRegions.size()); ++i)
    if (colours[i] >= 0 && colours[i] <= 0xFFFFFF)
      design.colours[legacyRegions[i]] = static_cast<std::uint32_t>(colours[i]);
  return design;
}

}  // namespace pv::apparel
