#include "road_works.h"

#include <algorithm>
#include <array>
#include <optional>
#include <utility>

#include "facing.h"
#include "pv/base/parallel.h"
#include "pv/stage/mesh_builder.h"
#include "pv/stage/scene.h"
#include "repeating_noise.h"
#include "ribbon_look.h"
#include "road_ground.h"

namespace pv {

namespace {

constexpr int bandSteps = 500;  // 1 km
constexpr float3 concrete = {0.36f, 0.35f, 0.33f};

// A point of the mesh to come.
struct Corner {
  float3 point, normal;
  VertexColour colour;
};

// Adds a triangle that is seen from where its corners' normals point. Where a road turns on the spot its
// sides swap places, and a smooth normal may lie behind the face: then the triangle gets its own.
void addFacing(MeshBuilder& mesh, const Corner& a, Corner b, Corner c) {
  float3 face = cross(b.point - a.point, c.point - a.point);
  const float size = length(face);
  if (!(size > 0)) return;
  if (dot(face, a.normal + b.normal + c.normal) < 0) std::swap(b, c), face = -face;
  const bool smooth = dot(face, a.normal) > 0 && dot(face, b.normal) > 0 && dot(face, c.normal) > 0;
  const std::uint32_t first = mesh.vertexCount();
  for (const Corner& corner : {a, b, c}) {
    mesh.add(corner.point, smooth ? corner.normal : face * (1 / size), corner.colour);
  }
  mesh.triangle(first, first + 1, first + 2);
}

// Two corners of one row, then those of the next.
void addStrip(MeshBuilder& mesh, const std::array<Corner, 2>& row, const std::array<Corner, 2>& next) {
  addFacing(mesh, row[0], row[1], next[0]);
  addFacing(mesh, row[1], next[1], next[0]);
}

// One row with all that is needed to build what stands below it.
class Row {
 public:
  Row(const RoadRow& row, const RoadSection& section, const RoadGround& ground, const RibbonLook& look)
      : place_(row.place), section_(section), ground_(ground), look_(look) {}

  bool hasBank(std::size_t side) const {
    return section_.sides[side].foot.out > section_.sides[side].verge.out;
  }
  // From the one verge's end over both edges of the asphalt to the other's.
  void addVerge(MeshBuilder& mesh) const {
    const float3 left = at(0, section_.sides[0].verge), right = at(1, section_.sides[1].verge);
    // The same colours as the meadow beside it: the shader wears it down towards the asphalt.
    const Cover fromLeft = coverAt(left), fromRight = coverAt(right);
    mesh.add(left, {0, 1, 0}, vertexColour(fromLeft.colour));
    mesh.add(at(0, section_.sides[0].edge()), {0, 1, 0}, vertexColour(fromLeft.colour));
    mesh.add(at(1, section_.sides[1].edge()), {0, 1, 0}, vertexColour(fromRight.colour));
    mesh.add(right, {0, 1, 0}, vertexColour(fromRight.colour));
    for (const VertexColour splat :
         {fromLeft.splat(0), fromLeft.splat(1), fromRight.splat(1), fromRight.splat(0)})
      mesh.splat.push_back(splat);
  }
  // Where somebody turned back on the spot the road ends: its verge leads on round the asphalt.
  void addEnd(MeshBuilder& mesh, float3 onwards) const {
    const std::uint32_t first = mesh.vertexCount();
    addVerge(mesh);
    for (const std::size_t side : {0, 1}) {
      const BesideRoad& verge = section_.sides[side].verge;
      const float3 point = at(side, {0, verge.down}) + onwards * verge.out;
      const Cover cover = coverAt(point);
      mesh.add(point, {0, 1, 0}, vertexColour(cover.colour));
      mesh.splat.push_back(cover.splat(0));
    }
    constexpr std::uint32_t corners[][3] = {{0, 1, 4}, {1, 2, 4}, {2, 5, 4}, {2, 3, 5}};
    for (const auto& [a, b, c] : corners) {
      addFacingUp(mesh.positions, first + a, first + b, first + c,
                  [&](std::uint32_t i, std::uint32_t j, std::uint32_t k) { mesh.triangle(i, j, k); });
    }
  }
  // From its top to its foot.
  std::array<Corner, bankSteps + 1> bank(std::size_t side) const {
    const VertexColour colour = vertexColour(coverAt(at(side, section_.sides[side].foot)).colour);
    std::array<Corner, bankSteps + 1> corners;
    for (std::size_t i = 0; i < corners.size(); ++i) {
      const float share = static_cast<float>(i) / bankSteps;
      const auto [point, normal] = onBank(place_, section_, side, share, look_);
      corners[i] = {point, normal, colour};
    }
    return corners;
  }

  // Where the bank ends in front of a bridge: a face down to the land, across the whole road. It is left out where it
  // would stand on a road that goes through below, as between the legs of a sharp hairpin.
  void addFace(MeshBuilder& mesh, float3 towardsBridge, const std::vector<RoadStep>& roads) const {
    constexpr float sunkM = 0.5f, lean = 0.06f;
    const auto& [left, right] = section_.sides;
    const BesideRoad edge = {0, 0.02f};  // or its top would show as a line across the asphalt
    const std::array<float3, 6> top = {at(0, left.foot), at(0, left.verge),  at(0, edge),
                                       at(1, edge),      at(1, right.verge), at(1, right.foot)};
    std::array<Corner, 6> above, below;
    for (std::size_t i = 0; i < top.size(); ++i) {
      const auto land = ground_.at(top[i].x, top[i].z);
      const float drop = std::max(land ? top[i].y - land->height : 0.0f, 0.0f) + sunkM;
      const VertexColour colour = vertexColour(concrete);
      above[i] = {top[i], towardsBridge, colour};
      below[i] = {top[i] + towardsBridge * (lean * drop) - float3{0, drop, 0}, towardsBridge, colour};
    }
    for (std::size_t i = 0; i + 1 < top.size(); ++i) {
      if (!isOverAsphalt(top[i], top[i + 1], roads))
        addStrip(mesh, {above[i], below[i]}, {above[i + 1], below[i + 1]});
    }
  }

  // The outline of a bridge with its parapets, from one edge of the asphalt below it to the other.
  std::array<float3, 10> bridge() const {
    const std::array<float3, 4> left = parapet(0), right = parapet(1);
    return {at(0, {}), left[0], left[1], left[2], left[3], right[3], right[2], right[1], right[0], at(1, {})};
  }
  void addParapetEnds(MeshBuilder& mesh, float3 awayFromBridge) const {
    const VertexColour colour = vertexColour(concrete);
    for (const std::size_t side : {0, 1}) {
      const auto [foot, inner, outer, base] = parapet(side);
      addStrip(mesh, {Corner{foot, awayFromBridge, colour}, {inner, awayFromBridge, colour}},
               {Corner{base, awayFromBridge, colour}, {outer, awayFromBridge, colour}});
    }
  }

  float3 forward() const { return place_.forward; }

 private:
  Cover coverAt(float3 point) const {
    const auto land = ground_.at(point.x, point.z);
    return land ? land->cover : Cover{look_.ground};
  }
  bool isOverAsphalt(float3 from, float3 to, const std::vector<RoadStep>& roads) const {
    constexpr float lowerM = 0.3f, everyM = 1;
    const int steps = static_cast<int>(length(to - from) / everyM) + 1;
    for (int i = 0; i <= steps; ++i) {
      const float3 point = mix(from, to, static_cast<float>(i) / static_cast<float>(steps));
      for (const RoadStep& road : roads) {
        const RoadStep::Place below = road.nearest(point);
        if (below.distance < look_.roadHalfWidth && below.height < point.y - lowerM) return true;
      }
    }
    return false;
  }
  // Its foot beside the asphalt, its top, and the bridge's lower edge.
  std::array<float3, 4> parapet(std::size_t side) const {
    constexpr float inner = 0.15f, outer = 0.4f, height = 0.9f, depth = 0.5f;
    return {at(side, {inner, 0}), at(side, {inner, -height}), at(side, {outer, -height}),
            at(side, {outer, depth})};
  }
  float3 outwards(std::size_t side) const { return side == 0 ? place_.side : -place_.side; }
  float3 at(std::size_t side, BesideRoad beside) const {
    return place_.point + outwards(side) * (look_.roadHalfWidth + beside.out) -
           float3{0, beside.down + section_.sunk, 0};
  }

  RoadPlace place_;
  const RoadSection& section_;
  const RoadGround& ground_;
  const RibbonLook& look_;
};

void addBridge(MeshBuilder& mesh, const Row& row, const Row& next) {
  const auto from = row.bridge(), to = next.bridge();
  const VertexColour colour = vertexColour(concrete);
  for (std::size_t i = 0; i + 1 < from.size(); ++i) {
    const float3 normal = normalize(cross(row.forward(), from[i + 1] - from[i]));
    addStrip(mesh, {Corner{from[i], normal, colour}, {from[i + 1], normal, colour}},
             {Corner{to[i], normal, colour}, {to[i + 1], normal, colour}});
  }
}

// Joins the verges of the last two rows.
void joinVerges(MeshBuilder& mesh) {
  const std::uint32_t next = mesh.vertexCount() - 4;
  const auto triangle = [&](std::uint32_t a, std::uint32_t b, std::uint32_t c) { mesh.triangle(a, b, c); };
  for (const std::uint32_t left : {next, next + 2}) {
    addFacingUp(mesh.positions, left - 4, left - 3, left, triangle);
    addFacingUp(mesh.positions, left - 3, left + 1, left, triangle);
  }
}

// Answers 0 to 1 for a place on a bank.
float roughness(float3 p) {
  constexpr float repeatsM = 660;
  const float2 at = {(p.x + 0.8f * p.y) / repeatsM, (p.z - 0.8f * p.y) / repeatsM};
  return 0.65f * repeatingNoise(at, 60, 60) + 0.35f * repeatingNoise(at, 150, 150);
}

}  // namespace

// High banks have ribs and hollows, or they would be bent sheets.
OnBank onBank(const RoadPlace& place, const RoadSection& section, std::size_t side, float share,
              const RibbonLook& look) {
  constexpr float stepM = 1.5f, highestM = 2.4f, smoothM = 4;
  const auto& [verge, foot] = section.sides[side];
  const float3 way = side == 0 ? place.side : -place.side;
  const float3 top =
      place.point + way * (look.roadHalfWidth + verge.out) - float3{0, verge.down + section.sunk, 0};
  const float3 fall = way * (foot.out - verge.out) - float3{0, foot.down - verge.down, 0};
  const float size = length(fall);
  if (size <= 0) return {top, {0, 1, 0}};
  const float3 point = top + fall * share, down = fall * (1 / size);
  const float3 normal = normalize(way * (foot.down - verge.down) + float3{0, foot.out - verge.out, 0});
  const float high = std::min(std::max(size - smoothM, 0.0f) * 0.3f, highestM) * 4 * share * (1 - share);
  if (high <= 0) return {point, normal};
  const float here = roughness(point);
  const float3 tilt = place.forward * (roughness(point + place.forward * stepM) - here) +
                      down * (roughness(point + down * stepM) - here);
  return {point + normal * (high * (2 * here - 0.7f)), normalize(normal - tilt * (2 * high / stepM))};
}

void addRoadWorks(SceneData& scene, const RoadRows& rows, const std::vector<RoadSection>& sections,
                  const RoadGround& ground, const RibbonLook& look) {
  const int steps = rows.count() - 1, bands = (steps + bandSteps - 1) / bandSteps;
  std::vector<std::array<std::optional<TileMesh>, 3>> meshes(static_cast<std::size_t>(bands));
  const auto roadsBelow = [&](int row) { return rows.around(row, 4 * look.roadHalfWidth); };
  parallelFor(bands, [&](int band) {
    MeshBuilder verges, banks, bridges;
    const int first = band * bandSteps, last = std::min(first + bandSteps, steps);
    int lastVerge = -1;
    for (int i = first; i < last; ++i) {
      if (!rows.laidFrom(i)) continue;
      const RoadSection &here = sections[static_cast<std::size_t>(i)],
                        &beyond = sections[static_cast<std::size_t>(i) + 1];
      const Row row(rows[i], here, ground, look), next(rows[i + 1], beyond, ground, look);
      if (here.bridge() || beyond.bridge()) {
        addBridge(bridges, row, next);
        if (!here.bridge()) {
          row.addFace(bridges, row.forward(), roadsBelow(i));
          row.addParapetEnds(bridges, -row.forward());
        }
        if (!beyond.bridge()) {
          next.addFace(bridges, -next.forward(), roadsBelow(i + 1));
          next.addParapetEnds(bridges, next.forward());
        }
        continue;
      }
      if (lastVerge != i) row.addVerge(verges);
      const bool turns = dot(row.forward(), next.forward()) < 0;
      const bool goesOn = dot(rows[i + 1].place.point - rows[i].place.point, row.forward()) > 0;
      if (turns) (goesOn ? next : row).addEnd(verges, row.forward());
      next.addVerge(verges);
      if (!turns) joinVerges(verges);
      lastVerge = i + 1;
      for (const std::size_t side : {0, 1}) {
        if (!row.hasBank(side) && !next.hasBank(side)) continue;
        const auto from = row.bank(side), to = next.bank(side);
        for (std::size_t k = 0; k + 1 < from.size(); ++k)
          addStrip(banks, {from[k], from[k + 1]}, {to[k], to[k + 1]});
      }
    }
    const float3 middle = rows[(first + last) / 2].place.point;
    const CullRecord cull = {true, middle.x, middle.z, 1000};
    meshes[static_cast<std::size_t>(band)] = {
        verges.finish("verge", {}, cull), banks.finish("bank", {}, cull), bridges.finish("bridge", {}, cull)};
  });
  for (auto& band : meshes) {
    for (auto& mesh : band) {
      if (mesh) scene.ribbonTiles.push_back(std::move(*mesh));
    }
  }
}

}  // namespace pv
