#pragma once
#include <cstdint>
#include <string_view>
#include <vector>

#include "pv/apparel/kit_design.h"

namespace pv::apparel {

// A number that the rider may set on a pattern.
struct PatternParamSpec {
  const char* key;
  const char* label;
  std::int32_t least, most, standard;
  const char* unit;  // "‰H" of the torso's height, "‰W" of half its width, "‰", "°", "n" a plain number
};

// A kind of pattern that this version can paint.
struct PatternKind {
  enum Code : std::int32_t { solid, band, diagonal, gradient, split, geometric, dots };
  Code code;
  const char* id;
  const char* label;
  std::vector<const char*> needs;  // what a garment map must measure for it
  std::int32_t colourCount;
  std::vector<PatternParamSpec> params;
};

const std::vector<PatternKind>& patternKinds();           // in the order shown
const PatternKind* findPatternKind(std::string_view id);  // null: none

// What a parameter counts as: the design's value within its range, else the standard one.
double patternParam(const PatternKind& kind, const KitPattern& pattern, const std::string& key);

}  // namespace pv::apparel
