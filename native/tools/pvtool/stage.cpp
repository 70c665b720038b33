/*
 * Builds the scene of a road, prints what is in it and, with --obj, writes its meshes as a model.
 * stageCommand opens the road and picks one of three ways: a world's folder gets the full stage, a
 * GPX file a stage from a look file, and anything else only its road line. Start, finish, climbs
 * and birds are added after that if --gates asks for them, so that they are counted and written
 * too.
 */
#include "pv/stage/stage_build.h"

#include <cstdio>
#include <stdexcept>

#include "platform/clock.h"
#include "platform/folders.h"
#include "pv/base/file.h"
#include "pv/route/route_document.h"
#include "pv/stage/birds.h"
#include "pv/stage/gates.h"
#include "pv/stage/road_stage.h"
#include "pv/stage/scene.h"
#include "pv/world/files.h"
#include "pv/world/pack.h"
#include "road.h"
#include "shared/command.h"
#include "shared/obj_writer.h"

namespace {

// A world lies in CONTENT/worlds/ID; the rest of the content is found from there.
std::unique_ptr<pv::SceneData> buildWorld(const std::string& folder, const Road& road,
                                          pv::StageBuildOptions options) {
  const double start = platform::nowSeconds();
  double last = start;
  std::string step;
  // A call names the step that begins, so the time printed belongs to the step before it.
  options.progress = [&](const std::string& text) {
    const double now = platform::nowSeconds();
    if (!step.empty()) std::printf("%6.0f ms  %s\n", (now - last) * 1000, step.c_str());
    step = text;
    last = now;
  };
  // From CONTENT/worlds/ID, two steps up lead to CONTENT, and the last part is the world's name.
  pv::FolderFiles files(pv::parentFolder(pv::parentFolder(folder)));
  auto stage = pv::buildStage(pv::fileName(folder), road.pack,
                              pv::readJsonFile(pv::joinPath(folder, "look.json")), files, options);
  // No step follows the last one, so this call prints it and sets last to the end, which the total
  // below needs.
  options.progress("");
  std::printf("%6.0f ms  in all\n", (last - start) * 1000);
  return stage;
}

std::unique_ptr<pv::SceneData> buildImported(const pv::ImportedRoute& route, const std::string& lookFile) {
  const pv::Json look = pv::readJsonFile(lookFile);
  if (!look) throw std::runtime_error("cannot read " + lookFile);
  // No progress is wanted here, but the builder still gets a clock.
  return pv::buildRouteStage(route, look, {.progress = {}, .seconds = platform::nowSeconds});
}

// What a ride puts up: the climbs of the document, on the road as it was built.
void buildFurniture(pv::SceneData& scene, const pv::RouteDocument& route) {
  // The built line may differ in length from the document. If the document says 10000 m and the
  // line has 10100, the scale is 1.01 and a climb at 5000 m moves to 5050. A document without a
  // length leaves distances as they are.
  const double scale = route.totalDistance > 0 ? scene.roadLine.length() / route.totalDistance : 1;
  pv::GateOptions options;
  options.withStart = options.withFinish = true;
  for (const pv::Climb& climb : route.climbs) {
    options.climbs.push_back(
        {static_cast<float>(climb.startDistance * scale), static_cast<float>(climb.summitDistance * scale)});
  }
  pv::buildGates(scene, options);
  // The birds get the same scaled climbs as the gates, so this comes after the list is filled.
  pv::buildBirds(scene, options.climbs);
}

void print(const pv::SceneData& scene) {
  std::printf("%llu triangles, %zu card batches, %zu model batches, %zu gates, %zu birds\n",
              static_cast<unsigned long long>(scene.triangleCount), scene.cardBatches.size(),
              scene.modelBatches.size(), scene.gateMeshes.size(), scene.birds.size());
  for (const auto& [name, count] : scene.statistics) std::printf("%8d  %s\n", count, name.c_str());
  for (const std::string& card : scene.missingCards) std::printf("no card: %s\n", card.c_str());
  for (const std::string& note : scene.notes) std::printf("note: %s\n", note.c_str());
}

// Holds the backdrop, ribbons, gates, birds, roads and shoulders; card and model batches are left
// out.
bool writeModel(const pv::SceneData& scene, const std::string& path) {
  tools::ObjWriter model(scene.origin);
  for (const auto* meshes :
       {&scene.backdropTiles, &scene.ribbonTiles, &scene.gateMeshes, &scene.birdMeshes}) {
    for (const pv::TileMesh& mesh : *meshes) model.add(mesh);
  }
  for (const pv::RoadMesh& mesh : scene.roadMeshes) model.add(mesh, "road");
  for (const pv::RoadMesh& mesh : scene.shoulderMeshes) model.add(mesh, "shoulder");
  return model.write(path);
}

}  // namespace

int stageCommand(tools::Arguments& arguments) {
  const auto obj = arguments.option("--obj");
  const bool gates = arguments.flag("--gates");
  // The default look lies beside the program and is read only for a GPX file.
  const std::string look =
      arguments.option("--look").value_or(pv::joinPath(platform::exeDir(), "looks/gpx-ribbon.json"));
  pv::StageBuildOptions options;
  options.models = !arguments.flag("--no-models");
  options.art = !arguments.flag("--no-art");
  options.physicalRoads = !arguments.flag("--no-physical-roads");
  const bool low = arguments.flag("--low");
  std::string path = arguments.next().value_or("");
  // buildWorld takes the world's name from the last part of the path, which a closing slash would
  // leave empty.
  if (path.ends_with('/')) path.pop_back();
  try {
    const Road road = openRoad(path);
    std::unique_ptr<pv::SceneData> scene;
    // A pack alone is not enough: a package opened by itself has no folder with look.json, so it
    // takes the last branch.
    if (road.pack && pv::isFolder(path)) {
      // openRoad has opened the package of pass 0; the one of pass 1 is merged into it before the
      // stage is built from the pack.
      if (low) road.pack->mergeLow(*pv::Pack::open(packageInFolder(path, 1)));
      scene = buildWorld(path, road, options);
    } else if (road.imported) {
      scene = buildImported(*road.imported, look);
    } else {
      // Only the line, origin, traversals and notes are carried over, so the model has no road
      // meshes here.
      scene = std::make_unique<pv::SceneData>();
      scene->roadLine = road.road.line;
      scene->origin = road.road.origin;
      scene->physicalRoad = road.road.traversals;
      scene->notes = road.road.notes;
    }
    if (gates) buildFurniture(*scene, pv::readRouteDocument(road.document));
    print(*scene);
    // The only way to success; a failed write and an exception both end at the 1 below.
    if (!obj || writeModel(*scene, *obj)) return 0;
    std::fprintf(stderr, "cannot write %s\n", obj->c_str());
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
  }
  return 1;
}
