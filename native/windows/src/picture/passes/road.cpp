#include "picture/layers/cobbles.h"
#include "picture/layers/environment.h"
#include "picture/neighbour_look.h"
#include "picture/passes/passes.h"
#include "picture/stage_joint.h"

namespace pvw {

namespace {

// Where the stage beside the ridden one is drawn, its own road lies in place of this strip.
bool givesWay(const FrameContext& frame, const std::vector<pv::RoadMesh>& strips, const Mesh& mesh) {
  using enum pv::RoadMesh::LeadsOn;
  return frame.neighbour && !frame.beside && frame.switches.stageBeside &&
         strips[static_cast<std::size_t>(mesh.sourceIndex)].leadsOn ==
             (frame.neighbour->ahead ? fromFinish : fromStart);
}

// Where the processor draws, a verge isn't worth it where it is thinner than a pixel.
bool tooThin(const FrameContext& frame, const Mesh& verge) {
  constexpr float farthest = 1200;  // metres
  return frame.plain && !frame.warming && frame.awayFrom(verge.bounds) > farthest;
}

void drawSurfaces(FrameContext& frame, const GpuWorld& world) {
  bindVerge(frame, world);
  for (const Mesh& mesh : world.shoulders)
    if (frame.keeps(&pv::stage::KeepSets::shoulders, mesh) &&
        !givesWay(frame, world.stage->shoulderMeshes, mesh) && !tooThin(frame, mesh))
      drawVergeStrip(frame, world, mesh);
  bindRoad(frame, world);
  for (const Mesh& mesh : roadMeshes(frame, world))
    if (frame.keeps(&pv::stage::KeepSets::roads, mesh) && !givesWay(frame, world.stage->roadMeshes, mesh))
      frame.drawMesh(mesh);
  drawCobbles(frame, world);
}

}  // namespace

void drawRoad(FrameContext& frame, const GpuWorld& world) {
  frame.beginPass("road");
  drawSurfaces(frame, world);
  if (const NeighbourLook beside(frame); beside) drawSurfaces(frame, *beside);
  if (!frame.neighbour || !frame.switches.stageBeside || !frame.neighbour->gpu->wedge) return;
  bindRoad(frame, world);
  frame.drawMesh(*frame.neighbour->gpu->wedge);
}

}  // namespace pvw
