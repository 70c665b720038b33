#include <cmath>
#include <span>

#include "picture/neighbour_look.h"
#include "picture/passes/passes.h"

namespace pvw {

namespace {

void drawParts(FrameContext& frame, const std::vector<GpuPrimitive>& primitives, const pv::DrawUniforms& of,
               std::span<const InstanceCell> runs) {
  for (const GpuPrimitive& primitive : primitives) {
    pv::DrawUniforms draw = of;
    draw.a.x = primitive.cutout ? 1.0f : 0.0f;
    draw.b.x = primitive.texture ? 1.0f : 0.0f;
    const pv::float4& base = primitive.baseColour;
    draw.tint = {draw.tint.x * base.x, draw.tint.y * base.y, draw.tint.z * base.z, 1};
    frame.uploadDraw(draw);
    frame.setTexture(0, primitive.texture);
    for (const InstanceCell& run : runs) frame.drawPrimitive(primitive, run.count, run.first);
  }
}

// Where the processor draws, undergrowth ends where it is three pixels high.
bool worthIt(const FrameContext& frame, const InstanceCell& cell) {
  if (!frame.plain || frame.warming || !cell.bounds.valid) return true;
  const pv::float4 &eye = frame.constants.camPos, &origin = frame.constants.origin;
  const pv::float3 middle = (cell.bounds.min + cell.bounds.max) * 0.5f;
  const float away = std::hypot(middle.x - eye.x - origin.x, middle.z - eye.z - origin.z);
  const float high = (cell.bounds.max.y - cell.bounds.min.y) / 2 - 1.5f;  // of the largest, or the slope
  return high * static_cast<float>(frame.targets.height) > 3 * 2 * frame.constants.camRight.w * away;
}

void drawRows(FrameContext& frame, const GpuWorld& world) {
  frame.commands.setPipeline(frame.pipelines->model(frame.targets.multisampled()));
  for (const ModelRow& row : world.models) {
    if (!frame.showsModels(row)) continue;
    frame.commands.setStream(1, row.instances);
    std::vector<InstanceCell> runs = frame.seenOf(row);
    std::erase_if(runs, [&](const InstanceCell& run) { return !worthIt(frame, run); });
    drawParts(frame, *row.primitives, row.draw, runs);
  }
}

void drawAnimals(FrameContext& frame, const GpuWorld& world) {
  if (world.animals.drawn.empty()) return;
  frame.commands.setPipeline(frame.pipelines->model(frame.targets.multisampled()));
  frame.commands.setStream(1, world.animals.instances);
  const pv::DrawUniforms plain = {.a = {}, .b = {}, .tint = {1, 1, 1, 1}, .c = {}, .e = {}};
  std::uint32_t place = 0;
  for (const DrawnAnimal& animal : world.animals.drawn) {
    const InstanceCell one[] = {{place++, 1, {}}};
    drawParts(frame, *animal.frame, plain, one);
  }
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
