#pragma once
#include <cstdint>
#include <vector>

#include "pv/math/vector.h"
#include "pv/stage/bytes.h"

namespace pv {

// Calls f(a, b, c) for every triangle of any of a stage's meshes. Indices may come from a download, so a
// triangle that points past the vertices is left out.
template <typename Mesh, typename F>
void forEachTriangle(const Mesh& mesh, F&& f) {
  const std::uint64_t vertices = mesh.vertexCount;
  for (std::int64_t i = 0; i + 2 < mesh.indices.count; i += 3) {
    const std::uint32_t a = mesh.indices.at(i), b = mesh.indices.at(i + 1), c = mesh.indices.at(i + 2);
    if (a < vertices && b < vertices && c < vertices) f(a, b, c);
  }
}

// A normal for each vertex, 3 floats each; large triangles weigh more. Vertices without a triangle get zeros.
template <typename Mesh>
std::vector<float> smoothNormals(const Mesh& mesh) {
  std::vector<float> normals(3 * mesh.vertexCount);
  forEachTriangle(mesh, [&](std::uint32_t a, std::uint32_t b, std::uint32_t c) {
    const float3 corner = readAt<float3>(mesh.positions, a);
    const float3 face =
        cross(readAt<float3>(mesh.positions, b) - corner, readAt<float3>(mesh.positions, c) - corner);
    for (const std::uint32_t vertex : {a, b, c}) {
      float* normal = &normals[3 * std::size_t{vertex}];
      normal[0] += face.x, normal[1] += face.y, normal[2] += face.z;
    }
  });
  for (std::size_t i = 0; i < normals.size(); i += 3) {
    const float size = length(float3{normals[i], normals[i + 1], normals[i + 2]});
    for (std::size_t k = i; k < i + 3; ++k) normals[k] /= size > 1e-12f ? size : 1e-12f;
  }
  return normals;
}

}  // namespace pv
