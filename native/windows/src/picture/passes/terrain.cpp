#include <algorithm>
#include <numeric>

#include "picture/layers/environment.h"
#include "picture/neighbour_look.h"
#include "picture/passes/passes.h"
#include "picture/stage_joint.h"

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

// What gives way to the other stage's land at a joint, as the shader counts.
constexpr float cutBackdrop = 1, cutStrip = 2;

// Land of imported roads keeps its own colours and gets its grain from the shader.
pv::DrawUniforms landDraw(const GpuWorld& world, float cut) {
  const float own = world.stage->importedRoute ? 1.0f : 0.0f;
  return {.a = {0, own, cut, own}, .b = {world.slopes[0] && world.slopes[1] ? 1.0f : 0.0f, 0, 0, 0}, .tint = {1, 1, 1, 1}, .c = {}, .e = {}};
}

void drawBackdrop(FrameContext& frame, const GpuWorld& world, bool nearestFirst) {
  pv::DrawUniforms draw = landDraw(world, cutBackdrop);
  for (const std::size_t i : drawingOrder(world.backdrop, frame, nearestFirst)) {
    const LandMesh& tile = world.backdrop[i];
    if (!frame.inFrustum(tile.bounds) || !frame.keeps(&pv::stage::KeepSets::backdrop, tile)) continue;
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
    pv::DrawUniforms draw = landDraw(world, cutStrip);
    if (standing) draw.a.w = 0;
    frame.uploadDraw(draw);
    for (const std::size_t i : order) {
      const LandMesh& mesh = world.ribbon[i];
      if (mesh.castsShadows == standing && !tooFar(mesh.cull, frame.constants) &&
          frame.keeps(&pv::stage::KeepSets::ribbon, mesh))
        frame.drawMesh(mesh);
    }
  }
}

void drawLand(FrameContext& frame, const GpuWorld& world, bool nearestFirst) {
  bindLand(frame, world);
  if (nearestFirst) {
    drawRibbon(frame, world, true);
    drawBackdrop(frame, world, true);
  } else {
    drawBackdrop(frame, world, false);
    drawRibbon(frame, world, false);
  }
}

// Hides the steps in the ground where one stage's land gives way to the other's.
void drawCurtain(FrameContext& frame, const GpuWorld& world) {
  const Neighbour* neighbour = frame.neighbour;
  if (!neighbour || !frame.switches.stageBeside || !frame.switches.stageCurtains) return;
  const std::optional<Mesh>& curtain = neighbour->gpu->curtains[neighbour->ahead ? 0 : 1];
  if (!curtain) return;
  bindLand(frame, world);
  frame.setTexture(7, nullptr);
  frame.uploadDraw({.a = {}, .b = {}, .tint = {1, 1, 1, 1}, .c = {}, .e = {}});
  frame.drawMesh(*curtain);
}

void bindStanding(FrameContext& frame) {
  frame.commands.setPipeline(frame.pipelines->terrainOpen);
  frame.uploadDraw({.a = {0, 1, 0, 0}, .b = {}, .tint = {1, 1, 1, 1}, .c = {}, .e = {}});
  frame.setTexture(7, nullptr);
}

void drawGates(FrameContext& frame, const GpuWorld& world) {
  if (world.gates.empty() || world.gates.size() != world.stage->gateMeshes.size()) return;
  bindStanding(frame);
  for (const LandMesh& gate : world.gates)
    if (frame.showsGate(gate, *world.stage)) frame.drawMesh(gate);
}

}  // namespace

void drawTerrain(FrameContext& frame, const GpuWorld& world, bool nearestFirst) {
  frame.beginPass("terrain");
  drawLand(frame, world, nearestFirst);
  if (const NeighbourLook beside(frame); beside) {
    drawLand(frame, *beside, nearestFirst);
    drawGates(frame, *beside);
  }
  drawCurtain(frame, world);

  drawGates(frame, world);
  if (world.birds.empty()) return;
  bindStanding(frame);
  for (const LandMesh& bird : world.birds) frame.drawMesh(bird);
}

}  // namespace pvw
