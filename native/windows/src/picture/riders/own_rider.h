#pragma once
#include <optional>
#include <vector>

#include "picture/drawn_ride.h"
#include "picture/riders/rider_gpu.h"
#include "pv/ride/ride_camera.h"
#include "pv/rider/motion.h"
#include "pv/rider/posture.h"

namespace pvw {

// Who rides on this PC: the model, how it looks and how it moves. Belongs to a renderer.
class OwnRider {
 public:
  RiderGpu gpu;
  pv::RenderLook look;
  std::optional<pv::apparel::KitDesign> kit;  // that the rider is to wear; none: the look's colours
  pv::float3 scale = {1, 1, 1};               // length, height and girth
  std::optional<pv::Posture> heldPosture;     // to look at one; nothing: as the ride goes
  std::vector<pv::float4x4> palette;          // of the last step, for the GPU

  // Puts on the kit, when it is painted. Answers whether the rider's materials have changed; whenPainted
  // leaves the old kit on meanwhile.
  enum class Dress { now, whenPainted };
  bool dress(Wardrobe& wardrobe, Dress when);
  // What refreshRiderMaterials takes.
  pv::RenderLook dressedLook() const;
  platform::gpu::Texture cloth() const { return worn_ && gpu.clothPart.vertices ? worn_->cloth : nullptr; }

  // What the kit that was put on had to do without; "": nothing.
  std::string kitWarning() const { return worn_ ? worn_->warning : ""; }

  // For the next frame of a ride that has moved.
  void step(const pv::SceneData& stage, const DrawnRide& drawn);

 private:
  void begin();
  pv::MotionInput motionInput(const pv::SceneData& stage, const DrawnRide& drawn);
  void sit(const DrawnRide& drawn);

  KitPtr worn_;
  std::optional<KitOrder> ordered_, wornOrder_;

  pv::Posture posture_;
  double ridden_ = 0;  // seconds
  pv::RiderMotion motion_;
  const pv::RiderModel* movedModel_ = nullptr;  // whose motion this is
  float lateralOffset_ = 0;
  float lateralSpeed_ = 0;
};

}  // namespace pvw
