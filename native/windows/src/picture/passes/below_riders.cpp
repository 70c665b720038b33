/*
 * Gathers the riders near the eye with their headings, the own one among them, sorts them by
 * distance and writes the first that fit into the constants for the shader. When there are more
 * than fit, the farthest are dropped.
 */
#include <algorithm>
#include <array>
#include <cmath>

#include "picture/passes/passes.h"
#include "picture/riders/other_riders.h"
#include "pv/mp/placement.h"

namespace pvw {

void darkenBelowRiders(FrameContext& frame, bool ownRider, const OtherRiders& others) {
  constexpr float farthest = 60;  // metres from the eye
  const pv::float4& eye = frame.constants.camPos;
  struct Near {
    float away = 0;
    pv::float4 place = {};  // x and z, and those of where he heads
  };
  // One place more than the others can take, for the own rider.
  std::array<Near, pv::mp::mostPlacedRiders + 1> riders;
  std::size_t count = 0;
  const auto add = [&](pv::float3 at, pv::float3 heading) {
    const float away = std::hypot(at.x - eye.x, at.z - eye.z), size = std::hypot(heading.x, heading.z);
    // Without a horizontal heading there is no direction to scale to length 1, so such a rider is
    // skipped.
    if (away < farthest && size > 0 && count < riders.size())
      riders[count++] = {away, {at.x, at.z, heading.x / size, heading.z / size}};
  };
  if (ownRider) add(frame.riderPoint, frame.roadDirection);
  if (!frame.pinned)
    for (const pv::mp::RiderPlacement& other : others.placements)
      if (goneBefore(eye, other) < 1)
        add(pv::translationOf(other.world), {other.world[0], 0, other.world[2]});
  std::ranges::sort(std::span(riders).first(count), {}, &Near::away);

  // Written whole, so unused places are zero and keep nothing of the frame before.
  std::array<pv::float4, FixedObjects::mostRiders> places = {};
  for (std::size_t i = 0; i < std::min(count, places.size()); i++) places[i] = riders[i].place;
  frame.commands.write(frame.fixed.riderConstants, std::as_bytes(std::span(places)));
}

}  // namespace pvw
