/*
 * Turns places along a road line into coloured triangles: roadFrame yields a level frame, and the
 * other functions append flat faces to the caller's mesh, keeping nothing between calls. A face
 * shares no vertices with its neighbours and has one normal throughout, so edges stay sharp.
 */
#include "gate_shapes.h"

#include <algorithm>
#include <cmath>

namespace pv {

namespace {

// Parallel or zero edges span no plane; up then stands in, which avoids dividing by a length near
// zero.
float3 normalOf(float3 a, float3 b) {
  const float3 normal = cross(a, b);
  return length(normal) > 1e-6f ? normalize(normal) : float3{0, 1, 0};
}

}  // namespace

RoadFrame roadFrame(const RouteLine& line, float distance) {
  const float end = line.length();
  const float at = std::clamp(distance, 0.0f, end);
  const auto [low, high] = line.breakWindow(at, 1.5f);
  RoadFrame frame;
  frame.forward = levelDirection(line.pointAt(low), line.pointAt(high));
  frame.left = {frame.forward.z, 0, -frame.forward.x};
  // At distance -3, at is 0 and the position lies 3 m behind the first point, against forward.
  frame.position = line.pointAt(at) + frame.forward * std::min(distance, 0.0f);
  return frame;
}

void addQuad(MeshBuilder& mesh, float3 a, float3 b, float3 c, float3 d, VertexColour colour) {
  const float3 normal = normalOf(b - a, d - a);
  const std::uint32_t first = mesh.vertexCount();
  for (const float3& corner : {a, b, c, d}) mesh.add(corner, normal, colour);
  mesh.triangle(first, first + 1, first + 2);
  mesh.triangle(first, first + 2, first + 3);
}

void addBlock(MeshBuilder& mesh, float3 foot, const RoadFrame& frame, Size size, Heights heights,
              VertexColour colour) {
  const float3 side = frame.left * size.side;
  const float3 along = frame.forward * size.along;
  // Counter-clockwise from above, starting right and behind; the underside therefore takes them in
  // reverse to face down.
  const float3 corners[] = {foot - side - along, foot - side + along, foot + side + along,
                            foot + side - along};
  const float3 bottom = {0, heights.bottom, 0};
  const float3 top = {0, heights.top, 0};
  for (int i = 0; i < 4; ++i) {
    const float3 a = corners[i], b = corners[(i + 1) % 4];
    addQuad(mesh, a + bottom, b + bottom, b + top, a + top, colour);
  }
  addQuad(mesh, corners[0] + top, corners[1] + top, corners[2] + top, corners[3] + top, colour);
  addQuad(mesh, corners[3] + bottom, corners[2] + bottom, corners[1] + bottom, corners[0] + bottom, colour);
}

void addDisc(MeshBuilder& mesh, float3 centre, float3 u, float3 v, float radius, VertexColour colour) {
  constexpr std::uint32_t corners = 8;
  const float3 normal = normalOf(u, v);
  const std::uint32_t middle = mesh.add(centre, normal, colour);
  for (std::uint32_t i = 0; i < corners; ++i) {
    const float angle = static_cast<float>(i) * 0.7853982f;
    mesh.add(centre + u * (radius * std::cos(angle)) + v * (radius * std::sin(angle)), normal, colour);
  }
  // The modulo closes the fan: at i = 7 the last triangle returns to the first rim vertex, middle
  // + 1.
  for (std::uint32_t i = 0; i < corners; ++i) {
    mesh.triangle(middle, middle + 1 + i, middle + 1 + (i + 1) % corners);
  }
}

}  // namespace pv
