/*
 * Shifts the rider's surroundings close to zero by one offset, from_, chosen when the frame's
 * object is made. The road copy and the camera from seen() both have it taken off, so they fit
 * together only when they come from the same NearFrame.
 */
#include "picture/near_frame.h"

#include <cmath>

namespace pvw {

namespace {

// What is further along the road nobody sees ride.
pv::RouteLine around(const pv::RouteLine& road, float distance, pv::float3 from) {
  constexpr float reach = 1000;
  // The copy has to hold the point that ends the last segment, at its index + 1, and the end of a
  // range is one more: hence + 2.
  const auto first = static_cast<std::ptrdiff_t>(road.segmentAt(distance - reach)),
             last = static_cast<std::ptrdiff_t>(road.segmentAt(distance + reach)) + 2;
  pv::RouteLine near;
  near.positions.assign(road.positions.begin() + first, road.positions.begin() + last);
  // Distances stay those of the whole road; only the positions are moved.
  near.distances.assign(road.distances.begin() + first, road.distances.begin() + last);
  for (pv::float3& point : near.positions) point = point - from;
  return near;
}

}  // namespace

NearFrame::NearFrame(const pv::SceneData& stage, const pv::Ride& ride) : stage_(stage) {
  constexpr float step = 8000;  // the pictures on an imported road's land repeat over it
  if (!stage.importedRoute || stage.roadLine.positions.size() < 2) return;
  const auto distance = static_cast<float>(ride.distanceM);
  const pv::float3 place = stage.roadLine.pointAt(distance);
  // At x = 13000 the quotient 1.625 rounds to 2, so from_.x is 16000 and the rider stands at
  // -3000. Height is not shifted.
  from_ = {step * std::round(place.x / step), 0, step * std::round(place.z / step)};
  if (!(from_ == pv::float3{})) road_ = around(stage.roadLine, distance, from_);
}

pv::RideCamera NearFrame::seen(pv::RideCamera camera) const {
  for (pv::float3* point : {&camera.riderPosition, &camera.target, &camera.view.eye}) *point = *point - from_;
  camera.riderWorld[12] -= from_.x;
  camera.riderWorld[14] -= from_.z;
  return camera;
}

}  // namespace pvw
