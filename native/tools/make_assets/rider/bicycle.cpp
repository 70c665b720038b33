/*
 * Builds a racing bicycle from lofted tubes and hoops and appends it to a list of pieces, each
 * bound to a single joint so that wheels, crank, pedals, fork and frame can move apart. Places are
 * in metres, x ahead, y up and z to the right; the joints' places come from placeOf, and most
 * others are written out. The add functions shape everything through one Builder, whose Detail
 * sets how finely and with how many small parts. A piece starts with a plain colour; the down
 * tube, the rear light and the rims replace that mapping through last(), so nothing may be added
 * in between.
 */
#include <algorithm>
#include <cmath>
#include <numbers>

#include "make_assets/rider/bicycle_colours.h"
#include "make_assets/rider/piece.h"

namespace rider {
namespace {

using pv::float3;

// A tube is a row of these; its radius is the half-width, which tube() multiplies by flat to get
// the depth.
struct TubePoint {
  float3 place;
  float radius;
};

// The colour is a template argument, so that each colour gives a function that needs no stored
// state and fits a piece's unwrap. The position is ignored: only how far the surface faces up or
// down picks the point.
template <int colour>
pv::float2 swatch(float3, float3 normal) {
  return swatchPoint(colour, normal.y);
}

// Keeps references to the caller's list and detail, so it must not outlive them.
class Builder {
 public:
  Builder(Pieces& pieces, const Detail& detail) : pieces_(pieces), detail_(detail) {}

  template <int colour>
  void add(Surface surface, int joint) {
    Piece piece;
    piece.material = Material::bicycle;
    // This has to come before the move on the next line, which empties surface.
    piece.holds = holdAll(surface, joint);
    piece.surface = std::move(surface);
    piece.unwrap = swatch<colour>;
    pieces_.push_back(std::move(piece));
  }

  // The surface is given for one side, and the second piece is its mirror image. Afterwards last()
  // is the mirrored one only.
  template <int colour>
  void addBothSides(const Surface& surface, int joint) {
    add<colour>(surface, joint);
    add<colour>(mirrored(surface), joint);
  }

  // flat: how deep the tube is for its width.
  Surface tube(const std::vector<TubePoint>& points, float flat = 1, float exponent = 2,
               float3 across = {0, 0, 1}) const {
    // Measured on the larger half-axis, and every point must pass. The upper stays reach .0080 *
    // 1.4 = .0112 and count as thin; the lower ones reach .0120 * 1.5 = .018 and get the full
    // number of points.
    constexpr float thin = .0125f;  // has half the points round it
    const bool isThin = std::all_of(points.begin(), points.end(), [&](const TubePoint& p) {
      return p.radius * std::max(flat, 1.0f) < thin;
    });
    Loft loft;
    for (const TubePoint& p : points) loft.rings.push_back({p.place, p.radius, p.radius * flat});
    loft.across = across;
    loft.exponent = exponent;
    // Three points are the fewest that still enclose a tube.
    loft.round = isThin ? std::max(detail_.tube / 2, 3) : detail_.tube;
    // A straight tube needs no rings between its ends, so its spacing is set far beyond any length
    // here. Bent ones are never divided finer than .02.
    loft.spacing = points.size() == 2 ? 10 : std::max(detail_.spacing, .02f);
    return makeLoft(loft);
  }

  // Valid only after an add, and the reference only until the next one, which may move the list's
  // pieces.
  const Detail& detail() const { return detail_; }
  Piece& last() { return pieces_.back(); }

 private:
  Pieces& pieces_;
  const Detail& detail_;
};

// On a tube that rises ahead, with its lid.
void addBottle(Builder& b, float3 from, float3 to, float start, float side) {
  // away is up turned a quarter anticlockwise in the plane of the frame, and side flips it. With 1
  // on the down tube and -1 on the seat tube, both bottles lie inside the frame's triangle.
  const float3 up = pv::normalize(to - from), away = float3{-up.y, up.x, 0} * side;
  const float3 foot = from + up * start + away * .062f;
  const auto at = [&](float metres) { return foot + up * metres; };
  if (!b.detail().fine()) {
    // The plain version: two straight tubes. The lid starts at .160, inside the bottle that ends
    // at .163, so no gap shows.
    b.add<bottle>(b.tube({{at(0), .035f}, {at(.163f), .035f}}), frame);
    b.add<black>(b.tube({{at(.160f), .026f}, {at(.188f), .011f}}), frame);
    return;
  }
  b.add<bottle>(b.tube({{at(0), .033f},
                        {at(.006f), .0365f},
                        {at(.030f), .0365f},
                        {at(.120f), .0365f},
                        {at(.142f), .0360f},
                        {at(.156f), .0325f},
                        {at(.163f), .0290f}}),
                frame);
  b.add<black>(b.tube({{at(.160f), .029f}, {at(.172f), .026f}, {at(.176f), .012f}, {at(.192f), .010f}}),
               frame);
  // The holder's rail, on the tube's side of the bottle: .062 - .040 leaves it .022 from the
  // tube's middle line.
  b.add<black>(b.tube({{at(.010f) - away * .040f, .007f}, {at(.110f) - away * .040f, .007f}}), frame);
}

void addFrame(Builder& b) {
  const float3 crankPlace = placeOf(crank), rearHub = placeOf(rearWheel);
  const float3 seatFoot = crankPlace + float3{-.006f, .02f, 0}, seatEnd = {-.284f, .905f, 0};
  const float3 downEnd = {.350f, .796f, 0};
  b.add<paint>(b.tube({{seatFoot, .017f}, {{-.215f, .690f, 0}, .0145f}, {seatEnd, .0145f}}, 1.45f), frame);
  // The post begins at a height of .895, a little below the seat tube's end at .905, so the joint
  // stays closed.
  b.add<black>(b.tube({{{-.280f, .895f, 0}, .0115f}, {{-.329f, 1.056f, 0}, .0115f}}, 1.6f), frame);
  if (b.detail().smallParts)
    b.add<black>(b.tube({{{-.375f, 1.060f, 0}, .010f}, {{-.285f, 1.060f, 0}, .010f}}, .8f), frame);
  b.add<paint>(
      b.tube({{{-.277f, .872f, 0}, .0135f}, {{.050f, .889f, 0}, .0150f}, {{.326f, .904f, 0}, .0190f}}, 1.1f),
      frame);
  b.add<paint>(b.tube({{crankPlace, .0215f}, {downEnd, .0215f}}, 1.3f), frame);
  // The down tube has a chart of its own instead of a flat colour, so the unwrap that add() set is
  // cleared first.
  b.last().unwrap = nullptr;
  b.last().chart = downTubeChart;
  b.add<paint>(
      b.tube({{{.374f, .750f, 0}, .0265f}, {{.350f, .822f, 0}, .0215f}, {{.314f, .928f, 0}, .0205f}}, 1.25f),
      frame);
  // Tubes that run along z need another across direction, because the default is z itself and
  // would point along the tube.
  b.add<paint>(b.tube({{crankPlace + float3{0, 0, -.043f}, .026f}, {crankPlace + float3{0, 0, .043f}, .026f}},
                      1, 2, {1, 0, 0}),
               frame);
  // Low stays: the upper ones meet the seat tube well below the top tube.
  const auto at = [&](float3 p, float z) { return float3{p.x, p.y, z}; };
  // The stays end at z = .066, just outside the rear hub, whose ends are at .062.
  b.addBothSides<paint>(
      b.tube(
          {{at(rearHub, .066f), .0085f}, {{-.420f, .330f, .050f}, .0100f}, {at(crankPlace, .030f), .0120f}},
          1.5f),
      frame);
  b.addBothSides<paint>(
      b.tube(
          {{at(rearHub, .066f), .0070f}, {{-.330f, .680f, .036f}, .0065f}, {{-.235f, .770f, .008f}, .0080f}},
          1.4f),
      frame);
  addBottle(b, crankPlace, downEnd, .190f, 1);
  addBottle(b, crankPlace, seatEnd, .215f, -1);

  // The light behind: the shader knows it by a place beside the picture.
  b.add<black>(b.tube({{{-.326f, .962f, 0}, .0100f}, {{-.339f, 1.004f, 0}, .0100f}}, .8f), frame);
  // Every point gets the same coordinates, and u = 2 is outside the picture's 0 to 1, where no
  // ordinary colour can be mistaken for it.
  b.last().unwrap = [](float3, float3) { return pv::float2{2, .5f}; };

  Loft saddle;
  // From the tail to the nose: half-width, then half-height. The first and last rings are small so
  // that the ends look rounded.
  saddle.rings = {{{-.470f, 1.078f, 0}, .040f, .006f}, {{-.458f, 1.078f, 0}, .070f, .011f},
                  {{-.415f, 1.075f, 0}, .075f, .013f}, {{-.345f, 1.073f, 0}, .048f, .013f},
                  {{-.265f, 1.072f, 0}, .025f, .013f}, {{-.200f, 1.069f, 0}, .021f, .012f},
                  {{-.182f, 1.066f, 0}, .010f, .006f}};
  saddle.normal = {1, 0, 0};
  saddle.exponent = 2.4f;
  saddle.round = b.detail().small;
  saddle.spacing = b.detail().spacing;
  b.add<black>(makeLoft(saddle), frame);
}

void addFork(Builder& b) {
  // All pieces of this function hang on the fork joint, bar, hoods and levers included, so that
  // they turn as one.
  const float3 hub = placeOf(frontWheel);
  b.addBothSides<paint>(b.tube({{{.378f, .748f, .020f}, .0125f},
                                {{.398f, .706f, .041f}, .0115f},
                                {{.470f, .545f, .050f}, .0085f},
                                {{hub.x, hub.y, .056f}, .0065f}},
                               1.8f),
                        fork);
  b.add<paint>(
      b.tube({{{.379f, .748f, -.034f}, .020f}, {{.379f, .748f, .034f}, .020f}}, .9f, 2.4f, {1, 0, 0}), fork);
  b.add<black>(b.tube({{{.318f, .918f, 0}, .0185f}, {{.304f, .962f, 0}, .0185f}}, 1.15f), fork);
  b.add<black>(
      b.tube({{{.286f, .962f, 0}, .0165f}, {{.350f, .974f, 0}, .0165f}, {{.436f, .986f, 0}, .0200f}}, .85f),
      fork);

  // A wing above; tape from the bend on.
  b.addBothSides<black>(
      b.tube({{{.432f, .985f, 0}, .0185f}, {{.436f, .985f, .080f}, .0170f}, {{.441f, .985f, .150f}, .0150f}},
             .62f, 2, {1, 0, 0}),
      fork);
  const std::vector<float3> bar = {{.440f, .985f, .140f}, {.470f, .985f, .186f}, {.520f, .985f, .200f},
                                   {.556f, .967f, .205f}, {.570f, .927f, .208f}, {.552f, .882f, .210f},
                                   {.505f, .859f, .212f}, {.440f, .857f, .213f}};
  std::vector<TubePoint> points;
  for (const float3& p : bar) points.push_back({p, .0150f});
  Surface taped = b.tube(points, 1, 2, {1, 0, 0});
  // Tape wound as a spiral: going once round adds 1 to turns, as much as 30 mm along the bar, so
  // the pattern meets itself without a seam. Each lap rises to 1.6 mm and drops at once. At metres
  // .045 and around .25, turns is 1.75 and the height .0012. It is embossed before mirroring so
  // that both sides get it.
  emboss(taped, [](float around, float metres) {
    const float turns = metres / .030f + around;
    return .0016f * (turns - std::floor(turns));
  });
  b.addBothSides<tape>(taped, fork);
  // The hood ends in a horn before the hand; below it hangs the lever, one finger from the bar.
  b.addBothSides<tape>(b.tube({{{.505f, .990f, .200f}, .0150f},
                               {{.560f, 1.003f, .203f}, .0165f},
                               {{.610f, 1.020f, .204f}, .0165f},
                               {{.634f, 1.046f, .204f}, .0150f},
                               {{.643f, 1.071f, .204f}, .0120f},
                               {{.643f, 1.080f, .204f}, .0060f}},
                              1.15f),
                       fork);
  b.addBothSides<darkMetal>(b.tube({{{.622f, 1.026f, .204f}, .0100f},
                                    {{.638f, .992f, .205f}, .0090f},
                                    {{.636f, .945f, .208f}, .0080f},
                                    {{.620f, .902f, .212f}, .0085f},
                                    {{.608f, .882f, .215f}, .0060f}},
                                   .5f),
                            fork);
}

// Flat blades from hub to rim. Thinner ones would flicker, and a picture with gaps would not be cut out.
void addSpokes(Builder& b, int wheel) {
  const float3 hub = placeOf(wheel);
  const int count = b.detail().spokes;
  for (int i = 0; i < count; ++i) {
    const float angle = 2 * std::numbers::pi_v<float> * static_cast<float>(i) / static_cast<float>(count);
    const float3 out = {std::cos(angle), std::sin(angle), 0}, aside = {-out.y, out.x, 0};
    // Spokes start from the two flanges in turn and meet in the wheel's plane. An odd count would
    // leave two neighbours on the same flange.
    const float3 flange = {0, 0, i % 2 == 0 ? .022f : -.022f};
    Loft blade;
    // They end at .300, inside the rim, whose inner edge is at .3230 - .0290 = .294.
    blade.rings = {{hub + out * .022f + flange, .0023f, .0009f}, {hub + out * .300f, .0023f, .0009f}};
    blade.across = aside;
    blade.round = 4;
    blade.spacing = 10;
    b.add<darkMetal>(makeLoft(blade), wheel);
  }
}

void addWheel(Builder& b, int wheel) {
  const float3 hub = placeOf(wheel);
  const Detail& detail = b.detail();
  // The whole-number division rounds the points down to a multiple of four, 10 to 8 for example,
  // and never below 4. The hoop's middle is set in by its half depth so that the tread ends at
  // wheelRadius.
  b.add<tyre>(makeHoop(hub, wheelRadius - .0125f, .0125f, tyreHalfWidth, 2, detail.hoop,
                       std::max(4, detail.tube / 4 * 4)),
              wheel);
  // As deep as racers like it, with the maker's name.
  b.add<rim>(makeHoop(hub, .3230f, .0290f, .0128f, 2.2f, detail.hoop, detail.tube), wheel);
  b.last().unwrap = nullptr;
  b.last().chart = rimChart;
  b.add<metal>(b.tube({{hub + float3{0, 0, -.062f}, .010f},
                       {hub + float3{0, 0, -.030f}, .022f},
                       {hub, .016f},
                       {hub + float3{0, 0, .030f}, .022f},
                       {hub + float3{0, 0, .062f}, .010f}},
                      1, 2, {1, 0, 0}),
               wheel);
  addSpokes(b, wheel);
  if (!detail.fine()) return;
  // The disc on the left, and the brake that holds it.
  const float3 disc = hub + float3{0, 0, -.047f};
  b.add<metal>(makeHoop(disc, .076f, .0085f, .0010f, 4, detail.hoop / 2, 4), wheel);
  for (int i = 0; i < 6; ++i) {
    // The outer end is half a radian further round than the inner one, which makes the disc's arms
    // slant.
    const float angle = 2 * std::numbers::pi_v<float> * static_cast<float>(i) / 6;
    b.add<metal>(b.tube({{disc + float3{std::cos(angle), std::sin(angle), 0} * .018f, .003f},
                         {disc + float3{std::cos(angle + .5f), std::sin(angle + .5f), 0} * .070f, .003f}},
                        .4f),
                 wheel);
  }
  // The brake sits over the disc's ring, ahead of the rear axle but behind and above the front
  // one. It hangs on the frame or the fork, not on the wheel, because it must stay still while the
  // disc turns.
  const float3 caliper =
      wheel == rearWheel ? disc + float3{.070f, .012f, 0} : disc + float3{-.052f, .055f, 0};
  const float3 lean = wheel == rearWheel ? float3{.026f, -.006f, 0} : float3{-.012f, .026f, 0};
  b.add<black>(b.tube({{caliper - lean, .012f}, {caliper + lean, .012f}}, 1, 4),
               wheel == rearWheel ? frame : fork);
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
    // side[i] is the unit normal of the line that touches both wheels; its part along the way is
    // the difference of the radii over the distance. From the guide (-.019) to the tension wheel
    // (.019), .0632 apart, that is -.038 / .0632 = -.60, leaving .80 across. The difference must
    // not exceed the distance, or the root below gets a negative number.
    const float lean = (from.radius - to.radius) / pv::length(way);
    side[i] = ahead * lean + float3{ahead.y, -ahead.x, 0} * std::sqrt(1 - lean * lean);
    b.add<darkMetal>(
        b.tube({{from.centre + side[i] * from.radius, thick}, {to.centre + side[i] * to.radius, thick}}, flat,
               4),
        frame);
  }
  for (std::size_t i = 0; i < count; ++i) {
    const float3 &arrives = side[(i + count - 1) % count], &leaves = side[i];
    // A negative radius turns the bend clockwise. It also puts the points opposite to side,
    // exactly where the straight runs end.
    const float start = std::atan2(arrives.y, arrives.x), sense = wheels[i].radius < 0 ? -1.0f : 1.0f;
    float turn = sense * (std::atan2(leaves.y, leaves.x) - start);
    // atan2 jumps at half a turn. Arriving at 170 degrees and leaving at -170 gives -340, which
    // becomes the true bend of 20.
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
  constexpr float chainZ = .052f, ringRadius = .112f, cogRadius = .034f;
  const Detail& detail = b.detail();
  const auto beside = [](float3 p, float z) { return float3{p.x, p.y, z}; };
  // Middle and half depth add up to ringRadius, so the ring's outer edge lies where addChain lays
  // the chain.
  b.add<metal>(makeHoop(beside(axle, chainZ), ringRadius - .010f, .010f, .0025f, 4, detail.hoop / 2, 4),
               crank);
  if (detail.fine())
    b.add<darkMetal>(makeHoop(beside(axle, chainZ - .008f), .078f, .008f, .002f, 4, detail.hoop / 2, 4),
                     crank);
  for (int i = 0; i < 4; ++i) {
    const float angle = 2 * std::numbers::pi_v<float> * (static_cast<float>(i) + .5f) / 4;
    const float3 out = {std::cos(angle), std::sin(angle), 0};
    b.add<black>(b.tube({{beside(axle, chainZ), .012f}, {beside(axle + out * .096f, chainZ), .008f}}, .35f, 4,
                        {-out.y, out.x, 0}),
                 crank);
  }
  // Each arm runs outward past the chain ring to its pedal.
  for (const int pedal : {pedalL, pedalR}) {
    const float3 end = placeOf(pedal);
    // The side comes from the pedal's own place, so one body serves both. The arm turns with the
    // crank, while axle and platform belong to the pedal joint and can stay level.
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

  // Eight cogs, every second one, or just the largest, by detail. Row 5 has radius .064 - .031 =
  // .033 at z = .051, which is where the chain runs, with cogRadius .034 and chainZ .052.
  for (int i = 0; i < (detail.fine() ? 8 : detail.smallParts ? 4 : 1); ++i) {
    const float row = static_cast<float>(i * (detail.fine() ? 1 : 2)), radius = .064f - .0062f * row;
    const float z = .027f + .0048f * row;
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
  // The order is the chain's path, anticlockwise as seen from the right: back over the top to the
  // cogs, then down through the changer and forward. The guide's negative radius makes the chain
  // pass it on the other side, in an S.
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
