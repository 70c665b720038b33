#pragma once
#include <array>
#include <cstdint>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "pv/apparel/pattern_kinds.h"
#include "pv/math/vector.h"

namespace pv::apparel {

// What the rider's clothes can show: the regions that can be coloured, the places for texts, the patterns.
// Read from garment-map.json beside the rider's model. Lengths are metres in garment space: the rider stands
// upright with hanging arms, x to the right, y up, z ahead.

struct GarmentGroup {
  std::string id, title;
};

struct GarmentRegion {
  std::string id, title, group;
  std::string via = "map";             // "repaint": by recolouring the model's own picture; no patterns
  std::optional<std::string> inherit;  // whose colour and pattern it follows unless the design has its own
  double tone = 0;                     // of the inherited colour: lighter above 0, darker below
  bool trim = false;                   // never follows in a pattern
  std::optional<std::uint32_t> defaultColour;
  std::string fabric = "smooth";
  double rough = 0.65, sheen = 0.3;
  std::optional<std::string> part;
  std::map<std::string, std::string> skinUnless;  // bare skin unless all these variants are chosen
};

// A place for a text on one side of the body.
struct GarmentSlot {
  std::string id, title;
  std::vector<std::string> kinds = {"text"};
  std::vector<std::string> regions;  // where it may be printed
  float3 origin, across, up, out;
  double room = 0.2;     // its width
  double capMax = 0.06;  // of the letters' height
  bool offered = true;   // in the kit studio
};

struct GarmentVariant {
  std::string id;
  std::vector<std::string> values;
  std::string defaultValue;
};

struct TorsoSpace {
  std::array<double, 2> height = {0.06, 0.71}, depth = {-0.14, 0.16};
  double halfWidth = 0.21;
  double front = -0.03;
  double chestHeight = 0.455;
  double armX = 0.2, armRadius = 0.055;  // of a hanging arm, for regions whose part is "arm"

  double span() const { return std::max(height[1] - height[0], 0.05); }
};

// How one design looks on the garments of one manifest.
struct ResolvedKit {
  struct Fill {
    enum Mode { colour, skin, unpainted } mode = colour;
    std::uint32_t rgb = 0;
    std::string source = {};  // the region whose colour in the design this is; "": none
  };
  struct Mark {
    GarmentSlot slot;
    std::string text;
    std::uint32_t colour = 0;
    double height = 0;                // of the capitals, metres
    double offsetX = 0, offsetY = 0;  // metres
  };
  static constexpr std::size_t mostMarks = 4;

  std::string mapVersion;
  std::map<std::string, Fill> fills;  // every region
  std::set<std::string> patternRegions;
  PatternKind::Code pattern = PatternKind::solid;
  std::vector<std::uint32_t> patternColours;   // two when there is a pattern
  std::array<double, 4> patternGeometry = {};  // what they mean depends on the pattern; see compose.cpp
  std::vector<Mark> marks;
  std::map<std::string, std::string> variants;  // every one
  std::vector<std::string> notes;               // what the design asks for and these garments can't show
};

struct GarmentManifest {
  std::string mapVersion;
  std::vector<GarmentGroup> groups;
  std::vector<GarmentRegion> regions;
  std::vector<GarmentSlot> slots;
  std::vector<GarmentVariant> variants;
  std::vector<std::string> fields;                           // what the map measures
  std::map<std::string, std::vector<std::string>> patterns;  // kinds that suit it, with what they need here
  std::vector<std::string> panels;                           // the region of each panel of the texture
  TorsoSpace torso;

  const GarmentRegion* findRegion(std::string_view id) const;
  const GarmentSlot* findSlot(std::string_view id) const;

  ResolvedKit resolve(const KitDesign& design) const;

  // --- for the kit studio ---
  std::vector<const PatternKind*> offeredPatternKinds() const;
  std::vector<const GarmentSlot*> textSlots() const;
  std::vector<const GarmentRegion*> paintableRegions(std::string_view group, const ResolvedKit& kit) const;
  bool coloursOnly() const { return mapVersion == "legacy"; }
};

std::optional<GarmentManifest> readGarmentManifest(const JsonValue& document);
std::optional<GarmentManifest> parseGarmentManifest(std::string_view text);
// Five garments in one colour each, for a rider's model without a garment map.
const GarmentManifest& legacyGarmentManifest();

// What may be printed: visible characters, at most so many. Names of designs go through it too.
inline constexpr int longestMarkText = 18;
std::string cleanMarkText(std::string_view text);
int markTextLength(std::string_view text);  // as it counts them: an accent belongs to the letter before it

}  // namespace pv::apparel
