#include "renderer/passes/passes.h"

namespace pvw {

void drawPhotoscans(FrameContext& frame, const GpuWorld& world) {
  frame.beginPass("photoscans");
  frame.commands.setPipeline(frame.pipelines.model(frame.targets.multisampled()));
  for (const ModelRow& row : world.models) {
    if (!frame.showsModels(row)) continue;
    frame.commands.setStream(1, row.instances);
    for (const GpuPrimitive& primitive : *row.primitives) {
      pv::DrawUniforms draw = row.draw;
      draw.a.x = primitive.cutout ? 1.0f : 0.0f;
      draw.b.x = primitive.texture ? 1.0f : 0.0f;
      const pv::float4& base = primitive.baseColour;
      draw.tint = {draw.tint.x * base.x, draw.tint.y * base.y, draw.tint.z * base.z, 1};
      frame.uploadDraw(draw);
      frame.setTexture(0, primitive.texture);
      frame.drawPrimitive(primitive, row.count);
    }
  }
}

}  // namespace pvw
