#pragma once
#include <vector>

#include "pv/ride/ride_camera.h"
#include "pv/rider/motion.h"
#include "riders/rider_gpu.h"

namespace pvw {

// Who rides on this PC: the model, how it looks and how it moves. Belongs to a renderer.
class OwnRider {
 public:
  RiderGpu gpu;
  pv::RenderLook look;
  pv::float3 scale = {1, 1, 1};       // length, height and girth
  std::vector<pv::float4x4> palette;  // of the last step, for the GPU

  // One frame after the ride and its camera have moved.
  void step(const pv::Ride& ride, const pv::RideCamera& camera, const pv::SceneData& stage, double dt,
            bool wholeBody);

 private:
  void begin();
  pv::MotionInput motionInput(const pv::Ride& ride, const pv::RideCamera& camera, const pv::SceneData& stage,
                              double dt);

  pv::RiderMotion motion_;
  const pv::RiderModel* movedModel_ = nullptr;  // whose motion this is
  float lateralOffset_ = 0;
  float lateralSpeed_ = 0;
};

}  // namespace pvw
