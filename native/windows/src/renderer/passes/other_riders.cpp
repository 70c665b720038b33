#include <algorithm>

#include "pv/ride/ride_camera.h"
#include "renderer/passes/passes.h"
#include "riders/other_riders.h"

namespace pvw {
namespace {

const std::vector<SkinnedPart>& partsOf(const GpuWorld& world, const pv::mp::RiderPlacement& placement) {
  const auto level = static_cast<std::size_t>(placement.meshLod);
  return world.otherRiders[std::min(level, world.otherRiders.size() - 1)];
}

// Where the joints of a part begin among those of all riders.
float firstJoint(const OtherRiders& others, std::size_t rider, const SkinnedPart& part) {
  const std::size_t each = others.palettes.size() / others.placements.size();
  return static_cast<float>(rider * each + part.firstJoint);
}

}  // namespace

void drawOtherRiders(FrameContext& frame, const GpuWorld& world, const OtherRiders& others) {
  if (others.placements.empty() || world.otherRiders.empty()) return;
  frame.beginPass("remote");
  frame.commands.setPipeline(frame.pipelines.skin);
  frame.commands.setBuffer(platform::ShaderStage::vertex, 11, world.otherJoints);
  for (std::size_t i = 0; i < others.placements.size(); i++) {
    for (const SkinnedPart& part : partsOf(world, others.placements[i])) {
      if (!part.vertices) continue;
      pv::DrawUniforms draw = {.a = {0, 0, 0.06f, 0.35f}, .b = {}, .tint = part.baseColour, .c = {}, .e = {}};
      draw.b.x = part.texture ? 1.0f : 0.0f;
      draw.c.w = firstJoint(others, i, part);
      draw.e.w = others.placements[i].synthetic ? 1.0f : 0.0f;
      frame.uploadDraw(draw);
      frame.setTexture(0, part.texture);
      frame.drawPrimitive(part, 1);
    }
  }
}

void drawOtherShadows(FrameContext& frame, const GpuWorld& world, const OtherRiders& others) {
  if (others.placements.empty() || world.otherRiders.empty()) return;
  constexpr float radius = 45;
  constexpr std::uint32_t side = FixedObjects::riderShadowSize / 2;
  std::array<std::size_t, 3> nearest = {};
  const pv::SceneData& stage = *world.stage;
  const std::size_t count =
      pv::mp::nearestRiders({stage.roadLine, stage.physicalRoad ? &*stage.physicalRoad : nullptr},
                            frame.roadPosition, others.riders, radius, nearest);
  frame.countFor("otherShadows");
  frame.commands.setPipeline(frame.pipelines.shadowSkin);
  frame.commands.setBuffer(platform::ShaderStage::vertex, 11, world.otherJoints);
  for (std::size_t k = 0; k < count; k++) {
    const pv::mp::RiderPlacement& placement = others.placements[nearest[k]];
    pv::float4x4& view = frame.constants.riderVP[k + 1];
    view = pv::riderShadowMatrix(frame.sunDirection(), pv::translationOf(placement.world));
    pv::FrameUniforms tile = frame.constants;
    tile.shadowVP = view;
    frame.uploadFrame(tile);
    frame.commands.setViewport(static_cast<float>((k + 1) % 2 * side), static_cast<float>((k + 1) / 2 * side),
                               side, side);
    for (const SkinnedPart& part : partsOf(world, placement)) {
      if (!part.vertices) continue;
      pv::DrawUniforms draw;
      draw.c.w = firstJoint(others, nearest[k], part);
      frame.uploadDraw(draw);
      frame.drawPrimitive(part, 1);
    }
  }
}

}  // namespace pvw
