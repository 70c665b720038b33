#pragma once
#include <algorithm>
#include <optional>
#include <vector>

#include "pv/stage/scene.h"
#include "pv/stage/stage_link.h"

// What the steps of a joint share.
namespace pv::stage {

// Where a mesh lies, seen from above; not valid without vertices.
struct Rect {
  bool valid = false;
  float minX = 0, minZ = 0, maxX = 0, maxZ = 0;
};
inline bool overlap(const Rect& a, const Rect& b) {
  return a.maxX > b.minX && b.maxX > a.minX && a.maxZ > b.minZ && b.maxZ > a.minZ;
}

template <typename Mesh>
std::size_t vertexCount(const Mesh& mesh) {
  return mesh.positions.bytes / sizeof(float3);
}

// In the road frame.
template <typename Mesh>
std::vector<Rect> rectsOf(const std::vector<Mesh>& meshes, float3 origin) {
  std::vector<Rect> rects;
  for (const Mesh& mesh : meshes) {
    Rect r;
    for (std::size_t i = 0; i < vertexCount(mesh); ++i) {
      const float3 p = readAt<float3>(mesh.positions, i) - origin;
      if (!r.valid) r = {true, p.x, p.z, p.x, p.z};
      r = {true, std::min(r.minX, p.x), std::min(r.minZ, p.z), std::max(r.maxX, p.x), std::max(r.maxZ, p.z)};
    }
    rects.push_back(r);
  }
  return rects;
}

// One of the two stages with where its meshes lie.
struct JointSide {
  explicit JointSide(SceneData& of)
      : scene(of),
        ribbon(rectsOf(of.ribbonTiles, of.origin)),
        roads(rectsOf(of.roadMeshes, of.origin)),
        shoulders(rectsOf(of.shoulderMeshes, of.origin)),
        backdrop(rectsOf(of.backdropTiles, of.origin)) {}

  SceneData& scene;
  std::vector<Rect> ribbon, roads, shoulders, backdrop;
};

// The square around the joint in which both stages' land is told apart, in the road frame.
struct Zone {
  float x0 = 0, z0 = 0;
  static constexpr float size = joint::cells * joint::cellM;

  bool touches(const Rect& r) const {
    return r.valid && r.maxX >= x0 && r.maxZ >= z0 && r.minX <= x0 + size && r.minZ <= z0 + size;
  }
  bool holds(const Rect& r) const {
    constexpr float rim = 4;
    return r.valid && r.minX >= x0 + rim && r.minZ >= z0 + rim && r.maxX <= x0 + size - rim &&
           r.maxZ <= z0 + size - rim;
  }
};

// Moves vertices of a mesh up by rise(vertex) where that answers a height; how many were moved. The bytes may
// be the package's: the first change copies them.
template <typename Mesh, typename Rise>
int raiseVertices(Mesh& mesh, Rise&& rise) {
  std::vector<float3> own;
  int moved = 0;
  for (std::size_t i = 0; i < vertexCount(mesh); ++i) {
    const std::optional<float> by = rise(readAt<float3>(mesh.positions, i));
    if (!by) continue;
    if (own.empty())
      for (std::size_t k = 0; k < vertexCount(mesh); ++k) own.push_back(readAt<float3>(mesh.positions, k));
    own[i].y += *by;
    ++moved;
  }
  if (moved > 0) mesh.positions = ownBytes(std::move(own));
  return moved;
}

}  // namespace pv::stage
