#include <algorithm>
#include <cmath>
#include <numeric>

#include "renderer/layers/environment.h"
#include "renderer/passes/passes.h"

namespace pvw {

namespace {

constexpr float landBeyondRadius = 3200;  // metres: how far the strip's own limit of sight reaches

std::vector<std::size_t> drawingOrder(const std::vector<LandMesh>& meshes, const FrameContext& frame,
                                      bool nearest) {
  std::vector<std::size_t> order(meshes.size());
  std::iota(order.begin(), order.end(), std::size_t{0});
  if (!nearest) return order;
  const pv::FrameUniforms& f = frame.constants;
  const pv::float3 camera = {f.camPos.x + f.origin.x, f.camPos.y + f.origin.y, f.camPos.z + f.origin.z};
  std::vector<float> distance(meshes.size());
  for (std::size_t i = 0; i < meshes.size(); i++) {
    const pv::float3 away = meshes[i].centre - camera;
    distance[i] = pv::dot(away, away);
  }
  std::stable_sort(order.begin(), order.end(),
                   [&](std::size_t a, std::size_t b) { return distance[a] < distance[b]; });
  return order;
}

bool tooFar(const pv::CullRecord& cull, const pv::FrameUniforms& f) {
  return cull.on && cull.distanceTo(f.camPos.x + f.origin.x, f.camPos.z + f.origin.z) > landBeyondRadius;
}

// Land of imported roads keeps its own colours and gets its grain from the shader.
pv::DrawUniforms landDraw(const GpuWorld& world) {
  const float own = world.stage->importedRoute ? 1.0f : 0.0f;
  return {.a = {0, own, 0, own}, .b = {}, .tint = {1, 1, 1, 1}, .c = {}, .e = {}};
}

void drawBackdrop(FrameContext& frame, const GpuWorld& world, bool nearestFirst) {
  pv::DrawUniforms draw = landDraw(world);
  for (const std::size_t i : drawingOrder(world.backdrop, frame, nearestFirst)) {
    const LandMesh& tile = world.backdrop[i];
    if (!frame.inFrustum(tile.bounds)) continue;
    draw.a.x = tile.texture ? 1.0f : 0.0f;
    frame.uploadDraw(draw);
    frame.setTexture(7, tile.texture);
    frame.drawMesh(tile);
  }
}

void drawRibbon(FrameContext& frame, const GpuWorld& world, bool nearestFirst) {
  const std::vector<std::size_t> order = drawingOrder(world.ribbon, frame, nearestFirst);
  frame.setTexture(7, nullptr);
  // What stands on the ground comes second: posts have no grain of grass.
  for (const bool standing : {false, true}) {
    pv::DrawUniforms draw = landDraw(world);
    if (standing) draw.a.w = 0;
    frame.uploadDraw(draw);
    for (const std::size_t i : order) {
      const LandMesh& mesh = world.ribbon[i];
      if (mesh.castsShadows == standing && !tooFar(mesh.cull, frame.constants)) frame.drawMesh(mesh);
    }
  }
}

}  // namespace

void drawTerrain(FrameContext& frame, const GpuWorld& world, bool nearestFirst) {
  frame.beginPass("terrain");
  bindLand(frame, world);
  if (nearestFirst) {
    drawRibbon(frame, world, true);
    drawBackdrop(frame, world, true);
  } else {
    drawBackdrop(frame, world, false);
    drawRibbon(frame, world, false);
  }

  const bool gates = !world.gates.empty() && world.gates.size() == world.stage->gateMeshes.size();
  if (!gates && world.birds.empty()) return;
  frame.commands.setPipeline(frame.pipelines.terrainOpen);
  frame.uploadDraw({.a = {0, 1, 0, 0}, .b = {}, .tint = {1, 1, 1, 1}, .c = {}, .e = {}});
  frame.setTexture(7, nullptr);
  for (const LandMesh& gate : world.gates) {
    if (gates && frame.showsGate(gate, *world.stage)) frame.drawMesh(gate);
  }
  for (const LandMesh& bird : world.birds) frame.drawMesh(bird);
}

}  // namespace pvw
