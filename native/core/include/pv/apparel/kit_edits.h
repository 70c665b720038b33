#pragma once
#include <cstdint>
#include <string>
#include <string_view>

#include "pv/apparel/garment_manifest.h"
#include "pv/apparel/kit_design.h"

namespace pv::apparel {

// What a rider does to a design. What a change doesn't concern stays as it was, so that it is undone by the
// change back.

// Below 0: the region has no colour of its own any more.
void setRegionColour(KitDesign& design, const std::string& region, std::int32_t colour);

// A pattern that is new to the design begins on the jersey, with its standard values. "solid" only rests the
// pattern that is there.
void choosePattern(KitDesign& design, const PatternKind& kind, const GarmentManifest& garments);
// These three need a pattern.
void setPatternColour(KitDesign& design, std::size_t index, std::uint32_t colour);
void setPatternParam(KitDesign& design, const std::string& key, std::int32_t value);
void togglePatternRegion(KitDesign& design, const std::string& region, bool covered);

// A new line without words yet, in the first of the offered slots that is still free.
void addMark(KitDesign& design, const GarmentManifest& garments);

std::string lowerFirst(std::string_view text);                   // "Navy" becomes "navy"
std::string nameOfCopy(const KitDesign& design, bool ofPreset);  // "My navy", "Sunday copy"

}  // namespace pv::apparel
