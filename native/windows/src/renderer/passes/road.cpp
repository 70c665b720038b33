#include "renderer/layers/cobbles.h"
#include "renderer/layers/environment.h"
#include "renderer/passes/passes.h"

namespace pvw {

void drawRoad(FrameContext& frame, const GpuWorld& world) {
  frame.beginPass("road");
  bindVerge(frame, world);
  for (const Mesh& mesh : world.shoulders) drawVergeStrip(frame, world, mesh);
  bindRoad(frame, world);
  for (const Mesh& mesh : roadMeshes(frame, world)) frame.drawMesh(mesh);
  drawCobbles(frame, world);
}

}  // namespace pvw
