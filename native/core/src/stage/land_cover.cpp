#include "land_cover.h"

#include <algorithm>
#include <cmath>

#include "land_pictures.h"
#include "pv/route/route_line.h"
#include "ribbon_look.h"
#include "value_noise.h"

namespace pv {

VertexColour Cover::splat(float verge) const {
  VertexColour shares = vertexColour({1 - wood, fields, stone});
  shares.alpha = static_cast<std::uint8_t>(clamp01(verge) * 255);
  return shares;
}

Cover operator+(const Cover& a, const Cover& b) {
  return {a.colour + b.colour, a.wood + b.wood, a.fields + b.fields, a.stone + b.stone, a.trees + b.trees};
}

Cover operator*(const Cover& a, float share) {
  return {a.colour * share, a.wood * share, a.fields * share, a.stone * share, a.trees * share};
}

LandCover::LandCover(const RouteLine& road, float latitude, const RibbonLook& look, const ValueNoise& noise)
    : look_(look), noise_(noise) {
  const auto [low, high] = std::ranges::minmax_element(road.positions, {}, &float3::y);
  valley_ = low->y;
  // 4000 m at the equator, 2000 m in the middle latitudes, the shore beyond the polar circle.
  treeLine_ = 4000 * std::max(std::cos(latitude * 0.0226893f), 0.03f);
  relief_ = clamp01(0.36f + (high->y - low->y) / 500 + std::max(low->y, 0.0f) / 1300);
}

Cover LandCover::at(const Place& place) const {
  const auto [x, y, z] = place.point;
  const float wander = noise_.layered(x / 900 + 3, z / 900 + 41) - 0.5f;
  const float above = y - valley_ - 140 * wander, up = (y + 260 * wander) / treeLine_;
  const float dry = smoothstep01((noise_.layered(x / 340 + 31, z / 340 + 17) - 0.35f) / 0.35f);
  const float heath = smoothstep01((up - 0.80f) / 0.30f), bare = smoothstep01((up - 1.05f) / 0.35f);
  const float snow = smoothstep01((up - 1.42f) / 0.15f) * smoothstep01((place.level - 0.62f) / 0.2f);
  Cover cover;
  cover.colour = mix(mix(look_.ground, look_.groundDry, dry), look_.heath, heath);
  cover.colour = mix(cover.colour, look_.snow, snow);
  const float steep = 1 - smoothstep01((place.level - 0.80f) / 0.16f);
  cover.fields =
      smoothstep01((place.level - 0.94f) / 0.04f) * (1 - smoothstep01((above - 60) / 150)) * (1 - heath);
  // Valleys are cleared, slopes are left to the wood; beside the road one looks into the open.
  const float slopes = smoothstep01((above - 10) / 170) * 0.55f + 0.35f * steep;
  const float beside = 6 + 120 * smoothstep01((noise_.value(x / 260 + 9, z / 260) - 0.35f) / 0.3f);
  cover.wood = (0.27f + slopes + 0.5f * wander) * (1 - smoothstep01((up - 0.86f) / 0.16f)) *
               smoothstep01((place.fromRoad - beside) / 26) * smoothstep01((place.level - 0.58f) / 0.10f);
  // Boulders were cleared away beside the road.
  cover.stone = smoothstep01((place.fromRoad - 15) / 60) *
                std::max(0.10f * heath + 0.8f * bare,
                         0.75f * smoothstep01((0.80f - place.level) / 0.16f) * (0.25f + heath)) *
                (1 - 0.6f * snow);
  if (cover.wood > 0)
    // Near the road one sees each tree. Farther out the land itself is as high as the wood behind its edge.
    cover.trees = 10 * smoothstep01((place.fromRoad - 130) / 50) *
                  smoothstep01((cover.wood - woodRank(x, z) - 0.08f) / 0.25f) *
                  (0.7f + 0.3f * noise_.value(x / 17, z / 17));
  return cover;
}

float LandCover::conifers(float3 point) const {
  return clamp01(1.6f * point.y / treeLine_ - 0.25f +
                 0.9f * (noise_.value(point.x / 600, point.z / 600) - 0.5f));
}

}  // namespace pv
