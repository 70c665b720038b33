#pragma once
#include "make_assets/rider/piece.h"

namespace rider {

// Where each garment lies in its material's picture. The program colours the corner of the cloth below u 0.39
// and v 0.46 as shorts, the rest as jersey.
namespace charts {
constexpr Chart hips = {.01f, .01f, .18f, .44f}, thigh = {.20f, .01f, .37f, .44f};
constexpr Chart jersey = {.42f, .01f, .99f, .60f}, sleeve = {.42f, .63f, .99f, .80f},
                glove = {.42f, .83f, .99f, .97f};
constexpr Chart sock = {.02f, .50f, .37f, .70f};
constexpr Chart shoe = {.02f, .02f, .98f, .98f};
constexpr Chart face = {0, .62f, 1, 0}, neck = {0, .98f, 1, .80f}, ear = {.55f, .66f, .70f, .77f};
}  // namespace charts

// Colours as they are stored, by the way round a garment and along it.
namespace paints {
pv::float3 jersey(float around, float along);
pv::float3 sleeve(float around, float along);
pv::float3 glove(float around, float along);
pv::float3 shorts(float around, float along);
pv::float3 shortsLeg(float around, float along);
pv::float3 shoe(float around, float along);
pv::float3 sock(float around, float along);
pv::float3 skin(float around, float along);
pv::float3 ear(float around, float along);
pv::float3 arm(float around, float along);
pv::float3 leg(float around, float along);
pv::float3 neck(float around, float along);
pv::float3 face(float around, float along);
}  // namespace paints

// A helmet is unwrapped from front to back, so that its vents run straight. The picture holds all shapes beside each
// other; the model's own is the first.
constexpr int helmetShapes = 3;
pv::float2 helmetPoint(int shape, pv::float3 place, pv::float3 normal);
template <int shape>
pv::float2 helmetPointOf(pv::float3 place, pv::float3 normal) {
  return helmetPoint(shape, place, normal);
}
inline pv::float2 helmetInside(pv::float3, pv::float3) {
  return {.5f, .985f};
}

// One picture for each material, as whole PNG files; none for the lenses.
std::vector<std::vector<unsigned char>> paintPictures(const Pieces& finest);

}  // namespace rider
