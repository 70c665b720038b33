#include <algorithm>
#include <cmath>

#include "picture/layers/environment.h"
#include "picture/neighbour_look.h"
#include "picture/passes/passes.h"
#include "pv/ride/ride_camera.h"

namespace pvw {

namespace {

// What throws shadows into the map.
std::vector<InstanceCell> casting(const FrameContext& frame, const InstanceRow& row) {
  if (row.cells.empty() || frame.warming) return {{0, row.count, {}}};
  std::vector<InstanceCell> runs;
  for (const InstanceCell& cell : row.cells) {
    if (!frame.shadesMap(cell.bounds)) continue;
    if (!runs.empty() && runs.back().first + runs.back().count == cell.first)
      runs.back().count += cell.count;
    else
      runs.push_back(cell);
  }
  return runs;
}

void drawCardShadows(FrameContext& frame, const GpuWorld& world) {
  frame.countFor("shadowCards");
  const pv::SceneLighting& look = frame.ridden->look;
  if (!look.cardShadows || frame.sunDirection().y < look.cardShadowMinY) return;
  frame.commands.setPipeline(frame.pipelines->shadowCard);
  for (const CardRow& row : world.cards) {
    if (!frame.castsCards(row)) continue;
    const std::vector<InstanceCell> cells = casting(frame, row);
    if (cells.empty()) continue;
    pv::DrawUniforms draw = row.draw;
    draw.b.z = 1;
    draw.b.w = look.cardShadowGaps;
    frame.uploadDraw(draw);
    frame.setTexture(0, row.texture);
    frame.commands.setBuffer(platform::ShaderStage::vertex, 18, row.instances);
    for (const InstanceCell& cell : cells) frame.drawSquares(cell.count, cell.first);
  }
}

void drawPartShadows(FrameContext& frame, const std::vector<GpuPrimitive>& primitives, std::uint32_t count,
                     std::uint32_t first) {
  for (const GpuPrimitive& primitive : primitives) {
    pv::DrawUniforms draw = {.a = {}, .b = {}, .tint = {1, 1, 1, 1}, .c = {}, .e = {}};
    draw.b.z = primitive.cutout && primitive.texture ? 1.0f : 0.0f;
    frame.uploadDraw(draw);
    frame.setTexture(0, primitive.texture);
    frame.drawPrimitive(primitive, count, first);
  }
}

void drawModelShadows(FrameContext& frame, const GpuWorld& world) {
  frame.countFor("shadowModels");
  frame.commands.setPipeline(frame.pipelines->shadowModel);
  for (const ModelRow& row : world.models) {
    if (!frame.castsModels(row)) continue;
    frame.commands.setStream(1, row.instances);
    for (const InstanceCell& cell : casting(frame, row))
      drawPartShadows(frame, *row.primitives, cell.count, cell.first);
  }
  constexpr std::size_t mostAnimals = 12;
  constexpr float farthestAnimal = 160;
  const std::vector<DrawnAnimal>& animals = world.animals.drawn;
  if (!animals.empty()) frame.commands.setStream(1, world.animals.instances);
  for (std::uint32_t i = 0; i < std::min(animals.size(), mostAnimals); i++) {
    if (animals[i].distance <= farthestAnimal) drawPartShadows(frame, *animals[i].frame, 1, i);
  }
}

void drawGateShadows(FrameContext& frame, const GpuWorld& world) {
  frame.commands.setPipeline(frame.pipelines->shadowPosition);
  for (const LandMesh& gate : world.gates)
    if (frame.showsGate(gate, *world.stage)) frame.drawMesh(gate);
}

// Gates and the posts along an imported road.
void drawStandingShadows(FrameContext& frame, const GpuWorld& world) {
  drawGateShadows(frame, world);
  const pv::float4& origin = frame.constants.origin;
  const pv::float3 rider = frame.riderPoint + pv::float3{origin.x, origin.y, origin.z};
  for (const LandMesh& mesh : world.ribbon) {
    const float away = mesh.cull.distanceTo(rider.x, rider.z);
    if (mesh.castsShadows && away < 2 * world.look.shadowRadius) frame.drawMesh(mesh);
  }
}

}  // namespace

void drawSunShadow(FrameContext& frame, const GpuWorld& world) {
  frame.constants.shadowVP =
      pv::sunShadowMatrix(frame.sunDirection(), frame.riderPoint, frame.roadDirection,
                          world.look.shadowRadius, static_cast<float>(frame.fixed.sunShadow->width));
  frame.commands.setTargets(nullptr, frame.fixed.sunShadow);
  frame.commands.clearDepth(1);
  frame.uploadFrame();
  drawCardShadows(frame, world);
  drawModelShadows(frame, world);
  drawStandingShadows(frame, world);
  if (const NeighbourLook beside(frame, NeighbourLook::Textures::untouched); beside) {
    drawCardShadows(frame, *beside);
    drawModelShadows(frame, *beside);
    drawGateShadows(frame, *beside);
  }
  drawEnvironmentShadows(frame, world);
}

}  // namespace pvw
