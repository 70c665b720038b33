/*
 * Loads the meshes of far land, near land and road that the package's meta lists name, and appends
 * them to the stage. An entry without its key or number is skipped, and so is a mesh that does not
 * load, so the lists on the stage can be shorter than those in the package.
 */
#include "chunks.h"

#include "mesh_sections.h"
#include "pv/world/pack.h"

namespace pv {
namespace {

// Tile and key are pushed together and only after the mesh has loaded, so that backdropTiles and
// backdropKeys match index by index.
void readBackdrop(SceneData& stage) {
  const Pack& pack = *stage.pack;
  for (const Json& item : pack.meta["backdropTiles"].items()) {
    const auto key = item["key"].asString();
    if (!key) continue;
    const std::string prefix = "bt/" + *key;
    auto tile = loadTileMesh(pack, prefix, stage.notes);
    if (!tile) continue;
    const auto macro = pictureView(pack, prefix + "/macro", "width", "height", stage.notes);
    if (macro) tile->macro = *macro;
    stage.backdropTiles.push_back(std::move(*tile));
    stage.backdropKeys.push_back(*key);
  }
}

void readRibbon(SceneData& stage) {
  for (const Json& item : stage.pack->meta["ribbonChunks"].items()) {
    const auto number = item["i"].asInt();
    if (!number) continue;
    auto tile = loadTileMesh(*stage.pack, "rb/" + std::to_string(*number), stage.notes);
    if (tile) stage.ribbonTiles.push_back(std::move(*tile));
  }
}

void readRoad(SceneData& stage) {
  const Pack& pack = *stage.pack;
  for (const Json& item : pack.meta["roadChunks"].items()) {
    const auto number = item["i"].asInt();
    if (!number) continue;
    const std::string prefix = "rd/" + std::to_string(*number);
    const bool hasCobbles = pack.find(prefix + "/cobble/position");

    using LeadsOn = RoadMesh::LeadsOn;
    // Must be worked out before this chunk's road is pushed, because an empty list is what tells
    // the start from the finish. If the first and last chunks are marked "beyond" and the first
    // one loads, they get fromStart and fromFinish. The shoulder below takes the same value.
    const LeadsOn leadsOn = !item["beyond"].asBool().value_or(false) ? LeadsOn::no
                            : stage.roadMeshes.empty()               ? LeadsOn::fromStart
                                                                     : LeadsOn::fromFinish;
    auto road = loadRoadMesh(pack, prefix + "/road", stage.notes);
    if (road) road->leadsOn = leadsOn;
    if (road) stage.roadMeshes.push_back(*road);
    // Cobbles are loaded only onto a road that loaded; the shoulder does not depend on it.
    if (road && hasCobbles) {
      auto cobbles = loadCobbleMesh(pack, prefix + "/cobble", stage.notes);
      if (cobbles) stage.cobbleMeshes.push_back(std::move(*cobbles));
    }
    if (!pack.find(prefix + "/shoulder/position")) continue;  // a road may go without
    auto shoulder = loadRoadMesh(pack, prefix + "/shoulder", stage.notes);
    if (!shoulder) continue;
    shoulder->withoutCobble = !hasCobbles;
    shoulder->leadsOn = leadsOn;
    stage.shoulderMeshes.push_back(std::move(*shoulder));
  }
}

}  // namespace

void readChunks(SceneData& stage) {
  readBackdrop(stage);
  readRibbon(stage);
  readRoad(stage);
}

}  // namespace pv
