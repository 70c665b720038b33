#include <algorithm>
#include <cmath>
#include <numbers>

#include "make_assets/rider/anatomy.h"
#include "make_assets/rider/face.h"
#include "make_assets/rider/paints.h"
#include "make_assets/rider/piece.h"
#include "make_assets/rider/tailor.h"

namespace rider {
namespace {

using pv::float3;

// --- the rings, in metres, drawn for the right side ---

const std::vector<Ring> torsoRings = {
    {{-.402f, 1.080f, 0}, .060f, .028f},   {{-.382f, 1.104f, 0}, .108f, .078f},
    {{-.342f, 1.153f, 0}, .132f, .110f},   {{-.2845f, 1.2216f, 0}, .131f, .109f},
    {{-.1914f, 1.3084f, 0}, .125f, .101f}, {{-.0813f, 1.3856f, 0}, .134f, .111f},
    {{.0318f, 1.4457f, 0}, .161f, .118f},  {{.1053f, 1.4777f, 0}, .168f, .102f},
    {{.1515f, 1.4993f, 0}, .146f, .081f},  {{.1812f, 1.5186f, 0}, .096f, .067f},
    {{.2058f, 1.5378f, 0}, .061f, .065f}};
const std::vector<Ring> neckRings = {{{.170f, 1.486f, 0}, .054f, .052f},
                                     {{.223f, 1.545f, 0}, .055f, .063f},
                                     {{.288f, 1.567f, 0}, .054f, .064f}};
const std::vector<Ring> headRings = {{{.280f, 1.592f, 0}, .018f, .022f}, {{.276f, 1.604f, 0}, .033f, .050f},
                                     {{.266f, 1.631f, 0}, .050f, .076f}, {{.257f, 1.671f, 0}, .065f, .096f},
                                     {{.251f, 1.716f, 0}, .075f, .105f}, {{.245f, 1.761f, 0}, .081f, .107f},
                                     {{.237f, 1.803f, 0}, .074f, .098f}, {{.229f, 1.833f, 0}, .052f, .070f},
                                     {{.225f, 1.847f, 0}, .015f, .020f}};
const std::vector<Ring> armRings = {
    {{.115f, 1.452f, .105f}, .034f, .036f}, {{.140f, 1.465f, .143f}, .043f, .046f},
    {{.170f, 1.448f, .184f}, .044f, .050f}, {{.197f, 1.394f, .204f}, .041f, .049f},
    {{.231f, 1.323f, .226f}, .039f, .045f}, {{.266f, 1.247f, .249f}, .035f, .039f},
    {{.300f, 1.187f, .265f}, .036f, .038f}, {{.347f, 1.156f, .256f}, .039f, .040f},
    {{.399f, 1.130f, .243f}, .037f, .036f}, {{.468f, 1.093f, .223f}, .030f, .027f},
    {{.535f, 1.058f, .207f}, .027f, .021f}};
const std::vector<Ring> handRings = {
    {{.525f, 1.064f, .208f}, .0305f, .0255f}, {{.548f, 1.053f, .210f}, .0330f, .0235f},
    {{.575f, 1.045f, .217f}, .0385f, .0190f}, {{.598f, 1.039f, .226f}, .0390f, .0160f},
    {{.612f, 1.034f, .232f}, .0330f, .0125f}, {{.618f, 1.031f, .235f}, .0200f, .0070f}};
// The foot from its ankle: ahead, and height over the pedal.
const std::vector<Ring> shoeRings = {{{-.080f, .046f, 0}, .014f, .016f}, {{-.072f, .050f, 0}, .030f, .036f},
                                     {{-.035f, .061f, 0}, .036f, .053f}, {{.010f, .066f, 0}, .036f, .058f},
                                     {{.055f, .053f, 0}, .041f, .044f},  {{.110f, .042f, 0}, .048f, .033f},
                                     {{.160f, .037f, 0}, .049f, .027f},  {{.205f, .034f, 0}, .040f, .022f},
                                     {{.232f, .032f, 0}, .016f, .012f}};

struct LimbRing {
  float share, wide, deep, ahead;
};
constexpr LimbRing thighRings[] = {{-.12f, .028f, .035f, 0},    {-.08f, .046f, .060f, 0},
                                   {.02f, .059f, .086f, 0},     {.22f, .070f, .092f, .004f},
                                   {.50f, .069f, .083f, .01f},  {.75f, .058f, .067f, .007f},
                                   {.92f, .050f, .055f, .001f}, {1, .0485f, .054f, .002f}};
constexpr LimbRing shinRings[] = {{.10f, .0440f, .051f, -.001f}, {.28f, .0535f, .060f, -.016f},
                                  {.47f, .0430f, .048f, -.012f}, {.70f, .0290f, .035f, -.004f},
                                  {.93f, .0265f, .034f, 0},      {1, .0310f, .041f, 0}};

// A leg on the right side, whichever it is: the left one is mirrored when it is done.
std::vector<Ring> legRings(int thigh, int calf, int foot) {
  const auto right = [](int joint) {
    const float3 p = placeOf(joint);
    return float3{p.x, p.y, std::fabs(p.z)};
  };
  std::vector<Ring> rings;
  const auto add = [&](float3 from, float3 to, const auto& list) {
    const float3 way = to - from, ahead = pv::normalize(float3{-way.y, way.x, 0});
    for (const LimbRing& r : list) rings.push_back({from + way * r.share + ahead * r.ahead, r.wide, r.deep});
  };
  add(right(thigh), right(calf), thighRings);
  add(right(calf), right(foot), shinRings);
  return rings;
}

// The part of a body between two lengths along it, larger by grow: what is worn over the skin.
std::vector<Ring> cut(const std::vector<Ring>& rings, float from, float to, float grow) {
  std::vector<Ring> out;
  const auto add = [&](const Ring& a, const Ring& b, float t) {
    out.push_back({pv::mix(a.centre, b.centre, t), pv::mix(a.wide, b.wide, t) + grow,
                   pv::mix(a.deep, b.deep, t) + grow});
  };
  float gone = 0;
  for (std::size_t i = 0; i + 1 < rings.size(); ++i) {
    const float size = pv::length(rings[i + 1].centre - rings[i].centre);
    const float start = (from - gone) / size, end = (to - gone) / size;
    if (end > 0 && start < 1) {
      if (out.empty()) add(rings[i], rings[i + 1], std::max(start, 0.0f));
      if (end > 0.02f) add(rings[i], rings[i + 1], std::min(end, 1.0f));
    }
    gone += size;
  }
  return out;
}

// The edge of a garment stands out a little.
void addHem(std::vector<Ring>& rings) {
  constexpr float width = .012f, thickness = .0018f;
  const Ring last = rings.back();
  while (rings.size() > 2 && pv::length(rings.back().centre - last.centre) < 1.5f * width) rings.pop_back();
  const float3 way = pv::normalize(last.centre - rings.back().centre);
  rings.push_back({last.centre - way * width, last.wide, last.deep});
  rings.push_back({last.centre - way * (width * .9f), last.wide + thickness, last.deep + thickness});
  rings.push_back({last.centre, last.wide + thickness, last.deep + thickness});
}

class Builder {
 public:
  Builder(Pieces& pieces, const Detail& detail) : pieces_(pieces), detail_(detail) {}

  Loft shape(std::vector<Ring> rings, float3 across = {0, 0, 1}, float exponent = 2,
             float3 normal = {}) const {
    Loft loft;
    loft.rings = std::move(rings);
    loft.across = across;
    loft.exponent = exponent;
    loft.normal = normal;
    loft.round = detail_.body;
    loft.spacing = detail_.spacing;
    return loft;
  }
  Surface loft(std::vector<Ring> rings, float3 across = {0, 0, 1}, float exponent = 2,
               float3 normal = {}) const {
    return makeLoft(shape(std::move(rings), across, exponent, normal));
  }
  Surface smallLoft(std::vector<Ring> rings, float3 across, float exponent = 2, float3 normal = {}) const {
    Loft loft;
    loft.rings = std::move(rings);
    loft.across = across;
    loft.exponent = exponent;
    loft.normal = normal;
    loft.round = detail_.small;
    loft.spacing = detail_.spacing * 0.7f;
    return makeLoft(loft);
  }

  void add(Material material, Surface surface, std::vector<Hold> holds, Chart chart, Paint paint) {
    Piece piece;
    piece.material = material;
    piece.surface = std::move(surface);
    piece.holds = std::move(holds);
    piece.chart = chart;
    piece.paint = paint;
    pieces_.push_back(std::move(piece));
  }
  void addCloth(Garment garment, const Surface& surface, const std::vector<int>& joints, Chart chart,
                Paint paint) {
    addAlong(Material::cloth, surface, joints, chart, paint);
    last().garment = garment;
  }
  void addAlong(Material material, const Surface& surface, const std::vector<int>& joints, Chart chart,
                Paint paint) {
    add(material, surface, holdsAlong(surface, joints), chart, paint);
  }

  std::vector<Ring> smooth(const std::vector<Ring>& rings) const {
    return smoothRings(rings, detail_.spacing);
  }
  const Detail& detail() const { return detail_; }
  Piece& last() { return pieces_.back(); }

 private:
  Pieces& pieces_;
  const Detail& detail_;
};

constexpr float whole = 10;  // to the end of a body, however long
constexpr float3 rightward = {0, 0, 1}, upward = {0, 1, 0};
constexpr float soft = 2.1f;  // the exponent of limbs

// What a garment leaves bare of a limb, from a length along it. It reaches a little under the garment.
Surface bare(const Surface& limb, const std::vector<Ring>& rings, float from) {
  float length = 0;
  for (std::size_t i = 1; i < rings.size(); ++i) length += pv::length(rings[i].centre - rings[i - 1].centre);
  std::size_t row = 0;
  while (row + 4 < limb.rows.size() && limb.rows[row + 1].along < (from - .02f) / length) ++row;
  return fromRow(limb, row);
}

// Swells a surface towards a limb of the right side, and its mirror image.
Surface blendBoth(Surface surface, const Loft& limb, float reach) {
  blendInto(surface, limb, reach);
  surface = mirrored(std::move(surface));
  blendInto(surface, limb, reach);
  return mirrored(std::move(surface));
}

constexpr float shoulderReach = .065f, hipReach = .07f;

// A trunk's cloth flows over into both thighs.
Surface blendThighs(const Builder& b, Surface surface) {
  for (const int side : {thighL, thighR}) {
    surface = mirrored(std::move(surface));
    const bool left = side == thighL;
    blendInto(surface, b.shape(legRings(side, left ? calfL : calfR, left ? footL : footR), rightward, soft),
              hipReach);
  }
  return surface;
}

// Shorts lie in a shallow valley down the middle of the seat.
void partSeat(Surface& hips) {
  constexpr float depth = .010f, width = .026f;
  for (std::size_t i = 0; i < hips.positions.size(); ++i) {
    float3 &p = hips.positions[i], &n = hips.normals[i];
    const float behind = pv::smoothstep01((-n.x - .15f) / .5f) * (1 - pv::smoothstep01((p.y - 1.17f) / .09f));
    const float inner = p.z / width, valley = behind * depth * std::exp(-inner * inner);
    p = p - n * valley;
    n = pv::normalize(n + float3{0, 0, -2 * inner * valley / width});
  }
}

// The hem lies low on the back and higher before the hips, which bend there.
void liftHem(Surface& jersey) {
  const std::size_t columns = jersey.columns(), first = 2, last = jersey.rows.size() - 3;
  const Surface from = jersey;
  const float length = jerseyTop - jerseyHem;
  for (std::size_t row = 0; row < last; ++row) {
    const float along = jersey.rows[row].along;
    for (std::size_t k = 0; k < columns; ++k) {
      const float around = static_cast<float>(k) / static_cast<float>(columns - 1);
      const float front = .5f + .5f * std::sin(2 * std::numbers::pi_v<float> * around);
      const float lift =
          .064f / length * pv::smoothstep01(front * 1.6f) * (1 - pv::smoothstep01(along / .35f));
      std::size_t at = first;
      while (at + 1 < last && from.rows[at + 1].along < along + lift) ++at;
      const float share = pv::clamp01((along + lift - from.rows[at].along) /
                                      std::max(from.rows[at + 1].along - from.rows[at].along, 1e-6f));
      const std::size_t i = at * columns + k, to = row * columns + k;
      jersey.positions[to] = pv::mix(from.positions[i], from.positions[i + columns], share);
      if (row >= first)
        jersey.normals[to] = pv::normalize(pv::mix(from.normals[i], from.normals[i + columns], share));
    }
  }
}

void addTorso(Builder& b) {
  const std::vector<int> joints = {pelvis, spine0, spine1, spine2};
  const std::vector<Ring> rings = b.smooth(torsoRings);
  std::vector<Ring> shorts = cut(rings, 0, jerseyHem + .085f, 0);
  shorts.back().wide -= .003f;  // out of the jersey's way
  shorts.back().deep -= .003f;
  Surface hips = blendThighs(b, b.loft(shorts, rightward, 2.2f));
  partSeat(hips);
  b.addCloth(Garment::hips, hips, joints, charts::hips, paints::shorts);
  yieldToThighs(hips, b.last().holds);
  std::vector<Ring> cloth = cut(rings, jerseyHem, whole, .004f);
  cloth.back().wide -= .003f;
  Surface jersey = b.loft(cloth, rightward, 2.2f);
  emboss(jersey, anatomy::jersey, jerseyHem);
  liftHem(jersey);
  jersey = blendBoth(blendThighs(b, std::move(jersey)), b.shape(armRings, upward, soft), shoulderReach);
  b.addCloth(Garment::jersey, jersey, joints, charts::jersey, paints::jersey);
  yieldToThighs(jersey, b.last().holds);
}

void addArm(Builder& b, bool left) {
  const std::vector<int> joints = left ? std::vector<int>{spine2, upperarmL, forearmL, handL}
                                       : std::vector<int>{spine2, upperarmR, forearmR, handR};
  const auto side = [&](Surface surface) { return left ? mirrored(std::move(surface)) : surface; };
  const std::vector<Ring> rings = b.smooth(armRings);
  constexpr float sleeve = .300f;
  std::vector<Ring> cloth = cut(rings, 0, sleeve, .004f);
  addHem(cloth);
  Surface worn = b.loft(cloth, upward, soft), skin = b.loft(rings, upward, soft);
  emboss(worn, anatomy::arm);
  emboss(skin, anatomy::arm);
  blendInto(worn, b.shape(torsoRings, rightward, 2.2f), shoulderReach);
  b.addCloth(Garment::sleeve, side(worn), joints, charts::sleeve, paints::sleeve);
  b.addAlong(Material::arm, side(bare(skin, rings, sleeve)), joints, {}, paints::arm);
}

void addHand(Builder& b, bool left) {
  const auto add = [&](Material material, Surface surface, Chart chart, Paint paint) {
    if (left) surface = mirrored(std::move(surface));
    std::vector<Hold> holds = holdAll(surface, left ? handL : handR);
    b.add(material, std::move(surface), std::move(holds), chart, paint);
  };
  // The back of the hand falls outwards to the knuckles, and the glove ends on the fingers' first joints.
  add(Material::cloth, b.smallLoft(handRings, {0, -.62f, 1}, 2.2f), charts::glove, paints::glove);
  b.last().garment = Garment::glove;
  if (!b.detail().smallParts) return;
  // Two fingers lie round the lever, two round the hood behind it, the thumb on its inner side.
  struct Finger {
    float thick;
    float3 points[5];
  };
  constexpr Finger fingers[] = {{.0098f,
                                 {{.612f, 1.049f, .219f},
                                  {.645f, 1.040f, .229f},
                                  {.660f, 1.016f, .227f},
                                  {.659f, 1.000f, .211f},
                                  {.653f, .993f, .194f}}},
                                {.0102f,
                                 {{.603f, 1.042f, .232f},
                                  {.634f, 1.027f, .242f},
                                  {.650f, 1.000f, .239f},
                                  {.654f, .982f, .222f},
                                  {.650f, .975f, .204f}}},
                                {.0098f,
                                 {{.588f, 1.034f, .240f},
                                  {.614f, 1.014f, .249f},
                                  {.625f, .989f, .243f},
                                  {.623f, .978f, .225f},
                                  {.615f, .976f, .207f}}},
                                {.0086f,
                                 {{.572f, 1.027f, .243f},
                                  {.594f, 1.007f, .249f},
                                  {.602f, .988f, .241f},
                                  {.599f, .979f, .224f},
                                  {.592f, .980f, .207f}}},
                                {.0112f,
                                 {{.552f, 1.050f, .194f},
                                  {.578f, 1.043f, .181f},
                                  {.604f, 1.032f, .1785f},
                                  {.622f, 1.022f, .1815f},
                                  {.636f, 1.014f, .185f}}}};
  for (const Finger& finger : fingers) {
    constexpr float sizes[] = {1.10f, 1, .93f, .86f, .50f};
    std::vector<Ring> rings;
    for (std::size_t i = 0; i < std::size(sizes); ++i)
      rings.push_back({finger.points[i], finger.thick * sizes[i], finger.thick * sizes[i]});
    add(Material::arm, b.smallLoft(rings, {1, 0, 0}), {}, paints::skin);
    std::vector<Ring> worn = cut(b.smooth(rings), 0, .040f, .0014f);
    add(Material::cloth, b.smallLoft(worn, {1, 0, 0}), charts::glove, paints::glove);
    b.last().garment = Garment::glove;
  }
}

void addLeg(Builder& b, bool left) {
  const int thigh = left ? thighL : thighR, calf = left ? calfL : calfR, foot = left ? footL : footR;
  const std::vector<int> joints = {thigh, calf, foot};
  const auto side = [&](Surface surface) { return left ? mirrored(std::move(surface)) : surface; };
  const std::vector<Ring> rings = b.smooth(legRings(thigh, calf, foot));
  constexpr float shortsEnd = .400f, sockStart = .890f;
  std::vector<Ring> shorts = cut(rings, 0, shortsEnd, .0022f);
  addHem(shorts);
  Surface worn = b.loft(shorts, rightward, soft), skin = b.loft(rings, rightward, soft);
  emboss(worn, anatomy::leg);
  emboss(skin, anatomy::leg);
  blendInto(worn, b.shape(torsoRings, rightward, 2.2f), hipReach);
  b.addCloth(Garment::thigh, side(worn), joints, charts::thigh, paints::shortsLeg);
  yieldToThighs(b.last().surface, b.last().holds);
  b.addAlong(Material::leg, side(bare(skin, rings, shortsEnd)), joints, {}, paints::leg);

  std::vector<Ring> sock = cut(rings, sockStart, whole, .0028f);
  const float3 ankle = sock.back().centre, down = pv::normalize(ankle - sock[0].centre);
  sock.push_back({ankle + down * .03f, .034f, .040f});
  Surface knitted = b.loft(sock, rightward, soft);
  emboss(knitted, anatomy::leg, sockStart);
  b.addCloth(Garment::sock, side(std::move(knitted)), joints, charts::sock, paints::sock);

  const float3 at = placeOf(foot), pedal = at - ankleFromPedal;
  std::vector<Ring> shoe = shoeRings;
  for (Ring& ring : shoe) ring.centre = {ring.centre.x + at.x, ring.centre.y + pedal.y, footZ};
  const Surface surface = side(b.loft(shoe, {0, 0, 1}, 2.6f, {1, 0, 0}));
  b.add(Material::shoes, surface, holdAll(surface, foot), charts::shoe, paints::shoe);
}

void addNeck(Builder& b) {
  std::vector<Ring> rings = neckRings;
  for (Ring& ring : rings) std::swap(ring.wide, ring.deep);  // unwrapped with the throat in the middle
  b.addAlong(Material::head, b.loft(rings, {-1, 0, 0}), {spine2, neck, head}, charts::neck, paints::neck);
}

void addHead(Builder& b) {
  const auto addFixed = [&](const Surface& surface, Chart chart, Paint paint) {
    b.add(Material::head, surface, holdAll(surface, head), chart, paint);
  };
  const Detail& detail = b.detail();
  addFixed(detail.fine() ? sculptHead(64, 50) : sculptHead(detail.body, std::max(detail.body, 6)),
           charts::face, paints::face);
  Surface ear = b.smallLoft({{{.237f, 1.705f, .066f}, .010f, .012f},
                             {{.233f, 1.708f, .076f}, .014f, .021f},
                             {{.227f, 1.711f, .084f}, .0165f, .027f},
                             {{.225f, 1.712f, .087f}, .0140f, .022f},
                             {{.227f, 1.708f, .0845f}, .0090f, .018f},
                             {{.229f, 1.707f, .0835f}, .0030f, .006f}},
                            {1, 0, 0}, 2, {0, 0, 1});
  for (float3& p : ear.positions) p.z -= .24f * (1.738f - p.y);  // the lobe lies close to the jaw
  addFixed(ear, charts::ear, paints::ear);
  addFixed(mirrored(ear), charts::ear, paints::ear);
}

void addHelmet(Builder& b) {
  constexpr struct {
    float up, wide, deep;
  } rows[] = {{-.022f, .100f, .138f}, {0, .106f, .146f},     {.028f, .106f, .147f}, {.058f, .099f, .138f},
              {.085f, .083f, .115f},  {.104f, .055f, .075f}, {.113f, .012f, .016f}};
  const float3 axis = pv::normalize(float3{-.16f, 1, 0});
  std::vector<Ring> rings;
  for (const auto& row : rows) {
    const float3 centre = float3{.234f, 1.763f, 0} + axis * row.up;
    rings.push_back({centre - float3{.006f * static_cast<float>(rings.size()), 0, 0}, row.wide, row.deep});
  }
  const auto addFixed = [&](const Surface& surface, pv::float2 (*unwrap)(float3, float3)) {
    b.add(Material::hat, surface, holdAll(surface, head), {}, nullptr);
    b.last().unwrap = unwrap;
  };
  addFixed(b.loft(rings, {0, 0, 1}, 2.2f, axis), helmetPointOf<0>);
  const Surface strap = b.smallLoft({{{.251f, 1.750f, .088f}, .0060f, .0020f},
                                     {{.258f, 1.680f, .0735f}, .0060f, .0020f},
                                     {{.267f, 1.636f, .0575f}, .0060f, .0020f},
                                     {{.276f, 1.606f, .035f}, .0060f, .0020f},
                                     {{.279f, 1.599f, 0}, .0060f, .0020f}},
                                    {1, 0, 0}, 3);
  addFixed(strap, helmetInside);
  addFixed(mirrored(strap), helmetInside);
}

// Two lenses in one shield with a notch for the nose, and thin arms to the ears.
void addLenses(Builder& b) {
  constexpr float reach = 1.62f;  // radians from the middle to the ear
  const int steps = b.detail().fine() ? 22 : 12;
  std::vector<Ring> rings;
  for (int i = -steps; i <= steps; ++i) {
    const float t = static_cast<float>(i) / static_cast<float>(steps), aside = std::fabs(t),
                angle = t * reach;
    const float lens = 1 - pv::smoothstep01((aside - .34f) / .34f), notch = std::exp(-t * t * 130);
    const float top = 1.751f - .007f * pv::smoothstep01(aside),
                bottom = top - .007f - .041f * lens + .020f * notch;
    rings.push_back({{.251f + .113f * std::cos(angle), (top + bottom) / 2, .090f * std::sin(angle)},
                     (top - bottom) / 2,
                     .0016f});
  }
  Surface surface = b.smallLoft(rings, upward, 3);
  for (std::size_t row = 1; row + 1 < surface.rows.size(); ++row) {  // upright also where its middle rises
    const float3 way = surface.rows[row + 1].centre - surface.rows[row - 1].centre;
    const float middle = surface.rows[row].centre.y,
                slant = pv::length(way) / std::max(std::hypot(way.x, way.z), 1e-4f);
    for (std::size_t k = 0; k < surface.columns(); ++k) {
      float& y = surface.positions[row * surface.columns() + k].y;
      y = middle + (y - middle) * std::min(slant, 1.5f);
    }
  }
  b.add(Material::glass, surface, holdAll(surface, head), {}, nullptr);
}

// Shorts and jersey are made of pieces that grow out of each other.
void alignSeams(Pieces& pieces, float spacing) {
  for (Piece& trunk : pieces) {
    const Garment limb = trunk.garment == Garment::hips     ? Garment::thigh
                         : trunk.garment == Garment::jersey ? Garment::sleeve
                                                            : Garment::none;
    for (Piece& piece : pieces)
      if (limb != Garment::none && piece.garment == limb)
        alignNormals(trunk.surface, piece.surface, std::min(1.2f * spacing, .05f));
  }
}

void moveBy(Piece& piece, float3 way) {
  piece.moved = way;
  for (float3& p : piece.surface.positions) p += way;
  for (Surface::Row& row : piece.surface.rows) row.centre += way;
}

}  // namespace

void addBody(Pieces& pieces, const Detail& detail) {
  Builder b(pieces, detail);
  addTorso(b);
  for (const bool left : {true, false}) {
    addArm(b, left);
    addHand(b, left);
    addLeg(b, left);
  }
  alignSeams(pieces, detail.spacing);
  addNeck(b);
  const std::size_t onHead = pieces.size();
  addHead(b);
  addHelmet(b);
  addLenses(b);
  for (std::size_t i = onHead; i < pieces.size(); ++i) moveBy(pieces[i], headShift());
}

std::vector<std::vector<Ring>> shadingBodies() {
  std::vector<std::vector<Ring>> bodies = {torsoRings, neckRings, headRings};
  const auto addBoth = [&](std::vector<Ring> rings) {
    bodies.push_back(rings);
    for (Ring& ring : rings) ring.centre.z = -ring.centre.z;
    bodies.push_back(std::move(rings));
  };
  addBoth(armRings);
  bodies.push_back(legRings(thighR, calfR, footR));
  bodies.push_back(legRings(thighL, calfL, footL));
  for (Ring& ring : bodies.back()) ring.centre.z = -ring.centre.z;
  bodies.push_back({{{.220f, 1.765f, 0}, .11f, .12f}, {{.210f, 1.805f, 0}, .10f, .11f}});  // the helmet
  for (const std::size_t head : {std::size_t{2}, bodies.size() - 1})
    for (Ring& ring : bodies[head]) ring.centre += headShift();
  bodies.push_back({{{-.43f, 1.07f, 0}, .06f, .02f}, {{-.2f, 1.06f, 0}, .02f, .02f}});  // the saddle
  return bodies;
}

}  // namespace rider
