/*
 * Draws rows of cards, first of the ridden stage and then of the one beside it, with the pipeline
 * for the kind of pass. afterDepth compares with depth already there, so a depth pass has to come
 * before it.
 */
#include "picture/neighbour_look.h"
#include "picture/passes/passes.h"

namespace pvw {

namespace {

void drawRows(FrameContext& frame, const GpuWorld& world, CardPass pass) {
  // Read on each call, because NeighbourLook swaps frame.pipelines between the two.
  const Pipelines& pipelines = *frame.pipelines;
  const CoveragePipeline& pipeline = pass == CardPass::depth        ? pipelines.cardDepth
                                     : pass == CardPass::afterDepth ? pipelines.cardEqual
                                                                    : pipelines.card;
  frame.commands.setPipeline(pipeline(frame.targets.multisampled()));
  for (const CardRow& row : world.cards) {
    if (!frame.showsCards(row)) continue;
    frame.uploadDraw(row.draw);
    frame.setTexture(0, row.texture);
    frame.setTexture(1, row.light);
    frame.drawCards(row);
  }
}

}  // namespace

void drawCards(FrameContext& frame, const GpuWorld& world, CardPass pass) {
  frame.beginPass(pass == CardPass::depth ? "cardsDepth" : "cards");
  drawRows(frame, world, pass);
  if (const NeighbourLook beside(frame); beside) drawRows(frame, *beside, pass);
}

}  // namespace pvw
