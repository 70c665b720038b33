#include <algorithm>
#include <cmath>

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

std::size_t levelOf(const FrameContext& frame, const pv::mp::RiderPlacement& placement) {
  const auto level = static_cast<std::size_t>(placement.meshLod);
  return frame.plain ? std::max(level, plainLevel(frame, placement)) : level;
}

// Null: the model's own, as for everybody in whose picture no shape is seen.
const SkinnedPart* helmetOf(const GpuWorld& world, const pv::Individual& who, std::size_t level) {
  const auto number = static_cast<std::size_t>(who.helmet);
  return level < 2 && number > 0 && number <= world.otherHelmets.size() ? &world.otherHelmets[number - 1]
                                                                        : nullptr;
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

bool inView(const FrameContext& frame, const pv::mp::RiderPlacement& placement) {
  constexpr float reach = 2.5f;  // of a rider and the bicycle, from the road below them
  const pv::float4& origin = frame.constants.origin;
  Bounds box;
  box.add(pv::translationOf(placement.world) + pv::float3{origin.x, origin.y, origin.z}, reach);
  return frame.inFrustum(box);
}

}  // namespace

float goneBefore(const pv::float4& eye, const pv::mp::RiderPlacement& placement) {
  constexpr float chest = 1, behind = -0.3f;  // metres
  const pv::float3 at = pv::translationOf(placement.world);
  const float away = pv::length(at + pv::float3{0, chest, 0} - pv::float3{eye.x, eye.y, eye.z});
  return placement.gap < behind ? pv::clamp01(10 * (3.65f - away)) : pv::clamp01(5 - 2 * away);
}

namespace {

// Who drafts stands between the lens and the own rider, and would hide him: a veil that he is seen through.
float veiled(const FrameContext& frame, const pv::mp::RiderPlacement& placement) {
  constexpr float behind = -0.3f, most = 0.8f;
  if (placement.gap >= behind) return 0;
  const pv::float4& eye = frame.constants.camPos;
  const pv::float3 at = pv::translationOf(placement.world) - pv::float3{eye.x, eye.y, eye.z};
  const pv::float3 own = frame.riderPoint - pv::float3{eye.x, eye.y, eye.z};
  if (pv::dot(at, own) > pv::dot(own, own)) return 0;  // seen from the front
  const float aside = std::abs(at.x * own.z - at.z * own.x) / std::max(std::hypot(own.x, own.z), 0.01f);
  return most * pv::clamp01(5 * (0.5f - aside));  // metres
}

}  // namespace

void drawOtherRiders(FrameContext& frame, const GpuWorld& world, const OtherRiders& others) {
  if (others.placements.empty() || world.otherRiders.empty()) return;
  frame.beginPass("remote");
  frame.commands.setBuffer(platform::ShaderStage::vertex, 11, world.otherJoints);
  for (std::size_t i = 0; i < others.placements.size(); i++) {
    const float gone = std::max(goneBefore(frame.constants.camPos, others.placements[i]),
                                veiled(frame, others.placements[i]));
    if (gone >= 1 || !inView(frame, others.placements[i])) continue;
    const KitTextures* const kit = others.kits[i].get();
    const auto draw = [&](const SkinnedPart& part) {
      if (!part.vertices) return;
      frame.countFor(part.cloth ? "cloth" : "remote");
      drawSkinnedPart(frame, part,
                      {kit ? textureOf(part, *kit) : part.texture, firstJoint(others, i, part),
                       others.placements[i].synthetic, gone, others.people[i]});
    };
    const std::size_t level = levelOf(frame, others.placements[i]);
    const SkinnedPart* const helmet = helmetOf(world, *others.people[i], level);
    const auto& levels = kit && kit->cloth ? world.dressedRiders : world.otherRiders;
    for (const SkinnedPart& part : levels[std::min(level, levels.size() - 1)])
      draw(helmet && part.image == helmet->image ? *helmet : part);
    const auto hair = world.otherHair.find(others.people[i]->hairStyle);
    if (hair != world.otherHair.end() && others.placements[i].poseLod == 0) draw(hair->second);
  }
}

namespace {

// Whoever throws a shadow that can be seen, the nearest to the eye first. Answers how many there are.
std::size_t shadowThrowers(const FrameContext& frame, const OtherRiders& others,
                           std::array<std::size_t, pv::mp::mostPlacedRiders>& riders) {
  constexpr float farthest = 45;
  const pv::float4 &eye = frame.constants.camPos, &forward = frame.constants.camFwd;
  const auto ahead = [&](std::size_t i) {
    return pv::dot(pv::translationOf(others.placements[i].world) - pv::float3{eye.x, eye.y, eye.z},
                   {forward.x, forward.y, forward.z});
  };
  std::size_t count = 0;
  for (std::size_t i = 0; i < std::min(others.placements.size(), riders.size()); i++)
    if (ahead(i) > 1 && ahead(i) < farthest && goneBefore(eye, others.placements[i]) < 1 &&
        inView(frame, others.placements[i]))
      riders[count++] = i;
  std::ranges::sort(std::span(riders).first(count), {}, ahead);
  return count;
}

// The light's view of one rider, so many times as wide.
pv::float4x4 lightOn(const FrameContext& frame, pv::float3 place, float times) {
  pv::float4x4 view = pv::riderShadowMatrix(frame.sunDirection(), place);
  for (const std::size_t column : {0u, 4u, 8u, 12u})
    for (const std::size_t row : {0u, 1u}) view[column + row] /= times;
  return view;
}

}  // namespace

// Two have a tile for themselves. Those behind them share the last one: a bunch without shadows would float. Without a
// graphics card it is the third one's alone.
void drawOtherShadows(FrameContext& frame, const GpuWorld& world, const OtherRiders& others) {
  if (others.placements.empty() || world.otherRiders.empty()) return;
  constexpr std::uint32_t side = FixedObjects::riderShadowSize / 2;
  constexpr std::size_t lastTile = 3;
  constexpr float groupM = 7,
                  groupWidth = 5;  // round the first of a group; how many times a rider's light is wide
  std::array<std::size_t, pv::mp::mostPlacedRiders> throwers = {};
  const std::size_t seen = shadowThrowers(frame, others, throwers);
  const std::size_t count = frame.plain ? std::min(seen, lastTile) : seen;
  const auto placeOf = [&](std::size_t k) { return pv::translationOf(others.placements[throwers[k]].world); };
  frame.countFor("otherShadows");
  frame.commands.setPipeline(frame.pipelines->shadowSkin);
  frame.commands.setBuffer(platform::ShaderStage::vertex, 11, world.otherJoints);
  const pv::float4& forward = frame.constants.camFwd;
  pv::float3 middle;
  for (std::size_t k = 0; k < count; k++) {
    const std::size_t tile = std::min(k + 1, lastTile);
    const bool group = tile == lastTile && count > lastTile;
    if (k < lastTile) {
      middle = placeOf(k);
      if (group) middle += pv::float3{forward.x, 0, forward.z} * (groupM - 1);
      pv::float4x4& view = frame.constants.riderVP[tile];
      view = lightOn(frame, middle, group ? groupWidth : 1);
      pv::FrameUniforms constants = frame.constants;
      constants.shadowVP = view;
      frame.uploadFrame(constants);
      frame.commands.setViewport(static_cast<float>(tile % 2 * side), static_cast<float>(tile / 2 * side),
                                 side, side);
    } else if (pv::length(placeOf(k) - middle) > groupM) {
      continue;
    }
    for (const SkinnedPart& part : group ? world.otherRiders.back() : shadowParts(frame, world)) {
      if (!part.vertices) continue;
      pv::DrawUniforms draw;
      draw.c.w = firstJoint(others, throwers[k], part);
      frame.uploadDraw(draw);
      frame.drawPrimitive(part, 1);
    }
  }
}

}  // namespace pvw
