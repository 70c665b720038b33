/*
 * Turns the ordinary plan, the road and the land into plants, and packs them as two parallel
 * arrays with a description in Json. Trees from the plan are thinned, exchanged and lowered first;
 * far woods and the treeline join them afterwards and so keep their own heights. Heath, tall grass
 * and flowers form a second list. Both lists are then cut into cells, and a cell's plants lie side
 * by side in the arrays, so that a start and a count describe it. Random numbers come from
 * generators with fixed seeds, and what threads produce is joined in a fixed order.
 */
#include <algorithm>
#include <cmath>
#include <functional>
#include <map>

#include "pv/base/parallel.h"
#include "shared/noise.h"
#include "shared/trees.h"
#include "worldgen/features/environment.h"
#include "worldgen/road_mesh.h"

namespace worldgen {
namespace {
using pv::Json;

// Metres: what is drawn or left out together. Low plants are seen from close by only.
constexpr int treeCell = 40, vergeCell = 50;

// The value is the row in looks and is packed as a byte with the plant, so a new species needs its
// row at the same place. Fern is 12, for example, and finds its picture in the thirteenth row.
enum Species : std::uint8_t {
  larch,
  slimLarch,
  spruce,
  slimSpruce,
  stonePine,
  birch,
  youngLarch,
  youngSpruce,
  alder,
  dwarfPine,
  spreadingPine,
  lowAlder,
  fern,
  alpineRose,
  juniper,
  heath,
  sward,
  yellowBloom,
  whiteBloom,
  gentian,
  tufts,
  bunchGrass
};

// Written into the description as a number, tree as 0 and shrub as 4: a changed order changes what
// the reader of the pack gets.
enum class Mode : std::uint8_t { tree, tufts, bunchGrass, asItIs, shrub };

// On the sheet of plants, which has six columns.
struct Look {
  // Counted from 0. Times 1/6 it gives the left edge of the picture, so column 3 begins at 0.5.
  int column;
  float top, bottom;  // shares of the sheet's height
  float aspect;       // width / height
  Mode mode;
  // The colours low and high are filled for the two grass modes; the other rows leave them at
  // zero, with a palette of 0.
  pv::float3 tint, low, high;
  float palette;
};
// Pairs that end up as lo and hi of a species: the lush ones for Mode::tufts, the dry ones for
// Mode::bunchGrass.
constexpr pv::float3 lushLow = {0.080f, 0.120f, 0.036f}, lushHigh = {0.128f, 0.136f, 0.057f},
                     dryLow = {0.125f, 0.150f, 0.055f}, dryHigh = {0.210f, 0.185f, 0.085f};
// One row for each Species, in the order of that enum. Nothing checks this when it is compiled: a
// row too many in the middle would give the species after it the wrong pictures.
constexpr Look looks[] = {{0, 0, 0.5f, 0.5f, Mode::tree, {1.15f, 1.22f, 1.0f}, {}, {}, 0},
                          {1, 0, 0.5f, 0.5f, Mode::tree, {1.20f, 1.24f, 1.0f}, {}, {}, 0},
                          {2, 0, 0.5f, 0.5f, Mode::tree, {1.45f, 1.55f, 1.45f}, {}, {}, 0},
                          {3, 0, 0.5f, 0.5f, Mode::tree, {1.45f, 1.5f, 1.35f}, {}, {}, 0},
                          {4, 0, 0.5f, 0.5f, Mode::tree, {1.25f, 1.25f, 1.2f}, {}, {}, 0},
                          {5, 0, 0.5f, 0.5f, Mode::tree, {0.90f, 0.95f, 0.80f}, {}, {}, 0},
                          {0, 0.75f, 1, 1, Mode::shrub, {1.2f, 1.25f, 1.0f}, {}, {}, 0},
                          {4, 0.75f, 1, 1, Mode::shrub, {1.2f, 1.25f, 1.1f}, {}, {}, 0},
                          {5, 0.75f, 1, 1, Mode::shrub, {1.0f, 1.05f, 0.9f}, {}, {}, 0},
                          {0, 0.625f, 0.75f, 2, Mode::shrub, {1.3f, 1.35f, 1.15f}, {}, {}, 0},
                          {1, 0.625f, 0.75f, 2, Mode::shrub, {1.3f, 1.35f, 1.15f}, {}, {}, 0},
                          {3, 0.625f, 0.75f, 2, Mode::shrub, {1.0f, 1.05f, 0.9f}, {}, {}, 0},
                          {4, 0.625f, 0.75f, 2, Mode::shrub, {1.0f, 1.05f, 0.9f}, {}, {}, 0},
                          {4, 0.5f, 0.625f, 2, Mode::shrub, {1.5f, 1.5f, 1.4f}, {}, {}, 0},
                          {5, 0.5f, 0.625f, 2, Mode::shrub, {1.3f, 1.35f, 1.25f}, {}, {}, 0},
                          {2, 0.625f, 0.75f, 2, Mode::shrub, {1.4f, 1.4f, 1.3f}, {}, {}, 0},
                          {0, 0.5f, 0.625f, 2, Mode::tufts, {1, 1, 1}, lushLow, lushHigh, 0.94f},
                          {1, 0.5f, 0.625f, 2, Mode::tufts, {1, 1, 1}, lushLow, lushHigh, 0.94f},
                          {2, 0.5f, 0.625f, 2, Mode::tufts, {1, 1, 1}, lushLow, lushHigh, 0.94f},
                          {3, 0.5f, 0.625f, 2, Mode::tufts, {1, 1, 1}, lushLow, lushHigh, 0.94f},
                          {1, 0.75f, 1, 1, Mode::tufts, {1, 1, 1}, lushLow, lushHigh, 0.9f},
                          {2, 0.75f, 1, 1, Mode::bunchGrass, {1, 1, 1}, dryLow, dryHigh, 0.9f}};

// One plant in the road's own coordinates, before shift and lift. Its y is the foot, and the sign
// of the height carries the mirroring, so whoever wants the size has to take std::abs.
struct Plant {
  float x, y, z, height;  // negative: mirrored
  // The tint is a share from 0 to 1 stored as 0 to 255. Flowers keep their paleness in it instead
  // of a stand's colour.
  std::uint8_t species, tint;
};

// What the ordinary plan calls a kind, with its height at scale 1.
struct Kind {
  Species species;
  float height;
};
// Found by the plan's kind divided by the number of pictures. With four pictures, kinds 20 to 23
// all give place 5, a spruce of 18 at scale 1. The order has to follow the plan's.
constexpr Kind treeKinds[] = {{larch, 18},     {slimLarch, 17}, {birch, 12},      {slimLarch, 16},
                              {alder, 8.5f},   {spruce, 18},    {slimSpruce, 19}, {stonePine, 14},
                              {youngLarch, 6}, {lowAlder, 1.8f}};
// Used with one picture per kind, so the plan's number is the place itself.
constexpr Kind grassKinds[] = {
    {tufts, 0.6f}, {bunchGrass, 0.6f}, {whiteBloom, 0.6f}, {fern, 0.8f}, {fern, 0.8f}};

// Stands have a colour of their own, and each plant a little more.
std::uint8_t tintAt(const Preset& preset, float x, float z, float own) {
  // Noise over some 90 m makes the stand's colour, and own moves it by at most 0.225 either way. A
  // stand of 0.7 with own at 1 gives 0.5 + 0.22 + 0.225 = 0.945, stored as 240.
  const float stand = tools::fbm(x / 90, z / 90, 2, preset.seed + 70);
  return static_cast<std::uint8_t>(pv::clamp01(0.5f + 1.1f * (stand - 0.5f) + 0.45f * (own - 0.5f)) * 255);
}

// Meadows pale with the height, as the land's own colours do. Below trees they are dark.
std::uint8_t paleness(const Preset& preset, float height, float patch, float wood) {
  // Rises from 0.35 at 540 m below the treeline to 1 at 260 m above it. Halfway, 140 m below, open
  // land has 0.675, and a full wood takes 0.3 from that.
  const float open = 0.35f + 0.65f * pv::smoothstep01((height - preset.treeline + 540) / 800) - 0.3f * wood;
  return static_cast<std::uint8_t>(pv::clamp01(open + 0.8f * (patch - 0.5f)) * 255);
}

// pictures: how many the plan has of each kind. Kinds without a place here are left out.
template <std::size_t count>
void takePlan(const Preset& preset, const Plan& plan, std::size_t pictures, const Kind (&kinds)[count],
              std::vector<Plant>& out) {
  // The length of the table is part of its type, so a kind beyond its end is skipped instead of
  // read from outside.
  for (const PlanRow& row : plan.rows) {
    if (row.kind / pictures >= count) continue;
    const Kind& kind = kinds[row.kind / pictures];
    // The row's pick serves as the plant's own share of the tint, so the same plan gives the same
    // colours again.
    out.push_back({row.x, row.y, row.z, kind.height * row.scale * (row.flip ? -1.0f : 1.0f), kind.species,
                   tintAt(preset, row.x, row.z, row.pick)});
  }
}

// The verge's strip lies over the land that is cut out for the road.
float groundBeside(const Land& land, double x, double z, float beside, double roadHeight) {
  // The strip falls by 7 cm at the painted edge and 20.5 cm for each metre beyond: two metres out
  // it lies 48 cm under the road. Within 6 m the higher of strip and land counts, or plants would
  // stand buried under the strip. The distance beside has to come without a sign.
  const float drop = 0.07f + 0.205f * std::max(beside - paintedHalfWidth, 0.0f);
  const float ground = land.height(x, z);
  return beside < 6 ? std::max(ground, static_cast<float>(roadHeight) - drop) : ground;
}

// What blooms in the turf beside the road, which the picture itself lets grow. Each kind has places of its own, dense
// in their middle, with single flowers around them.
void plantFlowers(const Preset& preset, const Land& land, std::vector<Plant>& out) {
  // Tries for each point of the road; most of the thinning is left to the density below.
  constexpr int aMetre = 34;
  constexpr float nearest = 4.6f, widest = 26;
  const Road& road = preset.road;
  constexpr std::size_t part = 256;
  // The one more takes the rest of the division. If 256 divides the number of points, that last
  // part simply stays empty.
  std::vector<std::vector<Plant>> parts(road.points.size() / part + 1);
  pv::parallelFor(static_cast<int>(parts.size()), [&](int number) {
    const auto from = static_cast<std::size_t>(number) * part;
    // Seeded by the part and not by the thread, so the flowers don't depend on how the work is
    // shared out.
    tools::Random random(preset.seed * 131 + static_cast<std::uint32_t>(number));
    for (std::size_t i = from * aMetre; i < std::min(from + part, road.points.size()) * aMetre; ++i) {
      const pv::double3 p = road.points[i / aMetre];
      const pv::double2 t = road.direction(i / aMetre);
      const float outwards = random.unit(), size = random.unit(), own = random.unit(), chance = random.unit(),
                  side = random.chance(0.5f) ? 1.0f : -1.0f;
      // The power draws places towards the road: a draw of 0.5 gives about 15.2 m, where an even
      // spread would give 17.6 m.
      const float beside = nearest + widest * std::pow(outwards, 1.3f);
      const double x = p.x - t.y * beside * side + t.x * own, z = p.z + t.x * beside * side + t.y * own;
      // The offset was measured from one point of the road. In a bend, or where the road comes
      // back, another stretch may be nearer.
      if (land.asphaltDistance(x, z) < nearest) continue;
      const float wood = land.wood(x, z);
      const float y = groundBeside(land, x, z, beside, p.y);
      const bool high = y > preset.treeline - 160;
      // Below the height for gentians the third place is a white bloom too, but it keeps its own
      // noise below and so grows in patches of its own.
      const Species kinds[] = {yellowBloom, whiteBloom, high ? gentian : whiteBloom};
      const int kind = random.below(3);
      const float drift = tools::fbm(x / 13, z / 13, 3, preset.seed + 72 + static_cast<std::uint32_t>(kind));
      // Nothing but the 0.012 for single flowers up to a drift of 0.56, full from 0.70 on. At 0.63
      // it is 0.512, and a full wood leaves a fifth of that.
      const float dense = pv::smoothstep01((drift - 0.56f) / 0.14f) + 0.012f;
      if (chance > dense * (1 - 0.8f * wood)) continue;
      const float height = kinds[kind] == gentian ? 0.20f + 0.10f * size : 0.26f + 0.20f * size;
      parts[static_cast<std::size_t>(number)].push_back(
          {static_cast<float>(x), y - 0.02f, static_cast<float>(z), height * (own < 0.5f ? -1.0f : 1.0f),
           kinds[kind], paleness(preset, y, drift, wood)});
    }
  });
  // Joined by number, not in the order in which threads finish, so that the same preset gives the
  // same pack.
  for (const std::vector<Plant>& more : parts) out.insert(out.end(), more.begin(), more.end());
}

// Where woods end: groups of trees that get lower with the height, and mountain pines that lie over whole slopes.
void plantTreeline(const Preset& preset, const Land& land, const GroundMesh& surface,
                   std::vector<Plant>& out) {
  // The shifts of up to 5 m either way are nearly as wide as the grid itself, which hides its
  // rows.
  constexpr int spacing = 6;
  constexpr float clear = 9, reach = 420;
  const Extent extent = extentOf(preset.road);
  const int rows = static_cast<int>((extent.bottom - extent.top + 2 * reach) / spacing);
  std::vector<std::vector<Plant>> parts(static_cast<std::size_t>(rows));
  pv::parallelFor(rows, [&](int j) {
    tools::Random random(preset.seed * 991 + static_cast<std::uint32_t>(j));
    for (double along = extent.left - reach; along < extent.right + reach; along += spacing) {
      const double x = along + random.between(-5, 5),
                   z = extent.top - reach + j * spacing + random.between(-5, 5);
      // Drawn before the tests below, so that a place that is left out doesn't change the numbers
      // for the rest of its row.
      const float chance = random.unit(), size = random.unit(), own = random.unit();
      const float distance = land.asphaltDistance(x, z);
      if (distance < clear || distance > reach) continue;
      // Zero up to 190 m below the treeline and full from 60 m below it, so the valley drops out
      // before the noise is worked out.
      const float y = surface.height(x, z), high = pv::smoothstep01((y - preset.treeline + 190) / 130);
      if (high <= 0) continue;
      const float patch = tools::fbm(x / 38, z / 38, 3, preset.seed + 73);
      // Dense and high in the middle of a group, with low ones round it.
      const float pines = pv::smoothstep01((patch - 0.52f) / 0.12f) * pv::smoothstep01((distance - 12) / 10) *
                          high * pv::smoothstep01((preset.treeline + 260 - y) / 120);
      // Groves are full up to 30 m above the treeline and end at 150 m; the pines above go on to
      // 260 m.
      const float grove =
          pv::smoothstep01((tools::fbm(x / 46, z / 46, 2, preset.seed + 74) - 0.60f) / 0.10f) *
          pv::smoothstep01((preset.treeline + 150 - y) / 120);
      // Begins as a mountain pine without a height; the branches below either give it one or leave
      // the place empty.
      Plant plant = {static_cast<float>(x),
                     y - 0.08f,
                     static_cast<float>(z),
                     0,
                     own < 0.5f ? dwarfPine : spreadingPine,
                     tintAt(preset, static_cast<float>(x), static_cast<float>(z), own)};
      // Trees take the low end of chance, from 0.4 % between groves to 16.4 % within them, and
      // pines the high end, so one draw decides for both.
      if (distance > 14 && chance < 0.004f + 0.16f * grove) {
        plant.species = own < 0.35f ? stonePine : own < 0.75f ? larch : own < 0.9f ? youngLarch : slimSpruce;
        // Sizes of 3 to 13 m are lowered from 1.2 times at 100 m below the treeline to 0.7 times
        // at 150 m above it. A size of 0.5 at 25 m above gives 8 * 0.95 = 7.6 m.
        plant.height = (3 + 10 * size) * (1.2f - 0.5f * pv::clamp01((y - preset.treeline + 100) / 250));
      } else if (chance > 1 - 0.75f * pines) {
        plant.height = (0.7f + 1.3f * size) * (0.7f + 0.9f * pines);
      } else {
        continue;
      }
      // Taken from size, since own has chosen the species: with own, dwarf pines would all be
      // mirrored and spreading ones not at all.
      if (size < 0.5f) plant.height = -plant.height;
      parts[static_cast<std::size_t>(j)].push_back(plant);
    }
  });
  for (const std::vector<Plant>& part : parts) out.insert(out.end(), part.begin(), part.end());
}

// Alpine roses, juniper and bilberries between the grass, as far as one sees them from the road.
void plantHeath(const Preset& preset, const Land& land, std::vector<Plant>& out) {
  constexpr int aMetre = 3;
  constexpr float nearest = 6.5f, widest = 60;
  const Road& road = preset.road;
  // One generator runs through the whole road, so this loop can't be split among threads without
  // changing the plants.
  tools::Random random(preset.seed * 997);
  for (std::size_t i = 0; i < road.points.size() * aMetre; ++i) {
    const pv::double3 p = road.points[i / aMetre];
    const pv::double2 t = road.direction(i / aMetre);
    const float beside = random.between(nearest, widest) * (random.chance(0.5f) ? 1.0f : -1.0f);
    const float chance = random.unit(), size = random.unit(), own = random.unit();
    const double x = p.x - t.y * beside + t.x * own, z = p.z + t.x * beside + t.y * own;
    // These places begin at 6.5 m, beyond the 6 m of the verge's strip, so the answer is the
    // land's own height.
    const float y = groundBeside(land, x, z, std::abs(beside), p.y);
    const float high = pv::smoothstep01((y - preset.treeline + 260) / 160);
    const float group = pv::smoothstep01((tools::fbm(x / 11, z / 11, 2, preset.seed + 75) - 0.52f) / 0.12f);
    // Between groups 3 % of the tries remain where it is high enough. The cheap test stands first
    // and spares most places the search for the road.
    if (chance > high * (0.03f + 0.97f * group) || land.asphaltDistance(x, z) < nearest) continue;
    // Noise over 31 m makes patches of one species, and own blurs their edges by 0.15. Noise of
    // 0.5 gives an alpine rose with own at 0.2 (0.41) and juniper at 0.9 (0.62).
    const float kind = tools::valueNoise(x / 31, z / 31, preset.seed + 76) + 0.3f * (own - 0.5f);
    const Species species = kind < 0.42f ? alpineRose : kind < 0.60f ? heath : juniper;
    const float height = (species == heath ? 0.35f : 0.45f) + (0.25f + 0.5f * group) * size;
    out.push_back({static_cast<float>(x), y - 0.05f, static_cast<float>(z), size < 0.5f ? -height : height,
                   species, tintAt(preset, static_cast<float>(x), static_cast<float>(z), own)});
  }
}

// Woods go on where the ordinary plan ends, thinner the further away.
void plantFar(const Preset& preset, const Land& land, const GroundMesh& surface, std::vector<Plant>& out) {
  constexpr int spacing = 14;
  constexpr float from = 335, reach = 1700;
  const Extent extent = extentOf(preset.road);
  // Stays within four fifths of the far land when that is narrower than the reach.
  const double margin = std::min<double>(reach, preset.farLand * 0.8);
  const int rows = static_cast<int>((extent.bottom - extent.top + 2 * margin) / spacing);
  std::vector<std::vector<Plant>> parts(static_cast<std::size_t>(rows));
  pv::parallelFor(rows, [&](int j) {
    tools::Random random(preset.seed * 977 + static_cast<std::uint32_t>(j));
    for (double along = extent.left - margin; along < extent.right + margin; along += spacing) {
      const double x = along + random.between(-6, 6),
                   z = extent.top - margin + j * spacing + random.between(-6, 6);
      const float chance = random.unit(), size = random.unit(), own = random.unit(),
                  distance = land.roadDistance(x, z);
      // Keeps about 95 % at 335 m, 56 % at 1000 m and 15 % at 1700 m.
      if (distance < from || distance > margin || chance > 1.15f - distance / reach) continue;
      // The limit varies from 0.35 to 0.65 with the tree, so that the wood's edge frays instead of
      // following one line.
      if (land.wood(x, z) < 0.35f + 0.3f * own) continue;
      const pv::float3 n = land.normal(x, z, 8);
      // Sideways over upwards is the slope's tangent whatever the normal's length: 0.8 is about 39
      // degrees.
      if (std::hypot(n.x, n.z) / n.y > 0.8f) continue;
      const float y = surface.height(x, z) - 0.3f;
      // From 0 at 40 m above the valley to 1 at 160 m, moved by up to 45 m for the single tree. At
      // full cold seven tenths become spruces.
      const float cold = pv::smoothstep01((land.aboveValley(y) - 40 + 90 * (own - 0.5f)) / 120);
      const Species species = size < cold * 0.7f ? (chance < 0.5f ? spruce : slimSpruce)
                              : own < 0.5f       ? larch
                              : own < 0.92f      ? slimLarch
                                                 : birch;
      parts[static_cast<std::size_t>(j)].push_back(
          {static_cast<float>(x), y, static_cast<float>(z), (12 + 8 * size) * (own < 0.5f ? -1.0f : 1.0f),
           species, tintAt(preset, static_cast<float>(x), static_cast<float>(z), own)});
    }
  });
  for (const std::vector<Plant>& part : parts) out.insert(out.end(), part.begin(), part.end());
}

// Rounds to three decimals, which keeps the description short. 1000.0 makes the sum a double, so
// 0.0361 is written as 0.036.
Json list(std::initializer_list<float> numbers) {
  Json out = Json::array();
  for (const float v : numbers) out.push(std::round(v * 1000.0) / 1000);
  return out;
}

Json speciesList() {
  Json out = Json::array();
  constexpr float inset = 0.003f;  // a neighbour must not show through at a distance
  constexpr float column = 1 / 6.0f;
  for (const Look& look : looks) {
    // Column 2 spans 0.333 to 0.5 and is written as 0.336 to 0.497 after the inset.
    const float left = column * static_cast<float>(look.column);
    out.push(
        Json::object()
            .set("uv", list({left + inset, look.top + inset, left + column - inset, look.bottom - inset}))
            .set("tint", list({look.tint.x, look.tint.y, look.tint.z}))
            .set("aspect", look.aspect)
            .set("mode", static_cast<int>(look.mode))
            .set("lo", list({look.low.x, look.low.y, look.low.z}))
            .set("hi", list({look.high.x, look.high.y, look.high.z}))
            .set("amount", look.palette));
  }
  return out;
}
}  // namespace

Json addEnvironmentPlants(const Preset& preset, const Land& land, const GroundMesh& surface,
                          const Planting& planting, tools::PackWriter& pack) {
  std::vector<Plant> trees, verge;
  // Before the two colons the compiler looks past the variable of the same name, so this still
  // reaches what shared/trees.h declares.
  takePlan(preset, planting.trees, std::size(trees::individuals), treeKinds, trees);
  // The last trees are small, and above them there are none. Inside a wood nobody sees young ones.
  std::erase_if(trees, [&](const Plant& tree) {
    const float size = std::abs(tree.height);
    // Under 8 m a tree goes beyond 30 m from the road, under 3 m already beyond 16 m, and in both
    // cases only where the wood is thicker than 0.5.
    const bool hidden = size < 8 && land.asphaltDistance(tree.x, tree.z) > (size < 3 ? 16 : 30) &&
                        land.wood(tree.x, tree.z) > 0.5f;
    return hidden || tree.y > preset.treeline + 70;
  });
  // The tint serves as a draw here: birches stay where it divides by 4, and the others become
  // larches, 12 m turning into 16.2 m.
  for (Plant& tree : trees) {
    // Larches make these woods: birches stand between them one by one, and stone pines where it gets cold.
    if (tree.species == birch && tree.tint % 4 != 0) tree.species = larch, tree.height *= 1.35f;
    if (tree.species == stonePine && tree.y < preset.treeline - 230) tree.species = slimSpruce;
  }
  // Full height up to 90 m below the treeline, 0.45 of it at 70 m above. The factor is positive
  // and so keeps the mirroring. It has to run before the next two calls, whose trees have heights
  // meant for their places.
  for (Plant& tree : trees) tree.height *= 0.45f + 0.55f * pv::clamp01((preset.treeline + 70 - tree.y) / 160);
  plantFar(preset, land, surface, trees);
  plantTreeline(preset, land, surface, trees);
  plantHeath(preset, land, verge);
  // Of the ordinary plan's grass only the tall tufts: the picture closes the ground between them.
  Plan tall = planting.grass;
  // Works on a copy, since the planting belongs to the caller. As pick is at most 0.25 here and
  // goes into the tint, this grass comes out a little darker than its stand.
  std::erase_if(tall.rows, [](const PlanRow& row) { return row.scale < 0.6f || row.pick > 0.25f; });
  takePlan(preset, tall, 1, grassKinds, verge);
  plantFlowers(preset, land, verge);

  std::vector<float> positions;
  std::vector<std::uint8_t> attributes;
  Json groups = Json::array();
  for (const std::vector<Plant>* plants : {&trees, &verge}) {
    // A sorted map gives the groups a fixed order. The pointers hold because neither list grows
    // any more.
    std::map<std::pair<int, int>, std::vector<const Plant*>> cells;
    for (const Plant& plant : *plants) {
      const float cell = plants == &verge ? vergeCell : treeCell;
      // The floor is needed left of zero: -10 in cells of 40 belongs to -1, while a plain cast
      // would put it into 0 and make that cell twice as wide.
      const auto at = [cell](float v) { return static_cast<int>(std::floor(v / cell)); };
      cells[{at(plant.x), at(plant.z)}].push_back(&plant);
    }
    // Tallest first, so the start of a group holds what is seen best; equal heights keep their
    // order.
    for (auto& [place, inside] : cells) {
      // Weak machines draw the first ones only.
      std::ranges::stable_sort(inside, std::greater(),
                               [](const Plant* plant) { return std::abs(plant->height); });
      pv::float3 low = {1e9f, 1e9f, 1e9f}, high = {-1e9f, -1e9f, -1e9f};
      // Counts plants, not bytes, as each has four bytes of attributes.
      const std::size_t first = attributes.size() / 4;
      for (const Plant* plant : inside) {
        const float x = plant->x + static_cast<float>(preset.shift),
                    y = plant->y + static_cast<float>(preset.lift),
                    z = plant->z + static_cast<float>(preset.shift), height = std::abs(plant->height);
        // The height keeps its sign here, while the box below uses the size without it.
        positions.insert(positions.end(), {x, y, z, plant->height});
        attributes.insert(attributes.end(), {plant->species, plant->tint, 0, 0});
        low = {std::min(low.x, x - height / 2), std::min(low.y, y), std::min(low.z, z - height / 2)};
        high = {std::max(high.x, x + height / 2), std::max(high.y, y + height),
                std::max(high.z, z + height / 2)};
      }
      groups.push(Json::object()
                      .set("box", list({low.x, low.y, low.z, high.x, high.y, high.z}))
                      .set("start", static_cast<std::int64_t>(first))
                      .set("count", static_cast<std::int64_t>(inside.size()))
                      .set("kind", plants == &verge ? "verge" : "tree"));
    }
  }
  // Plant n has four floats from 4n on here and four bytes from 4n on in the attributes, so both
  // arrays must keep the same order.
  pack.add("env/plants/pos", positions);
  pack.add("env/plants/attr", attributes);
  return Json::object().set("species", speciesList()).set("groups", groups);
}

}  // namespace worldgen
