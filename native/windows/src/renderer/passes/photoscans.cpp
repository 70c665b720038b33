#include "renderer/neighbour_look.h"
#include "renderer/passes/passes.h"

namespace pvw {

namespace {

void drawParts(FrameContext& frame, const std::vector<GpuPrimitive>& primitives, const pv::DrawUniforms& of,
               std::uint32_t count, std::uint32_t first) {
  for (const GpuPrimitive& primitive : primitives) {
    pv::DrawUniforms draw = of;
    draw.a.x = primitive.cutout ? 1.0f : 0.0f;
    draw.b.x = primitive.texture ? 1.0f : 0.0f;
    const pv::float4& base = primitive.baseColour;
    draw.tint = {draw.tint.x * base.x, draw.tint.y * base.y, draw.tint.z * base.z, 1};
    frame.uploadDraw(draw);
    frame.setTexture(0, primitive.texture);
    frame.drawPrimitive(primitive, count, first);
  }
}

void drawRows(FrameContext& frame, const GpuWorld& world) {
  frame.commands.setPipeline(frame.pipelines->model(frame.targets.multisampled()));
  for (const ModelRow& row : world.models) {
    if (!frame.showsModels(row)) continue;
    frame.commands.setStream(1, row.instances);
    drawParts(frame, *row.primitives, row.draw, row.count, 0);
  }
}

void drawAnimals(FrameContext& frame, const GpuWorld& world) {
  if (world.animals.drawn.empty()) return;
  frame.commands.setPipeline(frame.pipelines->model(frame.targets.multisampled()));
  frame.commands.setStream(1, world.animals.instances);
  const pv::DrawUniforms plain = {.a = {}, .b = {}, .tint = {1, 1, 1, 1}, .c = {}, .e = {}};
  std::uint32_t place = 0;
  for (const DrawnAnimal& animal : world.animals.drawn) drawParts(frame, *animal.frame, plain, 1, place++);
}

}  // namespace

void drawPhotoscans(FrameContext& frame, const GpuWorld& world) {
  frame.beginPass("photoscans");
  drawRows(frame, world);
  drawAnimals(frame, world);
  const NeighbourLook beside(frame);
  if (!beside) return;
  drawRows(frame, *beside);
  drawAnimals(frame, *beside);
}

}  // namespace pvw
