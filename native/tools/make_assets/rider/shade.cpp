/*
 * Estimates how open a point on the body is, by treating the shading bodies as chains of round
 * cones and asking how fast the distance to them grows along the normal.
 */
#include "make_assets/rider/shade.h"

#include <algorithm>

#include "make_assets/rider/piece.h"

namespace rider {

Shade::Shade() {
  for (const std::vector<Ring>& body : shadingBodies()) {
    for (std::size_t i = 0; i + 1 < body.size(); ++i) {
      const auto radius = [&](const Ring& ring) { return (ring.wide + ring.deep) * 0.48f; };
      cones_.push_back({body[i].centre, body[i + 1].centre, radius(body[i]), radius(body[i + 1])});
    }
  }
}

float Shade::distance(pv::float3 place) const {
  float nearest = 1;
  for (const Cone& cone : cones_) {
    const pv::float3 axis = cone.to - cone.from, way = place - cone.from;
    // Clamping keeps the nearest point between the cone's ends; the tiny floor avoids dividing by
    // zero where two rings share a centre.
    const float t = pv::clamp01(pv::dot(way, axis) / std::max(pv::dot(axis, axis), 1e-8f));
    nearest = std::min(nearest, pv::length(way - axis * t) - pv::mix(cone.fromRadius, cone.toRadius, t));
  }
  return nearest;
}

// Where walking away from a surface does not lead into the open, something else is near.
float Shade::openness(pv::float3 place, pv::float3 normal) const {
  constexpr float steps[] = {0.03f, 0.07f, 0.15f};
  const float here = distance(place);
  float closed = 0;
  for (const float step : steps) {
    const float gained = (distance(place + normal * step) - here) / step;
    // A gain of .85 or more a metre counts as open; .425 counts as half closed.
    closed += pv::clamp01(0.85f - gained) / 0.85f;
  }
  return 1 - closed / 3;
}

}  // namespace rider
