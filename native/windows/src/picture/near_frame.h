#pragma once
#include <optional>

#include "pv/ride/ride.h"
#include "pv/ride/ride_camera.h"
#include "pv/stage/scene.h"

namespace pvw {

// From where one frame counts. That is the stage's origin, but 100 km away from it single precision goes in
// steps of a centimetre: on imported roads a point near the rider takes its place, 8 km from the next one.
class NearFrame {
 public:
  NearFrame(const pv::SceneData& stage, const pv::Ride& ride);

  pv::float3 origin() const { return stage_.origin + from_; }
  // The road around the rider, and the camera, relative to that origin.
  const pv::RouteLine& road() const { return road_ ? *road_ : stage_.roadLine; }
  pv::RideCamera seen(pv::RideCamera camera) const;

 private:
  const pv::SceneData& stage_;
  pv::float3 from_;  // relative to the stage's origin
  std::optional<pv::RouteLine> road_;
};

}  // namespace pvw
