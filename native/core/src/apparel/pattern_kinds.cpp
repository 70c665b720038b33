/*
 * Holds the table of pattern kinds with their parameters, finds a kind by its id, and reads a
 * parameter of a design's pattern within the limits of its kind. The stored pattern is left as it
 * is: limits and standard values are applied at each reading.
 */
#include "pv/apparel/pattern_kinds.h"

#include <algorithm>

namespace pv::apparel {

const std::vector<PatternKind>& patternKinds() {
  // Built at the first call and kept until the program ends, so pointers into it stay good.
  // Designs store the kind's id and the parameter keys as text, so changing one here cuts saved
  // designs off from it. The three numbers of a parameter are its least, most and standard value:
  // a band's "pos" runs from 150 to 900 and stands at 590.
  static const std::vector<PatternKind> kinds = {
      {PatternKind::solid, "solid", "Solid", {}, 0, {}},
      {PatternKind::band,
       "band",
       "Band",
       {"H"},
       2,
       {{"pos", "Height", 150, 900, 590, "‰H"},
        {"width", "Width", 15, 400, 130, "‰H"},
        {"pin", "Pinstripe gap", 0, 60, 0, "‰H"}}},
      {PatternKind::diagonal,
       "diagonal",
       "Diagonal",
       {"X", "H"},
       2,
       {{"offset", "Position", -900, 900, 0, "‰W"},
        {"angle", "Angle", 0, 180, 35, "°"},
        {"stripe", "Stripe", 0, 60, 0, "‰H"}}},
      {PatternKind::gradient,
       "gradient",
       "Gradient",
       {"H", "D"},
       1,
       {{"from", "Starts", 0, 1000, 250, "‰"},
        {"to", "Ends", 0, 1000, 850, "‰"},
        {"axis", "Front to back", 0, 1, 0, "n"}}},
      {PatternKind::split,
       "split",
       "Split",
       {"X"},
       2,
       {{"offset", "Position", -900, 900, 0, "‰W"}, {"stripe", "Stripe", 0, 60, 0, "‰H"}}},
      {PatternKind::geometric,
       "geometric",
       "Geometric",
       {"X", "H"},
       2,
       {{"cell", "Size", 15, 160, 52, "‰H"},
        {"from", "Fades in from", 0, 1000, 400, "‰"},
        {"to", "Full at", 0, 1000, 900, "‰"},
        {"seed", "Shuffle", 0, 31, 7, "n"}}},
      {PatternKind::dots,
       "dots",
       "Dots",
       {"X", "H"},
       1,
       {{"cell", "Spacing", 30, 200, 80, "‰H"}, {"dot", "Dot size", 80, 480, 300, "‰"}}}};
  return kinds;
}

// Answers null for an unknown id, which can occur because decoding a design accepts any string as
// the kind.
const PatternKind* findPatternKind(std::string_view id) {
  const std::vector<PatternKind>& kinds = patternKinds();
  const auto found =
      std::find_if(kinds.begin(), kinds.end(), [&](const PatternKind& kind) { return kind.id == id; });
  return found == kinds.end() ? nullptr : &*found;
}

double patternParam(const PatternKind& kind, const KitPattern& pattern, const std::string& key) {
  const auto set = pattern.params.find(key);
  const auto spec = std::find_if(kind.params.begin(), kind.params.end(),
                                 [&](const PatternParamSpec& param) { return param.key == key; });
  // A key the kind does not list has no limits: its stored value comes back as it is, or 0 if
  // there is none.
  if (spec == kind.params.end()) return set == pattern.params.end() ? 0 : set->second;
  // For a band's "width", a stored 900 reads as 400, and a missing one as 130.
  return std::clamp(set == pattern.params.end() ? spec->standard : set->second, spec->least, spec->most);
}

}  // namespace pv::apparel
