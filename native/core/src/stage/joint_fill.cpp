/*
 * Decides which meshes of two adjoining stages are drawn and fills the gaps between them.
 * buildKeepSets marks the meshes of one stage that stay beside the other. weldRoads and buildWedge
 * work on the last two vertices of the earlier road and the first two of the later one, joining
 * points that nearly agree and closing the open side of a bend. buildCurtain walks the zone map
 * and sets upright strips where the visible ground changes stage with a jump in height.
 */
#include "joint_fill.h"

#include <cmath>
#include <numbers>
#include <set>

#include "joint_seam.h"

namespace pv::stage {
namespace {

// A mesh well inside the zone stays whatever the other stage has there; elsewhere it stays only
// where no land of the other overlaps it. Meshes without vertices are dropped.
std::vector<bool> keep(const Zone& zone, const std::vector<Rect>& meshes,
                       const std::vector<Rect>& otherLand) {
  std::vector<bool> kept;
  for (const Rect& mesh : meshes) {
    const auto over = [&](const Rect& land) { return overlap(mesh, land); };
    kept.push_back(mesh.valid && (zone.holds(mesh) || std::ranges::none_of(otherLand, over)));
  }
  return kept;
}

// What is seen at a cell: the higher one of the lands that are drawn there.
struct Top {
  int owner = 0;  // 1 earlier, 2 later, 0 neither
  float height = 0;
};
// The owner's land is seen, and the other's only where the mask shows no cover by the owner. A
// height that is not a number counts as no land. If both are seen the higher wins, and at equal
// heights the earlier.
Top topAt(const ZoneMap& map, int column, int row, Ridden ridden) {
  using namespace joint;
  const std::size_t zone = raster::inZone(column, row), at = raster::at(column, row);
  const std::uint8_t raw = map.raw[zone], mask = map.mask[zone];
  const bool laterOwned = (mask & laterOwns) != 0;
  // The ridden stage shows all of its strips, the other one those inside of the zone.
  const std::uint8_t first = ridden == Ridden::earlier ? earlierCovers : earlierInside;
  const std::uint8_t second = ridden == Ridden::earlier ? laterInside : laterCovers;
  const float earlier = map.earlierHeights[at], later = map.laterHeights[at];
  const bool seesEarlier = (raw & first) && (!laterOwned || !(mask & second)) && !std::isnan(earlier);
  const bool seesLater = (raw & second) && (laterOwned || !(mask & first)) && !std::isnan(later);
  if (seesLater && (!seesEarlier || earlier < later)) return {2, later};
  return seesEarlier ? Top{1, earlier} : Top{};
}

// Four corners are shared by both windings, so the strip is visible from either side, though both
// faces are lit by the one normal.
void addStrip(JointMesh& mesh, float3 from, float3 to, float low, float high, float3 normal) {
  const auto first = static_cast<std::uint32_t>(mesh.positions.size());
  for (const float3 p : {float3{from.x, low, from.z}, float3{to.x, low, to.z}, float3{to.x, high, to.z},
                         float3{from.x, high, from.z}}) {
    mesh.positions.push_back(p);
    mesh.normals.push_back(normal);
  }
  for (const std::uint32_t corner : {0u, 1u, 2u, 0u, 2u, 3u, 0u, 2u, 1u, 0u, 3u, 2u})  // both faces
    mesh.indices.push_back(first + corner);
}

// The heading seen from above, with z in the second component, so that slopes do not count as a
// bend.
float2 levelWay(const RouteLine& road, float from, float to) {
  const float3 way = road.pointAt(to) - road.pointAt(from), flat = normalize(float3{way.x, 0, way.z});
  return {flat.x, flat.z};
}

void leaveOutWhatLeadsOn(const std::vector<RoadMesh>& strips, std::vector<bool>& kept) {
  for (std::size_t i = 0; i < kept.size(); ++i)
    kept[i] = kept[i] && strips[i].leadsOn == RoadMesh::LeadsOn::no;
}

// Where the roads meet; null for a stage without one.
const RoadMesh* lastRidden(const std::vector<RoadMesh>& roads) {
  // Pieces that lead on are passed over. Two vertices are the least that weldRoads and buildWedge
  // read from a road's end.
  const auto last = std::find_if(roads.rbegin(), roads.rend(),
                                 [](const RoadMesh& road) { return road.leadsOn == RoadMesh::LeadsOn::no; });
  return last == roads.rend() || vertexCount(*last) < 2 ? nullptr : &*last;
}
const RoadMesh* firstRidden(const std::vector<RoadMesh>& roads) {
  const auto first = std::ranges::find(roads, RoadMesh::LeadsOn::no, &RoadMesh::leadsOn);
  return first == roads.end() || vertexCount(*first) < 2 ? nullptr : &*first;
}

}  // namespace

KeepSets buildKeepSets(const Zone& zone, const JointSide& stage, const JointSide& other) {
  KeepSets sets;
  // The ribbon's set comes first because the loop over the backdrop reads it.
  sets.ribbon = keep(zone, stage.ribbon, other.backdrop);
  sets.roads = keep(zone, stage.roads, other.backdrop);
  sets.shoulders = keep(zone, stage.shoulders, other.backdrop);
  leaveOutWhatLeadsOn(stage.scene.roadMeshes, sets.roads);
  leaveOutWhatLeadsOn(stage.scene.shoulderMeshes, sets.shoulders);
  const std::vector<std::string>& keys = stage.scene.backdropKeys;
  const std::set<std::string> known(other.scene.backdropKeys.begin(), other.scene.backdropKeys.end());
  for (std::size_t i = 0; i < stage.backdrop.size(); ++i) {
    // A tile needs a key that the other stage knows as well. One beyond the end of the key list is
    // dropped.
    bool kept = i < keys.size() && known.contains(keys[i]);
    for (std::size_t k = 0; k < stage.ribbon.size() && kept; ++k)
      kept = sets.ribbon[k] || !overlap(stage.ribbon[k], stage.backdrop[i]);
    // Beyond the zone nothing cuts this land: it would lie over the other stage's road.
    for (std::size_t k = 0; k < other.ribbon.size() && kept; ++k)
      kept = zone.holds(other.ribbon[k]) || !overlap(other.ribbon[k], stage.backdrop[i]);
    sets.backdrop.push_back(kept);
  }
  return sets;
}

Json keepSummary(const KeepSets& keep) {
  const auto share = [](const std::vector<bool>& set) {
    // Three kept of five reads as 3/5.
    return std::to_string(std::ranges::count(set, true)) + "/" + std::to_string(set.size());
  };
  return Json::object()
      .set("ribbon", share(keep.ribbon))
      .set("road", share(keep.roads))
      .set("tiles", share(keep.backdrop));
}

void weldRoads(const SceneData& earlier, SceneData& later) {
  constexpr float sameM = 0.1f;
  const RoadMesh *end = lastRidden(earlier.roadMeshes), *start = firstRidden(later.roadMeshes);
  if (!end || !start) return;
  const RoadMesh& last = *end;
  // The search gives a pointer to const, so its index is used to reach the same mesh for writing.
  RoadMesh& first = later.roadMeshes[static_cast<std::size_t>(start - later.roadMeshes.data())];
  std::vector<float3> points;
  for (std::size_t i = 0; i < vertexCount(first); ++i) points.push_back(readAt<float3>(first.positions, i));
  for (const std::size_t side : {0, 1}) {
    const float3 corner = readAt<float3>(last.positions, vertexCount(last) - 2 + side);
    // Each side is judged alone: in a bend one edge may meet while the other stays apart for
    // buildWedge. Both meshes are compared as they are, without a shift of origin.
    if (length(corner - points[side]) < sameM) points[side] = corner;
  }
  // The points are written back as bytes of the mesh's own, since the old ones may belong to the
  // package.
  first.positions = ownBytes(std::move(points));
}

// Reads the road vertices and link.joint at their present heights. liftJoint changes both, so a
// wedge built before it would lie at the old height.
Corner buildWedge(const SceneData& earlier, const SceneData& later, const StageLink& link) {
  Corner corner;
  const RoadMesh *end = lastRidden(earlier.roadMeshes), *start = firstRidden(later.roadMeshes);
  if (!end || !start) return corner;
  const RoadMesh &last = *end, &first = *start;
  const std::size_t count = vertexCount(last);

  const float length = earlier.roadLine.length();
  const float2 before = levelWay(earlier.roadLine, length - 6, length),
               after = levelWay(later.roadLine, 0, 6);
  // Rounding can carry the product of two unit vectors just past 1, where acos has no answer. The
  // angle is reported even if the bend is too slight for a wedge.
  corner.degrees = std::acos(std::clamp(dot(before, after), -1.0f, 1.0f)) * 180 / std::numbers::pi;
  constexpr double straight = 3;
  if (!(*corner.degrees > straight)) return corner;

  const float3 a = readAt<float3>(last.positions, count - 2), b = readAt<float3>(last.positions, count - 1);
  // The sign of the cross product tells which way the road turns. From (1, 0) to (0, 1) it is 1,
  // so the gap is on the side of vertex 0.
  const bool open = before.x * after.y - before.y * after.x > 0;  // on the side of the edges' first vertices
  const float3 from = open ? a : b, to = readAt<float3>(first.positions, open ? 0 : 1);
  // The joint is in the road frame, so its height needs the origin added; a and b already contain
  // it.
  const float3 middle = {(a.x + b.x) / 2, link.joint.y + earlier.origin.y, (a.z + b.z) / 2};
  const float side = open ? 0.0f : 1.0f, across = std::hypot(to.x - from.x, to.z - from.z);
  JointMesh mesh;
  mesh.positions = {middle, from, to};
  // The texture runs on by one for each 8 m of gap: 4 m across gives 0.5.
  mesh.uvs = {{0.5f, 0}, {side, 0}, {side, across / 8}};
  mesh.normals.assign(3, {0, 1, 0});
  mesh.indices = {0, 1, 2};
  const float3 u = from - middle, v = to - middle;
  corner.areaM2 = std::abs(u.x * v.z - u.z * v.x) / 2;
  corner.wedge = std::move(mesh);
  return corner;
}

Curtain buildCurtain(const ZoneMap& map, float3 origin, Ridden ridden) {
  constexpr float above = 0.1f, below = 0.3f;
  Curtain curtain;
  JointMesh mesh;
  // Comparing only with the next column and the next row meets each shared edge once. Stopping one
  // short of the last cell keeps both neighbours on the map.
  for (int row = 0; row < raster::cells - 1; ++row)
    for (int column = 0; column < raster::cells - 1; ++column) {
      const Top here = topAt(map, column, row, ridden);
      if (here.owner == 0) continue;
      for (const bool right : {true, false}) {
        const int dx = right ? 1 : 0, dz = right ? 0 : 1;
        const Top there = topAt(map, column + dx, row + dz, ridden);
        if (there.owner == 0 || there.owner == here.owner) continue;
        if (!(std::abs(here.height - there.height) > levelM)) continue;
        // The strip stands on the edge between the two cells: along z for a neighbour to the
        // right, along x for one in the next row.
        const float3 from = {
            static_cast<float>(column + raster::first + dx) * joint::cellM + map.zone.x0 + origin.x, 0,
            static_cast<float>(row + raster::first + dz) * joint::cellM + map.zone.z0 + origin.z};
        const float3 to = from + float3{right ? 0 : joint::cellM, 0, right ? joint::cellM : 0};
        const float facing = there.height > here.height ? -1.0f : 1.0f;  // towards the lower ground
        // Reaching past both grounds hides the seam. Heights of 2 and 5 m give a strip from 1.7 to
        // 5.1 m, and tallestM counts the full 3.4 m.
        const float high = std::max(here.height, there.height) + above;
        const float low = std::min(here.height, there.height) - below;
        addStrip(mesh, from, to, low + origin.y, high + origin.y,
                 right ? float3{facing, 0, 0} : float3{0, 0, facing});
        ++curtain.edges;
        curtain.tallestM = std::max(curtain.tallestM, high - low);
      }
    }
  if (curtain.edges == 0) return curtain;
  mesh.landUvs.assign(2 * mesh.positions.size(), 0);
  mesh.colours.assign(4 * mesh.positions.size(), 255);
  mesh.splat.assign(4 * mesh.positions.size(), 0);
  for (std::size_t i = 2; i < mesh.splat.size(); i += 4) mesh.splat[i] = 255;  // bare earth
  curtain.mesh = std::move(mesh);
  return curtain;
}

}  // namespace pv::stage
