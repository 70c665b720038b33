#include "make_assets/rider/anatomy.h"

#include <cmath>
#include <numbers>

#include "pv/math/vector.h"

namespace rider::anatomy {
namespace {

// Both sides of the trunk are alike: 0 is the middle of the back, 0.5 that of the belly.
float fromSpine(float around) {
  return .5f - std::fabs(std::fabs(around - .75f) - .5f);
}

float both(float beside, float metres, float middle, float at, float wide, float high) {
  const float u = (beside - middle) / wide, v = (metres - at) / high;
  return std::exp(-u * u - v * v);
}

// A soft spot of a limb: 1 in its middle, nothing far beyond its size.
float spot(float around, float metres, float middle, float at, float wide, float high) {
  const float away = std::fabs(around - middle);
  return both(std::fmin(away, 1 - away), metres, 0, at, wide, high);
}

float trunk(float around, float metres) {
  const float side = fromSpine(around);
  // A shoulder blade: its inner edge runs beside the spine, outwards as it goes down.
  const float edge = side - .062f - .30f * std::fmax(.640f - metres, 0.0f);
  const float blade =
      pv::smoothstep01((edge + .012f) / .024f) * (1 - pv::smoothstep01((edge - .030f) / .085f));
  const float high =
      pv::smoothstep01((metres - .500f) / .050f) * (1 - pv::smoothstep01((metres - .640f) / .060f));
  float out = .013f * blade * high;
  out += .007f * both(side, metres, .190f, .470f, .060f, .100f);  // the broad muscle below the arm
  out += .006f * both(side, metres, .040f, .350f, .022f, .110f);  // beside the spine
  out -= .008f * both(side, metres, 0, .420f, .020f, .170f);      // the spine's furrow
  out += .006f * both(side, metres, 0, .685f, .030f, .035f);      // the vertebra below the collar
  out += .007f * both(side, metres, .440f, .590f, .045f, .045f);  // the chest
  return out;
}

}  // namespace

float jersey(float around, float metres) {
  const float side = fromSpine(around);
  float out = trunk(around, metres);
  // Three pockets: a rolled jacket in the middle one, bars to its right and something flat to its left.
  const auto thing = [&](float middle, float wide, float top, float thick) {
    const float high =
        pv::smoothstep01((metres - .170f) / .028f) * (1 - pv::smoothstep01((metres - top) / .022f));
    return thick * high * std::exp(-std::pow((around - middle) / wide, 4.0f));
  };
  out += thing(.750f, .034f, .288f, .018f) + thing(.843f, .027f, .295f, .016f) +
         thing(.658f, .034f, .272f, .010f);
  // Above the hips cloth is pushed together where the back bends.
  const float waist = both(side, metres, .205f, .375f, .085f, .070f);
  const float slant = metres + .16f * side + .006f * std::sin(around * 19);
  return out + .0042f * waist * std::sin(slant * 2 * std::numbers::pi_v<float> / .046f);
}

float arm(float around, float metres) {
  float out = .002f * spot(around, metres, .02f, .125f, .17f, .050f);  // over the shoulder
  out -= .003f * spot(around, metres, .02f, .215f, .12f, .030f);
  out += .005f * spot(around, metres, .75f, .290f, .10f, .060f);  // before and behind the upper arm
  out += .005f * spot(around, metres, .25f, .250f, .10f, .070f);
  out += .007f * spot(around, metres, .95f, .510f, .11f, .055f);  // the forearm's two
  out += .004f * spot(around, metres, .45f, .520f, .12f, .060f);
  out += .004f * spot(around, metres, .22f, .435f, .05f, .018f);  // the elbow's tip
  return out;
}

float leg(float around, float metres) {
  float out = .007f * spot(around, metres, .90f, .360f, .075f, .110f);  // the thigh's outer muscle
  out += .006f * spot(around, metres, .75f, .290f, .060f, .110f);
  out += .011f * spot(around, metres, .615f, .480f, .055f, .042f);  // the drop above the knee
  out += .007f * spot(around, metres, .885f, .470f, .045f, .045f);
  out -= .004f * spot(around, metres, .75f, .500f, .035f, .022f);
  out += .006f * spot(around, metres, .25f, .280f, .120f, .100f);  // behind
  out -= .006f * spot(around, metres, .25f, .555f, .050f, .035f);  // the hollow of the knee
  out += .008f * spot(around, metres, .75f, .562f, .055f, .024f);  // kneecap
  out -= .003f * spot(around, metres, .75f, .605f, .100f, .014f);
  // The calf: two heads that part in the middle and end at once.
  const float belly =
      pv::smoothstep01((metres - .590f) / .06f) * (1 - pv::smoothstep01((metres - .715f) / .055f));
  out += belly * .013f * std::exp(-std::pow((around - .345f) / .085f, 2.0f));
  out += belly * .010f * std::exp(-std::pow((around - .165f) / .080f, 2.0f));
  out -= belly * .003f * std::exp(-std::pow((around - .25f) / .022f, 2.0f));
  out += .004f * spot(around, metres, .70f, .720f, .040f, .110f);  // the shin's edge
  out -= .003f * spot(around, metres, .62f, .730f, .040f, .090f);
  out += .005f * spot(around, metres, .03f, .985f, .05f, .018f) +
         .005f * spot(around, metres, .47f, .975f, .05f, .018f);
  return out;
}

}  // namespace rider::anatomy
