#include <cstdio>
#include <exception>

#include "pv/route/route_document.h"
#include "pv/stage/birds.h"
#include "pv/stage/gates.h"
#include "pv/stage/scene.h"
#include "road.h"
#include "shared/command.h"
#include "shared/obj_writer.h"

namespace {

// What a ride puts up: the climbs of the document, on the road as it was built.
void buildFurniture(pv::SceneData& scene, const pv::RouteDocument& route) {
  const double scale = route.totalDistance > 0 ? scene.roadLine.length() / route.totalDistance : 1;
  pv::GateOptions options;
  options.withStart = options.withFinish = true;
  for (const pv::Climb& climb : route.climbs) {
    options.climbs.push_back(
        {static_cast<float>(climb.startDistance * scale), static_cast<float>(climb.summitDistance * scale)});
  }
  pv::buildGates(scene, options);
  pv::buildBirds(scene, options.climbs);
}

}  // namespace

int stageCommand(tools::Arguments& arguments) {
  const auto obj = arguments.option("--obj");
  const bool gates = arguments.flag("--gates");
  try {
    const Road road = openRoad(arguments.next().value_or(""));
    pv::SceneData scene;
    scene.roadLine = road.road.line;
    scene.origin = road.road.origin;
    scene.physicalRoad = road.road.traversals;
    scene.notes = road.road.notes;
    if (gates) buildFurniture(scene, pv::readRouteDocument(road.document));

    tools::ObjWriter model(scene.origin);
    for (const pv::TileMesh& mesh : scene.gateMeshes) model.add(mesh);
    for (const pv::TileMesh& mesh : scene.birdMeshes) model.add(mesh);
    std::printf("%zu gates, %zu birds, %zu triangles\n", scene.gateMeshes.size(), scene.birds.size(),
                model.triangles());
    for (const std::string& note : scene.notes) std::printf("note: %s\n", note.c_str());
    if (obj && !model.write(*obj)) {
      std::fprintf(stderr, "cannot write %s\n", obj->c_str());
      return 1;
    }
    return 0;
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
  }
}
