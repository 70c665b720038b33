/*
 * Gathers the colours, scales and pictures with which the ground is drawn from the pack and the
 * look's settings. A painted ground map comes first and sets mode 1; failing that, the settings
 * for a far forest's canopy may set mode 2. Otherwise the result keeps its defaults. Both modes
 * fill the same rows with different meanings, so whoever reads them must look at the mode first.
 */
#include "ground_art.h"

#include "look_values.h"
#include "mesh_sections.h"
#include "pv/stage/stage_build.h"
#include "pv/world/pack.h"

namespace pv {
namespace {

constexpr std::string_view canopyPhotograph = "/textures/scenic/canopy_tile_1k.jpg";
constexpr float canopyTileM = 96;

// Smaller maps colour nothing worth seeing.
constexpr std::int32_t smallestMap = 4;

void takeColours(GroundArt& art, const Json& look) {
  const Json detail = look["detail"], floor = look["floor"], trees = look["trees"], means = look["means"];
  art.canopyTile = jsonStringOr(look["canopy"]["tile"], canopyPhotograph);
  // The first number repeats the mode. The tile's size goes in as its reciprocal, 1 / 96 by
  // default, to turn metres into tiles by multiplying.
  art.rows.artP = {1, detail["ground"].numberOr(0.75f), 1 / positiveOr(look["canopy"]["tileM"], canopyTileM),
                   detail["forest"].numberOr(0.95f)};
  art.rows.artFloor =
      with(jsonColor(floor["color"], {0.115f, 0.088f, 0.055f}), floor["amount"].numberOr(0.55f));
  art.rows.artRock = with(jsonColor(look["rock"], {0.3f, 0.28f, 0.26f}), 0.85f);
  art.rows.artSoil = with(jsonColor(look["soil"]["color"], {0.215f, 0.185f, 0.14f}), 1);
  art.rows.artVerge = with(jsonColor(look["verge"], {0.19f, 0.22f, 0.08f}), 1);
  art.rows.artCool = with(jsonColor(trees["cool"], {1, 1, 1}), trees["desat"].numberOr(0));
  art.rows.artWarm = with(jsonColor(trees["warm"], {1, 1, 1}), trees["foot"].numberOr(1));
  art.broadleafTint = jsonColor(trees["broadleaf"], {1, 1, 1});
  art.coniferTint = jsonColor(trees["conifer"], {1, 1, 1});
  std::size_t row = 0;
  // The position in this list is the index into artMean, so reordering the names would give
  // materials each other's mean colours.
  for (const char* photo : {"grass", "rock", "dirt", "scree", "canopy", "verge", "soil", "litter"}) {
    art.rows.artMean[row++] = with(jsonColor(means[photo], {0.2f, 0.2f, 0.2f}), 0);
  }
}

}  // namespace

GroundArt readGroundArt(const Pack& pack, const Json& look, const StageBuildOptions& options,
                        std::vector<std::string>& notes) {
  GroundArt art;
  if (options.art && look["art"]) {
    const auto map = pictureView(pack, "art/ground", "W", "H", notes);
    if (map && map->width >= smallestMap && map->height >= smallestMap) {
      // Looked up without a test, because the map was just read under this same name.
      const Json& entry = pack.find("art/ground")->entry;
      const float cell = positiveOr(entry["cell"], 16);
      art.mode = 1;
      art.groundMap = *map;
      // Origin, then the reciprocal of the extent: 512 cells of 16 m span 8192 m, so a place's
      // offset times 1 / 8192 runs from 0 to 1 across the map.
      art.art = {entry["x0"].numberOr(0), entry["z0"].numberOr(0),
                 1 / (static_cast<float>(map->width) * cell), 1 / (static_cast<float>(map->height) * cell)};
      takeColours(art, look["art"]);
      return art;
    }
  }

  const Json canopy = look["experience"]["forest"]["canopy"];
  const bool cover = options.farForest == "cover";
  // Also reached when a map was wanted but is absent or too small. A canopy with its floor
  // switched on is left out.
  if ((cover || options.farForest == "web") && canopy && !isOn(canopy["floor"])) {
    art.mode = 2;
    art.canopyTile = jsonStringOr(canopy["tile"], canopyPhotograph);
    art.rows.artP = {2, cover ? 1.0f : 0.0f, 1 / positiveOr(canopy["tileM"], canopyTileM), 0};
    art.rows.artFloor = with(jsonColor(canopy["tint"], {1, 1, 1}), 0);
    art.rows.artRock = with(jsonColor(canopy["macro"], {0.11f, 0.17f, 0.07f}), 0);
  }
  return art;
}

}  // namespace pv
