/*
 * Draws the drapes of the ridden stage and then those of the stage beside it, picked by isShown.
 * While frame.beside is set, a window of road segments decides instead of the look-ahead's own
 * test.
 */
#include "picture/neighbour_look.h"
#include "picture/passes/passes.h"
#include "picture/stage_joint.h"

namespace pvw {

namespace {

bool isShown(const FrameContext& frame, const DrapeMesh& drape) {
  if (frame.warming) return true;
  if (!frame.beside) return frame.pinned || frame.lookAhead->nearDrape(drape.roadPosition);
  constexpr int behind = 2, ahead = 3, segmentM = 200;
  const int here = frame.lookAhead->segment();
  // A drape at 1250 m lies in segment 6; with the rider in segment 5 the window asked for is 3 to
  // 8.
  return frame.neighbour->inWindow(*frame.ridden->stage, static_cast<int>(drape.roadPosition) / segmentM,
                                   here - behind, here + ahead);
}

void drawRows(FrameContext& frame, const GpuWorld& world) {
  if (world.drapes.empty()) return;
  frame.commands.setPipeline(frame.pipelines->drape);
  // One set of constants serves all drapes of a world.
  frame.uploadDraw(world.drapeDraw);
  for (const DrapeMesh& drape : world.drapes) {
    if (!isShown(frame, drape)) continue;
    frame.setTexture(0, drape.texture);
    frame.drawMesh(drape);
  }
}

}  // namespace

void drawDrapes(FrameContext& frame, const GpuWorld& world) {
  frame.beginPass("drapes");
  drawRows(frame, world);
  if (const NeighbourLook beside(frame); beside) drawRows(frame, *beside);
}

}  // namespace pvw
