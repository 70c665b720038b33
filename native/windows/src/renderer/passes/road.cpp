#include "renderer/layers/cobbles.h"
#include "renderer/neighbour_look.h"
#include "renderer/passes/passes.h"
#include "renderer/stage_joint.h"

namespace pvw {

namespace {

void bindRoad(FrameContext& frame, const GpuWorld& world, const platform::gpu::Pipeline& pipeline) {
  frame.commands.setPipeline(pipeline);
  frame.uploadDraw(world.roadDraw);
  frame.setTexture(0, world.road[0]);
  frame.setTexture(1, world.road[1]);
}

void drawSurfaces(FrameContext& frame, const GpuWorld& world) {
  // Where the roads overlap at a joint the ridden one is on top.
  const bool below = frame.beside || frame.first;
  frame.commands.setPipeline(below ? frame.pipelines.shoulderBeside : frame.pipelines.shoulder);
  frame.uploadDraw(world.vergeDraw);
  for (std::uint32_t i = 0; i < 3; i++) frame.setTexture(i, world.road[2 + i]);
  for (const Mesh& mesh : world.shoulders)
    if (frame.keeps(&pv::stage::KeepSets::shoulders, mesh)) frame.drawMesh(mesh);
  bindRoad(frame, world, below ? frame.pipelines.roadBeside : frame.pipelines.road);
  for (const Mesh& mesh : world.roads)
    if (frame.keeps(&pv::stage::KeepSets::roads, mesh)) frame.drawMesh(mesh);
  drawCobbles(frame, world);
}

}  // namespace

void drawRoad(FrameContext& frame, const GpuWorld& world) {
  frame.beginPass("road");
  drawSurfaces(frame, world);
  if (const NeighbourLook beside(frame); beside) drawSurfaces(frame, *beside);
  if (!frame.neighbour || !frame.neighbour->drawn || !frame.neighbour->gpu->wedge) return;
  bindRoad(frame, world, frame.pipelines.road);
  frame.drawMesh(*frame.neighbour->gpu->wedge);
}

}  // namespace pvw
