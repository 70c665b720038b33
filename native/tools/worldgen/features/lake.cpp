/*
 * Lays a lake on the inner side of the road and builds its water, a jetty with a boat, and
 * driftwood. The feature from makeLake bends the land down and notes a shore value, in metres,
 * positive over the lake and negative on its bank. The water and the jetty read that value back
 * through land.at, so they find a lake only in a land that already has the feature. Without one,
 * neither of them writes anything.
 */
#include "worldgen/features/lake.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <unordered_map>

#include "shared/noise.h"
#include "worldgen/features/structures.h"
#include "worldgen/ground_mesh.h"

namespace worldgen {
namespace {
// Height of the water in metres. Ground, water and jetty all measure from it, so they move
// together.
constexpr float level = 406;
constexpr int quad = 16, fine = 4;  // metres; the fine ones along the shore, where the water is seen to end

class Lake : public LandFeature {
 public:
  Lake(float inside, std::uint32_t seed) : inside_(inside), seed_(seed) {}

  // Offset is how far the shore keeps from the road: 13 m, 4 more for each metre the road lies
  // above 408.5, and up to about 8 by noise. With the road at 410.5 and noise of 0.5 it is 13 + 8
  // + 4 = 25 m.
  void shape(double x, double z, Ground& ground) const override {
    const RoadView& road = ground.road;
    const float within = road.side == inside_ ? road.distance : -road.distance;
    // Where the road climbs, the shore keeps away from it, or its bank would be a cliff.
    const float offset =
        13 + 4 * std::max(0.0f, road.near - 408.5f) + 8 * tools::valueNoise(x / 60, z / 60, seed_ + 6);
    // At 40 m on the inner side and an offset of 25 this is 15, well in the lake; on the road's
    // outer side it is negative.
    const float shore = within - offset;
    constexpr float longestBank = 260;
    // Farther away the ground stays untouched. The blend below ends at 262 m at the latest, so no
    // step appears at this limit.
    if (shore < -longestBank - 5) return;
    // Set on the bank too, because the water's mesh and the driftwood look for places a little
    // short of the lake.
    ground.shore = shore, ground.waterLevel = level;
    if (shore >= 0) {
      // The bed starts 15 cm under water and falls 9 cm a metre, down to 9.15 m at 100 m from the
      // shore. At 15 m the water is 1.5 m deep.
      ground.height = level - 0.15f - std::min(0.09f * shore, 9.0f);
      return;
    }
    // The bank has become the land before the road's verge begins.
    const float bank = level - 0.15f - 0.1f * shore;
    // With an offset of 25 this is 16, so the blend ends 18 m behind the shore, 7 m from the
    // road's line.
    const float width = std::clamp(offset - 9, 2.0f, longestBank);
    // The first 2 m are pure bank, rising 10 cm a metre. It reaches the water's level at 1.5 m, so
    // the old land can't move the waterline.
    ground.height = pv::mix(bank, ground.height, pv::smoothstep01((-shore - 2) / width));
  }

 private:
  // Is 1 or -1 and is compared directly with the road's side.
  float inside_;
  std::uint32_t seed_;
};

// Parallel arrays with 3, 3, 2, 2 and 4 floats for each vertex; they must grow together, as the
// indices count vertices.
struct Water {
  std::vector<float> positions, normals, uvs, flows, depths;
  std::vector<std::uint32_t> indices;
};
}  // namespace

// The sum is twice the signed area, and its sign tells which way the road turns. A square from (0,
// 0) over (10, 0) and (10, 10) to (0, 10) gives 200, so the lake gets side -1.
std::unique_ptr<LandFeature> makeLake(const Road& road, std::uint32_t seed) {
  double area = 0;
  for (std::size_t i = 0; i + 1 < road.points.size(); ++i) {
    area += road.points[i].x * road.points[i + 1].z - road.points[i + 1].x * road.points[i].z;
  }
  return std::make_unique<Lake>(area > 0 ? -1.0f : 1.0f, seed);
}

void addLake(const Land& land, const GroundMesh& surface, const Road& road, double shift,
             tools::PackWriter& pack) {
  const Extent extent = extentOf(road);
  // Grid lines are multiples of 16 m, with one square to spare. An extent beginning at -20 m gives
  // -3, which is -48 m.
  const int left = static_cast<int>(std::floor(extent.left / quad)) - 1;
  const int right = static_cast<int>(std::ceil(extent.right / quad)) + 1;
  const int top = static_cast<int>(std::floor(extent.top / quad)) - 1;
  const int bottom = static_cast<int>(std::ceil(extent.bottom / quad)) + 1;
  // Points in a row, one more than squares; the same number leads from a point to the one below
  // it.
  const int across = right - left + 1;
  std::vector<Ground> grounds;
  for (int j = top; j <= bottom; ++j) {
    for (int i = left; i <= right; ++i) grounds.push_back(land.at(i * quad, j * quad));
  }
  Water water;
  std::unordered_map<std::int64_t, std::uint32_t> vertexAt;
  // Gives squares that touch the same vertex for their shared corner. The cast of z to unsigned
  // matters for the key: a negative z would otherwise spread its sign over the bits of x. The size
  // is read before the entry goes in, so it is the new vertex's index.
  const auto vertex = [&](int x, int z) {
    const auto [place, added] =
        vertexAt.try_emplace(static_cast<std::int64_t>(x) << 32 ^ static_cast<std::uint32_t>(z),
                             static_cast<std::uint32_t>(vertexAt.size()));
    if (!added) return place->second;
    // The shift goes into what is drawn, while height and shore below are asked at the place
    // without it.
    const auto shownX = static_cast<float>(x + shift), shownZ = static_cast<float>(z + shift);
    water.positions.insert(water.positions.end(), {shownX, level, shownZ});
    water.normals.insert(water.normals.end(), {0, 1, 0});
    water.uvs.insert(water.uvs.end(), {shownX, shownZ});
    water.flows.insert(water.flows.end(), {0.05f, 0.02f});
    // It fades where it gets shallow over the ground that is drawn.
    water.depths.insert(water.depths.end(), {level - surface.height(x, z), land.at(x, z).shore, 0, 0});
    return place->second;
  };
  const auto addSquare = [&](int x, int z, int size) {
    const std::uint32_t a = vertex(x, z), b = vertex(x + size, z), c = vertex(x, z + size),
                        d = vertex(x + size, z + size);
    // Wound so that both triangles face upwards, like their normals.
    water.indices.insert(water.indices.end(), {a, c, b, b, c, d});
  };
  const float reach = quad * 1.5f;  // a little under the bank, so that the shoreline is the land's
  for (int j = 0; j < bottom - top; ++j) {
    for (int i = 0; i < right - left; ++i) {
      const std::size_t at = static_cast<std::size_t>(j * across + i),
                        below = at + static_cast<std::size_t>(across);
      // The braces choose the form of std::minmax that answers copies, so nothing refers to the
      // list after this line.
      const auto [driest, wettest] = std::minmax(
          {grounds[at].shore, grounds[at + 1].shore, grounds[below].shore, grounds[below + 1].shore});
      if (wettest < -reach) continue;
      // Squares with a corner within 6 m of the shore, or with the shore between their corners,
      // are split. Large and small ones meet without a gap, because every vertex lies at the same
      // height.
      const int x = (i + left) * quad, z = (j + top) * quad, size = driest < 6 && wettest > -6 ? fine : quad;
      // Sixteen small squares or a single large one. Number 6 of the small ones lies 2 * 4 = 8 m
      // across and 1 * 4 = 4 m down.
      for (int square = 0; square < quad * quad / (size * size); ++square)
        addSquare(x + square % (quad / size) * size, z + square / (quad / size) * size, size);
    }
  }
  if (water.indices.empty()) return;
  pack.addJson(
      "water/meta",
      pv::Json::object()
          .set("version", 1)
          .set("style", "clear")
          .set("palette", pv::Json::object()
                              .set("style", "clear")
                              .set("shallow", pv::Json::array().push(0.13).push(0.25).push(0.21)))
          .set("meshes", pv::Json::array().push(
                             pv::Json::object().set("i", 0).set("kind", "lake").set("body", "lake"))));
  pack.add("water/0/position", water.positions);
  pack.add("water/0/normal", water.normals);
  pack.add("water/0/uv", water.uvs);
  pack.add("water/0/flow", water.flows);
  pack.add("water/0/water", water.depths);
  pack.add("water/0/index", water.indices);

  // A note for whoever runs the program: looks 40 m to both sides at every tenth point and stops
  // at the first water.
  for (std::size_t i = 0; i < road.points.size(); i += 10) {
    const pv::double2 t = road.direction(i);
    const pv::double3 p = road.points[i];
    if (land.at(p.x + t.y * 40, p.z - t.x * 40).shore > 0 ||
        land.at(p.x - t.y * 40, p.z + t.x * 40).shore > 0) {
      std::printf("  lake beside the road from %d m\n", static_cast<int>(i));
      break;
    }
  }
}

namespace {
// The numbers are places in the materials that addJetty writes, so both orders have to change
// together.
enum Timber { grey, brown, bleached, paint, rim, pale };

// From the bow along z. It floats: its floor lies above the water, which would else be seen inside.
void addBoat(StructureList& list, const Spot& bow) {
  constexpr int parts = 7;
  constexpr double length = 4.8, floor = 0.08;
  // A point of the hull at one of the eight ribs, 0 at the bow and 7 at the stern. Inset makes the
  // inner skin, which also ends higher: the outer keel lies 8 cm under water, the inner floor 8 cm
  // above it.
  const auto rib = [&](int part, double side, double share,
                       double inset) {  // share: 0 at the keel, 1 at the rim
    // Zero at the bow, widest at about 0.6 of the length and some 0.55 m at the stern. The rim
    // falls from 0.94 m at the bow to 0.60 m.
    const double along = static_cast<double>(part) / parts,
                 wide = 0.92 * std::pow(std::sin(3.14159265 * 0.83 * along), 0.75) - inset,
                 sheer = 0.52 + 0.42 * (1 - along) * (1 - along) + 0.08 * along;
    // At the bow the inset would make the width negative and let the two sides cross, hence the
    // limit at zero.
    return bow.point(side * std::max(wide, 0.0) * (0.62 + 0.38 * share),
                     floor + (sheer - floor) * share - 0.16 * (1 - share) * (inset > 0 ? 0 : 1),
                     length * along);
  };
  for (int part = 0; part < parts; ++part) {
    for (const double side : {-1.0, 1.0}) {
      const auto strip = [&](double low, double high, double inset) {
        // Swaps the two ends so that outer skins face outwards and inner ones inwards on both
        // sides; far is whichever of part and part + 1 is left.
        const int near = (side < 0) == (inset > 0) ? part : part + 1, far = 2 * part + 1 - near;
        list.quad(rib(near, side, high, inset), rib(near, side, low, inset), rib(far, side, low, inset),
                  rib(far, side, high, inset));
      };
      list.use(paint);
      strip(0, 0.76, 0);
      list.use(rim);
      strip(0.76, 1, 0);
      list.use(brown);
      strip(0, 1, 0.03);
      list.use(pale);
      list.beam(rib(part, side, 1, 0.01), rib(part + 1, side, 1, 0.01), 0.025f, 0.045f);
      // Leaves brown set for the floor, which follows once both sides are done.
      list.use(brown);
    }
    list.quad(rib(part, -1, 0, 0.03), rib(part, 1, 0, 0.03), rib(part + 1, 1, 0, 0.03),
              rib(part + 1, -1, 0, 0.03));
  }
  list.use(pale);  // a small deck closes the bow
  list.quad(rib(0, -1, 1, 0), rib(1, -1, 1, 0), rib(1, 1, 1, 0), rib(0, 1, 1, 0));
  // Closes the space under the deck at the first rib.
  list.quad(rib(1, -1, 1, 0.02), rib(1, -1, 0, 0.02), rib(1, 1, 0, 0.02), rib(1, 1, 1, 0.02));
  for (const double seat : {1.3, 2.6, 4.0}) list.box(bow.moved(0, 0.44, seat), {0.74f, 0.025f, 0.15f});
  list.beam(bow.point(0, -0.1, 0.10), bow.point(0, 1.04, -0.05), 0.05f, 0.05f);  // the stem
  for (const double side : {-1.0, 1.0})                                          // oars, laid over the seats
    list.tube(bow.point(side * 0.30, 0.50, 1.1), bow.point(side * 0.42, 0.68, length + 0.2), 0.028f);
  list.use(paint);
  list.box(bow.moved(0, 0.26, length * 0.995), {0.50f, 0.28f, 0.025f});
}
}  // namespace

void addJetty(const Preset& preset, const Land& land, tools::PackWriter& pack) {
  // Where riders come out of a wood and have the lake before them.
  const auto at = static_cast<std::size_t>(0.4685 * static_cast<double>(preset.road.points.size()));
  // The jetty's place is a fixed share of the road's points, so it moves when the road is given
  // more of them.
  const pv::double3 road = preset.road.points[at];
  const pv::double2 t = preset.road.direction(at);
  // Side stays 0 until water is found and so serves as the mark for that as well.
  double side = 0, shore = 0;
  // Walks outwards on both sides in steps of 25 cm, so the nearer water wins. Both beginning in
  // the same step would give side 1.
  for (double way = 9; way < 45 && side == 0; way += 0.25) {
    for (const double s : {-1.0, 1.0}) {
      if (land.at(road.x - t.y * way * s, road.z + t.x * way * s).shore > 0) side = s, shore = way;
    }
  }
  if (side == 0) return;
  const pv::double2 out = {-t.y * side, t.x * side};  // onto the lake
  // Begins 3 m before the shore, so that 14 of its 17 m reach out over the lake. Its height is the
  // water's, and heights on the jetty count from there.
  const Spot foot = {{road.x + out.x * (shore - 3), level, road.z + out.y * (shore - 3)}, {out.y, -out.x}};
  StructureList list;
  tools::Random random(preset.seed + 120);
  constexpr double deck = 0.62, length = 17, half = 0.85, board = 0.34, plank = 3.4;
  // Planks along it: from the road one sees it so flat that those across would only flicker.
  for (int row = 0; row < 5; ++row) {
    // Every row begins 1.36 m earlier than the one before, so the joints don't line up. Row 1
    // starts with a short plank from 0 to 2.04 m and goes on to 5.44 m.
    for (double from = -plank * 0.4 * row; from < length; from += plank) {
      const double begin = std::max(from, 0.0), end = std::min(from + plank, length);
      if (end <= begin) continue;
      const float tone = random.unit();
      list.use(tone < 0.3f ? brown : tone < 0.7f ? grey : bleached);
      list.beam(foot.point((row - 2) * board, deck, begin + 0.01), foot.point((row - 2) * board, deck, end),
                0.025f, static_cast<float>(board) / 2 - 0.012f);
    }
  }
  for (const double x : {-half + 0.15, half - 0.15}) {
    list.use(brown);
    list.beam(foot.point(x, deck - 0.12, 0), foot.point(x, deck - 0.12, length), 0.08f, 0.05f);
    list.use(grey);
    // Posts stand outside the two carriers, from 2 m under the water's surface to between 18 and
    // 53 cm above the deck.
    for (double z = 0.6; z < length; z += 2.7)
      list.post(foot.moved(x + std::copysign(0.2, x), -2, z), 0.085f,
                static_cast<float>(2 + deck + 0.18 + 0.35 * random.unit()));
  }
  // Tied to it by the bow, so that one looks into it from the road.
  Spot bow = foot.moved(-half - 0.35, 0, length - 2.6).turned();
  constexpr double swung = 0.25;
  // Turns the boat by about 14 degrees. Both sums are finished before the assignment, so the
  // second still reads the old x.
  bow.right = {bow.right.x * std::cos(swung) - bow.right.y * std::sin(swung),
               bow.right.y * std::cos(swung) + bow.right.x * std::sin(swung)};
  addBoat(list, bow);
  // What the water has brought lies where it ends, grey from the sun.
  list.use(bleached);
  // Spread from 130 points before the jetty to about as far behind it. The first index needs a
  // road of at least 278 points, or it would fall below zero.
  for (int log = 0; log < 26; ++log) {
    const auto near = static_cast<std::size_t>(static_cast<int>(at) - 130 + log * 10 + random.below(8));
    const pv::double3 from = preset.road.points[near];
    const pv::double2 way = preset.road.direction(near);
    // The wanted shore runs from 2.2 m up the bank to just within the lake, which surrounds the
    // waterline at 1.5 m.
    const double turn = random.between(-0.5f, 0.5f), longest = random.between(0.7f, 2.6f),
                 wanted = random.between(-2.2f, 0.1f);
    double beside = 9;
    while (beside < 45 &&
           land.at(from.x - way.y * beside * side, from.z + way.x * beside * side).shore < wanted)
      beside += 0.25;
    // No such shore within 45 m here: this log is left out and the next one tried.
    if (beside >= 45) continue;
    // A point so many metres along the log, which lies along the road but for the turn. The land
    // is asked anew each time, so both ends rest on the slope.
    const auto end = [&](double on) {
      const double x = from.x - way.y * beside * side +
                       (way.x * std::cos(turn) - way.y * std::sin(turn)) * on,
                   z = from.z + way.x * beside * side +
                       (way.y * std::cos(turn) + way.x * std::sin(turn)) * on;
      return pv::double3{x, land.height(x, z) + 0.06, z};
    };
    list.tube(end(0), end(longest), 0.05f + 0.035f * static_cast<float>(longest) * random.unit());
    if (longest > 1.5) {  // a branch that is left
      // Leaves the log at six tenths of its length and ends 40 cm further on, then aside and 35 cm
      // higher.
      const pv::double3 fork = end(0.6 * longest), tip = end(0.6 * longest + 0.4);
      list.tube(fork, {tip.x + 0.2, tip.y + 0.35, tip.z + 0.2}, 0.03f);
    }
  }

  // All of them share one picture and differ by their tint alone.
  const auto material = [](const char* id, double r, double g, double b) {
    return pv::Json::object()
        .set("id", id)
        .set("diff", "/textures/structures/timber.jpg")
        .set("tileM", 2)
        .set("tint", pv::Json::array().push(r).push(g).push(b));
  };
  // Metres along the road, not the index; the span covers 10 m to either side of the jetty.
  const double along = preset.road.distances()[at];
  pv::Json meta = pv::Json::object();
  meta.set("format", "pelvantir-bridges/1")
      .set("stride", 16)
      .set("materials", pv::Json::array()
                            .push(material("grey", 0.95, 0.86, 0.78))
                            .push(material("brown", 0.70, 0.54, 0.42))
                            .push(material("bleached", 1.05, 0.99, 0.93))
                            .push(material("paint", 0.95, 0.16, 0.10))
                            .push(material("rim", 1.9, 1.85, 1.7))
                            .push(material("pale", 1.35, 1.05, 0.72)))
      .set("spans", pv::Json::array().push(pv::Json::object().set("d0", along - 10).set("d1", along + 10)));
  // Shift and lift are handed over here, so everything above is built in the road's own
  // coordinates.
  list.write("bridges", preset.shift, preset.lift, meta, pack);
}

}  // namespace worldgen
