#include "renderer/passes/passes.h"

namespace pvw {

void drawDrapes(FrameContext& frame, const GpuWorld& world) {
  frame.beginPass("drapes");
  frame.commands.setPipeline(frame.pipelines->drape);
  frame.uploadDraw(world.drapeDraw);
  for (const DrapeMesh& drape : world.drapes) {
    if (!frame.pinned && !frame.warming && !frame.lookAhead->nearDrape(drape.roadPosition)) continue;
    frame.setTexture(0, drape.texture);
    frame.drawMesh(drape);
  }
}

}  // namespace pvw
