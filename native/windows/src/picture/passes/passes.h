#pragma once
#include "picture/frame.h"
#include "picture/passes/stars.h"

// The passes of a frame, in files of their own. Each binds the pipeline, textures and draw constants that it
// needs and leaves nothing that the next one relies on.
namespace pv {
struct Individual;
namespace mp {
struct RiderPlacement;
}
}  // namespace pv

namespace pvw {

class OtherRiders;

void drawSunShadow(FrameContext& frame, const GpuWorld& world);
void drawRiderShadow(FrameContext& frame, const GpuWorld& world, bool ownRider);
// What throws any rider's shadow: nobody sees there how fine a model is.
const std::vector<SkinnedPart>& shadowParts(const FrameContext& frame, const GpuWorld& world);
// Ground below a rider sees less of the sky, also where no sun reaches him. For riderContact in the shaders.
void darkenBelowRiders(FrameContext& frame, bool ownRider, const OtherRiders& others);
// The nearest of the others, into the tiles that the user's own shadow leaves free.
void drawOtherShadows(FrameContext& frame, const GpuWorld& world, const OtherRiders& others);

// driver: whose stars are drawn; null: none.
void drawSky(FrameContext& frame, const GpuWorld& world, const Stars& stars, const pv::sky::Driver* driver);
void drawTerrain(FrameContext& frame, const GpuWorld& world, bool nearestFirst);
void drawRoad(FrameContext& frame, const GpuWorld& world);

enum class CardPass {
  whole,       // depth and colour at once
  depth,       // only which samples the cards cover
  afterDepth,  // colour where the depth is that of the card: each sample is lit once
};
void drawCards(FrameContext& frame, const GpuWorld& world, CardPass pass);
void drawPhotoscans(FrameContext& frame, const GpuWorld& world);
// One part of any rider, whose joints are bound: those of the part begin at firstJoint.
struct RiderPartDraw {
  const platform::gpu::Texture& texture;
  float firstJoint = 0;
  bool synthetic = false;               // a test rider
  float gone = 0;                       // the share of a rider that dissolves, right before the lens
  const pv::Individual* who = nullptr;  // has skin and hair of their own; null: as the part has it
};
void drawSkinnedPart(FrameContext& frame, const SkinnedPart& part, const RiderPartDraw& how);
void drawRider(FrameContext& frame, const GpuWorld& world);
void drawOtherRiders(FrameContext& frame, const GpuWorld& world, const OtherRiders& others);
// Who is too close to the eye would fill the picture, and who rides behind the user would stand in it cut off at the
// waist. 0: there, 1: gone; on the way from one to the other is a veil of dots that is seen no longer than it must.
float goneBefore(const pv::float4& eye, const pv::mp::RiderPlacement& placement);
void drawDrapes(FrameContext& frame, const GpuWorld& world);

}  // namespace pvw
