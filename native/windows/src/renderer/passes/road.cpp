#include "renderer/layers/cobbles.h"
#include "renderer/passes/passes.h"

namespace pvw {

void drawRoad(FrameContext& frame, const GpuWorld& world) {
  frame.beginPass("road");
  frame.commands.setPipeline(frame.pipelines.shoulder);
  frame.uploadDraw(world.vergeDraw);
  for (std::uint32_t i = 0; i < 3; i++) frame.setTexture(i, world.road[2 + i]);
  for (const Mesh& mesh : world.shoulders) frame.drawMesh(mesh);

  frame.commands.setPipeline(frame.pipelines.road);
  frame.uploadDraw(world.roadDraw);
  frame.setTexture(0, world.road[0]);
  frame.setTexture(1, world.road[1]);
  for (const Mesh& mesh : world.roads) frame.drawMesh(mesh);
  drawCobbles(frame, world);
}

}  // namespace pvw
