/*
 * Closes the height step between two stages by lifting one and lowering the other by half of it,
 * fading out along the road and to its sides. buildSampleGrid stores road points by cell,
 * jointLift finds the nearest one and derives the height from it, and Lift applies that to the
 * vertices, cards and models of a stage. liftJoint runs this for both stages, then moves the road
 * lines and the joint. The indices of changed meshes and batches are noted in the link.
 */
#include "joint_lift.h"

#include <cmath>

#include "pv/base/number.h"

namespace pv::stage {
namespace {

constexpr float cellM = 16;
constexpr float reachM = 24;  // beside the road

// Rounds down, not towards zero: -1 m belongs to cell -1, so the cells on both sides of zero are
// equally wide.
std::int32_t cellOf(float at) {
  return toInt32(std::floor(at / cellM));
}

// One stage's half of the step.
class Lift {
 public:
  Lift(JointSampleGrid grid, float amplitude, const StageLink& link, float2 joint, float3 origin)
      : grid_(std::move(grid)), amplitude_(amplitude), ramp_(link.ramp), joint_(joint), origin_(origin) {}

  // Takes a point in the road frame; vertex() subtracts the origin from mesh positions first.
  float at(float3 roadPoint) const { return jointLift(grid_, amplitude_, ramp_, roadPoint.x, roadPoint.z); }

  template <typename Mesh>
  int meshes(std::vector<Mesh>& meshes, const std::vector<Rect>* rects, std::vector<std::int32_t>& changed) {
    int moved = 0;
    for (std::size_t i = 0; i < meshes.size(); ++i) {
      // The rects run parallel to the meshes. They stay valid during the lift because only heights
      // change. Gates come without rects and are tested vertex by vertex.
      if (rects && !near((*rects)[i])) continue;
      const int count = raiseVertices(meshes[i], [&](float3 v) { return vertex(v); });
      if (count > 0) changed.push_back(static_cast<std::int32_t>(i));
      moved += count;
    }
    return moved;
  }

  template <typename Row>
  int rows(std::vector<Row>& rows, std::vector<std::int32_t>& changed) {
    int moved = 0;
    for (std::size_t i = 0; i < rows.size(); ++i) {
      const int before = moved;
      for (CardInstance& instance : rows[i].instances) {
        float4& p = instance.position;
        const std::optional<float> by = vertex({p.x, p.y, p.z});
        if (!by) continue;
        p.y += *by;
        ++moved;
      }
      if (moved > before) changed.push_back(static_cast<std::int32_t>(i));
    }
    return moved;
  }

 private:
  // jointLift is zero further than ramp + 24 m from the road's end at the joint, so this wider
  // circle only saves work and cuts nothing off.
  float radius() const { return ramp_ + 70; }

  bool near(const Rect& r) const {
    const float x = std::clamp(joint_.x, r.minX, r.maxX), z = std::clamp(joint_.y, r.minZ, r.maxZ);
    return r.valid && std::hypot(x - joint_.x, z - joint_.y) <= radius();
  }
  std::optional<float> vertex(float3 v) const {
    const float3 p = v - origin_;
    const float2 away = float2{p.x, p.z} - joint_;
    if (!(dot(away, away) <= radius() * radius())) return {};
    const float by = at(p);
    // No lift is answered as nothing rather than 0. raiseVertices would otherwise copy the bytes
    // of a mesh that stays as it is and count its vertices as moved.
    return by == 0 ? std::nullopt : std::optional(by);
  }

  JointSampleGrid grid_;
  float amplitude_, ramp_;
  float2 joint_;  // x and z
  float3 origin_;
};

struct Moved {
  int vertices = 0, rows = 0;
};
Moved liftSide(JointSide& side, Lift& lift, ChangedLists& changed) {
  SceneData& scene = side.scene;
  Moved moved;
  moved.vertices = lift.meshes(scene.ribbonTiles, &side.ribbon, changed.ribbon) +
                   lift.meshes(scene.roadMeshes, &side.roads, changed.roads) +
                   lift.meshes(scene.shoulderMeshes, &side.shoulders, changed.shoulders) +
                   lift.meshes(scene.gateMeshes, nullptr, changed.gates);
  moved.rows = lift.rows(scene.cardBatches, changed.cards) + lift.rows(scene.modelBatches, changed.models);
  return moved;
}

}  // namespace

JointSampleGrid buildSampleGrid(const RouteLine& road, RoadEnd at, float span) {
  JointSampleGrid grid;
  const float length = road.length();
  // A road shorter than the span is sampled to its far end only.
  for (float along = 0; along <= span && along <= length; ++along) {
    const float3 p = road.pointAt(at == RoadEnd::end ? length - along : along);
    // The index is the sample's future place in the list, so it has to be taken before the sample
    // is added.
    grid.cells[{cellOf(p.x), cellOf(p.z)}].push_back(static_cast<std::int32_t>(grid.samples.size()));
    grid.samples.push_back({p.x, p.z});
    grid.along.push_back(along);
  }
  return grid;
}

float jointLift(const JointSampleGrid& grid, float amplitude, float ramp, float x, float z) {
  const std::int32_t cellX = cellOf(x), cellZ = cellOf(z);
  float nearest = reachM * reachM, along = 0;
  // Two cells each way cover at least 32 m, more than the reach of 24 m; one cell would cover only
  // 16 m and could miss the nearest sample.
  for (std::int32_t cz = cellZ - 2; cz <= cellZ + 2; ++cz)
    for (std::int32_t cx = cellX - 2; cx <= cellX + 2; ++cx) {
      const auto cell = grid.cells.find({cx, cz});
      if (cell == grid.cells.end()) continue;
      for (const std::int32_t i : cell->second) {
        const float2 away = grid.samples[static_cast<std::size_t>(i)] - float2{x, z};
        if (!(dot(away, away) < nearest)) continue;
        nearest = dot(away, away);
        along = grid.along[static_cast<std::size_t>(i)];
      }
    }
  if (nearest >= reachM * reachM) return 0;
  // The full height holds up to 6 m from the road's line and is gone at 24 m. With an amplitude of
  // 0.5, a point halfway down the ramp and 15 m aside gets 0.5 * 0.5 * 0.5 = 0.125.
  return amplitude * (1 - smoothstep01(along / ramp)) * (1 - smoothstep01((std::sqrt(nearest) - 6) / 18));
}

LiftCounts liftJoint(JointSide& earlier, JointSide& later, StageLink& link) {
  const RouteLine &before = earlier.scene.roadLine, &after = later.scene.roadLine;
  const float3 end = before.pointAt(before.length()), origin = earlier.scene.origin;
  const float span = link.ramp + 40, half = link.step / 2;
  // A step of 2 m raises the earlier stage by 1 m and lowers the later one by 1 m. Both grids copy
  // their road points, so draping the lines below does not disturb them.
  Lift up(buildSampleGrid(before, RoadEnd::end, span), half, link, {end.x, end.z}, origin);
  Lift down(buildSampleGrid(after, RoadEnd::start, span), -half, link, {end.x, end.z}, origin);

  const Moved first = liftSide(earlier, up, link.changedEarlier);
  const Moved second = liftSide(later, down, link.changedLater);
  // The lifted line of the earlier road goes into the link, while the earlier scene's own line
  // keeps its heights. The later scene's line is changed in place.
  link.road = before;
  link.road.drape([&](float3 p) { return up.at(p); });
  later.scene.roadLine.drape([&](float3 p) { return down.at(p); });
  // Read after the drape, so that the joint has the height of the lifted road.
  link.joint = link.road.pointAt(link.road.length());
  return {first.rows, second.rows, first.vertices + second.vertices};
}

}  // namespace pv::stage
