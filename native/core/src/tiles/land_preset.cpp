/*
 * Keeps a fixed table of landscape presets, built at the first call, and finds one by its id.
 */
#include "pv/tiles/land_preset.h"

#include <algorithm>

namespace pv::tile {

const std::vector<LandPreset>& landPresets() {
  static const std::vector<LandPreset> presets = {
      {"temperate", "Temperate forest", "choestoe-coherent", "temperate", 34.8, 1700, 2300, 35, 42, 0.72},
      {"alpine", "Alpine", "loveland-base", "alpine", 39.7, 1500, 1950, 32, 38, 0.55},
      {"desert", "Desert", "sand-base", "desert", -23.5, 0, 99999, 0, 99, 0},
      {"moorland", "Moorland", "angliru-base", "upland", 43.1, 650, 1450, 30, 40, 0.45}};
  return presets;
}

// An unknown id gives the first entry, so the order of the table matters. The reference stays
// valid, as the table is static and const.
const LandPreset& findLandPreset(std::string_view id) {
  const auto& presets = landPresets();
  const auto found =
      std::find_if(presets.begin(), presets.end(), [&](const LandPreset& preset) { return preset.id == id; });
  return found == presets.end() ? presets.front() : *found;
}

}  // namespace pv::tile
