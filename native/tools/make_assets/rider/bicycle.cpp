#include <cmath>
#include <numbers>

#include "make_assets/rider/bicycle_colours.h"
#include "make_assets/rider/piece.h"

namespace rider {
namespace {

using pv::float3;

struct TubePoint {
  float3 place;
  float radius;
};

template <int colour>
pv::float2 swatch(float3, float3 normal) {
  return swatchPoint(colour, normal.y);
}

// A dark rim whose outer edge the brakes keep bright.
pv::float2 swatchOfRim(float3 place, float3 normal) {
  const auto from = [&](int wheel) { return pv::length(float3{place.x, place.y, 0} - placeOf(wheel)); };
  return swatchPoint(std::min(from(rearWheel), from(frontWheel)) > .334f ? metal : rim, normal.y);
}

class Builder {
 public:
  Builder(Pieces& pieces, const Detail& detail) : pieces_(pieces), detail_(detail) {}

  template <int colour>
  void add(Surface surface, int joint) {
    Piece piece;
    piece.material = Material::bicycle;
    piece.holds = holdAll(surface, joint);
    piece.surface = std::move(surface);
    piece.unwrap = swatch<colour>;
    pieces_.push_back(std::move(piece));
  }

  template <int colour>
  void addBothSides(const Surface& surface, int joint) {
    add<colour>(surface, joint);
    add<colour>(mirrored(surface), joint);
  }

  // flat: how deep the tube is for its width.
  Surface tube(const std::vector<TubePoint>& points, float flat = 1, float exponent = 2,
               float3 across = {0, 0, 1}) const {
    Loft loft;
    for (const TubePoint& p : points) loft.rings.push_back({p.place, p.radius, p.radius * flat});
    loft.across = across;
    loft.exponent = exponent;
    loft.round = detail_.tube;
    loft.spacing = points.size() == 2 ? 10 : detail_.spacing;
    return makeLoft(loft);
  }

  const Detail& detail() const { return detail_; }
  Piece& last() { return pieces_.back(); }

 private:
  Pieces& pieces_;
  const Detail& detail_;
};

void addFrame(Builder& b) {
  const float3 crankPlace = placeOf(crank), rearHub = placeOf(rearWheel);
  b.add<paint>(b.tube({{crankPlace, .020f}, {{-.280f, .892f, 0}, .020f}}), frame);
  b.add<black>(b.tube({{{-.280f, .892f, 0}, .0155f}, {{-.325f, 1.050f, 0}, .0155f}}), frame);
  b.add<paint>(b.tube({{{-.272f, .862f, 0}, .020f}, {{.322f, .905f, 0}, .020f}}), frame);
  b.add<paint>(b.tube({{crankPlace, .026f}, {{.360f, .790f, 0}, .026f}}), frame);
  b.add<paint>(b.tube({{{.372f, .754f, 0}, .026f}, {{.314f, .928f, 0}, .026f}}), frame);
  b.add<black>(b.tube({{{.314f, .928f, 0}, .022f}, {{.300f, .970f, 0}, .020f}}), frame);
  b.add<paint>(b.tube({{crankPlace + float3{0, 0, -.040f}, .024f}, {crankPlace + float3{0, 0, .040f}, .024f}},
                      1, 2, {1, 0, 0}),
               frame);
  const auto at = [&](float3 p, float z) { return float3{p.x, p.y, z}; };
  b.addBothSides<paint>(b.tube({{at(rearHub, .066f), .011f}, {at(crankPlace, .036f), .012f}}), frame);
  b.addBothSides<paint>(b.tube({{at(rearHub, .066f), .009f}, {{-.268f, .842f, .014f}, .009f}}), frame);

  // A bottle on the down tube, with its lid.
  const float3 up = pv::normalize(float3{.360f, .790f, 0} - crankPlace), away = {-up.y, up.x, 0};
  const float3 foot = crankPlace + up * .150f + away * .068f;
  b.add<bottle>(
      b.tube(
          {{foot, .034f}, {foot + up * .01f, .037f}, {foot + up * .125f, .037f}, {foot + up * .15f, .026f}}),
      frame);
  b.add<black>(b.tube({{foot + up * .15f, .020f}, {foot + up * .175f, .012f}}), frame);
  b.add<black>(b.tube({{foot + up * .03f - away * .042f, .007f}, {foot + up * .12f - away * .042f, .007f}}),
               frame);

  Loft saddle;
  saddle.rings = {{{-.478f, 1.068f, 0}, .045f, .010f}, {{-.462f, 1.072f, 0}, .074f, .018f},
                  {{-.415f, 1.070f, 0}, .076f, .020f}, {{-.340f, 1.067f, 0}, .050f, .020f},
                  {{-.260f, 1.064f, 0}, .026f, .020f}, {{-.190f, 1.060f, 0}, .020f, .017f},
                  {{-.172f, 1.056f, 0}, .008f, .008f}};
  saddle.normal = {1, 0, 0};
  saddle.exponent = 2.4f;
  saddle.round = b.detail().small;
  saddle.spacing = b.detail().spacing;
  b.add<black>(makeLoft(saddle), frame);
}

void addFork(Builder& b) {
  const float3 hub = placeOf(frontWheel);
  b.addBothSides<paint>(b.tube({{{.376f, .752f, .028f}, .018f},
                                {{.405f, .690f, .046f}, .017f},
                                {{.480f, .530f, .054f}, .014f},
                                {{hub.x, hub.y, .054f}, .010f}}),
                        fork);
  b.add<paint>(b.tube({{{.376f, .752f, -.040f}, .020f}, {{.376f, .752f, .040f}, .020f}}, 1, 2, {1, 0, 0}),
               fork);
  b.add<black>(b.tube({{{.300f, .958f, 0}, .019f}, {{.430f, .985f, 0}, .019f}}), fork);

  constexpr float thick = .0165f;
  const std::vector<float3> bar = {{.430f, .985f, 0},     {.435f, .985f, .165f}, {.470f, .985f, .208f},
                                   {.520f, .985f, .222f}, {.560f, .965f, .227f}, {.572f, .925f, .230f},
                                   {.552f, .880f, .232f}, {.505f, .857f, .234f}, {.440f, .855f, .235f}};
  std::vector<TubePoint> points;
  for (const float3& p : bar) points.push_back({p, thick});
  b.addBothSides<black>(b.tube(points, 1, 2, {1, 0, 0}), fork);
  // The hood ends in a horn before the hand; below it hangs the lever, one finger from the bar.
  b.addBothSides<black>(b.tube({{{.500f, .990f, .222f}, .018f},
                                {{.560f, 1.004f, .225f}, .020f},
                                {{.610f, 1.022f, .226f}, .021f},
                                {{.636f, 1.052f, .226f}, .019f},
                                {{.646f, 1.084f, .226f}, .014f},
                                {{.646f, 1.094f, .226f}, .007f}}),
                        fork);
  b.addBothSides<darkMetal>(b.tube({{{.622f, 1.030f, .226f}, .012f},
                                    {{.636f, .995f, .227f}, .011f},
                                    {{.634f, .945f, .230f}, .010f},
                                    {{.618f, .900f, .234f}, .009f},
                                    {{.606f, .880f, .237f}, .006f}},
                                   .55f),
                            fork);
}

// Flat blades from hub to rim. Thinner ones would flicker, and a picture with gaps would not be cut out.
void addSpokes(Builder& b, int wheel) {
  const float3 hub = placeOf(wheel);
  const int count = b.detail().spokes;
  for (int i = 0; i < count; ++i) {
    const float angle = 2 * std::numbers::pi_v<float> * static_cast<float>(i) / static_cast<float>(count);
    const float3 out = {std::cos(angle), std::sin(angle), 0}, aside = {-out.y, out.x, 0};
    const float3 flange = {0, 0, i % 2 == 0 ? .022f : -.022f};
    Loft blade;
    blade.rings = {{hub + out * .022f + flange, .0023f, .0009f}, {hub + out * .312f, .0023f, .0009f}};
    blade.across = aside;
    blade.round = 4;
    blade.spacing = 10;
    b.add<darkMetal>(makeLoft(blade), wheel);
  }
}

void addWheel(Builder& b, int wheel) {
  const float3 hub = placeOf(wheel);
  const Detail& detail = b.detail();
  b.add<black>(makeHoop(hub, wheelRadius - tyreHalfWidth, tyreHalfWidth, tyreHalfWidth, 2, detail.hoop,
                        std::max(4, detail.tube / 4 * 4)),
               wheel);
  b.add<rim>(makeHoop(hub, .3275f, .0190f, .0125f, 2.4f, detail.hoop, detail.tube), wheel);
  b.last().unwrap = swatchOfRim;
  b.add<metal>(b.tube({{hub + float3{0, 0, -.062f}, .010f},
                       {hub + float3{0, 0, -.030f}, .022f},
                       {hub, .016f},
                       {hub + float3{0, 0, .030f}, .022f},
                       {hub + float3{0, 0, .062f}, .010f}},
                      1, 2, {1, 0, 0}),
               wheel);
  addSpokes(b, wheel);
}

struct ChainWheel {
  float3 centre;
  float radius;  // negative where the chain passes on its other side
};

// A closed chain, counter-clockwise: it touches each wheel, lies round it and leaves for the next.
void addChain(Builder& b, const std::vector<ChainWheel>& wheels) {
  constexpr float thick = .0032f, flat = 1.4f;
  const std::size_t count = wheels.size();
  std::vector<float3> side(count);  // where the run from a wheel to the next lies, seen from both centres
  for (std::size_t i = 0; i < count; ++i) {
    const ChainWheel &from = wheels[i], &to = wheels[(i + 1) % count];
    const float3 way = to.centre - from.centre, ahead = pv::normalize(way);
    const float lean = (from.radius - to.radius) / pv::length(way);
    side[i] = ahead * lean + float3{ahead.y, -ahead.x, 0} * std::sqrt(1 - lean * lean);
    b.add<darkMetal>(
        b.tube({{from.centre + side[i] * from.radius, thick}, {to.centre + side[i] * to.radius, thick}}, flat,
               4),
        frame);
  }
  for (std::size_t i = 0; i < count; ++i) {
    const float3 &arrives = side[(i + count - 1) % count], &leaves = side[i];
    const float start = std::atan2(arrives.y, arrives.x), sense = wheels[i].radius < 0 ? -1.0f : 1.0f;
    float turn = sense * (std::atan2(leaves.y, leaves.x) - start);
    if (turn < 0) turn += 2 * std::numbers::pi_v<float>;
    constexpr int parts = 8;
    std::vector<TubePoint> bend;
    for (int part = 0; part <= parts; ++part) {
      const float angle = start + sense * turn * static_cast<float>(part) / parts;
      bend.push_back(
          {wheels[i].centre + float3{std::cos(angle), std::sin(angle), 0} * wheels[i].radius, thick});
    }
    b.add<darkMetal>(b.tube(bend, flat, 4), frame);
  }
}

void addDrive(Builder& b) {
  const float3 axle = placeOf(crank), hub = placeOf(rearWheel);
  constexpr float chainZ = .052f, ringRadius = .112f, cogRadius = .036f;
  const Detail& detail = b.detail();
  const auto beside = [](float3 p, float z) { return float3{p.x, p.y, z}; };
  b.add<metal>(makeHoop(beside(axle, chainZ), ringRadius - .010f, .010f, .0025f, 4, detail.hoop / 2, 4),
               crank);
  for (int i = 0; i < 5; ++i) {
    const float angle = 2 * std::numbers::pi_v<float> * (static_cast<float>(i) + .5f) / 5;
    const float3 out = {std::cos(angle), std::sin(angle), 0};
    b.add<black>(b.tube({{beside(axle, chainZ), .012f}, {beside(axle + out * .096f, chainZ), .008f}}, .35f, 4,
                        {-out.y, out.x, 0}),
                 crank);
  }
  // Each arm runs outward past the chain ring to its pedal.
  for (const int pedal : {pedalL, pedalR}) {
    const float3 end = placeOf(pedal);
    const float side = end.z < 0 ? -1.0f : 1.0f;
    b.add<black>(
        b.tube({{beside(axle, .064f * side), .017f}, {beside(end, .072f * side), .013f}}, .5f, 3, {0, 1, 0}),
        crank);
    b.add<metal>(
        b.tube({{beside(end, .066f * side), .008f}, {beside(end, .165f * side), .008f}}, 1, 2, {1, 0, 0}),
        pedal);
    b.add<black>(
        b.tube({{beside(end, .085f * side), .040f}, {beside(end, .165f * side), .034f}}, .2f, 5, {1, 0, 0}),
        pedal);
  }
  b.add<metal>(b.tube({{beside(axle, -.070f), .012f}, {beside(axle, .070f), .012f}}, 1, 2, {1, 0, 0}), crank);

  for (int i = 0; i < (detail.smallParts ? 6 : 1); ++i) {
    const float radius = .050f - .005f * static_cast<float>(i);
    const float z = .030f + .005f * static_cast<float>(i);
    b.add<metal>(
        b.tube({{beside(hub, z - .0012f), radius}, {beside(hub, z + .0012f), radius}}, 1, 2, {1, 0, 0}),
        rearWheel);
  }
  // The changer: two small wheels in a cage, on an arm that hangs from the axle.
  const float3 guide = hub + float3{.014f, -.078f, 0}, tension = hub + float3{.034f, -.138f, 0};
  constexpr float smallRadius = .019f;
  for (const float3& wheel : {guide, tension}) {
    b.add<darkMetal>(
        b.tube({{beside(wheel, chainZ - .002f), smallRadius}, {beside(wheel, chainZ + .002f), smallRadius}},
               1, 2, {1, 0, 0}),
        frame);
    b.add<metal>(
        b.tube({{beside(wheel, chainZ), .005f}, {beside(wheel, chainZ + .012f), .005f}}, 1, 2, {1, 0, 0}),
        frame);
  }
  const float3 down = pv::normalize(tension - guide);
  b.add<black>(b.tube({{beside(guide - down * .010f, chainZ + .008f), .010f},
                       {beside(tension + down * .010f, chainZ + .008f), .008f}},
                      .15f, 3, {-down.y, down.x, 0}),
               frame);
  b.add<black>(b.tube({{beside(hub, .068f), .009f}, {beside(hub + float3{-.014f, -.036f, 0}, .068f), .010f}}),
               frame);
  b.add<black>(
      b.tube({{beside(hub + float3{-.014f, -.036f, 0}, .068f), .011f}, {beside(guide, .066f), .011f}}),
      frame);
  addChain(b, {{beside(axle, chainZ), ringRadius},
               {beside(hub, chainZ), cogRadius},
               {beside(guide, chainZ), -smallRadius},
               {beside(tension, chainZ), smallRadius}});
}

}  // namespace

void addBicycle(Pieces& pieces, const Detail& detail) {
  Builder b(pieces, detail);
  addFrame(b);
  addFork(b);
  addWheel(b, rearWheel);
  addWheel(b, frontWheel);
  addDrive(b);
}

}  // namespace rider
