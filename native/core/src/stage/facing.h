#pragma once
#include <array>
#include <cstdint>
#include <vector>

#include "pv/math/vector.h"
#include "pv/stage/mesh_builder.h"

namespace pv {

// Calls add with the triangle in the order that faces up. Where a road turns back on the spot, its sides swap
// places and the next triangles would face down.
template <typename Add>
void addFacingUp(const std::vector<float3>& positions, std::uint32_t a, std::uint32_t b, std::uint32_t c,
                 Add add) {
  const float up = cross(positions[b] - positions[a], positions[c] - positions[a]).y;
  if (up > 0) add(a, b, c);
  if (up < 0) add(a, c, b);
}

// Corners in order around the face, which is seen from where outwards points.
template <std::size_t corners>
void addFace(MeshBuilder& mesh, const std::array<float3, corners>& face, float3 outwards, float3 colour) {
  float3 normal = normalize(cross(face[1] - face[0], face[2] - face[0]));
  const bool turned = dot(normal, outwards) < 0;
  if (turned) normal = -normal;
  const std::uint32_t first = mesh.vertexCount();
  for (const float3& corner : face) mesh.add(corner, normal, vertexColour(colour));
  for (std::uint32_t i = 1; i + 1 < corners; ++i)
    mesh.triangle(first, first + (turned ? i + 1 : i), first + (turned ? i : i + 1));
}

}  // namespace pv
