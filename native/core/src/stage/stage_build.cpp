#include "pv/stage/stage_build.h"

#include "chunks.h"
#include "materials.h"
#include "pv/route/package_road.h"
#include "pv/stage/scene.h"
#include "pv/world/pack.h"

namespace pv {
namespace {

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
  stage.roadLine.surfaces = roadSurfaces(stage.look["experience"]["road"]["surfaces"]);
  stage.origin = road.origin;
  stage.physicalRoad = std::move(road.traversals);
  stage.notes.insert(stage.notes.end(), road.notes.begin(), road.notes.end());
}

template <typename Mesh>
void countTriangles(SceneData& stage, const std::vector<Mesh>& meshes) {
  for (const Mesh& mesh : meshes) stage.triangleCount += static_cast<std::uint64_t>(mesh.indices.count / 3);
}

}  // namespace

std::unique_ptr<SceneData> buildStage(std::string worldId, std::shared_ptr<const Pack> pack, Json look,
                                      Files&, const StageBuildOptions& options) {
  auto built = std::make_unique<SceneData>();
  SceneData& stage = *built;
  stage.worldId = std::move(worldId);
  stage.look = std::move(look);
  stage.pack = std::move(pack);
  if (jsonStringOr(stage.pack->meta["tier"], "high") == "low") stage.tier = "low";

  report(options, "Building terrain…");
  readChunks(stage);
  layRoad(stage, options);

  report(options, "Loading ground textures…");
  stage.materials = readMaterials(stage.look, stage.cobbleMeshes.empty() ? Cobbles::none : Cobbles::present);
  if (!stage.environment.present) stage.materials.skyPanorama = skyPanorama(stage.look);

  countTriangles(stage, stage.backdropTiles);
  countTriangles(stage, stage.ribbonTiles);
  countTriangles(stage, stage.roadMeshes);
  countTriangles(stage, stage.shoulderMeshes);
  countTriangles(stage, stage.cobbleMeshes);
  return built;
}

}  // namespace pv
