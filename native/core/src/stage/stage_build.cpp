/*
 * Builds one complete scene from a package, a look and a set of options. buildStage owns the
 * SceneData and passes it by reference from step to step, so each step can rely on what earlier
 * ones left there: the environment decides what is planted, and the sort needs the card batches.
 * The options switch whole steps on or off. Whatever had to be left out is gathered as text in the
 * notes.
 */
#include "pv/stage/stage_build.h"

#include <algorithm>

#include "cards.h"
#include "chunks.h"
#include "ground_art.h"
#include "materials.h"
#include "models.h"
#include "pv/route/package_road.h"
#include "pv/stage/scene.h"
#include "pv/world/pack.h"
#include "water.h"
#include "wildlife.h"

namespace pv {
namespace {

// The callback is optional; without one the texts are dropped.
void report(const StageBuildOptions& options, const char* text) {
  if (options.progress) options.progress(text);
}

void layRoad(SceneData& stage, const StageBuildOptions& options) {
  const Json route = stage.pack->json("route");
  stage.refLat = route["refLat"].asNumber();
  stage.refLon = route["refLon"].asNumber();
  PackageRoad road =
      buildPackageRoad(*stage.pack, route, options.physicalRoads ? PhysicalRoads::use : PhysicalRoads::ignore,
                       roadMeshCentre(*stage.pack));
  stage.roadLine = std::move(road.line);
  // The surfaces come from the look, not the package. They are set after the line is moved in,
  // because the move would overwrite them.
  stage.roadLine.surfaces = roadSurfaces(stage.look["experience"]["road"]["surfaces"]);
  stage.origin = road.origin;
  stage.physicalRoad = std::move(road.traversals);
  stage.notes.insert(stage.notes.end(), road.notes.begin(), road.notes.end());
}

// Adds to the running count instead of setting it, so a second call would count everything twice.
// Structures are not in these lists; readStructures adds theirs.
void countTriangles(SceneData& stage) {
  const auto add = [&](const auto& meshes) {
    for (const auto& mesh : meshes) stage.triangleCount += static_cast<std::uint64_t>(mesh.indices.count / 3);
  };
  add(stage.backdropTiles);
  add(stage.ribbonTiles);
  add(stage.roadMeshes);
  add(stage.shoulderMeshes);
  add(stage.cobbleMeshes);
  add(stage.waterMeshes);
}

void readStructures(SceneData& stage, const StageBuildOptions& options) {
  // An empty format is noted only when the package does hold the section, so a package without
  // such structures adds no note.
  const auto add = [&](auto& into, auto read, const char* section) {
    into = read(*stage.pack);
    for (const StructureMesh& mesh : into.meshes) stage.triangleCount += mesh.indices.size() / 3;
    if (into.format.empty() && stage.pack->find(section))
      stage.notes.push_back(std::string(section) + " was left out: its meta section is of no known form");
  };
  if (options.bridges) add(stage.bridges, readBridges, "bridges/boxes");
  if (options.venue) add(stage.venue, readVenue, "venue/boxes");
}

}  // namespace

// The order of the steps is what progress texts, counters and the order of batches follow.
std::unique_ptr<SceneData> buildStage(std::string worldId, std::shared_ptr<const Pack> pack, Json look,
                                      Files& files, const StageBuildOptions& options) {
  auto built = std::make_unique<SceneData>();
  SceneData& stage = *built;
  stage.worldId = std::move(worldId);
  stage.look = std::move(look);
  stage.pack = std::move(pack);
  // Only the exact word "low" changes the tier; a package that names none counts as "high".
  if (jsonStringOr(stage.pack->meta["tier"], "high") == "low") stage.tier = "low";
  if (options.environment) readEnvironment(stage);
  const Environment& environment = stage.environment;

  report(options, "Building terrain…");
  readChunks(stage);
  layRoad(stage, options);
  // A present environment takes the place of both the ground art and, further down, the sky
  // panorama.
  if (!environment.present) stage.groundArt = readGroundArt(*stage.pack, stage.look, options, stage.notes);

  report(options, "Loading ground textures…");
  stage.materials = readMaterials(stage.look, stage.cobbleMeshes.empty() ? Cobbles::none : Cobbles::present);
  if (!environment.present) stage.materials.skyPanorama = skyPanorama(stage.look);

  report(options, "Planting the forest…");
  if (!environment.hidesForest) plantForest(stage, files);
  report(options, "Growing the meadow…");
  if (!environment.hidesMeadow) plantMeadow(stage, files);
  report(options, "Placing the scenery…");
  if (!environment.hidesScenery) placeScenery(stage, files);
  // Batches without a bucket count as -1 and so go ahead of bucket 0. Within a bucket the stable
  // sort keeps the order of planting: forest, meadow, scenery.
  std::ranges::stable_sort(stage.cardBatches, {},
                           [](const CardBatch& batch) { return batch.bucket.value_or(-1); });

  readWater(stage);
  if (options.animals) readWildlife(stage, files);
  stage.forestField = readForestField(*stage.pack, stage.notes);
  countTriangles(stage);
  readStructures(stage, options);

  if (options.models) {
    report(options, "Scattering the undergrowth…");
    placeModels(stage, files);
  }
  return built;
}

}  // namespace pv
