#include "worldgen/cover.h"

#include <algorithm>

#include "shared/noise.h"

namespace worldgen {
namespace {
using pv::float3;
using pv::mix;
using pv::smoothstep01;

// The ground's far colours in the shader, one a share.
constexpr float3 farColours[4] = {
    {0.30f, 0.37f, 0.20f}, {0.49f, 0.46f, 0.42f}, {0.55f, 0.45f, 0.32f}, {0.56f, 0.54f, 0.50f}};
}  // namespace

Cover coverAt(const Land& land, double x, double z, const Ground& ground, float steepness, float wood) {
  const std::uint32_t seed = land.seed();
  const float patch = tools::fbm(x / 190, z / 190, 3, seed + 7);
  const float above = ground.height - ground.road.wide;  // metres over the valley's road
  const float ragged = 90 * (patch - 0.5f);

  float rock = smoothstep01((steepness - 0.62f + 0.25f * (patch - 0.5f)) / 0.25f);
  // Banks are overgrown: bare ones would be a pale wall on a lake's other side, and felt along a stream.
  const bool bank = ground.shore > (land.stream() ? -16 : -260);
  if (bank) rock = std::min(rock, smoothstep01((steepness - 0.95f) / 0.35f));
  float scree = smoothstep01((above + ragged - 620) / 260) * (1 - 0.7f * rock);
  // Gravel along the water: a strip in some places, a beach in others. A lake ends 1.5 m before its shore.
  float pebbles = 0;
  if (ground.shore > -11) {
    const float beach =
        land.stream() ? 1
                      : 4.6f + 5 * smoothstep01((tools::fbm(x / 38, z / 38, 2, seed + 14) - 0.36f) / 0.28f);
    pebbles =
        smoothstep01((ground.shore - 0.2f + beach + 2.2f * tools::fbm(x / 4, z / 4, 2, seed + 12)) / 1.1f);
  }
  if (!land.stream()) pebbles *= smoothstep01((ground.road.distance - 7) / 2);
  float dirt = smoothstep01((tools::fbm(x / 31, z / 31, 4, seed + 8) - 0.66f) / 0.12f) * 0.35f;
  dirt = std::max(dirt, 0.4f * pebbles);
  scree = std::max(scree, 0.75f * pebbles);
  Cover cover;
  cover.shares[1] = rock;
  cover.shares[3] = (1 - rock) * scree;
  cover.shares[2] = (1 - rock) * (1 - scree) * dirt;
  cover.shares[0] = 1 - cover.shares[1] - cover.shares[2] - cover.shares[3];

  const float3 fresh = {0.105f, 0.150f, 0.035f}, dry = {0.158f, 0.176f, 0.070f},
               verge = {0.130f, 0.160f, 0.070f};
  float3 grass = mix(fresh, dry, smoothstep01((patch - 0.34f) / 0.34f));
  grass = mix(verge, grass, smoothstep01((ground.road.distance - 5) / 20));
  // No trees stand high up, nor on the strip beside the road.
  const float trees = wood * smoothstep01((ground.road.distance - 9) / 8) *
                      smoothstep01((600 - above - ragged) / 140) * (1 - rock) *
                      (ground.shore > -4 ? 0.0f : 1.0f);
  grass = mix(grass, float3{0.045f, 0.070f, 0.025f}, trees);
  // Snow lies on what isn't too steep, and longest in the gullies.
  const float snow = smoothstep01((above + 2.5f * ragged - 800) / 130) *
                     smoothstep01((0.74f + 0.5f * (patch - 0.5f) - steepness) / 0.16f);
  const float3 stone = mix(float3{0.215f, 0.205f, 0.190f}, float3{0.49f, 0.49f, 0.49f}, snow);
  cover.colour = grass * cover.shares[0] + stone * cover.shares[1] +
                 float3{0.27f, 0.22f, 0.14f} * cover.shares[2] +
                 mix(float3{0.27f, 0.26f, 0.235f}, float3{0.56f, 0.54f, 0.50f}, snow) * cover.shares[3];
  // Waves wet a lake's gravel in tongues; what they once brought lies in darker and paler drifts above.
  const float washed = land.stream() ? 1.3f : 2.5f + 2.6f * tools::fbm(x / 5, z / 5, 2, seed + 15);
  const float wet = smoothstep01((ground.shore + washed) / 1.2f);
  const float drift = land.stream() ? 0 : pebbles * (tools::fbm(x / 7, z / 7, 3, seed + 16) - 0.5f);
  cover.colour = cover.colour * (1 - 0.6f * wet) * (1 + 1.3f * drift) *
                 (0.86f + 0.28f * tools::valueNoise(x / 28, z / 28, seed + 9));
  return cover;
}

float3 vertexColour(const Cover& cover) {
  float3 base;
  for (std::size_t i = 0; i < 4; ++i) base += farColours[i] * cover.shares[i];
  return {cover.colour.x / base.x, cover.colour.y / base.y, cover.colour.z / base.z};
}

}  // namespace worldgen
