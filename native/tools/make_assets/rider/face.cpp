#include "make_assets/rider/face.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace rider {
namespace {

using pv::float3;

// Between the eyes, inside the head. What follows is measured from here: x ahead, y up, z to the side.
constexpr float3 middle = {.245f, 1.720f, 0};
constexpr float chin = 1.592f, height = .2565f;

// --- distances to simple bodies, and ways to join them ---

float ellipsoid(float3 p, float3 centre, float3 size) {
  const float3 q = p - centre, a = {q.x / size.x, q.y / size.y, q.z / size.z};
  const float3 b = {a.x / size.x, a.y / size.y, a.z / size.z};
  const float far = pv::length(a);
  return far * (far - 1) / std::max(pv::length(b), 1e-4f);
}

float limb(float3 p, float3 from, float3 to, float thick, float thickThere) {
  const float3 way = to - from;
  const float t = pv::clamp01(pv::dot(p - from, way) / pv::dot(way, way));
  return pv::length(p - from - way * t) - pv::mix(thick, thickThere, t);
}

float joined(float a, float b, float soft) {
  const float h = std::max(soft - std::fabs(a - b), 0.0f) / soft;
  return std::min(a, b) - h * h * soft / 4;
}

float carved(float a, float b, float soft) {
  return -joined(-a, b, soft);
}

float distanceTo(float3 place) {
  float3 p = place - middle;
  p.z = std::fabs(p.z);
  float d = ellipsoid(p, {-.010f, .038f, 0}, {.101f, .089f, .079f});
  d = joined(d, ellipsoid(p, {.018f, -.030f, 0}, {.066f, .070f, .058f}), .035f);
  d = joined(d, limb(p, {-.025f, -.050f, 0}, {-.110f, -.105f, 0}, .040f, .038f), .024f);  // the neck
  const float3 corner = {-.004f, -.066f, .0395f};                                         // of the jaw
  d = joined(d, limb(p, corner, {.062f, -.1050f, .0150f}, .0135f, .0160f), .034f);
  d = joined(d, limb(p, corner, {-.014f, -.006f, .0600f}, .0115f, .0120f), .030f);
  d = joined(d, ellipsoid(p, {.0730f, -.1085f, 0}, {.0195f, .0160f, .0225f}), .022f);  // the chin
  d = joined(d, ellipsoid(p, {.050f, -.040f, .030f}, {.030f, .0360f, .0230f}), .036f);
  d = joined(d, limb(p, {.061f, -.030f, .0365f}, {.014f, -.022f, .0500f}, .0125f, .0110f),
             .030f);                                                                            // cheekbones
  d = joined(d, limb(p, {.079f, .022f, .010f}, {.062f, .024f, .045f}, .0120f, .0110f), .022f);  // brows
  d = carved(d, ellipsoid(p, {.104f, -.001f, .031f}, {.020f, .0110f, .0170f}), .020f);
  d = joined(d, ellipsoid(p, {.0745f, -.001f, .0315f}, {.0135f, .0110f, .0150f}), .005f);  // eyeballs

  // What the teeth carry: from the nose down to the chin it stays close to one line.
  d = joined(d, limb(p, {.0590f, -.0560f, .0060f}, {.0570f, -.0840f, .0080f}, .0270f, .0270f), .034f);
  d = joined(d, limb(p, {.078f, .006f, 0}, {.1030f, -.040f, 0}, .0078f, .0088f), .016f);
  d = joined(d, ellipsoid(p, {.1035f, -.0440f, 0}, {.0110f, .0095f, .0102f}), .009f);
  d = joined(d, ellipsoid(p, {.0930f, -.0485f, .0108f}, {.0105f, .0075f, .0062f}), .008f);
  d = carved(d, ellipsoid(p, {.1000f, -.0560f, .0058f}, {.0050f, .0034f, .0030f}), .003f);

  // Thin closed lips; their corners lie level with the middle and sink softly into the cheeks.
  d = joined(d, limb(p, {.0895f, -.0745f, .0040f}, {.0800f, -.0768f, .0220f}, .0040f, .0020f), .008f);
  return joined(d, limb(p, {.0880f, -.0835f, 0}, {.0795f, -.0783f, .0210f}, .0052f, .0020f), .008f);
}

float3 slopeAt(float3 p, float step) {
  const auto along = [&](float3 way) { return distanceTo(p + way * step) - distanceTo(p - way * step); };
  return pv::normalize(float3{along({1, 0, 0}), along({0, 1, 0}), along({0, 0, 1})});
}

// Where the skin lies that is seen from a side and a height. Below the mouth and on the crown the view turns with the
// surface, down to the throat and up to the top.
float3 skinAt(float side, float along) {
  const float level = chin + height * along, low = 1.648f, high = 1.790f;
  const float origin = std::clamp(level, low, high);
  float tilt = std::atan((level - origin) / .095f);
  tilt -= .75f * (1 - pv::smoothstep01(along / .07f));
  if (level > high) tilt = (level - high) / (chin + height - high) * std::numbers::pi_v<float> / 2;
  const float3 from = {middle.x + .005f, origin, 0};
  const float3 way = {-std::cos(side) * std::cos(tilt), std::sin(tilt), std::sin(side) * std::cos(tilt)};
  float far = .20f;
  for (int i = 0; i < 90; ++i) {
    const float left = distanceTo(from + way * far);
    if (left < 5e-5f) break;
    far -= .75f * left;
  }
  return from + way * std::max(far, 0.0f);
}

}  // namespace

Surface sculptHead(int round, int rows) {
  constexpr float full = 2 * std::numbers::pi_v<float>;
  Surface out;
  out.round = round;
  const bool fine = rows > 30;
  // Below the jaw it is closed by a fan, which ends at the throat.
  const float3 throat = {middle.x + .010f, chin + .022f, 0};
  out.rows.push_back({throat, 0, true});
  out.positions.assign(out.columns(), throat);
  out.normals.assign(out.columns(), {0, -1, 0});
  for (int k = 0; k <= round; ++k) {  // most of them lie where the face is
    const float turn = static_cast<float>(k) / static_cast<float>(round);
    out.turns.push_back(turn + (fine ? .62f / full * std::sin(full * turn) : 0));
  }
  for (int row = 0; row <= rows; ++row) {
    const float t = static_cast<float>(row) / static_cast<float>(rows);
    const float along = fine ? (t < .84f ? t / .84f * .62f : .62f + (t - .84f) / .16f * .38f) : t;
    out.rows.push_back({{middle.x, chin + height * along, 0}, along, true});
    for (int k = 0; k <= round; ++k) {
      const float3 p = skinAt(full * out.turns[static_cast<std::size_t>(k % round)], along);
      out.positions.push_back(p);
      out.normals.push_back(slopeAt(p, fine ? .0022f : .012f));
    }
  }
  return out;
}

float faceOpenness(float3 place, float3 normal) {
  float open = 1;
  for (const float step : {.004f, .009f, .018f})
    open *= pv::mix(.65f, 1.0f, pv::clamp01(distanceTo(place + normal * step) / step));
  return open;
}

}  // namespace rider
