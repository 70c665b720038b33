#pragma once
#include <string>
#include <string_view>
#include <vector>

namespace pv::tile {

// What kind of land a tile is: where forest grows, where rock shows, how it is coloured.
struct LandPreset {
  std::string id;                        // in a tile's document
  std::string label;                     // for the rider
  std::string look;                      // of a world made from it
  std::string landClass;                 // "temperate", "alpine", "desert" or "upland"
  double latitude = 0;                   // degrees
  double treeLine = 0, rockLine = 0;     // metres: the end of the forest, the begin of bare rock
  double treeSlope = 0, grassSlope = 0;  // degrees: the steepest with forest, with grass
  double forest = 0;                     // share of the land that could have it

  bool isDesert() const { return landClass == "desert"; }
};

const std::vector<LandPreset>& landPresets();
const LandPreset& findLandPreset(std::string_view id);  // the first one when there is no such id

}  // namespace pv::tile
