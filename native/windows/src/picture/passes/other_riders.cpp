#include <algorithm>

#include "picture/passes/passes.h"
#include "picture/riders/other_riders.h"
#include "pv/ride/ride_camera.h"

namespace pvw {
namespace {

// Where the processor draws, each vertex is worth its time only in a large picture of a rider.
std::size_t plainLevel(const FrameContext& frame, const pv::mp::RiderPlacement& placement) {
  constexpr float riderM = 1.8f;
  const pv::float4& eye = frame.constants.camPos;
  const float away = pv::length(pv::translationOf(placement.world) - pv::float3{eye.x, eye.y, eye.z});
  const float share = riderM / std::max(2 * frame.constants.camRight.w * away, 0.01f);  // of the height
  const float pixels = share * static_cast<float>(frame.targets.height);
  return pixels > 170 ? 1 : pixels > 55 ? 2 : 3;
}

const std::vector<SkinnedPart>& partsOf(const FrameContext& frame,
                                        const std::vector<std::vector<SkinnedPart>>& levels,
                                        const pv::mp::RiderPlacement& placement) {
  auto level = static_cast<std::size_t>(placement.meshLod);
  if (frame.plain) level = std::max(level, plainLevel(frame, placement));
  return levels[std::min(level, levels.size() - 1)];
}

const platform::gpu::Texture& textureOf(const SkinnedPart& part, const KitTextures& kit) {
  if (part.onAtlas) return kit.cloth;
  const auto found = kit.recoloured.find(part.image);
  return found == kit.recoloured.end() ? part.texture : found->second;
}

// Where the joints of a part begin among those of all riders.
float firstJoint(const OtherRiders& others, std::size_t rider, const SkinnedPart& part) {
  const std::size_t each = others.palettes.size() / others.placements.size();
  return static_cast<float>(rider * each + part.firstJoint);
}

// Who is too close to the eye would fill the picture. 0 from 2.5 m on, 1 at 2 m: dots are seen no
// longer than they must.
float goneBefore(const pv::float4& eye, const pv::mp::RiderPlacement& placement) {
  constexpr float chest = 1;
  const pv::float3 at = pv::translationOf(placement.world);
  return pv::clamp01(5 - 2 * pv::length(at + pv::float3{0, chest, 0} - pv::float3{eye.x, eye.y, eye.z}));
}

bool inView(const FrameContext& frame, const pv::mp::RiderPlacement& placement) {
  constexpr float reach = 2.5f;  // of a rider and the bicycle, from the road below them
  const pv::float4& origin = frame.constants.origin;
  Bounds box;
  box.add(pv::translationOf(placement.world) + pv::float3{origin.x, origin.y, origin.z}, reach);
  return frame.inFrustum(box);
}

}  // namespace

void drawOtherRiders(FrameContext& frame, const GpuWorld& world, const OtherRiders& others) {
  if (others.placements.empty() || world.otherRiders.empty()) return;
  frame.beginPass("remote");
  frame.commands.setBuffer(platform::ShaderStage::vertex, 11, world.otherJoints);
  for (std::size_t i = 0; i < others.placements.size(); i++) {
    const float gone = goneBefore(frame.constants.camPos, others.placements[i]);
    if (gone >= 1 || !inView(frame, others.placements[i])) continue;
    const KitTextures* const kit = others.kits[i].get();
    const auto draw = [&](const SkinnedPart& part) {
      if (!part.vertices) return;
      frame.countFor(part.cloth ? "cloth" : "remote");
      drawSkinnedPart(frame, part,
                      {kit ? textureOf(part, *kit) : part.texture, firstJoint(others, i, part),
                       others.placements[i].synthetic, gone, others.people[i]});
    };
    for (const SkinnedPart& part :
         partsOf(frame, kit && kit->cloth ? world.dressedRiders : world.otherRiders, others.placements[i]))
      draw(part);
    const auto hair = world.otherHair.find(others.people[i]->hairStyle);
    if (hair != world.otherHair.end() && others.placements[i].poseLod == 0) draw(hair->second);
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
  frame.commands.setPipeline(frame.pipelines->shadowSkin);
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
    for (const SkinnedPart& part : shadowParts(world)) {
      if (!part.vertices) continue;
      pv::DrawUniforms draw;
      draw.c.w = firstJoint(others, nearest[k], part);
      frame.uploadDraw(draw);
      frame.drawPrimitive(part, 1);
    }
  }
}

}  // namespace pvw
